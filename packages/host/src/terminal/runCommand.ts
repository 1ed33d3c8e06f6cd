/*
 * Runs a command line in the user's shell with the environment of the login shell, and resolves
 * with its output and exit code, or with a failure.
 */
import { execFile } from 'node:child_process';
import { failure, MAX_BUFFER_STANDARD, type Result } from '@brenvik/shared-types';
import { getLoginShellEnv } from './loginShellEnv';
import { userShell } from './shellEnvironment';

const LONGEST_MS = 120_000;

/** One command line of the user's, run to its end outside any terminal. */
export async function runCommand(
  cwd: string,
  command: string,
): Promise<Result<{ readonly output: string; readonly exitCode: number }>> {
  // The first call may wait for the login shell to answer; the time limit below counts only from
  // the start of the command.
  const env = await getLoginShellEnv();
  const limits = { cwd, env, timeout: LONGEST_MS, maxBuffer: MAX_BUFFER_STANDARD };
  const shellArguments = process.platform === 'win32' ? ['-Command', command] : ['-c', command];
  return new Promise((resolve) => {
    execFile(userShell(), shellArguments, limits, (error, stdout, stderr) => {
      const output = stdout + stderr;
      if (!error) resolve({ success: true, output, exitCode: 0 });
      else if (typeof error.code === 'number') {
        // A command that ran but failed is still a success here: "exit 3" gives exitCode 3, and
        // the caller must look at it.
        resolve({ success: true, output, exitCode: error.code });
      } else if (error.killed) {
        resolve(failure('The command took too long or printed too much, and was ended.'));
      } else resolve(failure(`The command could not be started: ${error.message}`));
    });
  });
}
