import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Frame, type Page } from 'playwright';

const ENTRY = fileURLToPath(new URL('../../dist/main/index.js', import.meta.url));

/** Where one user of the tests keeps everything; nothing of the real user is touched. */
export interface Home {
  readonly folder: string;
  readonly env: NodeJS.ProcessEnv;
  /** What was launched for this user. A test that fails leaves apps running; they end with the home. */
  readonly launched: ChildProcess[];
  remove(): Promise<void>;
}

export async function temporaryHome(): Promise<Home> {
  const folder = await mkdtemp(join(tmpdir(), 'brenvik-home-'));
  const stateDir = join(folder, 'state');
  const launched: ChildProcess[] = [];
  const config = join(folder, 'config');
  await mkdir(config);
  await mkdir(stateDir);
  // Otherwise a question lies over the first screen.
  await writeFile(join(stateDir, 'settings.json'), '{"browserTools":false}');
  return {
    folder,
    env: {
      ...process.env,
      HOME: folder,
      SHELL: '/bin/bash',
      XDG_CONFIG_HOME: config,
      XDG_DATA_HOME: join(folder, 'data'),
      BRENVIK_STATE_DIR: stateDir,
      GIT_CONFIG_GLOBAL: join(folder, 'gitconfig'),
    },
    launched,
    async remove() {
      for (const app of launched) app.kill('SIGKILL');
      killService(stateDir);
      await rm(folder, { recursive: true, force: true, maxRetries: 10 });
    },
  };
}

export function servicePid(home: Home): number {
  return Number(readFileSync(join(home.env.BRENVIK_STATE_DIR ?? '', 'daemon.pid'), 'utf8'));
}

function killService(stateDir: string): void {
  try {
    process.kill(Number(readFileSync(join(stateDir, 'daemon.pid'), 'utf8')), 'SIGKILL');
  } catch {
    // It never came up, or has ended.
  }
}

/** One window: the real page for keys and mouse, the app's document in it for everything else. */
export interface AppWindow {
  readonly page: Page;
  readonly app: Frame;
}

export interface RunningApp {
  readonly process: ChildProcess;
  readonly browser: Browser;
  /** The windows that are open now, oldest first. */
  windows(): Promise<AppWindow[]>;
  /** Waits for the window at that place. */
  window(index?: number): Promise<AppWindow>;
  quit(): Promise<void>;
  kill(): Promise<void>;
}

async function until<T>(what: string, look: () => Promise<T | undefined> | T | undefined) {
  const end = Date.now() + 30_000;
  for (;;) {
    const found = await look();
    if (found !== undefined) return found;
    if (Date.now() > end) throw new Error(`${what} did not come.`);
    await pause(25);
  }
}

const portFileOf = (home: Home) => join(home.env.XDG_CONFIG_HOME ?? '', 'brenvik/debug-port');

export async function startApp(home: Home, ...args: string[]): Promise<RunningApp> {
  rmSync(portFileOf(home), { force: true });
  return connectApp(home, launchApp(home, args));
}

/** Starts the program alone: it may hand its folder over to the app that runs, and end. */
export function launchApp(home: Home, args: readonly string[], cwd = home.folder) {
  const options = ['--headless', '--remote-debugging-port=0', ...args];
  const child = spawn(process.execPath, [ENTRY, ...options], {
    env: home.env,
    cwd,
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  home.launched.push(child);
  return child;
}

export async function connectApp(
  home: Home,
  child: ReturnType<typeof launchApp>,
): Promise<RunningApp> {
  const portFile = portFileOf(home);
  let output = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream.on('data', (data) => {
      output += data;
    });
  }
  const port = await until('The debugging port', () => {
    if (child.exitCode !== null) throw new Error(`The app ended at once: ${output}`);
    return existsSync(portFile) ? readFileSync(portFile, 'utf8').trim() || undefined : undefined;
  });
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);

  async function windows(): Promise<AppWindow[]> {
    const pages = browser.contexts().flatMap((context) => context.pages());
    return pages.flatMap((page) => {
      const app = page.frames().find((frame) => frame.url().includes('/index.html'));
      return app ? [{ page, app }] : [];
    });
  }
  async function end(signal: NodeJS.Signals): Promise<void> {
    if (child.exitCode !== null || child.signalCode !== null) return;
    const gone = once(child, 'exit');
    child.kill(signal);
    await gone;
  }
  return {
    process: child,
    browser,
    windows,
    window: (index = 0) => until(`Window ${index + 1}`, async () => (await windows())[index]),
    quit: () => end('SIGTERM'),
    kill: () => end('SIGKILL'),
  };
}
