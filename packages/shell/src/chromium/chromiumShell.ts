import { randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import {
  type Appearance,
  type Bounds,
  type FrameColors,
  NotPossible,
  type Off,
  type Shell,
  type ShellEvents,
  type ShellOptions,
  type ShellWindow,
  type WindowOptions,
} from '../contract';
import { Emitter } from '../emitter';
import { readIcon } from '../icon';
import { hostHtml } from '../page/hostPage';
import { windowScript, workerScript } from '../page/scripts';
import { answerEarly } from '../pageLink';
import { type PageServer, startPageServer } from '../pageServer';
import { readAppearance, watchAppearance } from '../system/appearance';
import { createSystem, type WatchedSystem } from '../system/system';
import { appManifest, setPermissions } from './appManifest';
import { type BrowserProcess, lackOfRoom, startBrowser } from './browserProcess';
import { ChromiumWindow } from './chromiumWindow';
import { openDebugPort } from './debugPort';
import { findChromium } from './findChromium';
import { frameEnvironment, saveFrameTheme } from './frameTheme';
import { watchForHanging } from './hangWatch';
import type { Session } from './protocol';
import { isolatedOrigin, ROADS, type Road, type RoadName, takeRoad } from './roads';
import { type SiteView, SiteViews, type TargetInfo } from './siteView';
import { within } from './within';
import { X11 } from './x11';

const FEATURES = [
  'IsolatedWebApps',
  'IsolatedWebAppDevMode',
  'DesktopPWAsAdditionalWindowingControls',
  'DesktopPWAsAdditionalWindowingControlsOnMove',
  'DesktopPWAsWindowControlsOverlayWithNoToggle',
];
const FLAGS = [
  '--remote-debugging-pipe',
  '--no-startup-window',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-default-apps',
  '--disable-pinch',
  '--autoplay-policy=no-user-gesture-required',
  '--password-store=basic',
  // Without a graphics card there is no WebGL otherwise.
  '--enable-unsafe-swiftshader',
  `--enable-features=${FEATURES.join(',')}`,
  '--disable-features=Translate',
];

const OPEN_DEADLINE_MS = 20_000;

interface ScreenInfo {
  readonly availLeft: number;
  readonly availTop: number;
  readonly availWidth: number;
  readonly availHeight: number;
  readonly devicePixelRatio: number;
}

/** The host name is a secret: only our browser maps it to the page server, which answers to no other. */
function secretHost(dataDir: string): string {
  const file = join(dataDir, 'page-host');
  try {
    const known = readFileSync(file, 'utf8');
    if (/^[0-9a-f]{32}\.localhost$/.test(known)) return known;
  } catch {
    // The first start.
  }
  const host = `${randomBytes(16).toString('hex')}.localhost`;
  writeFileSync(file, host, { mode: 0o600 });
  return host;
}

export async function startChromiumShell(
  options: ShellOptions,
  roads: readonly RoadName[] = ROADS,
): Promise<Shell> {
  const program = findChromium();
  if (!program) throw new Error('No Chromium was found on this computer.');
  mkdirSync(join(options.dataDir, 'browser'), { recursive: true, mode: 0o700 });
  const shell = new ChromiumShell(options, secretHost(options.dataDir), roads);
  await shell.start(program);
  return shell;
}

class ChromiumShell implements Shell {
  readonly adapter = 'chromium';
  readonly system: WatchedSystem;
  webViews: Iterable<SiteView> = [];
  readonly #options: ShellOptions;
  readonly #host: string;
  readonly #roads: readonly RoadName[];
  readonly #events = new Emitter<ShellEvents>();
  readonly #windows = new Map<number, ChromiumWindow>();
  /** Each window's sockets name a key that only its own scripts know. */
  readonly #byKey = new Map<string, ChromiumWindow>();
  readonly #launching = new Map<number, (page: Session, targetId: string) => void>();
  /** Per window: its scripts are in place; whoever opened it has it. */
  readonly #installed = new Map<number, Promise<void>>();
  readonly #ready = new Map<number, Promise<void>>();
  #server: PageServer | undefined;
  #process: BrowserProcess | undefined;
  #road: Road | undefined;
  #roadName: RoadName = 'isolated';
  #x11: X11 | undefined;
  #lastId = 0;
  #savedBackground = '';
  #stopWatching: Off = () => {};
  #closeDebugPort: Off = () => {};
  #stopPings: Off = () => {};
  #isQuitting = false;
  #opening: Promise<unknown> = Promise.resolve();

  constructor(options: ShellOptions, host: string, roads: readonly RoadName[]) {
    this.#roads = roads;
    this.#options = options;
    this.#host = host;
    const chromiumWindow = (window: ShellWindow | undefined) => this.#windows.get(window?.id ?? 0);
    this.system = createSystem(
      {
        systemIdOf: (window) => chromiumWindow(window)?.systemId,
        serve: (asker, name, ...args) =>
          (chromiumWindow(asker) ?? this.#currentWindow()).link.serve(name, ...args),
        workAreas: () => this.#workAreas(),
        hasDisplay: !options.headless,
      },
      'light',
    );
  }

  /** What the browser keeps stays apart from what the app keeps. */
  get #profile(): string {
    return join(this.#options.dataDir, 'browser');
  }
  get #address(): string {
    return `http://${this.#host}`;
  }
  get windows(): Iterable<ChromiumWindow> {
    return this.#windows.values();
  }
  get #browser(): Session {
    if (!this.#process) throw new Error('The browser is not running.');
    return this.#process.pipe.browser;
  }

  on<E extends keyof ShellEvents>(event: E, listener: ShellEvents[E]) {
    return this.#events.on(event, listener);
  }

  async start(program: string): Promise<void> {
    const { headless, remoteDebuggingPort, pages } = this.#options;
    const profile = this.#profile;
    this.#server = await startPageServer({
      pages,
      isHost: (host) => host === this.#host,
      isOrigin: (origin) => [isolatedOrigin(this.#host), this.#address].includes(origin),
      answer: (address, response, asked) => this.#answer(address, response, asked),
      connected: (address, socket) => {
        const window = this.#byKey.get(address.searchParams.get('key') ?? '');
        const line = address.searchParams.get('line') === 'host' ? 'host' : 'page';
        if (!window) {
          socket.close();
          return;
        }
        // Whoever opened the window hears of everything in it, from the first message on.
        socket.pause();
        void this.#ready.get(window.id)?.then(() => {
          window.link.attach(line, socket);
          socket.resume();
        });
      },
    });
    const isRoot = process.getuid?.() === 0;
    const args = [
      ...FLAGS,
      `--user-data-dir=${profile}`,
      `--disk-cache-dir=${profile}`,
      `--host-resolver-rules=MAP *.localhost:80 127.0.0.1:${this.#server.port}`,
      ...(headless
        ? ['--headless=new', '--screen-info={1920x1080}']
        : process.env.DISPLAY
          ? ['--ozone-platform=x11']
          : []),
      ...(remoteDebuggingPort === undefined ? [] : ['--remote-debugging-port=0']),
      // The browser refuses to run as root inside its own sandbox.
      ...(isRoot ? ['--no-sandbox', '--test-type'] : []),
    ];
    const env = { ...process.env, ...frameEnvironment(profile) };
    const running = await startBrowser(program, args, profile, env);
    this.#process = running;
    this.webViews = new SiteViews(running.pipe, () => this.windows);
    void running.ended.then((reason) => this.#ended(reason));
    try {
      await this.#prepare(running.pipe.browser, program, args);
    } catch (error) {
      // That the browser ended says more than the request that got no answer.
      const reason = lackOfRoom(profile) ?? (await Promise.race([running.ended, pause(500)]));
      this.#isQuitting = true;
      await running.stop();
      this.#server.close();
      throw reason ? new Error(reason) : error;
    }
  }

  async #findRoad(browser: Session, program: string, args: readonly string[]): Promise<Road> {
    const { headless = false } = this.#options;
    const problems: string[] = [];
    for (const name of this.#roads) {
      this.#roadName = name;
      try {
        this.#road = await takeRoad(browser, name, {
          address: this.#address,
          program,
          args,
          headless,
        });
        return this.#road;
      } catch (error) {
        problems.push((error as Error).message);
      }
    }
    throw new Error(problems[0]);
  }

  async #prepare(browser: Session, program: string, args: readonly string[]): Promise<void> {
    const { dataDir, headless, remoteDebuggingPort } = this.#options;
    browser.on('Target.attachedToTarget', (event: { sessionId: string; targetInfo: TargetInfo }) =>
      this.#attached(event.sessionId, event.targetInfo),
    );
    browser.on('Target.targetDestroyed', ({ targetId }: { targetId: string }) => {
      for (const window of this.windows) if (window.targetId === targetId) void window.ended();
    });
    const autoAttach = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
    const [x11, appearance] = await Promise.all([
      headless ? undefined : X11.connect(),
      // The first window takes its colours from it.
      headless ? ('light' as const) : readAppearance(),
      this.#findRoad(browser, program, args).then((road) => setPermissions(browser, road.origin)),
      browser.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
      browser.send('Target.setDiscoverTargets', { discover: true }),
      browser.send('Target.setAutoAttach', autoAttach),
    ]);
    this.#x11 = x11;
    this.system.setSystemAppearance(appearance);
    if (remoteDebuggingPort !== undefined) {
      this.#closeDebugPort = await openDebugPort(
        this.#profile,
        join(dataDir, 'debug-port'),
        remoteDebuggingPort,
      );
    } else {
      this.#stopPings = watchForHanging(() => this.windows, this.system.ask, this.#options);
    }
    if (!headless) this.#stopWatching = watchAppearance((now) => this.#setAppearance(now));
  }

  #setAppearance(appearance: Appearance): void {
    this.system.setSystemAppearance(appearance);
    for (const window of this.windows) void window.showAppearance().catch(() => undefined);
  }

  #keepColors(colors: FrameColors): void {
    if (this.#options.headless || colors.background === this.#savedBackground) return;
    this.#savedBackground = colors.background;
    try {
      saveFrameTheme(this.#profile, colors);
    } catch {
      // The next start begins in other colours; nothing else depends on them.
    }
  }

  #currentWindow(): ChromiumWindow {
    const open = [...this.windows];
    const window = open.find(({ isFocused }) => isFocused) ?? open[0];
    if (!window) throw new NotPossible('No window is open for this.');
    return window;
  }

  async #screens(): Promise<readonly ScreenInfo[]> {
    const { screenInfos } = await this.#browser.send<{ screenInfos: readonly ScreenInfo[] }>(
      'Emulation.getScreenInfos',
    );
    return screenInfos;
  }

  async #workAreas(): Promise<readonly Bounds[]> {
    const screens = await this.#screens();
    return screens.map(({ availLeft, availTop, availWidth, availHeight }) => ({
      x: availLeft,
      y: availTop,
      width: availWidth,
      height: availHeight,
    }));
  }

  #ended(reason: string): void {
    if (this.#isQuitting) return;
    for (const window of this.windows) void window.ended();
    this.#events.emit('died', reason);
  }

  async #attached(sessionId: string, { type, url, targetId }: TargetInfo): Promise<void> {
    const session = this.#process?.pipe.session(sessionId);
    if (!session) return;
    if (type !== 'page' && type !== 'app') {
      await session.send('Runtime.runIfWaitingForDebugger').catch(() => undefined);
      return;
    }
    const id = Number(/\/~shell\/host\?window=(\d+)$/.exec(url)?.[1]);
    const launched = this.#launching.get(id);
    if (launched) {
      this.#launching.delete(id);
      launched(session, targetId);
      return;
    }
    // A window that nobody here opened: the page wanted an address outside the app.
    if (/^https?:/.test(url)) this.#events.emit('external', url, undefined);
    await this.#browser.send('Target.closeTarget', { targetId }).catch(() => undefined);
  }

  open(options: WindowOptions): Promise<ChromiumWindow> {
    // One after the other: a new window is known on X11 only by not having been there before.
    const opened = this.#opening.then(() => this.#openNext(options));
    const focused = [...this.windows].find(({ isFocused }) => isFocused);
    this.#opening = opened
      .then(async (window) => {
        await this.#decorate(window);
        // The browser gives each new window the focus; an orb only watches.
        if (window.kind === 'orb') await focused?.focus();
      })
      // Without these extras the window is there all the same.
      .catch(() => undefined);
    return opened;
  }

  async #openNext(options: WindowOptions): Promise<ChromiumWindow> {
    this.#lastId += 1;
    const id = this.#lastId;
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
      },
      this.#options.preload,
    );
    const window = new ChromiumWindow(id, options, {
      browser: this.#browser,
      calls: this.#options.calls,
      script,
      isDeveloping,
      appearance: () => this.system.appearance(),
      pick: this.system.pick,
      colored: (colors) => this.#keepColors(colors),
      external: (address, from) => this.#events.emit('external', address, from),
      focused: () => {
        for (const other of this.windows) if (other !== window) other.setFocused(false);
      },
      forget: () => {
        this.#windows.delete(id);
        this.#byKey.delete(key);
        this.#installed.delete(id);
        this.#ready.delete(id);
      },
    });
    this.#windows.set(id, window);
    this.#byKey.set(key, window);
    const attached = new Promise<[Session, string]>((resolve) => {
      this.#launching.set(id, (page, targetId) => resolve([page, targetId]));
    });
    const launched = this.#road?.launch(`${this.#road.origin}/~shell/host?window=${id}`);
    const installed = attached.then(([page, targetId]) => window.install(page, targetId));
    const opened = Promise.all([launched, installed.then(() => window.arrange())]);
    const never = () => undefined;
    const nextTurn = () => new Promise<void>((resolve) => setImmediate(resolve));
    this.#installed.set(id, installed.catch(never));
    this.#ready.set(id, opened.then(nextTurn).catch(never));
    try {
      await within(OPEN_DEADLINE_MS, opened, 'Opening a window');
    } catch (error) {
      this.#launching.delete(id);
      await window.ended();
      throw error;
    }
    return window;
  }

  async #decorate(window: ChromiumWindow): Promise<void> {
    const x11 = this.#x11;
    const browser = this.#process?.pid;
    if (!x11 || !browser) return;
    for (let attempt = 0; attempt < 50 && window.isOpen; attempt += 1) {
      const known = [...this.windows].map(({ systemId }) => systemId);
      const found = (await x11.windowsOf(browser)).find((id) => !known.includes(id));
      if (found) {
        const [screen] = await this.#screens();
        await window.decorate(found, x11, screen?.devicePixelRatio ?? 1);
        return;
      }
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
  }

  async #answer(address: URL, response: ServerResponse, asked: IncomingMessage): Promise<void> {
    const send = (type: string, body: string | Buffer) => {
      response.setHeader('content-type', type);
      response.end(body);
    };
    const { name } = this.#options;
    const icon = readIcon(this.#options.icon);
    const id = Number(address.searchParams.get('window'));
    const window = this.#windows.get(id);
    const background = window?.colors.background ?? '#181818';
    switch (address.pathname) {
      case '/.well-known/manifest.webmanifest':
        return send(
          'application/manifest+json',
          appManifest(name, background, icon, this.#roadName),
        );
      case '/~shell/icon':
        return send(icon.type, icon.content);
      case '/~shell/worker.js':
        return send('text/javascript', workerScript);
      case '/~shell/ask':
        return answerEarly(asked, response, async (key) => {
          const asker = this.#byKey.get(key);
          await this.#ready.get(asker?.id ?? 0);
          return asker?.link;
        });
      case '/~shell/host':
        await this.#installed.get(id);
        return send(
          'text/html',
          hostHtml(name, background, window?.kind === 'orb' ? 'transparent' : background),
        );
      default:
        response.writeHead(404).end();
    }
  }

  async clearCaches(): Promise<void> {
    await this.#currentWindow().clearCaches();
  }

  async quit(): Promise<void> {
    this.#isQuitting = true;
    // One that is still opening ends with the browser.
    const open = [...this.windows].filter(({ targetId }) => targetId);
    await Promise.all(open.map((window) => window.close()));
    await this.#process?.stop();
    this.#stopPings();
    this.#stopWatching();
    this.#closeDebugPort();
    this.#x11?.close();
    this.#server?.close();
  }
}
