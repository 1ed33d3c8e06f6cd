import { execFile, execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { basename } from 'node:path';
import { promisify } from 'node:util';

export interface ProcessRow {
  readonly pid: number;
  readonly parent: number;
  readonly group: number;
  /** The process group in the foreground of its terminal; -1 without a terminal. */
  readonly foreground: number;
  readonly terminal: string;
}

/** "pid (name) state parent group session terminal foreground …"; the name can contain anything, also ")". */
function readStat(pid: string): ProcessRow | undefined {
  try {
    const text = readFileSync(`/proc/${pid}/stat`, 'latin1');
    const [, parent, group, , terminal = '0', foreground] = text
      .slice(text.lastIndexOf(')') + 2)
      .split(' ');
    return {
      pid: Number(pid),
      parent: Number(parent),
      group: Number(group),
      foreground: Number(foreground),
      terminal,
    };
  } catch {
    return undefined; // it has ended meanwhile
  }
}

function askPs(): ProcessRow[] {
  const columns = 'pid=,ppid=,pgid=,tpgid=,tty=';
  const lines = execFileSync('ps', ['-axo', columns], { encoding: 'utf8', timeout: 2000 });
  return lines.split('\n').flatMap((line) => {
    const [pid, parent, group, foreground, terminal] = line.trim().split(/\s+/);
    if (!terminal) return [];
    return [
      {
        pid: Number(pid),
        parent: Number(parent),
        group: Number(group),
        foreground: Number(foreground),
        terminal,
      },
    ];
  });
}

/** All processes of this machine. That takes some milliseconds, so call it only when it is needed. */
export function readProcesses(): ProcessRow[] {
  if (process.platform === 'win32') return [];
  if (process.platform !== 'linux') return askPs();
  return readdirSync('/proc').flatMap((name) => (/^\d+$/.test(name) ? (readStat(name) ?? []) : []));
}

let recent: { readonly at: number; readonly rows: ProcessRow[] } | undefined;

/** The same, up to half a second old: fifty terminals that are asked at once share one list. */
export function recentProcesses(): ProcessRow[] {
  const now = performance.now();
  if (!recent || now - recent.at > 500) recent = { at: now, rows: readProcesses() };
  return recent.rows;
}

export function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch {
    return false;
  }
}

/** The shell and all processes that were started in its terminal, also in the background. */
export function processesOfShell(shell: number, rows = readProcesses()): ProcessRow[] {
  const shown = rows.find(({ pid }) => pid === shell)?.terminal ?? '';
  // A process without a terminal has "0", "?" or "-".
  const terminal = /[1-9a-z]/.test(shown) ? shown : undefined;
  const descendants = new Set([shell]);
  // A parent can come after its child in the list, so this repeats until no process is added.
  for (let known = 0; known !== descendants.size; ) {
    known = descendants.size;
    for (const row of rows) {
      if (descendants.has(row.parent) || row.terminal === terminal) descendants.add(row.pid);
    }
  }
  return rows.filter(({ pid }) => descendants.has(pid));
}

function argumentsOf(pid: number): string[] {
  try {
    if (process.platform === 'linux') {
      return readFileSync(`/proc/${pid}/cmdline`, 'utf8').split('\0').filter(Boolean);
    }
    const line = execFileSync('ps', ['-o', 'args=', '-p', String(pid)], { encoding: 'utf8' });
    return line.trim().split(/\s+/);
  } catch {
    return [];
  }
}

/** The command lines of the programs in the foreground. */
export function foregroundCommands(shell: number): string[][] {
  const rows = recentProcesses();
  const group = rows.find(({ pid }) => pid === shell)?.foreground;
  return rows.filter((row) => row.group === group).map(({ pid }) => argumentsOf(pid));
}

/** Whether another program than the shell is in the foreground, for shells that print no marks. */
export function runsSomething(shell: number): boolean {
  const row = process.platform === 'linux' ? readStat(String(shell)) : undefined;
  const known = row ?? recentProcesses().find(({ pid }) => pid === shell);
  return known !== undefined && known.foreground > 0 && known.foreground !== known.group;
}

/** The working folder of a process. */
export async function workingFolder(pid: number): Promise<string | undefined> {
  try {
    // Read synchronously: a fast script may change the folder with its next command.
    if (process.platform === 'linux') return readlinkSync(`/proc/${pid}/cwd`);
    const options = ['-a', '-p', String(pid), '-d', 'cwd', '-Fn'];
    const { stdout } = await promisify(execFile)('lsof', options, { timeout: 2000 });
    return /^n(.+)$/m.exec(stdout)?.[1];
  } catch {
    return undefined;
  }
}

export const programName = (path: string) => basename(path).replace(/^-|\.(exe|[cm]?js)$/g, '');
