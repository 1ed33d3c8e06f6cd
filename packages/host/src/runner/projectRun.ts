import { statSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { failure, messageOf, type Result } from '@brenvik/shared-types';
import type { IPty } from 'node-pty';
import type { HostCore } from '../hostCore';
import { recordFeedEvent } from '../recordFeedEvent';
import { endShell } from '../terminal/endProcesses';
import { getLoginShellEnv } from '../terminal/loginShellEnv';
import { terminalEnvironment, userShell } from '../terminal/shellEnvironment';
import { spawnPty } from '../terminal/spawnPty';
import { createAddressFinder } from './localAddress';

/** Wide enough that addresses are not wrapped. */
const SIZE = { cols: 200, rows: 50 };

/** Pages keep about as much of what a command prints, in characters. */
const KEPT = 256 * 1024;
/** A client that reads nothing for this long holds up no other. */
const PATIENCE_MS = 1000;

/** What a command prints, on its way to all clients. While they read, only the latest of it waits for them. */
class RunLog {
  private waiting = '';
  private isSending = false;

  constructor(
    private readonly core: HostCore,
    private readonly projectPath: string,
  ) {}

  add(text: string): void {
    this.waiting += text;
    if (this.waiting.length > 2 * KEPT) this.waiting = this.waiting.slice(-KEPT);
    if (!this.isSending) void this.sendOn();
  }

  flush(): void {
    const { projectPath, waiting: data } = this;
    this.waiting = '';
    if (data) this.core.events.emit('projectRunner:output', { projectPath, data });
  }

  private async sendOn(): Promise<void> {
    const { clients, events } = this.core;
    this.isSending = true;
    while (this.waiting) {
      this.flush();
      const read = clients.list().map(({ clientId }) => events.taken(clientId));
      await Promise.race([Promise.all(read), pause(PATIENCE_MS)]);
    }
    this.isSending = false;
  }
}

export interface ProjectRun {
  readonly startedAt: number;
  /** The first local address in the output. */
  url?: string;
  readonly end: () => void;
}

/** Starts a project's command in a shell. `ended` is called before clients are told that it has ended. */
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
  const log = new RunLog(core, projectPath);
  pty.onData((text) => {
    run.url ??= findAddress(text);
    log.add(text);
  });
  pty.onExit(({ exitCode, signal }) => {
    log.flush();
    ended();
    const code = exitCode || (signal ? 128 + signal : 0);
    core.events.emit('projectRunner:exit', { projectPath, exitCode: code });
    recordFeedEvent(core, { kind: 'runner-exit', projectPath, exitCode: code });
  });
  return { success: true, run };
}
