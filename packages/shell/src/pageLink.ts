import type { IncomingMessage, ServerResponse } from 'node:http';
import type { WebSocket } from 'ws';
import type { PageCalls, ShellWindow } from './contract';
import type { PageServices } from './page/services';

type Message = [id: number, channel: string, args: unknown[], holes?: number[], after?: number];

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

interface Order {
  readonly resolve: (value: never) => void;
  readonly reject: (error: Error) => void;
}

/** A window's two sockets: the page's own, and that of the frame page around it. */
export type Line = 'page' | 'frame';

const ORDER_DEADLINE_MS = 15_000;
/** How long a synchronous message waits for those that the page sent before it on the other socket. */
const ORDER_WAIT_MS = 250;
const DRAIN_WAIT_MS = 1000;

/**
 * The desktop's end of a window's two sockets: the page's own, and that of the frame page, which carries facts about
 * the window and the synchronous messages.
 */
export class PageLink {
  readonly #window: ShellWindow;
  readonly #calls: PageCalls;
  readonly #onFact: (fact: string, details: unknown[]) => void;
  #page: WebSocket | undefined;
  #frame: WebSocket | undefined;
  #received = 0;
  #lastOrder = 0;
  readonly #orders = new Map<number, Order>();
  #early: string[] = [];

  constructor(
    window: ShellWindow,
    calls: PageCalls,
    onFact: (fact: string, details: unknown[]) => void,
  ) {
    this.#window = window;
    this.#calls = calls;
    this.#onFact = onFact;
  }

  get isConnected(): boolean {
    return this.#page?.readyState === 1;
  }

  attach(line: Line, socket: WebSocket): void {
    if (line === 'page') {
      // The page has a new document. Messages for the old one are dropped.
      this.#page?.close();
      this.#page = socket;
      this.#received = 0;
    } else {
      this.#frame = socket;
      for (const order of this.#early.splice(0)) socket.send(order);
    }
    socket.on('message', (data) => {
      if (line === 'page' && socket === this.#page) this.#received += 1;
      void this.take(String(data)).then((answer) => {
        for (const [index, part] of (answer ?? []).entries()) {
          socket.send(part, { binary: false, fin: index + 1 === answer?.length });
        }
      });
    });
    socket.on('error', () => socket.terminate());
  }

  /** Sends an event. The order is kept. */
  send(channel: string, args: readonly unknown[]): void {
    const socket = this.#page;
    if (socket?.readyState !== 1) return;
    const [text] = args;
    // UTF-8 cannot represent a text that was cut in the middle of a character.
    if (args.length === 1 && typeof text === 'string' && isWellFormed(text)) {
      socket.send(`>${channel}\n${text}`);
    } else {
      const holes = args.flatMap((value, index) => (value === undefined ? [index] : []));
      socket.send(JSON.stringify([0, channel, args, ...(holes.length ? [holes] : [])]));
    }
  }

  /** Runs a service of the frame page. */
  serve<K extends keyof PageServices>(
    name: K,
    ...args: Parameters<PageServices[K]>
  ): ReturnType<PageServices[K]> {
    return new Promise((resolve, reject) => {
      if (!this.#window.isOpen) throw new Error('The window is closed.');
      this.#lastOrder += 1;
      const id = this.#lastOrder;
      this.#orders.set(id, { resolve, reject });
      // A notice is answered when it is closed.
      if (name !== 'notify') {
        setTimeout(() => {
          if (this.#orders.delete(id)) reject(new Error('The window does not answer.'));
        }, ORDER_DEADLINE_MS).unref();
      }
      const text = `~${JSON.stringify([id, name, args])}`;
      if (this.#frame?.readyState === 1) this.#frame.send(text);
      else this.#early.push(text);
    }) as ReturnType<PageServices[K]>;
  }

  /** Waits for the last messages of a page that has just closed. */
  async drain(): Promise<void> {
    const sockets = [this.#page, this.#frame].filter((socket) => socket && socket.readyState < 3);
    const ended = sockets.map((socket) => new Promise((resolve) => socket?.once('close', resolve)));
    const late = new Promise((resolve) => setTimeout(resolve, DRAIN_WAIT_MS).unref());
    await Promise.race([Promise.all(ended), late]);
  }

  close(): void {
    for (const { reject } of this.#orders.values()) reject(new Error('The window has closed.'));
    this.#orders.clear();
    this.#early = [];
    this.#page?.terminate();
    this.#frame?.terminate();
  }

  /** Handles one message of the page. Resolves to the text of the answer in its parts, if there is one. */
  async take(text: string): Promise<readonly (string | Uint8Array)[] | undefined> {
    const [id, channel, args, holes, after] = JSON.parse(text) as Message;
    for (const hole of holes ?? []) args[hole] = undefined;
    if (channel === '~served' || channel === '~refused') {
      const order = this.#orders.get(Number(args[0]));
      this.#orders.delete(Number(args[0]));
      if (channel === '~served') order?.resolve(args[1] as never);
      else order?.reject(new Error(String(args[1])));
      return undefined;
    }
    if (channel.startsWith('~')) {
      this.#onFact(channel, args);
      return undefined;
    }
    const isSync = after !== undefined;
    if (isSync) await this.#catchUp(after);
    if (id === 0) {
      this.#calls.message(this.#window, channel, args);
      return undefined;
    }
    try {
      const answer = isSync
        ? await this.#calls.sync(this.#window, channel, args)
        : await this.#calls.request(this.#window, channel, args);
      const json = this.#calls.jsonOf?.(answer);
      if (json) return [`[${id},0,`, ...json, ']'];
      return [JSON.stringify(answer === undefined ? [id, 0] : [id, 0, answer])];
    } catch (error) {
      return [JSON.stringify([id, 1, messageOf(error)])];
    }
  }

  /** Waits for earlier messages on the other socket. Otherwise an older state could overwrite this one. */
  async #catchUp(count: number): Promise<void> {
    const end = performance.now() + ORDER_WAIT_MS;
    while (this.#received < count && this.isConnected && performance.now() < end) {
      await new Promise((resolve) => setTimeout(resolve, 1));
    }
  }
}

const isWellFormed = (text: string) =>
  (text as unknown as { isWellFormed(): boolean }).isWellFormed();

/** Answers a synchronous message that came as an HTTP request, before the window had a socket. */
export async function answerEarly(
  { headers }: IncomingMessage,
  response: ServerResponse,
  linkOf: (key: string) => Promise<PageLink | undefined> | PageLink | undefined,
): Promise<void> {
  const [, key = '', message = ''] = /;key=([^;]*);message=(.*)$/.exec(headers.accept ?? '') ?? [];
  const answer = await (await linkOf(key))?.take(decodeURIComponent(message));
  response.writeHead(answer ? 200 : 403, { 'cache-control': 'no-store' });
  for (const part of answer ?? []) response.write(part);
  response.end();
}
