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

/** What the kernel counts in, on every system that Node runs on. */
const TICKS_PER_SECOND = 100;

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

function askWindows({ env, run }: ProcessCheck, query: string): Promise<string> {
  const powershell = windowsTool(env, 'WindowsPowerShell', 'v1.0', 'powershell.exe');
  return run(powershell, ['-NoProfile', '-NonInteractive', '-Command', query], 5_000);
}
const windowsProcess = (pid: number) =>
  `(Get-CimInstance Win32_Process -Filter "ProcessId=${pid}")`;

async function commandLineOf(pid: number, check: ProcessCheck): Promise<string> {
  const { platform, run } = check;
  if (platform === 'win32') return await askWindows(check, `${windowsProcess(pid)}.CommandLine`);
  if (platform === 'linux') {
    return (await readFile(`/proc/${pid}/cmdline`, 'utf8')).replaceAll('\0', ' ');
  }
  return await run('/bin/ps', ['-o', 'command=', '-p', String(pid)], 2_000);
}

/**
 * When a process began, in ms since the epoch and give or take a second. The system counts from its own start, so this
 * holds also when the clock was set meanwhile.
 */
export async function startTimeOf(pid: number, check: ProcessCheck): Promise<number> {
  const { platform, run } = check;
  if (platform === 'win32') {
    const date = `([DateTimeOffset]${windowsProcess(pid)}.CreationDate)`;
    return Number(await askWindows(check, `${date}.ToUnixTimeMilliseconds()`));
  }
  if (platform === 'linux') {
    const [stat, uptime] = await Promise.all([
      readFile(`/proc/${pid}/stat`, 'utf8'),
      readFile('/proc/uptime', 'utf8'),
    ]);
    // The name of the program stands before them, in brackets, and may hold blanks.
    const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
    const ageSeconds = Number.parseFloat(uptime) - Number(fields[19]) / TICKS_PER_SECOND;
    return Date.now() - ageSeconds * 1000;
  }
  const age = await run('/bin/ps', ['-o', 'etime=', '-p', String(pid)], 2_000);
  const [, days = 0, hours = 0, minutes, seconds] =
    /^(?:(?:(\d+)-)?(\d+):)?(\d+):(\d+)$/.exec(age.trim()) ?? [];
  const ageMinutes = (Number(days) * 24 + Number(hours)) * 60 + Number(minutes);
  return Date.now() - (ageMinutes * 60 + Number(seconds)) * 1000;
}
