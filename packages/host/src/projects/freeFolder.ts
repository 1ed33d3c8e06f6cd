import { existsSync, mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';

/** A new folder for a project that a client without access to folders brings. */
export function freeFolder(wanted: string): string {
  const parent = join(homedir(), 'Projects');
  mkdirSync(parent, { recursive: true });
  // The name comes from outside.
  const name = basename(wanted.replaceAll('\\', '/')).replace(/^\.+/, '') || 'project';
  let folder = join(parent, name);
  for (let count = 2; existsSync(folder); count += 1) folder = join(parent, `${name}-${count}`);
  return folder;
}
