import { spawn } from 'node:child_process';
import { pathToFileURL } from 'node:url';
import { messageOf, type Stop } from '@brenvik/shared-types';
import {
  CancellationTokenSource,
  createMessageConnection,
  StreamMessageWriter,
} from 'vscode-jsonrpc/node';
import { inheritedEnvironment } from '../terminal/shellEnvironment';
import { messagesOf } from './messagesOf';

export interface ServerProgram {
  /** "TypeScript": the user reads it. */
  readonly name: string;
  readonly command: string;
  readonly args: readonly string[];
  readonly env?: Readonly<Record<string, string>>;
  readonly initializationOptions?: object;
}

export interface ServerEvents {
  readonly log: (line: string) => void;
  /** The server tells or asks something; what is returned answers the question. */
  readonly tell: (method: string, params: unknown) => unknown;
  /** Also when it could not even start. */
  readonly ended: (reason: string) => void;
}

export interface ServerProcess {
  readonly capabilities: Readonly<Record<string, unknown>>;
  readonly request: (method: string, params: unknown) => Promise<unknown>;
  readonly notify: (method: string, params: unknown) => void;
  readonly stop: Stop;
}

const START_MS = 30_000;
const ANSWER_MS = 15_000;
/** After so many unanswered questions in a row a server counts as hanging. */
const MOST_UNANSWERED = 3;

/** What our editor understands. Servers leave out the rest, or say it more simply. */
const CAPABILITIES = {
  general: { positionEncodings: ['utf-16'] },
  workspace: {
    configuration: true,
    didChangeWatchedFiles: { dynamicRegistration: true, relativePatternSupport: true },
    diagnostics: { refreshSupport: true },
  },
  textDocument: {
    synchronization: {},
    publishDiagnostics: { relatedInformation: true, tagSupport: { valueSet: [1, 2] } },
    hover: { contentFormat: ['markdown', 'plaintext'] },
    definition: {},
    completion: {
      contextSupport: true,
      completionItem: {
        snippetSupport: true,
        labelDetailsSupport: true,
        documentationFormat: ['markdown', 'plaintext'],
        resolveSupport: { properties: ['documentation', 'detail', 'additionalTextEdits'] },
      },
    },
  },
};

/** Runs a language server on a folder and waits until it is ready. */
export async function startServerProcess(
  { name, command, args, env, initializationOptions }: ServerProgram,
  folder: string,
  { log, tell, ended }: ServerEvents,
): Promise<ServerProcess> {
  const child = spawn(command, args, { cwd: folder, env: { ...inheritedEnvironment(), ...env } });
  let hasEnded = false;
  function end(reason: string) {
    if (hasEnded) return;
    hasEnded = true;
    child.kill('SIGKILL');
    connection.dispose();
    ended(reason);
  }

  child.stderr.on('data', (data: Buffer) => log(data.toString()));
  const connection = createMessageConnection(
    messagesOf(child.stdout, () => end(`${name} printed without end.`)),
    new StreamMessageWriter(child.stdin),
  );
  // A pipe that breaks is told by the exit below.
  child.stdin.on('error', () => {});
  connection.onError(([error]) => log(messageOf(error)));
  connection.onNotification((method, params) => void tell(method, params));
  connection.onRequest((method, params) => tell(method, params) ?? null);
  connection.listen();

  let unanswered = 0;
  async function request(method: string, params: unknown, longestMs = ANSWER_MS) {
    if (hasEnded) throw new Error(`${name} is not running.`);
    const cancel = new CancellationTokenSource();
    let timer: NodeJS.Timeout | undefined;
    const late = new Promise<never>((_, reject) => {
      timer = setTimeout(() => {
        cancel.cancel();
        unanswered += 1;
        reject(new Error(`${name} did not answer within ${longestMs / 1000} s.`));
        if (unanswered >= MOST_UNANSWERED) end(`${name} no longer answered.`);
      }, longestMs);
    });
    try {
      const answer = await Promise.race([
        connection.sendRequest(method, params, cancel.token),
        late,
      ]);
      unanswered = 0;
      return answer;
    } finally {
      clearTimeout(timer);
    }
  }

  const failed = new Promise<never>((_, reject) => {
    const leave = (reason: string) => {
      reject(new Error(reason));
      end(reason);
    };
    child.on('error', (error) => leave(`${name} could not be started: ${error.message}`));
    child.on('exit', (code, signal) => leave(`${name} ended (${signal ?? code}).`));
  });
  // Somebody may only hear of it with the next question.
  failed.catch(() => {});
  const uri = pathToFileURL(folder).href;
  const ready = request(
    'initialize',
    {
      processId: process.pid,
      rootUri: uri,
      workspaceFolders: [{ uri, name: folder }],
      capabilities: CAPABILITIES,
      initializationOptions: initializationOptions ?? {},
    },
    START_MS,
  );
  try {
    const { capabilities } = (await Promise.race([ready, failed])) as {
      capabilities: Record<string, unknown>;
    };
    void connection.sendNotification('initialized', {});
    return {
      capabilities,
      request: (method, params) => Promise.race([request(method, params), failed]),
      notify(method, params) {
        if (!hasEnded) connection.sendNotification(method, params).catch(() => {});
      },
      // It holds nothing that could get lost, so it need not be asked to leave.
      stop: () => end(`${name} was stopped.`),
    };
  } catch (error) {
    end(messageOf(error));
    throw error;
  }
}
