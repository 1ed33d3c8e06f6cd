import { bridge } from '../../app/bridge';
import { createStore, useStore } from '../../app/store';
import { onEvent } from '../../app/windowEvents';
import { addressAfter, appendRunnerLog, readOutput } from './runnerLog';

interface RunnerState {
  readonly running: boolean;
  /** Plain text. */
  readonly logs: string;
  /** The first local address in the output since the last start. */
  readonly url: string | null;
  readonly exitCode: number | null;
  readonly startedAt: number | null;
  /** The user has stopped it, so its exit code is no failure. */
  readonly stopped: boolean;
}
const IDLE: RunnerState = {
  running: false,
  logs: '',
  url: null,
  exitCode: null,
  startedAt: null,
  stopped: false,
};

/** By project path. The host runs the processes, and this is what it has reported about them. */
const runners = createStore<ReadonlyMap<string, RunnerState>>(new Map(), ensureRunnerListeners);
/** Incomplete ends of the output, which wait for the next piece. */
const rests = new Map<string, string>();

export const subscribeRunner = runners.subscribe;
export const useRunnerState = (projectPath: string) => useStore(runners).get(projectPath) ?? IDLE;

export const getRunnerState = (projectPath: string) => runners.snapshot().get(projectPath) ?? IDLE;
export function setRunnerState(projectPath: string, patch: Partial<RunnerState>): void {
  const next = { ...getRunnerState(projectPath), ...patch };
  runners.set(new Map(runners.snapshot()).set(projectPath, next));
}

export const runningProjects = () =>
  [...runners.snapshot()].filter(([, { running }]) => running).map(([path]) => path);

export function beginRun(projectPath: string): void {
  rests.delete(projectPath);
  setRunnerState(projectPath, { ...IDLE, running: true, startedAt: Date.now() });
}

/** Subscribes once, for all projects, as long as the page lives. */
async function ensureRunnerListeners(): Promise<void> {
  bridge.projectRunner?.onOutput?.(({ projectPath, data }) => {
    const { logs, url } = getRunnerState(projectPath);
    const { text, rest } = readOutput((rests.get(projectPath) ?? '') + data);
    rests.set(projectPath, rest);
    setRunnerState(projectPath, {
      running: true,
      logs: appendRunnerLog(logs, text),
      url: addressAfter(url, logs, text),
    });
  });
  bridge.projectRunner?.onExit?.(({ projectPath, exitCode, error }) => {
    const { logs } = getRunnerState(projectPath);
    const end = error ? `error: ${error}` : `exited with code ${exitCode}`;
    rests.delete(projectPath);
    setRunnerState(projectPath, { running: false, exitCode, logs: `${logs}\n[${end}]\n` });
  });
  onEvent('brenvik:host-back', () => {
    for (const projectPath of runningProjects()) void lookAgain(projectPath);
  });
}

/** The end of a run may have been missed, and its exit code with it. */
async function lookAgain(projectPath: string): Promise<void> {
  const status = await bridge.projectRunner?.status?.(projectPath).catch(() => undefined);
  if (status?.running === false) setRunnerState(projectPath, { running: false });
}
