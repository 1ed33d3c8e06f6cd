/*
 * Opens the app's windows by bringing together what arrives separately: the object made here, the
 * page that the browser reports, and on X11 the window of the system. `open` puts requests in a
 * queue; each gets a number and a key, and the launched address carries the number. `attached`
 * finds the waiting entry by it and hands over the session, after which scripts are installed and
 * the window is arranged. `browser` must be set before the first `open`.
 */
import { randomBytes } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import { NotPossible, type ShellOptions, type ShellWindow, type WindowOptions } from '../contract';
import { windowScript } from '../page/scripts';
import type { BrowserProcess } from './browserProcess';
import { ChromiumWindow, type WindowOwner } from './chromiumWindow';
import type { Launcher } from './launcher';
import type { TargetInfo } from './openSites';
import { OrbWindow } from './orbWindow';
import type { Pipe, Session } from './protocol';
import { readScreens } from './screens';

import { within } from './within';
import type { X11 } from './x11';

const OPEN_DEADLINE_MS = 20_000;
const ORB_DEADLINE_MS = 1000;

/** What must be there before a window can open. */
interface ReadyBrowser {
  readonly process: BrowserProcess;
  readonly launcher: Launcher;
  readonly x11: X11 | undefined;
}

/** What the windows need of the shell. */
type Surroundings = Pick<WindowOwner, 'appearance' | 'pick' | 'colored' | 'site'> & {
  readonly external: (address: string, window: ShellWindow | undefined) => void;
};

interface Opened {
  readonly window: ChromiumWindow;
  /** A secret of the window's scripts, by which its sockets are recognised. */
  readonly key: string;
  /** Takes the page that the browser has created for the window. Undefined after that. */
  attach: ((page: Session, targetId: string) => void) | undefined;
  /** Resolves when the scripts are installed. */
  readonly installed: Promise<void>;
  /** Resolves when the caller of `open` has the window. */
  readonly ready: Promise<void>;
}

/** Opens the windows of the app and knows those that are open. */
export class OpenWindows {
  browser: ReadyBrowser | undefined;
  readonly #options: ShellOptions;
  readonly #host: string;
  readonly #around: Surroundings;
  readonly #opened = new Map<number, Opened>();
  #lastId = 0;
  /**
   * The end of the queue. It never rejects, so a window that failed does not block the next one.
   */
  #opening: Promise<unknown> = Promise.resolve();

  constructor(options: ShellOptions, host: string, around: Surroundings) {
    this.#options = options;
    this.#host = host;
    this.#around = around;
  }

  get all(): readonly ChromiumWindow[] {
    return [...this.#opened.values()].map(({ window }) => window);
  }
  /**
   * Numbers start at 1, so a missing id, taken as 0, finds nothing.
   */
  get(id = 0): Opened | undefined {
    return this.#opened.get(id);
  }
  byKey(key: string): Opened | undefined {
    return [...this.#opened.values()].find((opened) => opened.key === key);
  }
  /** The one that the user is most likely looking at. */
  get current(): ChromiumWindow {
    // Without a focused window it is the one opened first, because the map keeps the order of
    // insertion.
    const window = this.all.find(({ isFocused }) => isFocused) ?? this.all[0];
    if (!window) throw new NotPossible('No window is open for this.');
    return window;
  }

  /** The browser has created a page or attached us to one again. */
  async attached(pipe: Pipe, sessionId: string, { type, url, targetId }: TargetInfo) {
    const session = pipe.session(sessionId);
    if (type !== 'page' && type !== 'app') {
      // Lets a worker or frame go on that was halted at its start. Without this it would stand
      // still.
      await session.send('Runtime.runIfWaitingForDebugger').catch(() => undefined);
      return;
    }
    // A known page keeps its window and merely gets a new session. This must come before the
    // search by number, where a used entry no longer has an `attach` and the page would be closed.
    const again = this.all.find((window) => window.targetId === targetId);
    if (again) {
      again.attachedTo(session);
      return;
    }
    // An address that ends in `/~shell/frame?window=3` gives 3. Others give NaN, which finds no
    // entry.
    const opened = this.get(Number(/\/~shell\/frame\?window=(\d+)$/.exec(url)?.[1]));
    if (opened?.attach) {
      opened.attach(session, targetId);
      opened.attach = undefined;
      return;
    }
    // We did not open this window. A page wanted to open an address outside the app.
    if (/^https?:/.test(url)) this.#around.external(url, undefined);
    await pipe.browser.send('Target.closeTarget', { targetId }).catch(() => undefined);
  }

  open(options: WindowOptions): Promise<ChromiumWindow> {
    // One after the other, because a new window on X11 is found by comparing with the known ones.
    const opened = this.#opening.then(() =>
      options.kind === 'orb' ? this.#openOrb(options) : this.#openNext(options),
    );
    // The queue also waits for the decoration, although the caller does not: until it is done, the
    // system window of this one is unknown and could be taken for that of the next. Orbs skip it,
    // because `#openOrb` has found theirs.
    this.#opening = opened
      .then((window) => (window.kind === 'window' ? this.#decorate(window) : undefined))
      // The window works without these extras.
      .catch(() => undefined);
    return opened;
  }

  async #openOrb(options: WindowOptions): Promise<ChromiumWindow> {
    const { x11 } = this.browser ?? {};
    // The orb needs the system id of a window that is already open, so it cannot be the first one.
    const sibling = this.all.find(({ systemId }) => systemId)?.systemId;
    if (!x11 || !sibling) throw new NotPossible('This desktop shows no small round windows.');
    // The middle is reckoned from the largest size the orb may take: a maximum of 300 by 300 gives
    // 150 and 150.
    const { width, height } = options.maximum ?? options.size;
    const middle = [Math.round(width / 2), Math.round(height / 2)] as const;
    // Begins before the launch, so that the orb's system window cannot appear unnoticed.
    const { taken, stop } = x11.takeNext(sibling, middle);
    try {
      const window = await this.#openNext(options);
      window.on('closed', stop);
      const systemId = await within(ORB_DEADLINE_MS, taken, 'Finding the orb');
      const ratio = await this.#pixelRatio();
      if (window instanceof OrbWindow) window.taken(systemId, x11, ratio);
      return window;
    } catch (error) {
      stop();
      throw error;
    }
  }

  async #openNext(options: WindowOptions): Promise<ChromiumWindow> {
    if (!this.browser) throw new Error('The browser is not running.');
    const { process: browser, launcher } = this.browser;
    this.#lastId += 1;
    const id = this.#lastId;
    // The scripts send this key in the address of their socket, by which `byKey` finds the window
    // again.
    const key = randomBytes(16).toString('hex');
    const isDeveloping = 'devServer' in this.#options.pages;
    const script = windowScript(
      {
        page: options.page.path,
        socketAddress: `ws://${this.#host}/~shell/socket?key=${key}`,
        platform: process.platform,
        isDesktop: true,
        findsPaths: true,
        isDeveloping,
        hasControls: !this.#options.headless && launcher.drawsControls,
        ...(options.kind === 'orb' && { pageSize: options.size }),
      },
      this.#options.preload,
    );
    const Kind = options.kind === 'orb' ? OrbWindow : ChromiumWindow;
    const window = new Kind(id, options, {
      ...this.#around,
      browser: browser.pipe.browser,
      calls: this.#options.calls,
      script,
      isDeveloping,
      // At most one window should count as focused, so the others lose it at once, without waiting
      // for their own events.
      focused: () => {
        for (const other of this.all) if (other !== window) other.setFocused(false);
      },
      forget: () => this.#opened.delete(id),
    });

    // Takes the resolver out of the promise, so that `attached` can call it when the browser
    // reports the page.
    let attach: Opened['attach'];
    const attached = new Promise<[Session, string]>((resolve) => {
      attach = (page, targetId) => resolve([page, targetId]);
    });
    const installed = attached.then(([page, targetId]) => window.install(page, targetId));
    const launched = launcher.launch(`${launcher.origin}/~shell/frame?window=${id}`);
    // Arranging needs the installed scripts, while the launch runs alongside. The window is
    // finished when both are.
    const arranged = Promise.all([launched, installed.then(() => window.arrange())]);
    const never = () => undefined;
    // Waits one turn of the event loop. By then the promise callbacks of the caller have run, so
    // it holds the window before anything that awaits `ready` goes on.
    const nextTurn = () => new Promise<void>((resolve) => setImmediate(resolve));
    // Whoever waits for `installed` or `ready` is released even after a failure. The error itself
    // reaches the caller of `open` through `arranged`.
    const opened: Opened = {
      window,
      key,
      attach,
      installed: installed.catch(never),
      ready: arranged.then(nextTurn).catch(never),
    };
    // No `await` may stand between the launch and this line. Otherwise the page could be reported
    // before its entry exists, and `attached` would close it as a foreign one.
    this.#opened.set(id, opened);
    try {
      await within(OPEN_DEADLINE_MS, arranged, 'Opening a window');
    } catch (error) {
      // A page that still comes after the deadline finds no `attach` and is closed.
      opened.attach = undefined;
      await window.ended();
      throw error;
    }
    return window;
  }

  /**
   * Takes the ratio of the first screen, or 1 if none is known.
   */
  async #pixelRatio(): Promise<number> {
    const [screen] = this.browser ? await readScreens(this.browser.process.pipe.browser) : [];
    return screen?.devicePixelRatio ?? 1;
  }

  /**
   * The system window may appear later than its page, so this looks up to 50 times with pauses of
   * 20 ms, about a second in pauses alone. The first window of the browser process that belongs to
   * no known one is taken as the new one, which holds only because windows open one after the
   * other. If none turns up, the window stays undecorated.
   */
  async #decorate(window: ChromiumWindow): Promise<void> {
    const { process: browser, x11 } = this.browser ?? {};
    if (!x11 || !browser?.pid) return;
    for (let attempt = 0; attempt < 50 && window.isOpen; attempt += 1) {
      const known = this.all.map(({ systemId }) => systemId);
      const found = (await x11.windowsOf(browser.pid)).find((id) => !known.includes(id));
      if (found) {
        await window.decorate(found, x11, await this.#pixelRatio());
        return;
      }
      await pause(20);
    }
  }
}
