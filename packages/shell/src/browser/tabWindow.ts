/*
 * Represents an app window whose page sits in an ordinary browser tab. Reports from the page come
 * in through `learn`, which turns them into window state and events and leaves unknown facts to
 * the base class. Commands go out to the page over `link`, while requests that a tab cannot fulfil
 * reject with `NotPossible`. Both the page's disappearance and an ordered `close` finish in
 * `ended`.
 */
import {
  type Appearance,
  type FrameColors,
  NotPossible,
  type WindowEvents,
  type WindowOptions,
  type WindowState,
} from '../contract';
import type { EditCommand } from '../page/services';
import { type PageOwner, PageWindow } from '../pageWindow';

interface TabOwner extends PageOwner {
  readonly appearance: (now: Appearance) => void;
}

const refuse = (what: string) =>
  Promise.reject(new NotPossible(`Brenvik runs in a browser tab, which cannot be ${what}.`));

/** A window of the app in a tab of an ordinary browser. */
export class TabWindow extends PageWindow {
  isVisible = false;
  /**
   * Kept here as well, because the base class takes it only as a `PageOwner`, which does not
   * declare `appearance`.
   */
  readonly #owner: TabOwner;

  constructor(id: number, options: WindowOptions, owner: TabOwner) {
    super(id, options, owner);
    this.#owner = owner;
  }

  protected override learn(fact: string, details: unknown[]): void {
    switch (fact) {
      case '~loaded':
        this.loaded(Number(details[0]), String(details[1]));
        break;
      case '~focus':
      case '~blur':
        this.isFocused = fact === '~focus';
        this.events.emit(this.isFocused ? 'focus' : 'blur');
        break;
      // Only an exact `false` as the fifth detail makes the tab visible; a missing value counts as
      // hidden.
      case '~bounds':
        // The size of a tab is not reported, because the app would store it for its windows.
        this.isVisible = details[4] === false;
        break;
      case '~console': {
        const [level, text, source, line] = details as Parameters<WindowEvents['console']>;
        this.events.emit('console', level, text, source, line);
        break;
      }
      case '~appearance':
        this.#owner.appearance(details[0] === 'dark' ? 'dark' : 'light');
        break;
      default:
        super.learn(fact, details);
    }
  }

  setBounds = () => refuse('moved');
  setState = (state: WindowState) => (state === 'normal' ? Promise.resolve() : refuse(state));
  capture = () => refuse('photographed');
  toggleTools = () => refuse('opened for developers');
  async focus(): Promise<void> {
    // Only the user can change tabs.
  }
  async setColors(colors: FrameColors): Promise<void> {
    // Stored before the check, so the window has the new colours even while no page is connected.
    this.colors = colors;
    if (this.link.isConnected) await this.link.serve('setColors', colors);
  }
  edit(command: EditCommand): Promise<void> {
    return this.link.serve('edit', command);
  }
  reload(): Promise<void> {
    return this.link.serve('reload');
  }

  async close(): Promise<void> {
    if (!this.isOpen) return;
    this.isClosing = true;
    // The answer is not awaited and a failure is ignored, because the tab may vanish before it can
    // reply.
    if (this.link.isConnected) void this.link.serve('close').catch(() => undefined);
    await this.link.drain();
    this.ended();
  }

  ended(): void {
    // Checked again here, because the window can end while `close` waits for the link to drain.
    if (!this.isOpen) return;
    this.hasClosed();
    this.#owner.forget();
    this.events.emit('closed');
  }
}
