import { createSealedMessages, inflate } from './sealedMessages';
import { greetComputer } from './sealing';
import { CUT, GATEWAY, type Greeting, type GreetingAnswer, TUNNEL_VERSION } from './tunnel';

export type JoinState =
  | { readonly kind: 'connecting' }
  /** `isNew`: nothing that was sent before is known to the computer, and its events since then are missed. */
  | { readonly kind: 'connected'; readonly isNew: boolean }
  /** It tries again by itself. */
  | { readonly kind: 'waiting'; readonly problem: string }
  /** The computer has refused this device. `isOver`: its owner has disconnected it, and it has to sign in again. */
  | { readonly kind: 'refused'; readonly problem: string; readonly isOver: boolean };

interface Join {
  /** "wss://gateway.example" */
  readonly gateway: string;
  readonly code: string;
  /** Names the device, and `page` what of it speaks: a page goes on where its last connection has ended. */
  readonly session: string;
  readonly page: string;
  readonly name: string;
  /** Answers a pass for this key, with the computer's own key. Left out by guests. */
  readonly passFor?: (
    key: string,
  ) => Promise<{ readonly pass: string; readonly hostKey: string | null }>;
  readonly open?: (address: string) => WebSocket;
  readonly onState: (state: JoinState) => void;
  readonly onText: (text: string) => void;
  /** The computer asks how far its messages have been read. Answer with `pong`. */
  readonly onPing: (mark: string) => void;
}

const FIRST_RETRY_MS = 250;
const LAST_RETRY_MS = 10_000;
/** A request over an old connection may never be answered, and the next attempt takes a new one. */
const FIRST_JOIN_MS = 4_000;
const LAST_JOIN_MS = 16_000;
/** The computer gives a sign of life every few seconds. */
const SILENT_MS = 10_000;
const LOOK_MS = 2_000;
/** A device that wakes up waits no longer for an answer. */
const PROBE_MS = 2_500;

class NotLetIn extends Error {
  constructor(
    message: string,
    readonly isOver: boolean,
  ) {
    super(message);
  }
}

/**
 * The device's side of a connection to a computer, through the gateway. It comes back by itself. After a short while away,
 * what both sides have sent meanwhile arrives as if nothing had happened.
 */
export function joinComputer(join: Join) {
  const { onState } = join;
  const messages = createSealedMessages({
    ...{ onText: join.onText, onPing: join.onPing, onPong: () => undefined, inflate },
    onBegin(isNew) {
      clearTimeout(late);
      isConnected = true;
      retryMs = FIRST_RETRY_MS;
      joinMs = FIRST_JOIN_MS;
      onState({ kind: 'connected', isNew });
    },
  });
  let isStopped = false;
  let isConnected = false;
  let retryMs = FIRST_RETRY_MS;
  let joinMs = FIRST_JOIN_MS;
  let triedAt = 0;
  let late: ReturnType<typeof setTimeout> | undefined;
  /** Ends the present connection, or the attempt to make one. */
  let cut: (problem: string) => void = () => undefined;
  let tryNow: () => void = () => undefined;

  async function run(): Promise<void> {
    while (!isStopped) {
      onState({ kind: 'connecting' });
      const problem = await carry();
      if (isStopped) return;
      if (problem instanceof NotLetIn && problem.isOver) {
        onState({ kind: 'refused', problem: problem.message, isOver: true });
        return;
      }
      onState({ kind: 'waiting', problem: problem.message });
      await new Promise<void>((resolve) => {
        tryNow = resolve;
        // After a restart of the gateway, its devices do not come back all at once.
        setTimeout(resolve, retryMs * (0.5 + Math.random()));
      });
      retryMs = Math.min(retryMs * 2, LAST_RETRY_MS);
    }
  }

  /** One connection. Answers why it has ended. */
  async function carry(): Promise<Error> {
    triedAt = Date.now();
    const ending = new AbortController();
    const ended = new Promise<Error>((resolve) => {
      const end = (problem: Error) => {
        ending.abort();
        resolve(problem);
      };
      cut = (problem) => end(new Error(problem));
      late = setTimeout(() => cut('The computer does not answer.'), joinMs);
      joinMs = Math.min(joinMs * 2, LAST_JOIN_MS);
      connect(ending.signal, end).catch(end);
    });
    const look = setInterval(() => {
      if (isConnected && Date.now() - messages.heardAt() > SILENT_MS) cut('The line is silent.');
    }, LOOK_MS);
    const problem = await ended;
    clearInterval(look);
    clearTimeout(late);
    isConnected = false;
    messages.detach();
    return problem;
  }

  async function connect(signal: AbortSignal, end: (problem: Error) => void): Promise<void> {
    const { gateway, code, session, page, name, passFor } = join;
    const first = await greetComputer();
    const pass = await passFor?.(first.key);
    if (signal.aborted) return;
    if (pass && !pass.hostKey) throw new Error('This computer is not online.');
    const address = `${gateway.replace(/\/+$/, '')}${GATEWAY.join}${code}${GATEWAY.link}`;
    const socket = join.open?.(address) ?? new WebSocket(address);
    socket.binaryType = 'arraybuffer';
    // A line that has gone silent answers no goodbye, so nothing waits for one.
    signal.addEventListener('abort', () => socket.close(isStopped ? 1000 : CUT));
    socket.addEventListener('close', ({ reason }) => end(new Error(reason || 'The line was cut.')));
    socket.addEventListener('open', () => {
      const { key } = first;
      const about = { version: TUNNEL_VERSION, key, session, page, name };
      socket.send(JSON.stringify({ ...about, pass: pass?.pass } satisfies Greeting));
    });

    async function begin(text: string) {
      const answer: GreetingAnswer = JSON.parse(text);
      if ('error' in answer) throw new NotLetIn(answer.error, answer.isOver === true);
      const sealing = await first.finish(answer.key, pass?.hostKey ?? undefined);
      signal.throwIfAborted();
      return messages.attach({
        sealing,
        send: (sealed) => socket.readyState === socket.OPEN && socket.send(sealed),
        onBroken: () => end(new Error('The line was disturbed.')),
      });
    }
    let begun: ReturnType<typeof begin> | undefined;
    socket.addEventListener('message', ({ data }) => {
      if (signal.aborted) return;
      if (begun) void begun.then((hear) => hear(new Uint8Array(data))).catch(() => undefined);
      else {
        begun = begin(String(data));
        begun.catch(end);
      }
    });
  }

  void run();
  return {
    send: messages.sendText,
    pong: messages.pong,
    /** What has not reached the computer yet, in bytes. */
    waiting: messages.waiting,
    /** The device has slept, or has another network: nobody knows whether the connection still stands. */
    wake(): void {
      retryMs = FIRST_RETRY_MS;
      tryNow();
      if (!isConnected) {
        if (Date.now() - triedAt > PROBE_MS) cut('This device was away.');
        return;
      }
      const askedAt = Date.now();
      const asked = cut;
      messages.probe();
      setTimeout(() => {
        if (messages.answeredAt() < askedAt) asked('The line is silent.');
      }, PROBE_MS);
    },
    stop(): void {
      isStopped = true;
      tryNow();
      cut('');
    },
  };
}
