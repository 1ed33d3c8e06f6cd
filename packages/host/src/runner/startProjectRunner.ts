import { resolve } from 'node:path';
import { failure, type Result, type Stop, stopAll } from '@brenvik/shared-types';
import { loadRecord, updateRecord } from '@brenvik/state';
import type { HostCore } from '../hostCore';
import { getLoginShellEnv } from '../terminal/loginShellEnv';
import { type ProjectRun, startProjectRun } from './projectRun';
import { readProjectScripts } from './projectScripts';

/** The user's shell is asked for its environment before the first command, but not while the first window loads. */
const SHELL_PROBE_MS = 3000;
/** The stored record with the chosen start commands, by project folder. */
const COMMANDS = 'runCommands';
type Commands = Readonly<Record<string, string>>;

/** By project folder. A project that is stopped before its shell runs is "stopped" until then. */
const runs = new Map<string, ProjectRun | 'starting' | 'stopped'>();

export interface RunningProject {
  readonly projectPath: string;
  readonly startedAt: number;
  readonly url?: string;
}

/** The projects whose command runs now, in the order of their start, with the address of each. */
export function listRunningProjects(): RunningProject[] {
  return [...runs].flatMap(([projectPath, run]) => {
    if (typeof run === 'string') return [];
    return [{ projectPath, startedAt: run.startedAt, ...(run.url && { url: run.url }) }];
  });
}

/** What starts the project, as the user has chosen it or as its own files tell. `folder` is a copy of the project. */
export async function startCommandOf(stateDir: string, projectPath: string, folder = projectPath) {
  const chosen = loadRecord<Commands>(stateDir, COMMANDS)?.[resolve(projectPath)];
  return chosen ?? (await readProjectScripts(folder)).command ?? undefined;
}

async function run(core: HostCore, projectPath: string, command: string): Promise<Result> {
  const key = resolve(projectPath);
  if (!command.trim()) return failure('There is no command to run.');
  if (runs.has(key)) return failure('This project is running already.');
  runs.set(key, 'starting');
  const started = await startProjectRun(core, projectPath, command, () => runs.delete(key));
  if (!started.success) {
    runs.delete(key);
    return started;
  }
  if (runs.get(key) === 'stopped') started.run.end();
  runs.set(key, started.run);
  return { success: true };
}

function end(projectPath: string): void {
  const key = resolve(projectPath);
  const run = runs.get(key);
  if (typeof run === 'string') runs.set(key, 'stopped');
  else run?.end();
}

function setCommand(stateDir: string, projectPath: string, text: string | null) {
  const command = text?.trim() || null;
  updateRecord<Commands>(stateDir, COMMANDS, (stored) => {
    const { [resolve(projectPath)]: _, ...others } = stored ?? {};
    return command ? { ...others, [resolve(projectPath)]: command } : others;
  });
  return { command };
}

export function startProjectRunner(core: HostCore): Stop {
  const { router, stateDir } = core;
  const probe = setTimeout(() => void getLoginShellEnv(), SHELL_PROBE_MS).unref();
  return stopAll([
    () => clearTimeout(probe),
    () => [...runs.keys()].forEach(end),
    router.register('projectRunner:getScripts', (_, path) => readProjectScripts(path)),
    router.register('projectRunner:run', (_, { projectPath, command }) =>
      run(core, projectPath, command),
    ),
    router.register('projectRunner:kill', (_, path): Result => {
      end(path);
      return { success: true };
    }),
    router.register('projectRunner:status', (_, path) => {
      const run = runs.get(resolve(path));
      if (!run || typeof run === 'string') return { running: run !== undefined };
      return { running: true, startedAt: run.startedAt, ...(run.url && { url: run.url }) };
    }),
    router.register('projectRunner:getConfig', (_, path) => ({
      command: loadRecord<Commands>(stateDir, COMMANDS)?.[resolve(path)] ?? null,
    })),
    router.register('projectRunner:setConfig', (_, { projectPath, command }) =>
      setCommand(stateDir, projectPath, command),
    ),
  ]);
}
