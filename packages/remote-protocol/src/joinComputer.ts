import { createSealedMessages, inflate } from './sealedMessages';
import { type Bytes, greetComputer } from './sealing';
import { GATEWAY, type Greeting, type GreetingAnswer, TUNNEL_VERSION } from './tunnel';

interface Join {
  /** "wss://gateway.example" */
  readonly gateway: string;
  readonly code: string;
  readonly session: string;
  readonly name: string;
  /** Answers a pass for this key, with the computer's own key. Left out by guests. */
  readonly passFor?: (
    key: string,
  ) => Promise<{ readonly pass: string; readonly hostKey: string | null }>;
  readonly open?: (address: string) => WebSocket;
  readonly onText: (text: string) => void;
  /** The computer asks how far its messages have been read. Answer with `pong`. */
  readonly onPing: (mark: string) => void;
  readonly onClosed: (problem: string) => void;
  /** Ends the attempt, and the connection. */
  readonly signal: AbortSignal;
}
export interface JoinedComputer {
  readonly send: (text: string) => void;
  readonly pong: (mark: string) => void;
  /** What has not left this device yet, in bytes. */
  readonly waiting: () => number;
}

/** The computer has refused this device. */
export class NotLetIn extends Error {
  override readonly name = 'NotLetIn';
  constructor(
    message: string,
    /** The owner has disconnected this device. It has to sign in again. */
    readonly isOver: boolean,
  ) {
    super(message);
  }
}

/** The device's side of a connection to a computer, through the gateway. */
export async function joinComputer(join: Join): Promise<JoinedComputer> {
  const { gateway, code, session, name, passFor, signal, onClosed } = join;
  const open = join.open ?? ((address) => new WebSocket(address));
  const first = await greetComputer();
  const pass = await passFor?.(first.key);
  signal.throwIfAborted();
  if (pass && !pass.hostKey) throw new Error('This computer is not online.');
  const address = `${gateway.replace(/\/+$/, '')}${GATEWAY.join}${code}${GATEWAY.link}`;
  const socket = open(address);
  socket.binaryType = 'arraybuffer';
  signal.addEventListener('abort', () => socket.close(), { once: true });

  const answer = await new Promise<GreetingAnswer>((resolve, reject) => {
    const hear = ({ data }: MessageEvent) => {
      socket.removeEventListener('message', hear);
      resolve(JSON.parse(String(data)));
    };
    socket.addEventListener('open', () => {
      const { key } = first;
      const greeting: Greeting = { version: TUNNEL_VERSION, key, session, name, pass: pass?.pass };
      socket.send(JSON.stringify(greeting));
    });
    socket.addEventListener('message', hear);
    socket.addEventListener('close', ({ reason }) =>
      reject(new Error(reason || 'The connection could not be made.')),
    );
  });
  if ('error' in answer) throw new NotLetIn(answer.error, answer.isOver === true);

  const messages = createSealedMessages({
    sealing: await first.finish(answer.key, pass?.hostKey ?? undefined),
    inflate,
    send: (sealed: Bytes) => socket.readyState === socket.OPEN && socket.send(sealed),
    onText: join.onText,
    onPing: join.onPing,
    onPong: () => undefined,
    onBroken: () => socket.close(),
  });
  socket.addEventListener('message', ({ data }) => messages.hear(new Uint8Array(data)));
  socket.addEventListener('close', ({ reason }) => onClosed(reason));
  return { send: messages.sendText, pong: messages.pong, waiting: () => socket.bufferedAmount };
}
