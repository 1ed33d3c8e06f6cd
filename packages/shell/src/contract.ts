/**
 * The interface of the desktop layer. It has two adapters: `chromium` opens real windows with an installed browser, and
 * `browser` shows the same pages in ordinary tabs. What an adapter cannot do fails with `NotPossible`.
 */

export type Off = () => void;
export interface Size {
  readonly width: number;
  readonly height: number;
}
export interface Bounds extends Size {
  readonly x: number;
  readonly y: number;
}
export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';
export type Appearance = 'light' | 'dark';

/** The adapter cannot do this. `message` is a sentence for the user. */
export class NotPossible extends Error {
  override readonly name = 'NotPossible';
}

/** The colours of the frame and of the window buttons drawn over the page's header. */
export interface FrameColors {
  readonly background: string;
  readonly symbol: string;
}

export interface PageSource {
  /** Address below the page server, with its query: "/index.html?theme=dark". */
  readonly path: string;
}

/** Handles the messages of the pages. A rejected promise reaches the page as an error with the same message. */
export interface PageCalls {
  /** `shell.request`: one answer or one error. */
  request(window: ShellWindow, channel: string, args: unknown[]): Promise<unknown>;
  /** The JSON of an answer that has it at hand already, in parts. */
  jsonOf?(answer: unknown): readonly Uint8Array[] | undefined;
  /** `shell.send`: no answer. */
  message(window: ShellWindow, channel: string, args: unknown[]): void;
  /** `shell.sendSync`: the page waits, also while it unloads. */
  sync(window: ShellWindow, channel: string, args: unknown[]): unknown;
}

export interface ShellOptions {
  readonly name: string;
  /** The user-data folder: profile, secrets of the shell (mode 600), `debug-port`. */
  readonly dataDir: string;
  /** A PNG file. */
  readonly icon: string;
  /** Folder of the built pages, or the address of a development page server. */
  readonly pages: { readonly dir: string } | { readonly devServer: string };
  /** Script text that installs the page bridge; it runs before a page's own scripts and finds the transport as `shell` (see `PageShell`). */
  readonly preload: string;
  readonly calls: PageCalls;
  /** Used if the desktop has no dialogs of its own. */
  readonly dialogs: PageDialogs;
  readonly headless?: boolean;
  /** 0 picks a free port; its number is written to the file `debug-port` in `dataDir`. */
  readonly remoteDebuggingPort?: number;
  readonly log?: (line: string) => void;
}

export interface WindowOptions {
  readonly page: PageSource;
  /** Left out: the shell places the window. */
  readonly position?: { readonly x: number; readonly y: number };
  readonly size: Size;
  readonly minimum?: Size;
  /** Only for orbs, which can be resized up to there. */
  readonly maximum?: Size;
  readonly colors: FrameColors;
  readonly maximized?: boolean;
  /**
   * "orb": small, round, above all other windows, and never with the focus. Its page names the radius in `data-outline`.
   * Fails with `NotPossible` where the desktop has no such windows.
   */
  readonly kind?: 'window' | 'orb';
}

export interface WindowEvents {
  /** The page has painted for the first time. */
  painted: () => void;
  focus: () => void;
  blur: () => void;
  moved: () => void;
  resized: () => void;
  minimized: () => void;
  restored: () => void;
  /** The user wants to close it. With a listener the window stays until `close()` is called. */
  closeRequested: () => void;
  closed: () => void;
  /** A key that the shell keeps from the browser: "Ctrl+R", "F5", "Ctrl+Shift+N". */
  key: (chord: string) => void;
  console: (
    level: 'debug' | 'info' | 'warn' | 'error',
    text: string,
    source: string,
    line: number,
  ) => void;
  loadFailed: (code: number, description: string, address: string) => void;
  /** The page process ended; the shell can `reload()`. */
  gone: (reason: string) => void;
  /** The page loaded a new document. */
  loaded: () => void;
}

export interface ShellWindow {
  /** The page's id: positive, never used twice in a run. */
  readonly id: number;
  readonly kind: 'window' | 'orb';
  readonly isOpen: boolean;
  /** `close()` was called; the page still saves what it has to. */
  readonly isClosing: boolean;
  /** As last reported; the adapters keep them current. */
  readonly isFocused: boolean;
  readonly isVisible: boolean;
  readonly state: WindowState;
  readonly bounds: Bounds;
  setBounds(bounds: Partial<Bounds>): Promise<void>;
  setState(state: WindowState): Promise<void>;
  setColors(colors: FrameColors): Promise<void>;
  focus(): Promise<void>;
  /** Closes without another question. The page's unload handlers run. */
  close(): Promise<void>;
  reload(): Promise<void>;
  /** The page's zoom factor, 1 = 100 %. */
  zoom(factor: number): Promise<void>;
  /** The platform's edit commands on the page. */
  edit(command: 'copy' | 'cut' | 'paste' | 'selectAll' | 'undo' | 'redo'): Promise<void>;
  /** Opens the browser's tools for developers on this window, or closes them. */
  toggleTools(): Promise<void>;
  /** A picture of the page as JPEG. */
  capture(options?: { readonly maxWidth?: number; readonly quality?: number }): Promise<Uint8Array>;
  /** An event for the page. Order per window is kept. */
  send(channel: string, ...args: unknown[]): void;
  /**
   * Whether the page has handled all events sent so far. False: it was loaded again or closed first. Senders of floods
   * ask for an answer `whenIdle`, so that keys and drawing come first.
   */
  hasHandled(whenIdle?: boolean): Promise<boolean>;
  on<E extends keyof WindowEvents>(event: E, listener: WindowEvents[E]): Off;
}

export interface FileDialog {
  readonly title: string;
  /** "newFolder": the path of a folder to create; it may exist. */
  readonly kind: 'openFile' | 'openFolder' | 'newFolder' | 'save';
  readonly many?: boolean;
  readonly buttonLabel?: string;
  /** Folder or file that the dialog starts with. */
  readonly startAt?: string;
  readonly filters?: readonly { readonly name: string; readonly extensions: readonly string[] }[];
}

export interface Question {
  readonly title: string;
  readonly message: string;
  readonly detail?: string;
  readonly buttons: readonly string[];
  /** The button that Escape and closing stand for. */
  readonly cancel: number;
}

/** One folder, for a page to choose in. */
export interface Listing {
  readonly title: string;
  readonly button: string;
  readonly kind: FileDialog['kind'];
  readonly many: boolean;
  readonly folder: string;
  readonly folders: readonly string[];
  readonly files: readonly string[];
  /** The proposed name of what is saved or created. */
  readonly name: string;
  readonly problem: string;
}
/** Another folder to look into, or the chosen names in this one. */
export type Choice = { readonly go: string } | { readonly names: readonly string[] } | null;

export interface PageDialogs {
  ask(window: ShellWindow, question: Question): Promise<number>;
  choose(window: ShellWindow, listing: Listing): Promise<Choice>;
}

export interface ClipboardImage extends Size {
  readonly png: Uint8Array;
}

export interface System {
  /** Chosen paths; empty when the user cancelled. */
  pick(window: ShellWindow | undefined, dialog: FileDialog): Promise<readonly string[]>;
  ask(window: ShellWindow | undefined, question: Question): Promise<number>;
  readText(): Promise<string>;
  writeText(text: string): Promise<void>;
  readImage(): Promise<ClipboardImage | undefined>;
  /** The picture encoded anew; `quality` counts to 100. */
  toJpeg(png: Uint8Array, quality: number): Promise<Uint8Array>;
  /** Opens an address or a file with the program the user has for it. */
  openExternal(target: string): Promise<void>;
  /** Shows a file in the file manager. */
  reveal(path: string): Promise<void>;
  trash(path: string): Promise<void>;
  notify(
    notice: { readonly title: string; readonly body: string },
    clicked: () => void,
  ): Promise<void>;
  beep(): void;
  /** The computer does not go to sleep by itself until the answered function is called. */
  stayAwake(reason: string): Off;
  workAreas(): Promise<readonly Bounds[]>;
  appearance(): Appearance;
  onAppearance(listener: (appearance: Appearance) => void): Off;
}

export interface ShellEvents {
  /** A page wants an address outside the app: a new window, a link that leads away. */
  external: (address: string, window: ShellWindow | undefined) => void;
  /** The shell has ended unexpectedly. */
  died: (reason: string) => void;
}

/** A cookie as the browser keeps it, without its value. */
export interface SiteCookie {
  readonly name: string;
  readonly domain: string;
  readonly path: string;
  readonly secure: boolean;
  readonly httpOnly: boolean;
  readonly session: boolean;
  /** In milliseconds since 1970. */
  readonly expires?: number;
  /** "lax" */
  readonly sameSite?: string;
}

export interface SiteOptions {
  /** The name of its storage, which is kept and which no window of the app shares. */
  readonly storage: string;
  /**
   * Asked before the request for a document of the main frame leaves, unless `load`, `go` or `reload` started it. A
   * redirect is always asked about.
   */
  mayLoad(address: string, cause: 'page' | 'redirect'): boolean;
  /** Whether a document at this address may use "fullscreen", "clipboard-read" or the like. */
  mayUse(permission: string, address: string): boolean;
}

export interface SiteEvents {
  /** Another address, title or history, or it started or stopped loading. */
  changed: () => void;
  /** The main frame starts to load another document, or moves within the same one. */
  loading: (address: string, isSameDocument: boolean) => void;
  /** It has loaded, failed or stopped. */
  stopped: () => void;
  /** The site wants a new window, which it never gets. */
  newWindow: (address: string) => void;
  /** The user pressed a key or a button on the site, or tapped on it. Scripts cannot cause this. */
  input: () => void;
  console: (level: 'warn' | 'error', text: string, source: string, line: number) => void;
  /**
   * A request was refused with a status, or failed with an error such as "ERR_CONNECTION_REFUSED". Its method is unknown when
   * it was sent while the page was loading.
   */
  requestFailed: (address: string, outcome: number | string, method: string | undefined) => void;
  /** Its process ended. Loading an address brings it back. */
  gone: () => void;
  /** It was closed, or the page that held it was loaded again or closed. */
  closed: () => void;
}

export interface SiteHistory {
  readonly addresses: readonly string[];
  readonly position: number;
}

/**
 * A site that lies in a window's page, below menus and dialogs. It covers the element with the CSS anchor name `--site`;
 * without one it is where it was placed last. It keeps running while it is hidden.
 */
export interface Site {
  readonly window: ShellWindow;
  readonly isOpen: boolean;
  /** As the browser knows it, whatever the page says. */
  readonly address: string;
  readonly title: string;
  readonly isLoading: boolean;
  readonly history: SiteHistory;
  /** Resolves when the page has loaded, and fails with the browser's error text. */
  load(address: string): Promise<void>;
  /** Moves in the history: -1 is back. */
  go(steps: number): Promise<void>;
  reload(): Promise<void>;
  stop(): Promise<void>;
  /** While it is on, `mayLoad` is asked. The browser then takes longer for every request of the site. */
  guard(isOn: boolean): Promise<void>;
  /** In points of the window. Without bounds it is hidden. */
  place(bounds: Bounds | undefined): Promise<void>;
  /**
   * The value of an expression, run in the site's document as if the user had acted. Promises are awaited. The script has
   * a world of its own, so the site cannot have replaced what it uses.
   */
  run<T>(expression: string): Promise<T>;
  /** What is visible of it, as JPEG. Works also while it is hidden. */
  capture(options?: { readonly maxWidth?: number; readonly quality?: number }): Promise<Uint8Array>;
  /** The cookies for its address. */
  cookies(): Promise<readonly SiteCookie[]>;
  /** Removes everything that is stored for its origin. */
  clearStorage(): Promise<void>;
  /** Opens the browser's tools for developers for it, as a site that covers the element with the name `--site-tools`. */
  inspect(): Promise<Site>;
  close(): Promise<void>;
  on<E extends keyof SiteEvents>(event: E, listener: SiteEvents[E]): Off;
}

export interface Shell {
  readonly adapter: 'chromium' | 'browser';
  readonly windows: Iterable<ShellWindow>;
  readonly system: System;
  /** A link to the app for an ordinary browser, valid once. Only the `browser` adapter has it. */
  readonly address?: string;
  open(options: WindowOptions): Promise<ShellWindow>;
  /** Opens an empty site in the page of a window, hidden. Only the `chromium` adapter can embed sites. */
  openSite?(window: ShellWindow, options: SiteOptions): Promise<Site>;
  on<E extends keyof ShellEvents>(event: E, listener: ShellEvents[E]): Off;
  /** Clears the browser's HTTP and code caches. */
  clearCaches(): Promise<void>;
  quit(): Promise<void>;
}

/** The transport below the page bridge. Only the preload script gets it. */
export interface PageShell {
  readonly platform: string;
  /** False in a tab of an ordinary browser, which may run on another computer. */
  readonly isDesktop: boolean;
  request(channel: string, args: readonly unknown[]): Promise<unknown>;
  send(channel: string, args: readonly unknown[]): void;
  /** Left out: every channel leads somewhere. Else the page gets no methods for the others. */
  offers?(channel: string): boolean;
  /** Blocks the page; throws when no answer comes. */
  sendSync(channel: string, args: readonly unknown[]): unknown;
  on(channel: string, listener: (...args: unknown[]) => void): Off;
  /** The real path of a dropped, pasted or picked file, "" when it has none. Known by the time the page's own handler sees the file. */
  pathOf(file: File): string;
  getZoom(): number;
  setZoom(factor: number): void;
}

/** Another start of the app while this one runs. */
export interface Launch {
  readonly argv: readonly string[];
  readonly cwd: string;
}
export interface InstanceLock {
  /**
   * Takes over the other starts, and answers each with a sentence for its user. Until there is a listener, other
   * starts wait.
   */
  onLaunch(listener: (launch: Launch) => string): void;
  /** From now on other starts wait for the end of this process; then one of them runs itself. */
  holdLaunches(): void;
  release(): Promise<void>;
}
/** The lock belongs to `dataDir`. A text is the answer of the running instance, which has taken over this start. */
export type TakeInstanceLock = (dataDir: string, launch: Launch) => Promise<InstanceLock | string>;
