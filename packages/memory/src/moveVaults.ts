import {
  copyFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmdirSync,
  rmSync,
  utimesSync,
} from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { type Stop, stopAll } from '@brenvik/shared-types';
import { withFileLock, writeFileWholeSync } from '@brenvik/state';
import { joinLines } from './joinLines';
import { changeNoteText, readNoteText } from './noteText';
import { knownVaults } from './vaultFolders';

function filesBelow(folder: string): string[] {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name);
    return entry.isDirectory() ? filesBelow(path) : [path];
  });
}

/** Copies one file and answers how to undo that. Where both folders have a note of one name, its lines are joined. */
function copyFile(from: string, to: string): Stop {
  if (!lstatSync(from).isFile()) throw new Error(`"${from}" is not an ordinary file.`);
  mkdirSync(dirname(to), { recursive: true });
  if (!existsSync(to)) {
    copyFileSync(from, to);
    const { atime, mtime } = lstatSync(from);
    utimesSync(to, atime, mtime);
    return () => rmSync(to, { force: true });
  }
  const [moved, present] = [readFileSync(from), readFileSync(to)];
  if (moved.equals(present)) return () => {};
  if (!to.endsWith('.md')) throw new Error(`"${to}" is there already.`);
  const [text, known] = [moved.toString(), present.toString()];
  const body = joinLines(undefined, readNoteText(known, '').body, readNoteText(text, '').body);
  writeFileWholeSync(to, changeNoteText(known, { body }));
  return () => writeFileWholeSync(to, present);
}

/** The folder in a project may hold other things than notes. */
function removeEmpty(folder: string): void {
  if (readdirSync(folder).length === 0) rmdirSync(folder);
}

/** Moves the notes of all projects into the projects, or back. When one cannot be moved, all stay where they are. */
export function moveVaults(stateDir: string, toProject: boolean): void {
  const vaults = knownVaults(stateDir, !toProject);
  const undo: Stop[] = [];
  const move = () => {
    try {
      for (const { notes, other } of vaults) {
        for (const file of filesBelow(notes)) {
          undo.push(copyFile(file, join(other, relative(notes, file))));
        }
      }
    } catch (error) {
      stopAll(undo)();
      throw error;
    }
    for (const { notes } of vaults) {
      rmSync(notes, { recursive: true, force: true });
      removeEmpty(dirname(notes));
    }
  };
  // Nobody may write a note that is copied already.
  vaults.reduce(
    (act, { data }) =>
      () =>
        withFileLock(join(data, 'vault'), act),
    move,
  )();
}
