import { mkdirSync, readdirSync, rmSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { brenvikStateDir } from '@brenvik/shared-types';
import { errorCodeOf, storageError } from './storageError';
import { PRIVATE_FOLDER, UNFINISHED_COPY } from './writeFileWhole';

/**
 * The folder of everything that is stored for this user; each process finds the same one. Only the entry of a process
 * asks for it. All other code is given the folder, so that no test touches the real one.
 */
export const userStateDir = () =>
  resolve(brenvikStateDir({ env: process.env, homeDir: homedir(), join }));

/** Files that a client without paths handed over. */
export const uploadDir = (stateDir: string) => join(stateDir, 'uploads');

const folders = (stateDir: string) => [
  join(stateDir, 'logs'),
  join(stateDir, 'clipboard-images'),
  uploadDir(stateDir),
];

/** What a write that was killed left behind; a write that is still going on takes no minute. */
export function removeUnfinishedCopies(stateDir: string): void {
  for (const name of readdirSync(stateDir)) {
    const path = join(stateDir, name);
    const age = UNFINISHED_COPY.test(name)
      ? Date.now() - (statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? Date.now())
      : 0;
    if (age > 60_000) rmSync(path, { force: true });
  }
}

/** With "recursive" a disk that can only be read would fail as a missing folder. */
function makeFolder(folder: string): void {
  try {
    mkdirSync(folder, { mode: PRIVATE_FOLDER });
  } catch (error) {
    if (errorCodeOf(error) !== 'EEXIST') throw error;
  }
}

export function ensureDirectories(stateDir: string): void {
  try {
    mkdirSync(stateDir, { recursive: true, mode: PRIVATE_FOLDER });
    for (const folder of folders(stateDir)) makeFolder(folder);
  } catch (error) {
    throw storageError(error, stateDir);
  }
}
