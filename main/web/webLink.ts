import { PROTOCOL_VERSION } from '@brenvik/remote-protocol/clientLink';
import { type JoinedComputer, joinComputer, NotLetIn } from '@brenvik/remote-protocol/joinComputer';
import { fieldsOf, IPC, isRemoteSafe, messageOf, requestTimeoutMs } from '@brenvik/shared-types';

/** The computer that the user works on. */
export interface Target {
  readonly hostId: string;
  readonly name: string;
  readonly code: string;
}
export type LinkState =
  | { readonly kind: 'connecting' | 'connected' }
  /** It tries again by itself. */
  | { readonly kind: 'waiting'; readonly problem: string }
  /** The user has to do something. */
  | { readonly kind: 'refused'; readonly problem: string; readonly isOver: boolean };

interface Options {
  readonly gateway: string;
  readonly target: Target;
  readonly session: string;
  readonly deviceName: string;
  readonly passFor: (key: string) => Promise<{ pass: string; hostKey: string | null }>;
  readonly version: string;
  readonly onState: (state: LinkState) => void;
  readonly onEvent: (channel: string, args: readonly unknown[]) => void;
}

interface Call {
  readonly text: string;
  readonly resolve: (result: unknown) => void;
  readonly reject: (error: Error) => void;
  readonly late: ReturnType<typeof setTimeout>;
  readonly isTyped: boolean;
  /** It has left this device on the present connection. */
  isSent: boolean;
}

const FIRST_RETRY_MS = 250;
const LAST_RETRY_MS = 10_000;
const MOST_QUEUED = 200;
const LOST = 'The connection to your computer was lost. Try again.';
/** Messages that report a state. The computer needs the last one of each again after a new connection. */
const LASTING: ReadonlySet<string> = new Set([
  IPC.chatRuntime.visible,
  IPC.assistant.terminalTitles,
]);

/** The connection of this page to the computer. It comes back by itself, and nothing that was typed is lost or doubled. */
export function startWebLink(options: Options) {
  const { target, onState, onEvent } = options;
  const calls = new Map<string, Call>();
  const lasting = new Map<string, string>();
  const watched = new Set<string>();
  /** Names this page to the computer, on every connection. */
  const link = crypto.randomUUID();
  const stopping = new AbortController();
  let queued: string[] = [];
  let joined: JoinedComputer | undefined;
  let retryMs = FIRST_RETRY_MS;
  let lastId = 0;

  const encode = (message: object) => JSON.stringify(message);

  async function connect(): Promise<void> {
    if (stopping.signal.aborted) return;
    onState({ kind: 'connecting' });
    const ending = new AbortController();
    stopping.signal.addEventListener('abort', () => ending.abort(), { once: true });
    try {
      const opened = await joinComputer({
        ...{ gateway: options.gateway, code: target.code },
        ...{ session: options.session, name: options.deviceName, passFor: options.passFor },
        onText: hear,
        onPing: (mark) => answerPing(mark),
        onClosed: (reason) => lost(reason || 'The line was cut.'),
        signal: ending.signal,
      });
      joined = opened;
      begin(opened);
    } catch (error) {
      if (error instanceof NotLetIn && error.isOver) {
        onState({ kind: 'refused', problem: error.message, isOver: true });
      } else {
        lost(messageOf(error));
      }
    }
  }

  function begin({ send }: JoinedComputer): void {
    retryMs = FIRST_RETRY_MS;
    const client = { kind: 'web', version: options.version };
    send(
      encode({ type: 'hello', protocolVersion: PROTOCOL_VERSION, client, capabilities: [], link }),
    );
    send(encode({ type: 'subscribe', channel: '*' }));
    for (const text of lasting.values()) send(text);
    for (const text of queued) send(text);
    queued = [];
    for (const call of calls.values()) {
      call.isSent = true;
      send(call.text);
    }
    for (const folder of watched) void request(IPC.watcher.start, [folder]).catch(() => undefined);
    onState({ kind: 'connected' });
  }

  /** The page answers when it has drawn what came before. */
  function answerPing(mark: string): void {
    const current = joined;
    requestAnimationFrame(() => current?.pong(mark));
    // A page in the background draws nothing.
    if (document.hidden) current?.pong(mark);
  }

  function lost(problem: string): void {
    joined = undefined;
    for (const [id, call] of calls) {
      // The computer takes keys with a known number once. Everything else may have been done already.
      if (call.isTyped || !call.isSent) call.isSent = false;
      else end(id, () => call.reject(new Error(LOST)));
    }
    if (stopping.signal.aborted) return;
    onState({ kind: 'waiting', problem });
    setTimeout(() => void connect(), retryMs);
    retryMs = Math.min(retryMs * 2, LAST_RETRY_MS);
  }

  function end(id: string, settle: () => void): void {
    clearTimeout(calls.get(id)?.late);
    calls.delete(id);
    settle();
  }

  function hear(text: string): void {
    const { type, id, channel, args, result, error } = fieldsOf(JSON.parse(text));
    if (type === 'event') onEvent(String(channel), Array.isArray(args) ? args : []);
    const call = type === 'response' ? calls.get(String(id)) : undefined;
    if (!call) return;
    end(String(id), () =>
      typeof error === 'string' && error ? call.reject(new Error(error)) : call.resolve(result),
    );
  }

  function request(channel: string, args: readonly unknown[]): Promise<unknown> {
    if (!isRemoteSafe(channel)) {
      return Promise.reject(new Error('That is possible only on the computer itself.'));
    }
    if (channel === IPC.watcher.start) watched.add(String(args[0]));
    if (channel === IPC.watcher.stop) watched.delete(String(args[0]));
    lastId += 1;
    const id = `w${lastId}`;
    return new Promise((resolve, reject) => {
      const text = encode({ id, type: 'invoke', channel, args });
      const tooLate = () => reject(new Error('Your computer did not answer in time.'));
      const late = setTimeout(() => end(id, tooLate), requestTimeoutMs(channel));
      const isTyped = channel === IPC.terminal.write;
      calls.set(id, { ...{ text, resolve, reject, late, isTyped }, isSent: joined !== undefined });
      joined?.send(text);
    });
  }

  function send(channel: string, args: readonly unknown[]): void {
    const text = encode({ type: 'send', channel, args });
    if (LASTING.has(channel)) lasting.set(channel, text);
    if (joined) joined.send(text);
    else if (!LASTING.has(channel) && queued.length < MOST_QUEUED) queued.push(text);
  }

  void connect();
  // A phone that wakes up does not wait for its turn.
  addEventListener('online', () => !joined && void connect(), { signal: stopping.signal });
  return { request, send, stop: () => stopping.abort() };
}
export type WebLink = ReturnType<typeof startWebLink>;
