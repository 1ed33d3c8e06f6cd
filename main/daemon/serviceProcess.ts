import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { type RunTool, windowsTool } from './runTool';

export interface ProcessCheck {
  readonly platform: NodeJS.Platform;
  readonly env: NodeJS.ProcessEnv;
  readonly execPath: string;
  /** The script of the service that this application brings. */
  readonly entry: string;
  readonly run: RunTool;
}

/**
 * Whether a command line is that of our service, started from this very application. The number of a crashed service
 * can belong to any program by now, and that one must never get a signal or the token.
 */
export function runsOurService(
  commandLine: string,
  { platform, execPath, entry }: Pick<ProcessCheck, 'platform' | 'execPath' | 'entry'>,
): boolean {
  if (platform === 'win32') {
    const text = commandLine.replace(/^"/, '').toLowerCase();
    const runner = execPath.replaceAll('/', '\\').toLowerCase();
    return text.startsWith(runner) && /[\\/]agent-server[\\/]dist[\\/]index\.js"?(\s|$)/.test(text);
  }
  const [program = ''] = commandLine.split(' ');
  // Another Node than ours may run it: people change theirs while the service goes on.
  const isOurScript = basename(program) === basename(execPath) && commandLine.includes(` ${entry}`);
  const isOurs =
    isOurScript ||
    commandLine.startsWith(`${execPath} `) ||
    /\/Brenvik( Helper)?(\.app)?\//.test(commandLine);
  return isOurs && /\/agent-server\/dist\/index\.js(\s|$)/.test(commandLine);
}

/** What cannot be told counts as another program. */
export async function isOurDaemon(pid: number, check: ProcessCheck): Promise<boolean> {
  if (!Number.isInteger(pid) || pid <= 1 || pid === process.pid) return false;
  try {
    return runsOurService((await commandLineOf(pid, check)).trim(), check);
  } catch {
    return false;
  }
}

async function commandLineOf(pid: number, { platform, env, run }: ProcessCheck): Promise<string> {
  if (platform === 'win32') {
    const powershell = windowsTool(env, 'WindowsPowerShell', 'v1.0', 'powershell.exe');
    const query = `(Get-CimInstance Win32_Process -Filter "ProcessId=${pid}").CommandLine`;
    return await run(powershell, ['-NoProfile', '-NonInteractive', '-Command', query], 5_000);
  }
  if (platform === 'linux') {
    return (await readFile(`/proc/${pid}/cmdline`, 'utf8')).replaceAll('\0', ' ');
  }
  return await run('/bin/ps', ['-o', 'command=', '-p', String(pid)], 2_000);
}
