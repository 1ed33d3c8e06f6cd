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

/** Finds, starts, stops and restarts the background service of this state directory. */
export function createDaemonManager(options: DaemonOptions) {
  const { platform, env, stateDir, execPath, entry, run } = options;
  const { getToken, getPort, getPid, announcedAt } = createDaemonFiles(stateDir, env);
  const launchAgent = createLaunchAgent(options);
  const windowsTask = createWindowsTask(options);
  let startAttempts = 0;
  /** A service of another version that was left running because it has work. */
  let stale: StaleService | null = null;
  let isStopWanted = false;
  let managed: { at: number; answer: boolean } | null = null;
  let starting: Promise<boolean> | undefined;
  const inTurn = createTurns();

  const getBaseUrl = () => `http://127.0.0.1:${getPort()}`;
  // Another program on the port could redirect the request.
  const askHealth = () =>
    fetch(`${getBaseUrl()}/health`, { redirect: 'error', signal: AbortSignal.timeout(ANSWER_MS) });
  const processCheck = { platform, env, execPath, entry, run };
  const isOurs = (pid: number) => isOurDaemon(pid, processCheck);

  /** The service of this state directory, if it answers. The answer must come from the process in our pid file. */
  async function health(): Promise<DaemonHealth | null> {
    // Without a pid file no service runs. Another program on the port could keep us waiting.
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

  /** A request with the token. It is sent only after the service has been verified. */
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

  /** Whether a restart would end nothing. A service that does not answer counts as busy. */
  async function idle(): Promise<boolean> {
    const told = await info();
    if (!told) return false;
    const { terminals = 1, agents = 1, hqBusy = 0, hostTurns = 0 } = told;
    return terminals + agents + hqBusy + hostTurns === 0;
  }

  /** False if no service runs and none can still come up. Calls at the same time share one start. */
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

  /** Resumes a service that was paused. One that still does not answer is ended, because it holds the lock of the directory. */
  async function wakeOrEnd(): Promise<DaemonHealth | null> {
    const pid = await findProcess();
    if (pid === undefined) return null;
    signal(pid, 'SIGCONT');
    if (await waitForOurs(WAKE_MS)) return await health();
    console.warn(`[daemon] process ${pid} does not answer, so it is ended and a new one started`);
    await stopRunning(pid, END_HANGING_MS);
    return null;
  }

  /** Registers the service with the system, which also starts it when the user signs in. */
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

  /** False if every started process has failed and none can still come up. */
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
        // The folder in which the app was started may be removed while the service runs.
        cwd: workingDir,
        env: { ...env, ...runnerEnv },
        windowsHide: true,
      });
      service.on('error', () => {});
      service.unref();
      return service;
    } catch {
      // The caller tries again, and after the last attempt the app runs without a service.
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

  /** Stops the service, however it was started. Only a process that was verified as ours gets a signal. */
  async function stopRunning(pid?: number, patienceMs = 8_000): Promise<void> {
    const isThisDirs = pid !== undefined && pid === getPid();
    if (launchAgent.isInstalled() && (await launchAgent.isLoaded())) {
      // All profiles share one job. If another profile's service answers, the job belongs to that one.
      if (isThisDirs || !(await portAnswers())) await launchAgent.bootout();
    }
    if (pid === undefined || !(await isOurs(pid))) return;
    if (platform === 'win32') await askToShutDown();
    else signal(pid, 'SIGTERM');
    // A paused process handles the signal only after it was resumed.
    if (platform !== 'win32') signal(pid, 'SIGCONT');
    if (await isGone(pid, patienceMs)) return;
    signal(pid, 'SIGKILL');
    await isGone(pid, 1_000);
  }

  /** Windows has no signal for an orderly end, so the service is asked over HTTP. */
  async function askToShutDown(): Promise<void> {
    const request = { method: 'POST', signal: AbortSignal.timeout(ANSWER_MS) };
    await fetchFromDaemon('/shutdown', request).catch(() => {});
  }

  /** Resolves to whether the service is gone. */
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
    /** The user stopped the service, so it must not be revived. */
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

const DEV_VARIABLES = ['BRENVIK_DEV', 'BRENVIK_PROFILE', 'BRENVIK_SPEECH_URL'];

/** The system starts the service with almost no environment. These variables lead it to the right state directory. */
function nodeRunEnv({ appVersion: version, env, stateDir }: DaemonOptions): Record<string, string> {
  const names = env.BRENVIK_DEV === '1' ? DEV_VARIABLES : [];
  const passed = names.flatMap((name) => (env[name] ? [[name, env[name]] as const] : []));
  // A full path, because the service has another working directory than the app.
  const isChosen = env.BRENVIK_STATE_DIR || env.BRENVIK_HOME;
  return {
    BRENVIK_APP_VERSION: version,
    ...Object.fromEntries(passed),
    ...(isChosen && { BRENVIK_STATE_DIR: stateDir }),
  };
}

/** A process that found another service running has not failed: the other one answers. */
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
  // The script of the app's own installation. The working directory could contain someone else's.
  entry: serviceEntry,
  appVersion: serviceVersion(),
  run: runTool,
});
