import { execFile } from 'node:child_process';
import { homedir } from 'node:os';
import type { Result } from '@brenvik/shared-types';
import { failure, MAX_BUFFER_LARGE } from '@brenvik/shared-types';
import { scrub } from '@brenvik/shared-types/scrub';
import { agentEnvironment } from '../agents/program/agentEnvironment';
import { type AgentProgramName, findProgram } from '../agents/program/findProgram';
import type { Patience } from '../agents/program/startProgram';

/** Pages wait 15 seconds for a quota. */
const LONGEST_MS = 12_000;
export const SHORT_PATIENCE: Patience = {
  silenceMs: { model: LONGEST_MS, command: LONGEST_MS, user: LONGEST_MS },
  stepMs: 1000,
};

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
  const [env, path = name] = await Promise.all([agentEnvironment(), findProgram(name)]);
  const options = {
    env,
    cwd: homedir(),
    timeout: LONGEST_MS,
    killSignal: 'SIGKILL' as const,
    maxBuffer: MAX_BUFFER_LARGE,
    windowsHide: true,
  };
  return new Promise((resolve) => {
    const child = execFile(path, args, options, (error, stdout, stderr) => {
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
