import { type AgentProgram, type Message, recordOf } from '../program/startProgram';

const VERSION = 1;
/** The codes of errors. The last one stands for everything that has none of its own. */
export const SIGNED_OUT = -32000;
export const NO_METHOD = -32601;
export const FAILED = -32603;

/** The program refused a request. */
export class AcpError extends Error {
  constructor(
    readonly method: string,
    readonly code: unknown,
    message: string,
  ) {
    super(message);
  }
}

/** The details of an error stand in different places. */
function errorOf(method: string, { code, message, data }: Message): AcpError {
  const details = recordOf(data);
  const told = [data, details.message, details.details, message].find(
    (text) => typeof text === 'string' && text,
  );
  return new AcpError(method, code, String(told));
}

/** Our side of the Agent Client Protocol. `settle` must be given each answer of the program. */
export function createAcpClient(program: AgentProgram) {
  const open = new Map<unknown, (answer: Message) => void>();
  let lastId = 0;
  const send = (message: object) => program.send({ jsonrpc: '2.0', ...message });

  async function request(method: string, params: object): Promise<Message> {
    lastId += 1;
    const id = lastId;
    const answer = await new Promise<Message>((resolve) => {
      open.set(id, resolve);
      send({ id, method, params });
    });
    if (answer.error) throw errorOf(method, recordOf(answer.error));
    return recordOf(answer.result);
  }

  return {
    request,
    notify: (method: string, params: object) => send({ method, params }),
    answer: (id: unknown, result: object) => send({ id, result }),
    refuse: (id: unknown, code: number, message: string) => send({ id, error: { code, message } }),
    settle({ id, ...answer }: Message): void {
      open.get(id)?.(answer);
      open.delete(id);
    },
    /** Answers what the program can do. */
    async greet(authMethod: string | undefined): Promise<Message> {
      const { protocolVersion, agentCapabilities } = await request('initialize', {
        protocolVersion: VERSION,
        clientCapabilities: {
          // Programs read files by themselves. What they change and run here stays within the rights of the order.
          fs: { readTextFile: false, writeTextFile: true },
          terminal: true,
          // Without it, questions to the user look like requests for a permission.
          elicitation: { form: {} },
        },
        clientInfo: { name: 'brenvik', title: 'Brenvik', version: '1.0.0' },
      });
      if (protocolVersion !== VERSION) {
        throw new AcpError('initialize', undefined, 'unknown protocol version');
      }
      if (authMethod) await request('authenticate', { methodId: authMethod });
      return recordOf(agentCapabilities);
    },
  };
}
export type AcpClient = ReturnType<typeof createAcpClient>;
