import { statSync } from 'node:fs';
import { failure, messageOf, type Result } from '@brenvik/shared-types';
import type { IPty } from 'node-pty';
import type { HostCore } from '../hostCore';
import { recordFeedEvent } from '../recordFeedEvent';
import { endShell } from '../terminal/endProcesses';
import { getLoginShellEnv } from '../terminal/loginShellEnv';
import { OutputFlow } from '../terminal/outputFlow';
import { MOST_WITH_CLIENTS, paceOf } from '../terminal/pace';
import { terminalEnvironment, userShell } from '../terminal/shellEnvironment';
import { spawnPty } from '../terminal/spawnPty';
import { createAddressFinder } from './localAddress';

/** Wide, so that no address is broken in two. */
const SIZE = { cols: 200, rows: 50 };

export interface ProjectRun {
  readonly startedAt: number;
  /** The first local address in the output. */
  url?: string;
  readonly end: () => void;
}

/** Starts a project's command in a shell; `ended` is called before anyone hears of its end. */
export async function startProjectRun(
  core: HostCore,
  projectPath: string,
  command: string,
  ended: () => void,
): Promise<Result<{ readonly run: ProjectRun }>> {
  if (!statSync(projectPath, { throwIfNoEntry: false })?.isDirectory()) {
    return failure(`The folder "${projectPath}" does not exist.`);
  }
  const env = terminalEnvironment(await getLoginShellEnv(), core.desktop.locale());
  const shellArguments = process.platform === 'win32' ? ['-Command', command] : ['-c', command];
  let pty: IPty;
  try {
    pty = spawnPty(userShell(), shellArguments, { ...SIZE, cwd: projectPath, env });
  } catch (error) {
    return failure(`The command could not be started: ${messageOf(error)}`);
  }

  const run: ProjectRun = { startedAt: Date.now(), end: () => endShell(pty.pid) };
  const findAddress = createAddressFinder();
  const flow = new OutputFlow((data) => {
    run.url ??= findAddress(data);
    core.events.emit('projectRunner:output', { projectPath, data });
  });
  const pace = paceOf(pty, () => core.events.backlog() > MOST_WITH_CLIENTS);
  pty.onData((text) => {
    flow.add(text);
    pace();
  });
  pty.onExit(({ exitCode, signal }) => {
    flow.flush();
    ended();
    const code = exitCode || (signal ? 128 + signal : 0);
    core.events.emit('projectRunner:exit', { projectPath, exitCode: code });
    recordFeedEvent(core, { kind: 'runner-exit', projectPath, exitCode: code });
  });
  return { success: true, run };
}
