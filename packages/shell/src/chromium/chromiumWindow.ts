import type {
  Appearance,
  Bounds,
  FrameColors,
  System,
  WindowOptions,
  WindowState,
} from '../contract';
import type { EditCommand } from '../page/services';
import { type PageOwner, PageWindow } from '../pageWindow';
import type { Session } from './protocol';
import type { X11 } from './x11';

interface BrowserBounds {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  readonly windowState: WindowState;
}
interface RemoteObject {
  readonly type: string;
  readonly value?: unknown;
  readonly description?: string;
  readonly objectId?: string;
}
export interface FileField {
  readonly mode: 'selectSingle' | 'selectMultiple';
  readonly backendNodeId: number;
}
interface ConsoleCall {
  readonly type: string;
  readonly args: readonly RemoteObject[];
  readonly stackTrace?: { readonly callFrames: readonly { url: string; lineNumber: number }[] };
}

const LEVELS: Readonly<Record<string, 'debug' | 'info' | 'warn' | 'error'>> = {
  debug: 'debug',
  verbose: 'debug',
  warning: 'warn',
  error: 'error',
  assert: 'error',
};
const CLOSE_WAIT_MS = 5000;
const MISSED_BY_HANGING = 3;

export interface WindowOwner extends PageOwner {
  readonly browser: Session;
  /** Runs before the scripts of every document in the window. */
  readonly script: string;
  readonly isDeveloping: boolean;
  readonly appearance: () => Appearance;
  readonly pick: System['pick'];
  readonly colored: (colors: FrameColors) => void;
  /** The frame page reports something about a site in the app's page. */
  readonly site: (id: number, fact: string, details: unknown[]) => void;
  readonly focused: (window: ChromiumWindow) => void;
}

export class ChromiumWindow extends PageWindow {
  /** The window's id on X11, if there is one. */
  systemId: number | undefined;
  targetId = '';
  readonly #owner: WindowOwner;
  #page: Session | undefined;
  #windowId = 0;
  #hasCrashed = false;
  #hasEnded = false;
  /** How many checks in a row the page has not answered. */
  #missedAnswers = 0;
  #toolsId: string | undefined;
  #reading: Promise<void> | undefined;
  #mustReadAgain = false;

  constructor(id: number, options: WindowOptions, owner: WindowOwner) {
    super(id, options, owner);
    this.#owner = owner;
  }

  get appearance(): Appearance {
    return this.#owner.appearance();
  }
  get isVisible(): boolean {
    return this.isOpen && this.state !== 'minimized';
  }

  /** The browser has created the window. Its page waits until the scripts are installed. */
  async install(page: Session, targetId: string): Promise<void> {
    this.targetId = targetId;
    this.attachedTo(page);
    await this.#prepare();
  }

  attachedTo(page: Session): void {
    this.#page = page;
    this.#watch(page);
  }

  async #prepare(): Promise<void> {
    await Promise.all([
      this.#ask('Page.enable'),
      this.#ask('Runtime.enable'),
      this.#ask('Log.enable'),
      this.#ask('Page.setInterceptFileChooserDialog', { enabled: true }),
      this.#ask('Page.addScriptToEvaluateOnNewDocument', { source: this.#owner.script }),
      this.showAppearance(),
      // The pages of a development server connect to it, which the policy for built pages forbids.
      this.#ask('Page.setBypassCSP', { enabled: this.#owner.isDeveloping }),
      this.#ask('Runtime.runIfWaitingForDebugger'),
    ]);
  }

  async arrange(): Promise<void> {
    const { targetId } = this;
    const { windowId, bounds } = await this.#owner.browser.send<{
      windowId: number;
      bounds: BrowserBounds;
    }>('Browser.getWindowForTarget', { targetId });
    this.#windowId = windowId;
    if (this.kind === 'window') this.#owner.colored(this.colors);
    const { position, size, maximized } = this.options;
    // The browser opens a window in the state of the last one.
    this.state = bounds.windowState;
    await this.setBounds({ ...position, ...size });
    if (maximized) await this.setState('maximized');
  }

  /** Sets properties that only X11 offers. */
  async decorate(systemId: number, x11: X11, ratio: number): Promise<void> {
    this.systemId = systemId;
    const { minimum } = this.options;
    if (minimum) {
      const size = { width: minimum.width * ratio, height: minimum.height * ratio };
      await x11.setMinimum(systemId, size);
    }
  }

  #watch(page: Session): void {
    page.on('Runtime.consoleAPICalled', (call: ConsoleCall) => this.#logged(call));
    page.on(
      'Runtime.exceptionThrown',
      ({
        exceptionDetails: { text, exception, url = '', lineNumber },
      }: {
        exceptionDetails: {
          text: string;
          exception?: RemoteObject;
          url?: string;
          lineNumber: number;
        };
      }) => {
        this.events.emit('console', 'error', exception?.description ?? text, url, lineNumber + 1);
      },
    );
    page.on(
      'Log.entryAdded',
      ({
        entry,
      }: {
        entry: { level: string; text: string; url?: string; lineNumber?: number };
      }) => {
        const { level, text, url = '', lineNumber = 0 } = entry;
        this.events.emit('console', LEVELS[level] ?? 'info', text, url, lineNumber);
      },
    );
    page.on('Page.fileChooserOpened', (field: FileField) => {
      this.chooseFor(field, page);
    });
    page.on('Page.javascriptDialogOpening', ({ type }: { type: string }) => {
      if (type === 'beforeunload') void this.#askedToClose(page);
    });
  }

  /** Shows the app's file dialog for a file field in the page, or in a site on it. */
  chooseFor({ mode, backendNodeId }: FileField, page: Session): void {
    const many = mode === 'selectMultiple';
    void this.#owner
      .pick(this, { title: 'Open', kind: 'openFile', many })
      .then((files) => files.length && page.send('DOM.setFileInputFiles', { files, backendNodeId }))
      .catch(() => undefined);
  }

  #logged({ type, args, stackTrace }: ConsoleCall): void {
    if (type === 'debug' && args[0]?.value === '~paths') {
      void this.#tellPaths(Number(args[1]?.value), args.slice(2));
      return;
    }
    const text = args.map(({ value, description }) => String(value ?? description)).join(' ');
    const { url = '', lineNumber = -1 } = stackTrace?.callFrames[0] ?? {};
    this.events.emit('console', LEVELS[type] ?? 'info', text, url, lineNumber + 1);
  }

  async #tellPaths(search: number, files: readonly RemoteObject[]): Promise<void> {
    const found = await Promise.all(
      files.map(async ({ objectId }) => {
        const info = await this.#ask<{ path: string }>('DOM.getFileInfo', { objectId }).catch(
          () => undefined, // An image of the clipboard has no file behind it.
        );
        return info?.path ?? '';
      }),
    );
    this.link.send('~paths', [search, found]);
    await this.#ask('Runtime.discardConsoleEntries').catch(() => undefined);
  }

  async #askedToClose(page: Session): Promise<void> {
    const isQuestion = !this.isClosing;
    await page.send('Page.handleJavaScriptDialog', { accept: !isQuestion }).catch(() => undefined);
    if (isQuestion && !this.events.emit('closeRequested')) await this.close();
  }

  protected override learn(fact: string, details: unknown[]): void {
    switch (fact) {
      case '~loaded':
        // The browser asks the page before closing only after the user has interacted with it, so we pretend that.
        void this.#page
          ?.evaluate('0', { userGesture: true })
          .catch(() => undefined)
          .then(() => this.loaded(Number(details[0]), String(details[1])));
        break;
      case '~focus':
      case '~blur':
        this.setFocused(fact === '~focus');
        break;
      case '~bounds':
        void this.#updateBounds();
        break;
      case '~site':
        this.#owner.site(Number(details[0]), String(details[1]), details.slice(2));
        break;
      case '~key':
        this.keyPressed(String(details[0]));
        break;
      default:
        super.learn(fact, details);
    }
  }

  setFocused(isFocused: boolean): void {
    if (this.isFocused === isFocused) return;
    this.isFocused = isFocused;
    // Without a display every window reports that it has the focus.
    if (isFocused) this.#owner.focused(this);
    this.events.emit(isFocused ? 'focus' : 'blur');
  }

  keyPressed(chord: string): void {
    this.events.emit('key', chord);
  }

  /** Reads the bounds. All moves during one reading are covered by one more reading after it. */
  #updateBounds(): Promise<void> {
    if (this.#reading) this.#mustReadAgain = true;
    this.#reading ??= this.#readBounds().finally(() => {
      this.#reading = undefined;
      if (this.#mustReadAgain) void this.#updateBounds();
      this.#mustReadAgain = false;
    });
    return this.#reading;
  }

  async #readBounds(): Promise<void> {
    const answer = await this.#owner.browser
      .send<{ bounds: BrowserBounds }>('Browser.getWindowBounds', { windowId: this.#windowId })
      .catch(() => undefined);
    if (!answer || !this.isOpen) return;
    const { left: x, top: y, width, height, windowState } = answer.bounds;
    const before = this.bounds;
    const stateBefore = this.state;
    this.state = windowState;
    // An orb is not where the browser has its window.
    if (this.kind === 'orb') return;
    this.bounds = { x, y, width, height };
    if (before.x !== x || before.y !== y) this.events.emit('moved');
    if (before.width !== width || before.height !== height) this.events.emit('resized');
    if (stateBefore === windowState) return;
    if (windowState === 'minimized') this.events.emit('minimized');
    else if (stateBefore === 'minimized') this.events.emit('restored');
  }

  async #ask<T>(method: string, params?: Record<string, unknown>, deadlineMs?: number): Promise<T> {
    if (this.#hasEnded) throw new Error('The window is closed.');
    if (!this.#page) throw new Error('The window does not answer.');
    return this.#page.send<T>(method, params, deadlineMs);
  }

  protected async requestBounds(bounds: Partial<BrowserBounds>): Promise<void> {
    const { browser } = this.#owner;
    await browser.send('Browser.setWindowBounds', { windowId: this.#windowId, bounds });
    await this.#updateBounds();
  }

  async setBounds({ x: left, y: top, width, height }: Partial<Bounds>): Promise<void> {
    if (this.state !== 'normal') await this.setState('normal');
    await this.requestBounds({ left, top, width, height });
  }
  async setState(windowState: WindowState): Promise<void> {
    // The browser can change into another state only from the normal one.
    const isNormal = this.state === 'normal' || windowState === 'normal';
    if (!isNormal) await this.requestBounds({ windowState: 'normal' });
    await this.requestBounds({ windowState });
  }

  /** Sets dark or light. Otherwise the page would get it from the browser's theme, which has the app's colours. */
  async showAppearance(): Promise<void> {
    await this.#ask('Emulation.setEmulatedMedia', {
      features: [{ name: 'prefers-color-scheme', value: this.appearance }],
    });
  }

  async setColors(colors: FrameColors): Promise<void> {
    this.colors = colors;
    if (this.kind === 'window') this.#owner.colored(colors);
    await this.link.serve('setColors', colors);
  }

  async focus(): Promise<void> {
    if (this.state === 'minimized') await this.setState('normal');
    const { targetId } = this;
    await this.#owner.browser.send('Target.activateTarget', { targetId });
  }

  async close(): Promise<void> {
    if (!this.isOpen) return;
    this.isClosing = true;
    await this.#unload();
    const { targetId } = this;
    // A browser that hangs must not keep the app from quitting, so both requests have a deadline.
    const closeTarget = (deadlineMs: number) =>
      this.#owner.browser
        .send('Target.closeTarget', { targetId }, deadlineMs)
        .catch(() => undefined);
    const closed = new Promise<boolean>((resolve) => {
      const timer = setTimeout(resolve, CLOSE_WAIT_MS, false);
      this.on('closed', () => {
        clearTimeout(timer);
        resolve(true);
      });
    });
    await closeTarget(CLOSE_WAIT_MS);
    if (await closed) return;
    // A page that hangs closes only after its process has ended.
    await this.#ask('Page.crash', {}, 1000).catch(() => undefined);
    await closeTarget(1000);
    await this.ended();
  }

  /** The browser allows a closing window half a second for its last messages, which is too little for large ones. */
  async #unload(): Promise<void> {
    if (!this.#page || this.#hasCrashed || !this.link.isConnected) return;
    const late = new Promise<void>((resolve) => setTimeout(resolve, CLOSE_WAIT_MS).unref());
    await Promise.race([this.link.serve('unload').catch(() => undefined), late]);
  }

  async ended(): Promise<void> {
    if (this.#hasEnded) return;
    this.#hasEnded = true;
    await this.link.drain();
    this.hasClosed();
    this.#owner.forget();
    this.events.emit('closed');
  }

  /**
   * Called at regular intervals. The browser itself lets the user close a window whose page hangs, but not while we are
   * attached to the page. So we detach from a page that hangs, until it answers again.
   */
  checkPage(): void {
    if (!this.link.isConnected || this.isClosing) return;
    this.#missedAnswers += 1;
    if (this.#missedAnswers === MISSED_BY_HANGING) void this.#detach();
    if (this.#missedAnswers > 1) return;
    void this.hasHandled().then(() => {
      this.#missedAnswers = 0;
      if (this.#page || !this.isOpen || this.#hasCrashed) return;
      void this.#attachAgain()
        .then(() => this.#prepare())
        .catch(() => undefined);
    });
  }

  async #detach(): Promise<void> {
    const sessionId = this.#page?.id;
    this.#page = undefined;
    await this.#owner.browser.send('Target.detachFromTarget', { sessionId }).catch(() => undefined);
  }

  /** The browser first announces the new session, for `attachedTo`, and then answers. */
  async #attachAgain(): Promise<void> {
    const { targetId } = this;
    await this.#owner.browser.send('Target.attachToTarget', { targetId, flatten: true });
  }

  crashed(): void {
    this.#hasCrashed = true;
    this.link.close();
    this.events.emit('gone', 'crashed');
  }

  async reload(): Promise<void> {
    if (!this.#hasCrashed) {
      await this.link.serve('reload');
      return;
    }
    if (!this.#page) {
      await this.#attachAgain();
      // Scripts can be installed only in a running page process, which this first reload starts.
      await this.#ask('Page.reload');
      await this.#prepare();
    }
    await this.#ask('Page.reload');
    this.#hasCrashed = false;
  }

  async clearCaches(): Promise<void> {
    await this.#ask('Network.clearBrowserCache');
  }

  async edit(command: EditCommand): Promise<void> {
    await this.#ask('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] });
    await this.#ask('Input.dispatchKeyEvent', { type: 'keyUp' });
  }

  async toggleTools(): Promise<void> {
    const { browser } = this.#owner;
    const open = this.#toolsId;
    this.#toolsId = undefined;
    if (open) {
      const closed = browser.send('Target.closeTarget', { targetId: open });
      // If the user has closed the tools meanwhile, they open again.
      if (await closed.then(() => true).catch(() => false)) return;
    }
    const { targetId } = this;
    const tools = await browser.send<{ targetId: string }>('Target.openDevTools', { targetId });
    this.#toolsId = tools.targetId;
  }

  async capture({ maxWidth = Number.POSITIVE_INFINITY, quality = 80 } = {}): Promise<Uint8Array> {
    const size = await this.#page?.evaluate<[number, number, number]>(
      '[innerWidth, innerHeight, devicePixelRatio]',
    );
    const [width = 0, height = 0, ratio = 1] = size ?? [];
    const scale = Math.min(1, maxWidth / (width * ratio));
    const { data } = await this.#ask<{ data: string }>('Page.captureScreenshot', {
      format: 'jpeg',
      quality,
      ...(scale < 1 && { clip: { x: 0, y: 0, width, height, scale } }),
    });
    return Buffer.from(data, 'base64');
  }
}
