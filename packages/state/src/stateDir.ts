import { mkdirSync, readdirSync, rmSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { brenvikStateDir } from '@brenvik/shared-types';
import { errorCodeOf, storageError } from './storageError';
import { PRIVATE_FOLDER, UNFINISHED_COPY } from './writeFileWhole';

/**
 * The folder with everything that is stored for this user. Only the entry of a process calls this and passes the folder
 * on, so that tests never use the real one.
 */
export const userStateDir = () =>
  resolve(brenvikStateDir({ env: process.env, homeDir: homedir(), join }));

/** Files that were uploaded by clients on other devices. */
export const uploadDir = (stateDir: string) => join(stateDir, 'uploads');

const folders = (stateDir: string) => [
  join(stateDir, 'logs'),
  join(stateDir, 'clipboard-images'),
  uploadDir(stateDir),
];

/** Removes temporary files of writes that were interrupted. A write that is still running takes less than a minute. */
export function removeUnfinishedCopies(stateDir: string): void {
  for (const name of readdirSync(stateDir)) {
    const path = join(stateDir, name);
    const age = UNFINISHED_COPY.test(name)
      ? Date.now() - (statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? Date.now())
      : 0;
    if (age > 60_000) rmSync(path, { force: true });
  }
}

/** Without "recursive", a read-only disk is reported as such and not as a missing folder. */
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
