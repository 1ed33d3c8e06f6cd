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

/** The kernel's unit for the start time of a process, the same on all systems that Node supports. */
const TICKS_PER_SECOND = 100;

/** After an update, the service of the version before may still have work. */
const inAnyVersion = (text: string) => text.replace(/\/versions\/\d+\.\d+\.\d+\//, '/versions/*/');

/**
 * Whether a command line is that of our service. After a crash its process id can belong to any other program, which
 * must get neither a signal nor the token.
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
  // The service may run on another version of Node, because users update Node while it runs.
  const isOurScript =
    basename(program) === basename(execPath) &&
    inAnyVersion(commandLine).includes(` ${inAnyVersion(entry)}`);
  const isOurs =
    isOurScript ||
    commandLine.startsWith(`${execPath} `) ||
    /\/Brenvik( Helper)?(\.app)?\//.test(commandLine);
  return isOurs && /\/agent-server\/dist\/index\.js(\s|$)/.test(commandLine);
}

/** False if the command line cannot be read. */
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
 * When a process started, in ms since the epoch, exact to about a second. It is counted from the start of the system,
 * so it stays right when the clock is changed.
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
    // The program's name comes first, in brackets, and may contain blanks.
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
