import { PROTOCOL_VERSION } from '@brenvik/remote-protocol/clientLink';
import { type JoinState, joinComputer } from '@brenvik/remote-protocol/joinComputer';
import { fieldsOf, IPC, isRemoteSafe, requestTimeoutMs } from '@brenvik/shared-types';

/** The computer that the user works on. */
export interface Target {
  readonly hostId: string;
  readonly name: string;
  readonly code: string;
}
export type LinkState = JoinState;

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
  /** The computer may have it already. */
  isSent: boolean;
}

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
  /** The shells that this page shows, by their ids, with the request that has opened them. */
  const shells = new Map<string, readonly unknown[]>();
  /** Names this page to the computer, on every connection. */
  const page = crypto.randomUUID().slice(0, 13);
  const stopping = new AbortController();
  let queued: string[] = [];
  let isConnected = false;
  let hasBegun = false;
  let lastId = 0;

  const encode = (message: object) => JSON.stringify(message);

  const joined = joinComputer({
    ...{ gateway: options.gateway, code: target.code, page },
    ...{ session: options.session, name: options.deviceName, passFor: options.passFor },
    onText: hear,
    onPing: answerPing,
    onState(state) {
      isConnected = state.kind === 'connected';
      if (state.kind === 'connected') {
        if (state.isNew) begin();
        // What was written meanwhile is on its way.
        for (const call of calls.values()) call.isSent = true;
        queued = [];
      }
      onState(state);
    },
  });

  /** The computer knows nothing of this page, or nothing any more. */
  function begin(): void {
    const client = { kind: 'web', version: options.version };
    const hello = { type: 'hello', protocolVersion: PROTOCOL_VERSION, client, capabilities: [] };
    joined.send(encode({ ...hello, link: page }));
    joined.send(encode({ type: 'subscribe', channel: '*' }));
    for (const text of [...lasting.values(), ...queued]) joined.send(text);
    for (const [id, call] of calls) {
      // The computer takes keys with a known number once. Everything else may have been done already.
      if (call.isTyped || !call.isSent) joined.send(call.text);
      else end(id, () => call.reject(new Error(LOST)));
    }
    for (const folder of watched) void request(IPC.watcher.start, [folder]).catch(() => undefined);
    if (hasBegun) void catchUp();
    hasBegun = true;
  }

  /** Tells the page what it has missed, as far as the computer does not do so by itself. */
  async function catchUp(): Promise<void> {
    const ask = (channel: string, ...args: unknown[]) =>
      request(channel, args).catch(() => undefined);
    for (const folder of watched) onEvent(IPC.watcher.filesChanged, [folder]);
    const running = await ask(IPC.terminal.list);
    if (Array.isArray(running)) {
      const ids = new Set(running.map((shell) => fieldsOf(shell).id));
      for (const [id, opened] of shells) {
        // It answers with the whole screen.
        if (ids.has(id)) void ask(IPC.terminal.create, ...opened);
        else if (shells.delete(id)) onEvent(IPC.terminal.exitPrefix + id, [0]);
      }
    }
    const active = await ask(IPC.chatRuntime.activeChats);
    if (active) onEvent(IPC.chatRuntime.changed, [active]);
    const ended = await ask(IPC.chatRuntime.pending);
    for (const id of Array.isArray(ended) ? ended : []) onEvent(IPC.chatRuntime.finished, [id]);
  }

  /** The page answers when it has drawn what came before. */
  function answerPing(mark: string): void {
    // A page in the background draws nothing.
    if (document.hidden) joined.pong(mark);
    else requestAnimationFrame(() => joined.pong(mark));
  }

  function end(id: string, settle: () => void): void {
    clearTimeout(calls.get(id)?.late);
    calls.delete(id);
    settle();
  }

  function hear(text: string): void {
    const { type, id, channel, args, result, error } = fieldsOf(JSON.parse(text));
    if (type === 'event') {
      const [, ended] = String(channel).split(IPC.terminal.exitPrefix);
      if (ended) shells.delete(ended);
      onEvent(String(channel), Array.isArray(args) ? args : []);
    }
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
    if (channel === IPC.terminal.create) shells.set(String(args[0]), args);
    if (channel === IPC.terminal.kill) shells.delete(String(args[0]));
    lastId += 1;
    const id = `w${lastId}`;
    return new Promise((resolve, reject) => {
      const text = encode({ id, type: 'invoke', channel, args });
      const tooLate = () => reject(new Error('Your computer did not answer in time.'));
      const late = setTimeout(() => end(id, tooLate), requestTimeoutMs(channel));
      const isTyped = channel === IPC.terminal.write;
      calls.set(id, { ...{ text, resolve, reject, late, isTyped }, isSent: isConnected });
      joined.send(text);
    });
  }

  function send(channel: string, args: readonly unknown[]): void {
    const text = encode({ type: 'send', channel, args });
    if (LASTING.has(channel)) lasting.set(channel, text);
    else if (!isConnected && queued.length < MOST_QUEUED) queued.push(text);
    joined.send(text);
  }

  // A phone that wakes up, or that has found another network, does not wait until the old connection is given up.
  const wake = () => document.hidden || joined.wake();
  for (const name of ['online', 'pageshow', 'focus']) {
    addEventListener(name, wake, { signal: stopping.signal });
  }
  document.addEventListener('visibilitychange', wake, { signal: stopping.signal });
  return {
    request,
    send,
    stop() {
      stopping.abort();
      joined.stop();
    },
  };
}
export type WebLink = ReturnType<typeof startWebLink>;
