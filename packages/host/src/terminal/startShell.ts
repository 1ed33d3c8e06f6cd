import { accessSync, constants, statSync } from 'node:fs';
import { basename, isAbsolute } from 'node:path';
import { failure, messageOf, type Result, type TerminalSize } from '@brenvik/shared-types';
import type { IPty } from 'node-pty';
import type { HostCore } from '../hostCore';
import { inheritedEnvironment, terminalEnvironment, userShell } from './shellEnvironment';
import { startWithMarks, writeIntegrationScripts } from './shellIntegration';
import { spawnPty } from './spawnPty';

type Started = Result<{ readonly pty: IPty }>;

function isFolder(path: string): boolean {
  return statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;
}

/** The system does not say why a shell did not start. So the reasons that a user can remove are checked first. */
function reasonNotToStart(shell: string, cwd: string): string | undefined {
  if (!isFolder(cwd)) return `The folder "${cwd}" does not exist.`;
  try {
    accessSync(cwd, constants.X_OK);
  } catch {
    return `Brenvik may not open the folder "${cwd}".`;
  }
  try {
    if (isAbsolute(shell)) accessSync(shell, constants.X_OK);
  } catch {
    return `The shell "${shell}" cannot be started. Choose another login shell for your user.`;
  }
  return undefined;
}

/** Undefined when the scripts cannot be written: a shell without marks is better than no shell. */
function scriptsIn(stateDir: string): string | undefined {
  try {
    return writeIntegrationScripts(stateDir);
  } catch (error) {
    console.warn(`[terminal] ${messageOf(error)}`);
    return undefined;
  }
}

/** The user's login shell in a terminal of its own. */
export async function startShell(
  { stateDir, desktop }: HostCore,
  cwd: string,
  size: TerminalSize,
): Promise<Started> {
  const shell = userShell();
  const reason = reasonNotToStart(shell, cwd);
  if (reason) return failure(reason);
  const env = terminalEnvironment(inheritedEnvironment(), desktop.locale());
  const start = startWithMarks(shell, scriptsIn(stateDir), env);
  const given = Object.entries({ ...env, ...start.env }).filter(([, value]) => value !== undefined);
  const open = () =>
    spawnPty(shell, [...start.args], { ...size, cwd, env: Object.fromEntries(given) });
  try {
    return { success: true, pty: open() };
  } catch {
    // Folder and shell are fine, so the system has no terminal left. The user may be able to raise its limit.
    await desktop.ptyLimitReached();
  }
  try {
    return { success: true, pty: open() };
  } catch {
    return failure(
      `The system has no terminal left for ${basename(shell)}. Close some, then try again.`,
    );
  }
}
