import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const execute = promisify(execFile);

/** Runs a program of the system by its full path. Throws if it fails. */
export type RunTool = (
  program: string,
  args: readonly string[],
  timeoutMs?: number,
) => Promise<string>;

export const runTool: RunTool = async (program, args, timeoutMs = 15_000) => {
  const options = { timeout: timeoutMs, windowsHide: true, encoding: 'utf8' } as const;
  return (await execute(program, args, options)).stdout;
};

/** Windows' own tools are run by their full path, never found through the search path. */
export const windowsTool = (env: NodeJS.ProcessEnv, ...path: string[]) =>
  [env.SystemRoot || 'C:\\Windows', 'System32', ...path].join('\\');
