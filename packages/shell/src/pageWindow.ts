/*
 * Holds the state that a window with a page has under any adapter, and leaves moving, drawing and
 * closing to subclasses through abstract methods. What the app sends goes out through one
 * `PageLink`; what the page reports comes back through `learn`, which turns it into an event, a
 * call of `external` or the answer to a waiting question. `loaded` and `hasClosed` are there for
 * subclasses to tell how a load ended and that the window is gone.
 */
import type { WebSocket } from 'ws';
import type {
  Bounds,
  FrameColors,
  Off,
  PageCalls,
  ShellWindow,
  WindowEvents,
  WindowOptions,
  WindowState,
} from './contract';
import { Emitter } from './emitter';
import type { EditCommand } from './page/services';
import { type Line, PageLink } from './pageLink';

export interface PageOwner {
  readonly calls: PageCalls;
  readonly external: (address: string, window: ShellWindow) => void;
  readonly forget: () => void;
}

/** What both adapters share: the connection with the page, and the listeners of the window. */
export abstract class PageWindow implements ShellWindow {
  readonly id: number;
  readonly kind: 'window' | 'orb';
  readonly options: WindowOptions;
  readonly link: PageLink;
  isOpen = true;
  isClosing = false;
  isFocused = false;
  state: WindowState = 'normal';
  bounds: Bounds;
  colors: FrameColors;
  protected readonly events = new Emitter<WindowEvents>();
  readonly #external: PageOwner['external'];
  #hasPainted = false;
  /** Those who wait for the page to handle what was sent; each one by the number of its question. */
  readonly #unanswered = new Map<number, (hasHandled: boolean) => void>();
  /**
   * Only counts up, so a late answer cannot settle a newer question.
   */
  #lastQuestion = 0;

  constructor(id: number, options: WindowOptions, { calls, external }: PageOwner) {
    this.id = id;
    this.kind = options.kind ?? 'window';
    this.options = options;
    this.colors = options.colors;
    // Without a position x and y stay 0, since spreading `undefined` adds nothing.
    this.bounds = { x: 0, y: 0, ...options.position, ...options.size };
    this.#external = external;
    // The arrow looks `learn` up at each call, so an override in a subclass gets the reports too.
    this.link = new PageLink(this, calls, (fact, details) => this.learn(fact, details));
  }

  abstract readonly isVisible: boolean;
  abstract setBounds(bounds: Partial<Bounds>): Promise<void>;
  abstract setState(state: WindowState): Promise<void>;
  abstract setColors(colors: FrameColors): Promise<void>;
  abstract focus(): Promise<void>;
  abstract close(): Promise<void>;
  abstract reload(): Promise<void>;
  abstract edit(command: EditCommand): Promise<void>;
  abstract toggleTools(): Promise<void>;
  abstract capture(options?: { maxWidth?: number; quality?: number }): Promise<Uint8Array>;

  on<E extends keyof WindowEvents>(event: E, listener: WindowEvents[E]): Off {
    return this.events.on(event, listener);
  }

  send(channel: string, ...args: unknown[]): void {
    this.link.send(channel, args);
  }

  /** Events and this question travel on one connection, so the answer comes after the events were handled. */
  hasHandled(whenIdle = false): Promise<boolean> {
    if (!this.link.isConnected) return Promise.resolve(false);
    this.#lastQuestion += 1;
    const question = this.#lastQuestion;
    this.link.send('~ping', [question, whenIdle]);
    return new Promise((resolve) => this.#unanswered.set(question, resolve));
  }

  attach(line: Line, socket: WebSocket): void {
    // A page that connects anew knows nothing of the questions put to the one before, so those are
    // settled with false. A 'frame' line leaves them waiting.
    if (line === 'page') this.#giveUpQuestions();
    this.link.attach(line, socket);
  }

  #giveUpQuestions(): void {
    for (const answer of this.#unanswered.values()) answer(false);
    this.#unanswered.clear();
  }

  zoom(factor: number): Promise<void> {
    return this.link.serve('zoom', factor);
  }

  /** A report of the page about itself or its window. */
  protected learn(fact: string, details: unknown[]): void {
    if (fact === '~painted') {
      // `#hasPainted` is not reset by a reload, so listeners hear 'painted' once in the life of
      // the window.
      if (!this.#hasPainted) this.events.emit('painted');
      this.#hasPainted = true;
    } else if (fact === '~external') {
      this.#external(String(details[0]), this);
    } else if (fact === '~pong') {
      const question = Number(details[0]);
      // A question that was given up in the meantime is no longer in the map, and its late answer
      // is ignored.
      this.#unanswered.get(question)?.(true);
      this.#unanswered.delete(question);
    }
  }

  protected hasClosed(): void {
    this.isOpen = false;
    this.link.close();
    // Without this, callers of `hasHandled` would wait forever for a page that is gone.
    this.#giveUpQuestions();
  }

  protected loaded(status: number, address: string): void {
    // The page server answers 502 when the development server cannot be reached, hence the refused
    // connection. Other statuses from 400 up count as a missing file, so a 403 gives -6 just like
    // a 404.
    if (status === 502) this.events.emit('loadFailed', -102, 'ERR_CONNECTION_REFUSED', address);
    else if (status >= 400) this.events.emit('loadFailed', -6, 'ERR_FILE_NOT_FOUND', address);
    else this.events.emit('loaded');
  }
}
