/*
 * Runs the app's windows in a Chromium process that it starts and controls through a debugging
 * pipe. A local page server comes up first, then the browser, then the launcher, system watchers
 * and target listeners; only after that does the caller get the shell. Browser events are matched
 * to windows by target id, while page connections are matched by key. The server also answers
 * requests for the manifest, icon, worker and frame page. Whatever was started leaves a stop
 * function in `#stops`, which `quit` runs after the browser has ended.
 */
import { mkdirSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type {
  Appearance,
  FrameColors,
  Off,
  Shell,
  ShellEvents,
  ShellOptions,
  ShellWindow,
  SiteOptions,
  WindowOptions,
} from '../contract';
import { Emitter } from '../emitter';
import { readIcon } from '../icon';
import { frameHtml } from '../page/framePage';
import { workerScript } from '../page/scripts';
import { answerEarly } from '../pageLink';
import { startPageServer } from '../pageServer';
import { readAppearance, watchAppearance } from '../system/appearance';
import { createSystem, type WatchedSystem } from '../system/system';
import { appManifest, setPermissions } from './appManifest';
import { browserArguments } from './browserArguments';
import { type BrowserProcess, lackOfRoom, startBrowser } from './browserProcess';
import type { ChromiumSite } from './chromiumSite';
import type { ChromiumWindow } from './chromiumWindow';
import { openDebugPort } from './debugPort';
import { findChromium } from './findChromium';
import { frameEnvironment, saveFrameTheme } from './frameTheme';
import { watchForHanging } from './hangWatch';
import {
  isolatedOrigin,
  LAUNCH_WAYS,
  type Launcher,
  type LaunchWay,
  prepareLauncher,
} from './launcher';
import { OpenSites, type TargetInfo } from './openSites';
import { OpenWindows } from './openWindows';
import type { Session } from './protocol';
import { readWorkAreas } from './screens';
import { secretHost } from './secretHost';
import { X11 } from './x11';

/** The browser ended while it was being started; `message` tells why. */
export class BrowserEnded extends Error {
  override readonly name = 'BrowserEnded';
}

export async function startChromiumShell(
  options: ShellOptions,
  ways: readonly LaunchWay[] = LAUNCH_WAYS,
): Promise<Shell> {
  const program = findChromium();
  if (!program) throw new Error('No Chromium was found on this computer.');
  // The folder must exist before the start, which puts the profile in it. The mode lets only the
  // current user in, but applies only if the folder is created here.
  mkdirSync(join(options.dataDir, 'browser'), { recursive: true, mode: 0o700 });
  const shell = new ChromiumShell(options, secretHost(options.dataDir), ways);
  await shell.start(program);
  return shell;
}

class ChromiumShell implements Shell {
  readonly adapter = 'chromium';
  readonly system: WatchedSystem;
  readonly #options: ShellOptions;
  readonly #host: string;
  readonly #ways: readonly LaunchWay[];
  readonly #events = new Emitter<ShellEvents>();
  readonly #windows: OpenWindows;
  /** Ends what else was started, such as the page server. */
  readonly #stops: Off[] = [];
  #process: BrowserProcess | undefined;
  #sites: OpenSites | undefined;
  #launchWay: LaunchWay = 'isolated';
  #savedBackground = '';
  #isQuitting = false;

  constructor(options: ShellOptions, host: string, ways: readonly LaunchWay[]) {
    this.#ways = ways;
    this.#options = options;
    this.#host = host;
    // The system comes first, because the windows take `appearance` and `pick` from it. Its
    // callbacks read `#windows` only when they are called, so none may run before the constructor
    // has assigned that field.
    this.system = createSystem({
      systemIdOf: (window) => this.#windows.get(window?.id)?.window.systemId,
      currentWindow: () => this.#windows.current,
      dialogs: options.dialogs,
      workAreas: async () => readWorkAreas(this.#browser),
      hasDisplay: !options.headless,
    });
    this.#windows = new OpenWindows(options, host, {
      appearance: this.system.appearance,
      pick: this.system.pick,
      colored: (colors) => this.#keepColors(colors),
      external: (address, from) => this.#events.emit('external', address, from),
      site: (id, fact, details) =>
        this.#sites?.all.find((site) => site.id === id)?.learn(fact, details),
    });
  }

  /** The browser's profile, in a folder of its own below the app's data. */
  get #profile(): string {
    return join(this.#options.dataDir, 'browser');
  }
  get #address(): string {
    return `http://${this.#host}`;
  }
  get windows(): readonly ChromiumWindow[] {
    return this.#windows.all;
  }
  get #browser(): Session {
    if (!this.#process) throw new Error('The browser is not running.');
    return this.#process.pipe.browser;
  }

  on<E extends keyof ShellEvents>(event: E, listener: ShellEvents[E]) {
    return this.#events.on(event, listener);
  }

  async start(program: string): Promise<void> {
    // The server must listen before the browser starts, because the browser's arguments map port
    // 80 of the localhost names to this server's port.
    const server = await startPageServer({
      pages: this.#options.pages,
      isHost: (host) => host === this.#host,
      // Pages may come from the isolated app's origin or from the plain http address, depending on
      // the launch way.
      isOrigin: (origin) => [isolatedOrigin(this.#host), this.#address].includes(origin),
      answer: (address, response, asked) => this.#answer(address, response, asked),
      connected: (key, line, socket) => {
        // The key ties a connection to one window, so a page with an unknown key is cut off.
        const opened = this.#windows.byKey(key);
        if (!opened) {
          socket.close();
          return;
        }
        // The caller of `open` needs the window before the page's first message arrives.
        socket.pause();
        void opened.ready.then(() => {
          opened.window.attach(line, socket);
          socket.resume();
        });
      },
    });
    // Registered before the browser starts, so that `quit` below also closes the server when the
    // start fails.
    this.#stops.push(server.close);
    const profile = this.#profile;
    const args = browserArguments(profile, server.port, this.#options);
    const env = { ...process.env, ...frameEnvironment(profile) };
    try {
      this.#process = await startBrowser(program, args, profile, env);
      void this.#process.ended.then((reason) => this.#ended(reason));
      await this.#prepare(this.#process, program, args);
    } catch (error) {
      // If the browser has ended, its reason says more than the failed request.
      const ended = this.#process && Promise.race([this.#process.ended, pause(500)]);
      const reason = ended && (lackOfRoom(profile) ?? (await ended));
      await this.quit();
      throw reason ? new BrowserEnded(reason) : error;
    }
  }

  async #findLauncher(
    browser: Session,
    program: string,
    args: readonly string[],
  ): Promise<Launcher> {
    const { headless = false } = this.#options;
    const options = { address: this.#address, program, args, headless };
    const problems: string[] = [];
    for (const name of this.#ways) {
      // Set before the attempt, because the manifest depends on it and the browser may fetch that
      // while the launcher is being prepared.
      this.#launchWay = name;
      try {
        return await prepareLauncher(browser, name, options);
      } catch (error) {
        problems.push((error as Error).message);
      }
    }
    // With several ways tried, the error tells why the first one failed, not the last.
    throw new Error(problems[0]);
  }

  async #prepare(running: BrowserProcess, program: string, args: readonly string[]): Promise<void> {
    const { dataDir, headless, remoteDebuggingPort } = this.#options;
    const { pipe } = running;
    const { browser } = pipe;
    this.#sites = new OpenSites(pipe, program);
    // The listeners are in place before discovery and auto-attach are switched on further down;
    // otherwise the events of early targets would be lost.
    browser.on('Target.attachedToTarget', (event: { sessionId: string; targetInfo: TargetInfo }) =>
      this.#windows.attached(pipe, event.sessionId, event.targetInfo),
    );
    browser.on('Target.targetDestroyed', ({ targetId }: { targetId: string }) => {
      for (const window of this.windows) if (window.targetId === targetId) void window.ended();
    });
    browser.on('Target.targetCrashed', ({ targetId }: { targetId: string }) => {
      for (const window of this.windows) if (window.targetId === targetId) window.crashed();
    });
    // New targets are held at their start until they are told to run, which leaves time to set
    // them up. With `flatten`, their sessions share the one pipe and are told apart by
    // `sessionId`.
    const autoAttach = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
    // These steps run side by side, and one rejection fails the whole start. Permissions wait for
    // the launcher, since only it knows the origin.
    const [x11, appearance, launcher] = await Promise.all([
      headless ? undefined : this.#connectX11(),
      // The first window needs it for its colours.
      headless ? ('light' as const) : readAppearance(),
      this.#findLauncher(browser, program, args).then(async (found) => {
        await setPermissions(browser, found.origin);
        return found;
      }),
      browser.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
      browser.send('Target.setDiscoverTargets', { discover: true }),
      browser.send('Target.setAutoAttach', autoAttach),
    ]);
    this.#windows.browser = { process: running, launcher, x11 };
    this.system.setSystemAppearance(appearance);
    // Either the debug port is opened or the windows are watched for hanging, never both.
    if (remoteDebuggingPort !== undefined) {
      const file = join(dataDir, 'debug-port');
      this.#stops.push(await openDebugPort(this.#profile, file, remoteDebuggingPort));
    } else {
      this.#stops.push(watchForHanging(() => this.windows));
    }
    if (!headless) this.#stops.push(watchAppearance((now) => this.#setAppearance(now)));
  }

  async #connectX11(): Promise<X11 | undefined> {
    const x11 = await X11.connect();
    if (x11) this.#stops.push(() => x11.close());
    return x11;
  }

  #setAppearance(appearance: Appearance): void {
    this.system.setSystemAppearance(appearance);
    for (const page of [...this.windows, ...(this.#sites?.all ?? [])]) {
      // A page that closes meanwhile must not keep the others from being told.
      void page.showAppearance().catch(() => undefined);
    }
  }

  #keepColors(colors: FrameColors): void {
    // Only the background is compared, so a change of other colours alone writes nothing.
    if (this.#options.headless || colors.background === this.#savedBackground) return;
    this.#savedBackground = colors.background;
    try {
      saveFrameTheme(this.#profile, colors);
    } catch {
      // Only the first colour at the next start depends on it.
    }
  }

  #ended(reason: string): void {
    // During `quit` the end of the browser is expected, so it is not reported as `died`.
    if (this.#isQuitting) return;
    for (const window of this.windows) void window.ended();
    this.#events.emit('died', reason);
  }

  open(options: WindowOptions): Promise<ChromiumWindow> {
    return this.#windows.open(options);
  }

  async openSite(window: ShellWindow, options: SiteOptions): Promise<ChromiumSite> {
    const opened = this.#windows.get(window.id);
    if (!this.#sites || !opened) throw new Error('The window is closed.');
    return await this.#sites.open(opened.window, options);
  }

  async #answer(address: URL, response: ServerResponse, asked: IncomingMessage): Promise<void> {
    const send = (type: string, body: string | Buffer) => {
      response.setHeader('content-type', type);
      response.end(body);
    };
    const { name } = this.#options;
    const icon = readIcon(this.#options.icon);
    // Without the parameter this is `Number(null)`, so 0 is looked up. If no window is found, the
    // default background below is used.
    const opened = this.#windows.get(Number(address.searchParams.get('window')));
    const background = opened?.window.colors.background ?? '#181818';
    switch (address.pathname) {
      case '/.well-known/manifest.webmanifest':
        return send(
          'application/manifest+json',
          appManifest(name, background, icon, this.#launchWay),
        );
      case '/~shell/icon':
        return send(icon.type, icon.content);
      case '/~shell/worker.js':
        return send('text/javascript', workerScript);
      case '/~shell/ask':
        return answerEarly(asked, response, async (key) => {
          const asker = this.#windows.byKey(key);
          // As with a connection, the link is handed out only once the window is ready. An unknown
          // key yields `undefined`.
          await asker?.ready;
          return asker?.window.link;
        });
      case '/~shell/frame': {
        // The frame page is held back until this window's `installed` has settled; without a
        // window it is sent at once.
        await opened?.installed;
        const isOrb = opened?.window.kind === 'orb';
        return send('text/html', frameHtml(name, background, isOrb ? 'transparent' : background));
      }
      default:
        response.writeHead(404).end();
    }
  }

  async clearCaches(): Promise<void> {
    await this.#windows.current.clearCaches();
  }

  async quit(): Promise<void> {
    this.#isQuitting = true;
    // A window that is still opening ends with the browser.
    const open = this.windows.filter(({ targetId }) => targetId);
    // The order matters: windows close while the browser still runs, then the browser stops, and
    // the page server goes last because the pages need it until then.
    await Promise.all(open.map((window) => window.close()));
    await this.#process?.stop();
    // `splice` empties the list, so a second `quit` does not run the same stops again.
    for (const stop of this.#stops.splice(0)) stop();
  }
}
