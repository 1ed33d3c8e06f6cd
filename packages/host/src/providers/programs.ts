import { execFile } from 'node:child_process';
import { constants } from 'node:fs';
import { access, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { Result } from '@brenvik/shared-types';
import { failure, MAX_BUFFER_LARGE } from '@brenvik/shared-types';
import { scrub } from '@brenvik/shared-types/scrub';
import { agentEnvironment } from '../agents/program/agentEnvironment';
import type { Patience } from '../agents/program/startProgram';

export type AgentProgramName = 'claude' | 'codex';

/** Pages wait 15 seconds for a quota. */
const LONGEST_MS = 12_000;
export const SHORT_PATIENCE: Patience = {
  silenceMs: { model: LONGEST_MS, command: LONGEST_MS, user: LONGEST_MS },
  stepMs: 1000,
};

const EXTENSIONS = process.platform === 'win32' ? ['.exe', '.cmd'] : [''];

/** Where the program is, or nothing when it is not installed. */
export async function findProgram(name: AgentProgramName): Promise<string | undefined> {
  const { PATH = '' } = await agentEnvironment();
  for (const folder of PATH.split(delimiter)) {
    for (const extension of EXTENSIONS) {
      const path = join(folder, name + extension);
      const isProgram = await access(path, constants.X_OK).then(
        async () => (await stat(path)).isFile(),
        () => false,
      );
      if (isProgram) return path;
    }
  }
  return undefined;
}

export interface Ended {
  readonly code: number;
  readonly stdout: string;
  readonly stderr: string;
}

/** Runs a short command of an agent's program to its end. */
export async function runCommandOf(
  name: AgentProgramName,
  args: readonly string[],
): Promise<Ended> {
  const env = await agentEnvironment();
  const options = {
    env,
    cwd: homedir(),
    timeout: LONGEST_MS,
    maxBuffer: MAX_BUFFER_LARGE,
    windowsHide: true,
  };
  return new Promise((resolve) => {
    const child = execFile(name, args, options, (error, stdout, stderr) => {
      const code = error ? (typeof error.code === 'number' ? error.code : -1) : 0;
      resolve({ code, stdout, stderr });
    });
    child.stdin?.end();
  });
}

/** The last line that a failed program wrote, without keys. */
export function lastLineOf(output: string): string {
  const lines = output.split('\n').map((line) => line.trim());
  return scrub(lines.findLast(Boolean) ?? '').text.slice(0, 400);
}

export async function signOutOf(name: AgentProgramName, args: readonly string[]): Promise<Result> {
  const { code, stdout, stderr } = await runCommandOf(name, args);
  if (code === 0) return { success: true };
  return failure(lastLineOf(stderr) || lastLineOf(stdout) || 'The sign-out did not finish.');
}
