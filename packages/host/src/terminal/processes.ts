import { execFile, execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { basename } from 'node:path';
import { promisify } from 'node:util';

export interface ProcessRow {
  readonly pid: number;
  readonly parent: number;
  readonly group: number;
  /** The group that the user sees and types to; -1 without a terminal. */
  readonly foreground: number;
  readonly terminal: string;
}

/** "pid (name) state parent group session terminal foreground …"; the name may hold anything, also ")". */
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
    return undefined; // it ended while we looked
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

/** Every process of the machine; a few milliseconds, so nobody asks without a reason. */
export function readProcesses(): ProcessRow[] {
  if (process.platform === 'win32') return [];
  if (process.platform !== 'linux') return askPs();
  return readdirSync('/proc').flatMap((name) => (/^\d+$/.test(name) ? (readStat(name) ?? []) : []));
}

let recent: { readonly at: number; readonly rows: ProcessRow[] } | undefined;

/** Fifty terminals that are asked at once share one look. */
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

/** The shell and all that was started in its terminal, those in the background too. */
export function processesOfShell(shell: number, rows = readProcesses()): ProcessRow[] {
  const shown = rows.find(({ pid }) => pid === shell)?.terminal ?? '';
  // "0", "?" and "-" all say that there is none.
  const terminal = /[1-9a-z]/.test(shown) ? shown : undefined;
  const descendants = new Set([shell]);
  // A parent may stand after its child in the list, so look until nothing new turns up.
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

/** The command lines of what the user sees and types to, the first of its group first. */
export function foregroundCommands(shell: number): string[][] {
  const rows = recentProcesses();
  const group = rows.find(({ pid }) => pid === shell)?.foreground;
  return rows.filter((row) => row.group === group).map(({ pid }) => argumentsOf(pid));
}

/** For shells that print no marks: is anything but the shell itself in front? */
export function runsSomething(shell: number): boolean {
  const row = process.platform === 'linux' ? readStat(String(shell)) : undefined;
  const known = row ?? recentProcesses().find(({ pid }) => pid === shell);
  return known !== undefined && known.foreground > 0 && known.foreground !== known.group;
}

/** Where a process is now. */
export async function workingFolder(pid: number): Promise<string | undefined> {
  try {
    // Read at once: the next command of a fast script may already go elsewhere.
    if (process.platform === 'linux') return readlinkSync(`/proc/${pid}/cwd`);
    const options = ['-a', '-p', String(pid), '-d', 'cwd', '-Fn'];
    const { stdout } = await promisify(execFile)('lsof', options, { timeout: 2000 });
    return /^n(.+)$/m.exec(stdout)?.[1];
  } catch {
    return undefined;
  }
}

export const programName = (path: string) => basename(path).replace(/^-|\.(exe|[cm]?js)$/g, '');
