import { type ChildProcess, spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import {
  type Bounds,
  NotPossible,
  type Shell,
  type ShellEvents,
  type ShellOptions,
  type ShellWindow,
  type WindowOptions,
} from '../contract';
import { Emitter } from '../emitter';
import { hostHtml } from '../page/hostPage';
import { windowScript, workerScript } from '../page/scripts';
import { type PageServer, startPageServer } from '../pageServer';
import { readAppearance } from '../system/appearance';
import { createSystem, type WatchedSystem } from '../system/system';
import { ChromiumWindow } from './chromiumWindow';
import { findChromium } from './findChromium';
import { appManifest, installApp, isolatedOrigin, setPermissions } from './installApp';
import { Pipe, type Session } from './protocol';
import { X11 } from './x11';

const FEATURES = [
  'IsolatedWebApps',
  'IsolatedWebAppDevMode',
  'DesktopPWAsAdditionalWindowingControls',
  'DesktopPWAsAdditionalWindowingControlsOnMove',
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

interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
}

interface ScreenInfo {
  readonly availLeft: number;
  readonly availTop: number;
  readonly availWidth: number;
  readonly availHeight: number;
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

export async function startChromiumShell(options: ShellOptions): Promise<Shell> {
  const program = findChromium();
  if (!program) throw new Error('No Chromium was found on this computer.');
  mkdirSync(options.dataDir, { recursive: true, mode: 0o700 });
  const shell = new ChromiumShell(options, secretHost(options.dataDir));
  await shell.start(program);
  return shell;
}

class ChromiumShell implements Shell {
  readonly adapter = 'chromium';
  readonly system: WatchedSystem;
  readonly #options: ShellOptions;
  readonly #host: string;
  readonly #origin: string;
  readonly #events = new Emitter<ShellEvents>();
  readonly #windows = new Map<number, ChromiumWindow>();
  /** Each window's sockets name a key that only its own scripts know. */
  readonly #byKey = new Map<string, ChromiumWindow>();
  readonly #launching = new Map<number, (page: Session, targetId: string) => void>();
  readonly #prepared = new Map<number, Promise<void>>();
  #server: PageServer | undefined;
  #process: ChildProcess | undefined;
  #pipe: Pipe | undefined;
  #x11: X11 | undefined;
  #lastId = 0;
  #isQuitting = false;

  constructor(options: ShellOptions, host: string) {
    this.#options = options;
    this.#host = host;
    this.#origin = isolatedOrigin(host);
    const chromiumWindow = (window: ShellWindow | undefined) => this.#windows.get(window?.id ?? 0);
    this.system = createSystem(
      {
        systemIdOf: (window) => chromiumWindow(window)?.systemId,
        serve: (name, ...args) => this.#currentWindow().link.serve(name, ...args),
        workAreas: () => this.#workAreas(),
        hasDisplay: !options.headless,
      },
      'light',
    );
  }

  get windows(): Iterable<ChromiumWindow> {
    return this.#windows.values();
  }
  get #browser(): Session {
    if (!this.#pipe) throw new Error('The browser is not running.');
    return this.#pipe.browser;
  }

  on<E extends keyof ShellEvents>(event: E, listener: ShellEvents[E]) {
    return this.#events.on(event, listener);
  }

  async start(program: string): Promise<void> {
    const { dataDir, headless, remoteDebuggingPort, pages } = this.#options;
    this.#server = await startPageServer({
      pages,
      isHost: (host) => host === this.#host,
      isOrigin: (origin) => origin === this.#origin,
      answer: (address, response) => this.#answer(address, response),
      connected: (address, socket) => {
        const window = this.#byKey.get(address.searchParams.get('key') ?? '');
        const line = address.searchParams.get('line') === 'host' ? 'host' : 'page';
        if (window) window.link.attach(line, socket);
        else socket.close();
      },
    });
    const isRoot = process.getuid?.() === 0;
    const args = [
      ...FLAGS,
      `--user-data-dir=${dataDir}`,
      `--host-resolver-rules=MAP *.localhost:80 127.0.0.1:${this.#server.port}`,
      ...(headless ? ['--headless=new'] : process.env.DISPLAY ? ['--ozone-platform=x11'] : []),
      ...(remoteDebuggingPort === undefined
        ? []
        : [`--remote-debugging-port=${remoteDebuggingPort}`]),
      // The browser refuses to run as root inside its own sandbox.
      ...(isRoot ? ['--no-sandbox', '--test-type'] : []),
    ];
    const child = spawn(program, args, {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      // Installing the pages writes a menu entry, which belongs to us and not into the user's menu.
      env: { ...process.env, XDG_DATA_HOME: join(dataDir, 'xdg') },
    });
    this.#process = child;
    child.on('exit', (code, signal) => this.#ended(`The browser ended (${signal ?? code}).`));
    this.#pipe = new Pipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
    const browser = this.#browser;
    browser.on('Target.attachedToTarget', (event: { sessionId: string; targetInfo: TargetInfo }) =>
      this.#attached(event.sessionId, event.targetInfo),
    );
    browser.on('Target.targetDestroyed', ({ targetId }: { targetId: string }) => {
      for (const window of this.windows) if (window.targetId === targetId) window.ended();
    });
    const autoAttach = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
    const [x11, appearance] = await Promise.all([
      headless ? undefined : X11.connect(),
      headless ? ('light' as const) : readAppearance(),
      installApp(browser, this.#origin, `http://${this.#host}`),
      setPermissions(browser, this.#origin),
      browser.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
      browser.send('Target.setDiscoverTargets', { discover: true }),
      browser.send('Target.setAutoAttach', autoAttach),
    ]);
    this.#x11 = x11;
    this.system.setSystemAppearance(appearance);
  }

  #currentWindow(): ChromiumWindow {
    const open = [...this.windows];
    const window = open.find(({ isFocused }) => isFocused) ?? open[0];
    if (!window) throw new NotPossible('No window is open for this.');
    return window;
  }

  async #workAreas(): Promise<readonly Bounds[]> {
    const { screenInfos } = await this.#browser.send<{ screenInfos: readonly ScreenInfo[] }>(
      'Emulation.getScreenInfos',
    );
    return screenInfos.map(({ availLeft, availTop, availWidth, availHeight }) => ({
      x: availLeft,
      y: availTop,
      width: availWidth,
      height: availHeight,
    }));
  }

  #ended(reason: string): void {
    if (this.#isQuitting) return;
    for (const window of this.windows) window.ended();
    this.#events.emit('died', reason);
  }

  async #attached(sessionId: string, { type, url, targetId }: TargetInfo): Promise<void> {
    const session = this.#pipe?.session(sessionId);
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
    this.#events.emit('external', url, undefined);
    await this.#browser.send('Target.closeTarget', { targetId }).catch(() => undefined);
  }

  async open(options: WindowOptions): Promise<ChromiumWindow> {
    this.#lastId += 1;
    const id = this.#lastId;
    const key = randomBytes(16).toString('hex');
    const window = new ChromiumWindow(id, options, {
      browser: this.#browser,
      calls: this.#options.calls,
      script: windowScript(
        {
          page: options.page.path,
          socketAddress: `ws://${this.#host}/~shell/socket?key=${key}`,
          platform: process.platform,
          isDesktop: true,
          findsPaths: true,
        },
        this.#options.preload,
      ),
      appearance: (now) => this.system.setSystemAppearance(now),
      external: (address, from) => this.#events.emit('external', address, from),
      forget: () => {
        this.#windows.delete(id);
        this.#byKey.delete(key);
      },
    });
    this.#windows.set(id, window);
    this.#byKey.set(key, window);
    const url = `${this.#origin}/~shell/host?window=${id}`;
    const attached = new Promise<[Session, string]>((resolve) => {
      this.#launching.set(id, (page, targetId) => resolve([page, targetId]));
    });
    const begun = attached.then(([page, targetId]) => window.begin(page, targetId));
    // The host page waits one turn longer, so that whoever opened the window hears of everything in it.
    this.#prepared.set(
      id,
      begun.then(() => new Promise((resolve) => setImmediate(resolve))),
    );
    await Promise.all([
      this.#browser.send('PWA.launch', { manifestId: `${this.#origin}/`, url }),
      begun,
    ]);
    return window;
  }

  async #answer(address: URL, response: ServerResponse): Promise<void> {
    const send = (type: string, body: string | Buffer) => {
      response.setHeader('content-type', type);
      response.end(body);
    };
    const { name, icon } = this.#options;
    const id = Number(address.searchParams.get('window'));
    const window = this.#windows.get(id);
    const background = window?.colors.background ?? '#181818';
    switch (address.pathname) {
      case '/.well-known/manifest.webmanifest':
        return send('application/manifest+json', appManifest(name, background));
      case '/~shell/icon.png':
        return send('image/png', readFileSync(icon));
      case '/~shell/worker.js':
        return send('text/javascript', workerScript);
      case '/~shell/host':
        await this.#prepared.get(id);
        return send('text/html', hostHtml(name, background));
      default:
        response.writeHead(404).end();
    }
  }

  async quit(): Promise<void> {
    this.#isQuitting = true;
    const child = this.#process;
    await Promise.all([...this.windows].map((window) => window.close()));
    if (child && child.exitCode === null) {
      const gone = new Promise((resolve) => child.once('exit', resolve));
      void this.#browser.send('Browser.close').catch(() => undefined);
      const timer = setTimeout(() => child.kill('SIGKILL'), 5000);
      await gone;
      clearTimeout(timer);
    }
    this.#x11?.close();
    this.#server?.close();
  }
}
