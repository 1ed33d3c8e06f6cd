import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Shell, ShellEvents, ShellOptions, WindowOptions } from '../contract';
import { NotPossible } from '../contract';
import { Emitter } from '../emitter';
import { readIcon } from '../icon';
import { frameHtml } from '../page/framePage';
import { tabBridgeScript, tabScript, workerScript } from '../page/scripts';
import { answerEarly } from '../pageLink';
import { type PageServer, startPageServer } from '../pageServer';
import { createSystem, type WatchedSystem } from '../system/system';
import { TabWindow } from './tabWindow';

/** A reload leaves the window without a tab for a moment. */
const RELOAD_MS = 5000;
const newKey = () => randomBytes(24).toString('base64url');

/** The app in tabs of an ordinary browser, for computers without a display or a Chromium. */
export async function startBrowserShell(options: ShellOptions): Promise<Shell> {
  const shell = new BrowserShell(options);
  await shell.start();
  return shell;
}

class BrowserShell implements Shell {
  readonly adapter = 'browser';
  readonly system: WatchedSystem;
  readonly #options: ShellOptions;
  readonly #events = new Emitter<ShellEvents>();
  readonly #windows = new Map<number, TabWindow>();
  /** Links that nobody has opened yet, and the secrets of the tabs that came with one. */
  readonly #links = new Map<string, TabWindow>();
  readonly #tabs = new Map<string, TabWindow>();
  #server: PageServer | undefined;
  #lastId = 0;

  constructor(options: ShellOptions) {
    this.#options = options;
    this.system = createSystem({
      systemIdOf: () => undefined,
      currentWindow: () => this.#currentWindow(),
      dialogs: options.dialogs,
      // A tab has no position, so every stored position is valid.
      workAreas: async () => [{ x: -1e6, y: -1e6, width: 2e6, height: 2e6 }],
      hasDisplay: Boolean(process.env.DISPLAY) && !options.headless,
    });
    const { openExternal } = this.system;
    this.system.openExternal = async (target) => {
      // The user sits at the browser, which may run on another computer.
      if (!/^(https?|mailto):/i.test(target)) await openExternal(target);
      else if (!(await this.#currentWindow().link.serve('openTab', target))) {
        throw new NotPossible('The browser did not allow a new tab.');
      }
    };
  }

  get windows(): Iterable<TabWindow> {
    return this.#windows.values();
  }

  /** A new link at each call, for one tab. It shows a window that has no tab yet, else the first window. */
  get address(): string {
    const windows = [...this.windows];
    const window = windows.find(({ link }) => !link.isConnected) ?? windows[0];
    if (!window) return `http://${this.#host}/`;
    for (const [key, other] of this.#links) if (other === window) this.#links.delete(key);
    return this.#linkTo(window);
  }
  get #host(): string {
    return `127.0.0.1:${this.#server?.port}`;
  }

  #linkTo(window: TabWindow): string {
    const key = newKey();
    this.#links.set(key, window);
    return `http://${this.#host}/~shell/tab#${key}`;
  }

  on<E extends keyof ShellEvents>(event: E, listener: ShellEvents[E]) {
    return this.#events.on(event, listener);
  }

  async start(): Promise<void> {
    const isHost = (host: string) =>
      host === this.#host || host === this.#host.replace('127.0.0.1', 'localhost');
    this.#server = await startPageServer({
      pages: this.#options.pages,
      isHost,
      isOrigin: (origin) => origin.startsWith('http://') && isHost(origin.slice(7)),
      answer: (address, response, asked) => this.#answer(address, response, asked),
      connected: (key, line, socket) => {
        const window = this.#tabs.get(key);
        if (!window) {
          socket.close();
          return;
        }
        window.attach(line, socket);
        if (line === 'frame') socket.on('close', () => this.#left(window));
      },
      head: '<script src="/~shell/bridge.js"></script>',
    });
  }

  /** Closes the window of a closed tab. The last window stays open until its link is used again. */
  #left(window: TabWindow): void {
    window.isVisible = false;
    setTimeout(() => {
      const others = [...this.windows].filter((other) => other !== window);
      const isAway = !window.link.isConnected && !window.isVisible;
      if (isAway && others.some(({ link }) => link.isConnected)) window.ended();
    }, RELOAD_MS).unref();
  }

  #currentWindow(): TabWindow {
    const shown = [...this.windows].filter(({ link }) => link.isConnected);
    const window = shown.find(({ isFocused }) => isFocused) ?? shown[0];
    if (!window) throw new NotPossible('No browser tab shows Brenvik at the moment.');
    return window;
  }

  async open(options: WindowOptions): Promise<TabWindow> {
    if (options.kind === 'orb')
      throw new NotPossible('A browser tab cannot float above other windows.');
    this.#lastId += 1;
    const id = this.#lastId;
    const shown = [...this.windows].find(({ link }) => link.isConnected);
    const window = new TabWindow(id, options, {
      calls: this.#options.calls,
      appearance: (now) => this.system.setSystemAppearance(now),
      external: (address, from) => this.#events.emit('external', address, from),
      forget: () => {
        this.#windows.delete(id);
        for (const keys of [this.#links, this.#tabs]) {
          for (const [key, other] of keys) if (other === window) keys.delete(key);
        }
      },
    });
    this.#windows.set(id, window);
    const link = this.#linkTo(window);
    const isShown = await shown?.link.serve('openTab', link).catch(() => false);
    if (!isShown) this.#options.log?.(`Open ${this.#options.name} in a browser: ${link}`);
    return window;
  }

  async #answer(address: URL, response: ServerResponse, asked: IncomingMessage): Promise<void> {
    const send = (type: string, body: string | Buffer) => {
      response.setHeader('content-type', type);
      response.setHeader('cache-control', 'no-store');
      response.end(body);
    };
    const { name, preload } = this.#options;
    switch (address.pathname) {
      case '/~shell/tab': {
        const background = [...this.windows][0]?.colors.background ?? '#181818';
        return send(
          'text/html',
          frameHtml(
            name,
            background,
            background,
            '<link rel="icon" href="/~shell/icon"><script src="/~shell/tab.js"></script>',
          ),
        );
      }
      case '/~shell/icon': {
        const { type, content } = readIcon(this.#options.icon);
        return send(type, content);
      }
      case '/~shell/tab.js':
        return send('text/javascript', tabScript);
      case '/~shell/worker.js':
        return send('text/javascript', workerScript);
      case '/~shell/bridge.js':
        return send('text/javascript', tabBridgeScript(preload));
      case '/~shell/ask':
        return answerEarly(asked, response, (key) => this.#tabs.get(key)?.link);
      case '/~shell/enter':
        return this.#enter(asked, response);
      default:
        response.writeHead(404).end();
    }
  }

  async #enter(asked: IncomingMessage, response: ServerResponse): Promise<void> {
    const origin = asked.headers.origin ?? '';
    let key = '';
    for await (const part of asked) if (key.length < 100) key += part;
    const isOwn = asked.method === 'POST' && origin === `http://${asked.headers.host}`;
    const window = isOwn ? (this.#links.get(key) ?? this.#tabs.get(key)) : undefined;
    if (!window) {
      // A new link in the log is for the user who can read it.
      if (isOwn && this.#links.size === 0 && this.#windows.size > 0) {
        this.#options.log?.(`Open ${this.#options.name} in a browser: ${this.address}`);
      }
      response.writeHead(403, { 'content-type': 'text/plain; charset=utf-8' });
      response.end(
        'This link was used already. Where Brenvik was started, it has printed a new one.',
      );
      return;
    }
    this.#links.delete(key);
    this.#tabs.delete(key);
    const secret = newKey();
    this.#tabs.set(secret, window);
    const frame = {
      page: window.options.page.path,
      socketAddress: `ws://${asked.headers.host}/~shell/socket?key=${secret}`,
      platform: process.platform,
      isDesktop: false,
      findsPaths: false,
      isDeveloping: false,
      hasControls: false,
    };
    response.setHeader('content-type', 'application/json');
    response.end(JSON.stringify({ secret, frame }));
  }

  async clearCaches(): Promise<void> {
    throw new NotPossible(
      'Brenvik runs in a browser tab and cannot empty the caches of the browser.',
    );
  }

  async quit(): Promise<void> {
    await Promise.all([...this.windows].map((window) => window.close()));
    this.#server?.close();
  }
}
