/*
 * Opens a project's app in a hidden Chromium, with the app and the browser inside one sandboxed
 * shell command. The output of the start command is searched for an address, and the browser is
 * then steered to it over two extra pipes. A project without a start command falls back to its
 * index.html, which needs no waiting for an address. Whoever receives the result must call `end`;
 * on a failure after the start, the processes are ended here.
 */
import { spawn } from 'node:child_process';
import { access } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { messageOf } from '@brenvik/shared-types';
import { findChromium } from '@brenvik/shell/chromium/findChromium';
import {
  type HiddenPage,
  hiddenBrowserArguments,
  openHiddenPage,
} from '@brenvik/shell/chromium/hiddenPage';
import { Pipe } from '@brenvik/shell/chromium/protocol';
import { agentEnvironment } from '../../agents/program/agentEnvironment';
import { endProcessesOf, newRun, RUN_VARIABLE } from '../../agents/program/runProcesses';
import { hasSandbox, quoted, sandboxedCommand } from '../../agents/sandbox';
import { createAddressFinder } from '../../runner/localAddress';
import { startCommandOf } from '../../runner/startProjectRunner';

/** A first build can take long. */
const START_MS = 60_000;
/**
 * Only the tail is kept, which is enough for the end marker and for an error message.
 */
const KEPT_CHARS = 4000;
const ENDED = 'start-command-ended';

interface AppPlace {
  readonly stateDir: string;
  readonly projectPath: string;
  /** The working copy with the change. */
  readonly folder: string;
  readonly sees: readonly string[];
  readonly signal: AbortSignal;
}
export interface ProjectApp {
  readonly page: HiddenPage;
  readonly address: string;
  readonly end: () => Promise<void>;
}
/** Why nothing can be tried in the app. */
export class NoApp extends Error {}

/** Some projects are nothing but pages. */
async function pageIn(folder: string): Promise<string | undefined> {
  const file = join(folder, 'index.html');
  return access(file).then(
    () => pathToFileURL(file).href,
    () => undefined,
  );
}

/**
 * Starts a project's app and a browser for it, in one sandbox without a network. They share its loopback interface, so
 * that no page reaches the user's own servers. Answers nothing for a project without an app.
 */
export async function startProjectApp(place: AppPlace): Promise<ProjectApp | undefined> {
  const { stateDir, projectPath, folder, sees, signal } = place;
  const command = await startCommandOf(stateDir, projectPath, folder);
  const file = command ? undefined : await pageIn(folder);
  if (!command && !file) return undefined;
  if (!(await hasSandbox())) throw new NoApp('Apps run only in a sandbox, and there is none here.');
  const environment = await agentEnvironment();
  const browser = findChromium({ ...process.env, PATH: environment.PATH });
  if (!browser) throw new NoApp('There is no Chromium on this computer to open the app.');

  const args = hiddenBrowserArguments('/tmp/browser').map(quoted).join(' ');
  // The app goes to the background, so that the same shell can become the browser. It closes
  // descriptors 3 and 4, which belong to the browser's pipe alone. The empty `echo` puts the
  // marker on a line of its own, even after output without a line break.
  const app = command ? `(${command}; echo; echo ${ENDED}) </dev/null 2>&1 3<&- 4>&- &` : '';
  const line = `${app}\nexec ${quoted(browser)} ${args} >/dev/null 2>&1`;
  const rights = { folder, edit: false, isScratch: true, network: false, sees } as const;
  const [program = '', ...rest] = await sandboxedCommand(line, rights);
  const run = newRun();
  const child = spawn(program, rest, {
    stdio: ['ignore', 'pipe', 'ignore', 'pipe', 'pipe'],
    env: { ...environment, BROWSER: 'none', NO_COLOR: '1', [RUN_VARIABLE]: run },
    detached: process.platform !== 'win32',
  });
  const end = () => endProcessesOf(run);
  child.on('error', () => {}); // the pipes end as well, and tell it
  let output = '';
  // A plain page has its address already, so the waiting loop below is skipped.
  let address = file;
  const findAddress = createAddressFinder();
  child.stdout?.setEncoding('utf8').on('data', (text: string) => {
    output = (output + text).slice(-KEPT_CHARS);
    // The first address found wins; later ones in the output are ignored.
    address ??= findAddress(text);
  });

  try {
    const pipe = new Pipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
    const page = await openHiddenPage(pipe).catch((error) => {
      throw new NoApp(`The browser could not be started: ${messageOf(error)}`);
    });
    // Looks every 100 ms for at most a minute. An address that came before the command ended still
    // counts, as the loop checks it first.
    for (const last = Date.now() + START_MS; !address; await pause(100)) {
      signal.throwIfAborted();
      // The marker tells that the start command is over while the browser still runs; the exit
      // code tells that the whole sandbox is gone.
      const hasEnded = output.trimEnd().endsWith(ENDED) || child.exitCode !== null;
      if (Date.now() > last || hasEnded) throw new NoApp(notStarted(output));
    }
    // The address is often told a moment before anybody listens there.
    for (let tries = 0; ; tries += 1) {
      const opened = await page.open(address).then(
        () => undefined,
        (error) => error,
      );
      if (!opened) return { page, address, end };
      if (tries >= 20) throw new NoApp(`${messageOf(opened)}\n${notStarted(output)}`);
      await pause(500, undefined, { signal });
    }
  } catch (error) {
    // Covers an abort as well: without it, app and browser would go on with nobody holding their
    // `end`.
    await end();
    throw error;
  }
}

const notStarted = (output: string) =>
  `The app did not tell an address at which it can be opened.${output.trim() && `\n${output.trim()}`}`;
