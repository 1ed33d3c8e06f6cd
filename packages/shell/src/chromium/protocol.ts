/*
 * Turns two byte streams into requests with promises and into events that are sorted by session. A
 * session holds its listeners and an id; its requests go to the shared pipe, which numbers them,
 * writes them and keeps each promise until an answer with that number, the deadline or the end of
 * the input settles it. A message without a number is an event and goes to the session it names,
 * or else to the browser's own.
 */
import type { Readable, Writable } from 'node:stream';
import type { Off } from '../contract';
import { Emitter } from '../emitter';

type Params = Readonly<Record<string, unknown>>;
type Events = Record<string, (params: never) => void>;

/** Long enough for a slow disk and a busy computer. */
const DEADLINE_MS = 30_000;

export class Session {
  readonly #events = new Emitter<Events>();
  readonly #pipe: Pipe;
  #hearsAll: ((event: string, params: unknown) => void) | undefined;
  readonly id: string | undefined;

  constructor(pipe: Pipe, id?: string) {
    this.#pipe = pipe;
    this.id = id;
  }

  send<T = unknown>(method: string, params: Params = {}, deadlineMs = DEADLINE_MS): Promise<T> {
    return this.#pipe.request(method, params, this.id, deadlineMs) as Promise<T>;
  }

  on<P>(event: string, listener: (params: P) => void): Off {
    return this.#events.on(event, listener as (params: never) => void);
  }

  /** Hears everything, for tools that know the protocol themselves. */
  onAny(listener: (event: string, params: unknown) => void): void {
    // There is one place for such a listener: a second call replaces the first.
    this.#hearsAll = listener;
  }

  receive(event: string, params: unknown): void {
    this.#hearsAll?.(event, params);
    this.#events.emit(event, params as never);
  }

  /** The value of an expression in the session's top document. */
  async evaluate<T>(expression: string, options: Params = {}): Promise<T> {
    const { result, exceptionDetails } = await this.send<{
      result: { value: T };
      exceptionDetails?: { text: string; exception?: { description?: string } };
    }>('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true, ...options });
    // A script that throws still gets a normal answer with the exception inside, so the promise
    // must be made to fail here.
    if (exceptionDetails) {
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    }
    return result.value;
  }
}

interface Waiting {
  readonly method: string;
  readonly resolve: (value: unknown) => void;
  readonly reject: (error: Error) => void;
  readonly timer: NodeJS.Timeout;
}

/** The browser's debugging protocol over two pipes; messages end with a zero byte. */
export class Pipe {
  /**
   * It has no id, so JSON leaves `sessionId` out and the request goes to the browser itself.
   */
  readonly browser = new Session(this);
  readonly #output: Writable;
  readonly #sessions = new Map<string, Session>();
  readonly #waiting = new Map<number, Waiting>();
  /**
   * The bytes of a message whose zero byte has not come yet.
   */
  #parts: Buffer[] = [];
  #lastId = 0;
  #isClosed = false;

  constructor(output: Writable, input: Readable) {
    this.#output = output;
    // Writing fails if the browser has just ended. The `close` event below tells all callers.
    output.on('error', () => {});
    input.on('error', () => {});
    input.on('data', (data: Buffer) => this.#read(data));
    input.on('close', () => {
      // From here on `request` fails at once instead of waiting for its deadline.
      this.#isClosed = true;
      for (const { method, reject, timer } of this.#waiting.values()) {
        clearTimeout(timer);
        reject(new Error(`The browser ended before it answered ${method}.`));
      }
      this.#waiting.clear();
    });
  }

  session(id: string): Session {
    // One id gives one object, so events reach the listeners that a caller added earlier, until
    // the session is detached.
    const known = this.#sessions.get(id) ?? new Session(this, id);
    this.#sessions.set(id, known);
    return known;
  }

  request(
    method: string,
    params: Params,
    sessionId: string | undefined,
    deadlineMs: number,
  ): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (this.#isClosed) {
        reject(new Error(`The browser has ended; ${method} cannot be asked.`));
        return;
      }
      this.#lastId += 1;
      const id = this.#lastId;
      const timer = setTimeout(() => {
        // An answer that comes later finds no entry, and `#handle` drops it.
        this.#waiting.delete(id);
        reject(new Error(`The browser did not answer ${method} within ${deadlineMs / 1000} s.`));
      }, deadlineMs);
      this.#waiting.set(id, { method, resolve, reject, timer });
      this.#output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  #read(data: Buffer): void {
    let start = 0;
    // If a chunk holds `{"id":1}`, a zero byte and `{"id`, the first message is handled and the
    // last four characters wait for the next chunk. Parts are joined before they are decoded,
    // because a chunk may end inside a character of several bytes.
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      this.#parts.push(data.subarray(start, end));
      start = end + 1;
      const text = Buffer.concat(this.#parts).toString('utf8');
      this.#parts = [];
      this.#handle(JSON.parse(text));
    }
    if (start < data.length) this.#parts.push(data.subarray(start));
  }

  #handle(message: {
    id?: number;
    method?: string;
    params?: unknown;
    sessionId?: string;
    result?: unknown;
    error?: { message: string };
  }): void {
    if (message.id === undefined) {
      const { sessionId, method = '', params } = message;
      (sessionId ? this.session(sessionId) : this.browser).receive(method, params);
      // The event itself comes through the parent; the session that ended stands in `params`. It
      // is forgotten only after the listeners have been called.
      if (method === 'Target.detachedFromTarget') {
        this.#sessions.delete((params as { sessionId: string }).sessionId);
      }
      return;
    }
    const waiting = this.#waiting.get(message.id);
    if (!waiting) return;
    this.#waiting.delete(message.id);
    clearTimeout(waiting.timer);
    if (message.error) waiting.reject(new Error(`${waiting.method}: ${message.error.message}`));
    else waiting.resolve(message.result);
  }
}
