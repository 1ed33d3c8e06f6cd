import {
  type Appearance,
  type Bounds,
  type FrameColors,
  NotPossible,
  type Off,
  type PageCalls,
  type ShellWindow,
  type WindowEvents,
  type WindowOptions,
  type WindowState,
} from '../contract';
import { Emitter } from '../emitter';
import type { EditCommand } from '../page/services';
import { PageLink } from '../pageLink';

export interface TabOwner {
  readonly calls: PageCalls;
  readonly appearance: (now: Appearance) => void;
  readonly external: (address: string, window: ShellWindow) => void;
  readonly forget: () => void;
}

const refuse = (what: string) =>
  Promise.reject(new NotPossible(`Brenvik runs in a browser tab, which cannot be ${what}.`));

/** A window of the app, shown by whichever tab has its link. */
export class TabWindow implements ShellWindow {
  readonly id: number;
  readonly kind: 'window' | 'orb';
  readonly options: WindowOptions;
  readonly link: PageLink;
  isOpen = true;
  isFocused = false;
  isVisible = false;
  state: WindowState = 'normal';
  readonly bounds: Bounds;
  colors: FrameColors;
  readonly #events = new Emitter<WindowEvents>();
  readonly #owner: TabOwner;
  #hasPainted = false;

  constructor(id: number, options: WindowOptions, owner: TabOwner) {
    this.id = id;
    this.kind = options.kind ?? 'window';
    this.options = options;
    this.colors = options.colors;
    this.bounds = { x: 0, y: 0, ...options.position, ...options.size };
    this.#owner = owner;
    this.link = new PageLink(this, owner.calls, (fact, details) => this.#learn(fact, details));
  }

  get backlog(): number {
    return this.link.backlog;
  }

  on<E extends keyof WindowEvents>(event: E, listener: WindowEvents[E]): Off {
    return this.#events.on(event, listener);
  }

  #learn(fact: string, details: unknown[]): void {
    switch (fact) {
      case '~painted':
        if (!this.#hasPainted) this.#events.emit('painted');
        this.#hasPainted = true;
        break;
      case '~loaded':
        if (Number(details[0]) < 400) this.#events.emit('loaded');
        else this.#events.emit('loadFailed', -6, 'ERR_FILE_NOT_FOUND', String(details[1]));
        break;
      case '~focus':
      case '~blur':
        this.isFocused = fact === '~focus';
        this.#events.emit(this.isFocused ? 'focus' : 'blur');
        break;
      case '~placed':
        // Only whether it is seen. The size of a tab is the browser's, and the app would keep it for its windows.
        this.isVisible = details[4] === false;
        break;
      case '~console': {
        const [level, text, source, line] = details as Parameters<WindowEvents['console']>;
        this.#events.emit('console', level, text, source, line);
        break;
      }
      case '~appearance':
        this.#owner.appearance(details[0] === 'dark' ? 'dark' : 'light');
        break;
      case '~external':
        this.#owner.external(String(details[0]), this);
        break;
    }
  }

  place = () => refuse('moved');
  setState = (state: WindowState) => (state === 'normal' ? Promise.resolve() : refuse(state));
  capture = () => refuse('photographed');
  toggleTools = () => refuse('opened for developers');
  async focus(): Promise<void> {
    // Only the user changes tabs.
  }
  async setColors(colors: FrameColors): Promise<void> {
    this.colors = colors;
    if (this.link.isConnected) await this.link.serve('setColors', colors);
  }
  zoom(factor: number): Promise<void> {
    return this.link.serve('zoom', factor);
  }
  edit(command: EditCommand): Promise<void> {
    return this.link.serve('edit', command);
  }
  reload(): Promise<void> {
    return this.link.serve('reload');
  }
  send(channel: string, ...args: unknown[]): void {
    this.link.send(channel, args);
  }

  async close(): Promise<void> {
    if (!this.isOpen) return;
    if (this.link.isConnected) void this.link.serve('close').catch(() => undefined);
    await this.link.drain();
    this.ended();
  }

  ended(): void {
    if (!this.isOpen) return;
    this.isOpen = false;
    this.link.close();
    this.#owner.forget();
    this.#events.emit('closed');
  }
}
