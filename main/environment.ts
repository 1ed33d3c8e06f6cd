import { execFile } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** The folder that holds the built entry's "dist/main": the repository, or the installed application. */
export const rootDir = fileURLToPath(new URL('../..', import.meta.url));

export const IS_DEV_PROFILE = () => process.env.BRENVIK_DEV === '1';
const profileName = () =>
  IS_DEV_PROFILE() ? (process.env.BRENVIK_PROFILE ?? '').replace(/[^A-Za-z0-9-]/g, '') : '';

/** Sets the variables that a developer's file names and that have no value yet. Quotes are part of a value. */
export function applyOverrides(text: string, env: Record<string, string | undefined>): void {
  for (const line of text.split('\n')) {
    const [, key, value] = /^([^#=][^=]*)=(.*)$/.exec(line.trim()) ?? [];
    if (key && value !== undefined) env[key.trim()] ||= value.trim();
  }
}

export function readOverrides(): void {
  const file = join(rootDir, 'apps/desktop/.env');
  if (!existsSync(file)) return;
  try {
    applyOverrides(readFileSync(file, 'utf8'), process.env);
  } catch {
    // The file is optional.
  }
}

/** Each instance has its own folder, and with it its own single-instance lock. */
export function userDataDir(): string {
  const home = homedir();
  const platformFolder = {
    darwin: join(home, 'Library/Application Support'),
    win32: process.env.APPDATA ?? join(home, 'AppData/Roaming'),
  }[process.platform as string];
  const base = platformFolder ?? (process.env.XDG_CONFIG_HOME || join(home, '.config'));
  const name = ['brenvik', IS_DEV_PROFILE() && 'dev', profileName()].filter(Boolean).join('-');
  return join(base, name);
}

export function appName(): string {
  if (!IS_DEV_PROFILE()) return 'Brenvik';
  return profileName() ? `Brenvik Dev (${profileName()})` : 'Brenvik Dev';
}

const EXTRA_FOLDERS = [
  '/opt/homebrew/bin',
  '/opt/homebrew/sbin',
  '/usr/local/bin',
  '/usr/local/sbin',
];

/** Installers put tools into these folders without adding them to the search path. */
export function withExtraFolders(searchPath: string, home: string): string {
  const folders = searchPath.split(delimiter).filter(Boolean);
  const extras = [...EXTRA_FOLDERS, join(home, '.local/bin')];
  return [...folders, ...extras.filter((folder) => !folders.includes(folder))].join(delimiter);
}

/**
 * An app started from the macOS dock gets a minimal search path and would not find the user's tools. The path that the
 * login shell printed last time serves at once; asking the shell again takes up to seconds and only refines it.
 */
export function repairSearchPath(platform = process.platform): void {
  if (platform !== 'darwin') return;
  const home = homedir();
  const cache = join(home, '.brenvik/shell-path');
  let cached = '';
  try {
    cached = readFileSync(cache, 'utf8').trim();
  } catch {
    // Not written yet: the inherited path with the usual folders serves.
  }
  process.env.PATH = withExtraFolders(
    cached.includes('/') ? cached : (process.env.PATH ?? ''),
    home,
  );
  const shell = process.env.SHELL || '/bin/zsh';
  execFile(shell, ['-lc', 'echo -n "$PATH"'], { timeout: 5000 }, (error, stdout) => {
    const printed = stdout.trim();
    if (error || !printed.includes('/')) return;
    const found = withExtraFolders(printed, home);
    if (found === process.env.PATH) return;
    process.env.PATH = found;
    try {
      mkdirSync(dirname(cache), { recursive: true });
      writeFileSync(cache, printed);
    } catch {
      // The next start asks the shell again.
    }
  });
}
