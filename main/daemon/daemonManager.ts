import { type ChildProcess, spawn } from 'node:child_process';
import { closeSync, existsSync, mkdirSync, openSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { RUNS_ALREADY } from '@brenvik/remote-protocol';
import { createTurns, type StaleService } from '@brenvik/shared-types';
import { PRIVATE_FILE, PRIVATE_FOLDER } from '@brenvik/state';
import { startLogAnew } from '../startLogAnew';
import { STATE_DIR } from '../stateDir';
import { serviceEntry, serviceVersion } from '../version';
import { createDaemonFiles } from './daemonFiles';
import { createLaunchAgent, type LaunchConfig, type SignInOptions } from './launchAgent';
import { runTool } from './runTool';
import { isOurDaemon, startTimeOf } from './serviceProcess';
import { createWindowsTask } from './windowsTask';

export interface DaemonHealth {
  readonly pid: number;
  readonly version?: string;
}
/** What the service says of itself, as far as the app reads it. */
interface DaemonInfo {
  readonly terminals?: number;
  readonly agents?: number;
  readonly hqBusy?: number;
  readonly hostTurns?: number;
}

export interface DaemonOptions extends SignInOptions {
  readonly appVersion: string;
  readonly execPath: string;
  readonly entry: string;
}

const ANSWER_MS = 3_000;
const WAKE_MS = 4_000;
const END_HANGING_MS = 1_000;
const CLOCK_ERROR_MS = 2_000;
const MAX_ATTEMPTS = 3;
const MANAGED_KNOWN_MS = 5 * 60_000;

/** Finds, starts, stops and restarts the background service of this state directory, and tells it from any other. */
export function createDaemonManager(options: DaemonOptions) {
  const { platform, env, stateDir, execPath, entry, run } = options;
  const { getToken, getPort, getPid, announcedAt } = createDaemonFiles(stateDir, env);
  const launchAgent = createLaunchAgent(options);
  const windowsTask = createWindowsTask(options);
  let startAttempts = 0;
  /** It was left running, because work goes on in it. */
  let stale: StaleService | null = null;
  let isStopWanted = false;
  let managed: { at: number; answer: boolean } | null = null;
  let starting: Promise<boolean> | undefined;
  const inTurn = createTurns();

  const getBaseUrl = () => `http://127.0.0.1:${getPort()}`;
  // A listener that is not ours could send us on to another place.
  const askHealth = () =>
    fetch(`${getBaseUrl()}/health`, { redirect: 'error', signal: AbortSignal.timeout(ANSWER_MS) });
  const processCheck = { platform, env, execPath, entry, run };
  const isOurs = (pid: number) => isOurDaemon(pid, processCheck);

  /** This state directory's own service, if it answers: what answers must be the process of our pid file. */
  async function health(): Promise<DaemonHealth | null> {
    // None has announced itself: whatever has the port may keep us waiting for an answer.
    if (getPid() === undefined) return null;
    try {
      const response = await askHealth();
      const answer = response.ok ? ((await response.json()) as DaemonHealth) : null;
      const isSame = answer !== null && answer.pid === getPid();
      return isSame && (await isOurs(answer.pid)) ? answer : null;
    } catch {
      return null;
    }
  }
  /**
   * The process that announced itself in this state directory, also while it does not answer. A service that came
   * later and got the same number belongs to another directory.
   */
  async function findProcess(): Promise<number | undefined> {
    const pid = getPid();
    if (pid === undefined || !(await isOurs(pid))) return undefined;
    const startedAt = await startTimeOf(pid, processCheck).catch(() => Number.POSITIVE_INFINITY);
    return startedAt < announcedAt() + CLOCK_ERROR_MS ? pid : undefined;
  }

  const isRunning = async () => (await health()) !== null;
  const portAnswers = () =>
    askHealth().then(
      () => true,
      () => false,
    );

  async function waitForOurs(deadlineMs: number, hasFailed = () => false): Promise<boolean> {
    for (const end = Date.now() + deadlineMs; Date.now() < end; await wait(50)) {
      if (await isRunning()) return true;
      if (hasFailed()) return false;
    }
    return false;
  }

  /** A request with the token, which goes to our own service and to nobody else. */
  async function fetchFromDaemon(path: string, init: RequestInit = {}): Promise<Response> {
    if (!(await isRunning())) throw new Error("Brenvik's background service is not running.");
    const headers = new Headers(init.headers);
    const token = getToken();
    if (token) headers.set('Authorization', `Bearer ${token}`);
    return await fetch(`${getBaseUrl()}${path}`, { redirect: 'error', ...init, headers });
  }

  async function info(): Promise<DaemonInfo | null> {
    try {
      const response = await fetchFromDaemon('/info', { signal: AbortSignal.timeout(ANSWER_MS) });
      return response.ok ? ((await response.json()) as DaemonInfo) : null;
    } catch {
      return null;
    }
  }

  async function work() {
    const told = await info();
    if (!told) return null;
    const { agents = 0, hqBusy = 0, hostTurns = 0 } = told;
    return { agents, hqBusy, hostTurns };
  }

  /** Nothing runs that a restart would cut off. What cannot be told counts as busy. */
  async function idle(): Promise<boolean> {
    const told = await info();
    if (!told) return false;
    const { terminals = 1, agents = 1, hqBusy = 0, hostTurns = 0 } = told;
    return terminals + agents + hqBusy + hostTurns === 0;
  }

  /** False: none runs, and none is on its way. Of two services started at once the late one could outlive the first. */
  function start(): Promise<boolean> {
    starting ??= inTurn(startOne).finally(() => {
      starting = undefined;
    });
    return starting;
  }

  async function startOne(): Promise<boolean> {
    isStopWanted = false;
    const running = (await health()) ?? (await wakeOrEnd());
    if (running) {
      startAttempts = 0;
      if (running.version === options.appVersion) {
        stale = null;
        return true;
      }
      if (!(await idle())) {
        stale = { running: running.version ?? null, app: options.appVersion };
        return true;
      }
      await stopRunning(running.pid);
    }
    stale = null;
    if (!existsSync(entry)) return false;
    mkdirSync(join(stateDir, 'logs'), { recursive: true, mode: PRIVATE_FOLDER });
    if (await startAtSignIn()) {
      startAttempts = 0;
      return true;
    }
    return await startDetached();
  }

  /** A service that does not answer may only have been paused. One that hangs keeps every other from starting. */
  async function wakeOrEnd(): Promise<DaemonHealth | null> {
    const pid = await findProcess();
    if (pid === undefined) return null;
    signal(pid, 'SIGCONT');
    if (await waitForOurs(WAKE_MS)) return await health();
    console.warn(`[daemon] process ${pid} does not answer, so it is ended and a new one started`);
    await stopRunning(pid, END_HANGING_MS);
    return null;
  }

  /** Through the system's own facility, which also starts the service the next time the user signs in. */
  async function startAtSignIn(): Promise<boolean> {
    if (env.BRENVIK_DAEMON_NO_LAUNCHD === '1') return false;
    if (platform === 'darwin') {
      const { installed, loaded } = await launchAgent.install(launchConfig());
      if (!installed) return false;
      if (!loaded || !(await isRunning())) await launchAgent.kickstart();
      return await waitForOurs(7_000);
    }
    if (platform === 'win32') {
      if (!(await windowsTask.install(launchConfig())).installed) return false;
      windowsTask.kickstart();
      return await waitForOurs(10_000);
    }
    return false;
  }

  /** False: each one that was started has failed, and none may still come up late. */
  async function startDetached(): Promise<boolean> {
    let mayCome = false;
    while (startAttempts < MAX_ATTEMPTS && !(await isRunning())) {
      startAttempts += 1;
      const service = spawnDetached();
      const hasFailed = () => service === undefined || hasEndedBadly(service);
      await waitForOurs(5_000, hasFailed);
      mayCome ||= !hasFailed();
    }
    if (!(await isRunning())) return mayCome;
    startAttempts = 0;
    return true;
  }

  function spawnDetached(): ChildProcess | undefined {
    const { runnerPath, runnerEnv, serverEntry, workingDir } = launchConfig();
    const logs: number[] = [];
    try {
      for (const name of ['daemon.out.log', 'daemon.err.log']) {
        const log = join(stateDir, 'logs', name);
        startLogAnew(log);
        logs.push(openSync(log, 'a', PRIVATE_FILE));
      }
      const service = spawn(runnerPath, [serverEntry], {
        detached: true,
        stdio: ['ignore', ...logs],
        // Not the folder in which the app was started: that one may be removed while the service runs.
        cwd: workingDir,
        env: { ...env, ...runnerEnv },
        windowsHide: true,
      });
      service.on('error', () => {});
      service.unref();
      return service;
    } catch {
      // The next attempt tries again; after the last one the app goes on without a service.
      return undefined;
    } finally {
      for (const log of logs) closeSync(log);
    }
  }

  const launchConfig = (): LaunchConfig => ({
    runnerPath: execPath,
    runnerEnv: nodeRunEnv(options),
    serverEntry: entry,
    workingDir: dirname(entry),
  });

  /** Stops the service however it was started. A process that is not surely ours never gets a signal. */
  async function stopRunning(pid?: number, patienceMs = 8_000): Promise<void> {
    const isThisDirs = pid !== undefined && pid === getPid();
    if (launchAgent.isInstalled() && (await launchAgent.isLoaded())) {
      // Profiles share the job: while another one's service answers, the job is that one's.
      if (isThisDirs || !(await portAnswers())) await launchAgent.bootout();
    }
    if (pid === undefined || !(await isOurs(pid))) return;
    if (platform === 'win32') await askToShutDown();
    else signal(pid, 'SIGTERM');
    // A paused process hears of nothing else.
    if (platform !== 'win32') signal(pid, 'SIGCONT');
    if (await isGone(pid, patienceMs)) return;
    signal(pid, 'SIGKILL');
    await isGone(pid, 1_000);
  }

  /** Windows knows no gentle signal; the service finishes its work when it is asked over its door. */
  async function askToShutDown(): Promise<void> {
    const request = { method: 'POST', signal: AbortSignal.timeout(ANSWER_MS) };
    await fetchFromDaemon('/shutdown', request).catch(() => {});
  }

  /** Tells whether it is gone. */
  function stopIfRunning(): Promise<boolean> {
    isStopWanted = true;
    return inTurn(async () => {
      const pid = await findProcess();
      if (pid !== undefined) await stopRunning(pid);
      return (await findProcess()) === undefined;
    });
  }

  async function restart(): Promise<void> {
    isStopWanted = true;
    managed = null;
    await inTurn(async () => stopRunning(await findProcess()));
    stale = null;
    startAttempts = 0;
    await start();
  }

  async function isManagedByLaunchAgent(): Promise<boolean> {
    if (!managed || Date.now() - managed.at >= MANAGED_KNOWN_MS) {
      const answer = launchAgent.isInstalled() && (await launchAgent.isLoaded());
      managed = { at: Date.now(), answer };
    }
    return managed.answer;
  }

  return {
    appVersion: options.appVersion,
    health,
    isRunning,
    work,
    idle,
    start,
    stopIfRunning,
    restart,
    staleDaemon: () => stale,
    /** It was stopped on purpose, or is being stopped: nobody is to start it again for that. */
    isStopWanted: () => isStopWanted,
    isManagedByLaunchAgent,
    getToken,
    getPort,
    getPid,
    fetch: fetchFromDaemon,
    launchAgent,
    windowsTask,
  };
}
export type DaemonManager = ReturnType<typeof createDaemonManager>;

/** Started by the system, the service has a near-empty environment: without these it would look for another state. */
function nodeRunEnv({ appVersion: version, env, stateDir }: DaemonOptions): Record<string, string> {
  const names = env.BRENVIK_DEV === '1' ? ['BRENVIK_DEV', 'BRENVIK_PROFILE'] : [];
  const passed = names.flatMap((name) => (env[name] ? [[name, env[name]] as const] : []));
  // Whole, because the service works in another folder than the app.
  const isChosen = env.BRENVIK_STATE_DIR || env.BRENVIK_HOME;
  return {
    BRENVIK_APP_VERSION: version,
    ...Object.fromEntries(passed),
    ...(isChosen && { BRENVIK_STATE_DIR: stateDir }),
  };
}

/** One that gave way to another is no failure: that one will answer. */
const hasEndedBadly = ({ pid, exitCode, signalCode }: ChildProcess) =>
  pid === undefined || signalCode !== null || (exitCode !== null && exitCode !== RUNS_ALREADY);

function signal(pid: number, name: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(pid, name);
  } catch {
    return false;
  }
}

async function isGone(pid: number, deadlineMs: number): Promise<boolean> {
  for (const end = Date.now() + deadlineMs; Date.now() < end; await wait(200)) {
    if (!signal(pid, 0)) return true;
  }
  return false;
}

export const daemonManager = createDaemonManager({
  platform: process.platform,
  env: process.env,
  home: homedir(),
  stateDir: STATE_DIR,
  execPath: process.execPath,
  // Only the app's own installation: a folder that it is started in could bring a script of its own.
  entry: serviceEntry,
  appVersion: serviceVersion(),
  run: runTool,
});
