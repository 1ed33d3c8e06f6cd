import { createHash } from 'node:crypto';
import { lstat, type Stats } from 'node:fs';
import { promisify } from 'node:util';
import { errorCodeOf } from '@brenvik/state';
import { fileAt } from './paths';

export const FILE = '100644';
export const PROGRAM = '100755';
export const LINK = '120000';
/** In git's trees this marks another repository, whose content lies elsewhere. Here it marks a file that is too large. */
export const LARGE = '160000';

export const modeOf = (found: Stats) =>
  found.isSymbolicLink() ? LINK : found.mode & 0o100 ? PROGRAM : FILE;

/** Tells whether a large file is still the same without reading it. */
export const stampOf = ({ ino, size, mtimeMs }: Stats) =>
  createHash('sha1').update(`${ino} ${size} ${mtimeMs}`).digest('hex');

export interface FoundFile {
  readonly path: string;
  readonly mode: string;
  readonly size: number;
  /** Stands for the content of a file that is too large. */
  readonly stamp: () => string;
}

const AT_ONCE = 32;
/** Takes half the time of the same function in "fs/promises". */
const look = promisify(lstat);

/** Sorts out what is no longer there, or no longer a file. */
export async function findFiles(top: string, paths: readonly string[]) {
  const files: FoundFile[] = [];
  const gone: string[] = [];
  const waiting = paths.values();
  async function next() {
    for (const path of waiting) {
      try {
        const found = await look(fileAt(top, path));
        if (!found.isFile() && !found.isSymbolicLink()) gone.push(path);
        else
          files.push({ path, mode: modeOf(found), size: found.size, stamp: () => stampOf(found) });
      } catch (error) {
        // Any other fault says nothing of the file.
        if (/ENOENT|ENOTDIR/.test(errorCodeOf(error))) gone.push(path);
      }
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, next));
  return { files, gone };
}

const LARGEST = 100 * 1024 * 1024;

/**
 * Marks the files that are too large to be kept. When all of them together need more than `room`, the largest ones are
 * left out: a folder of pictures must not fill the disk with copies.
 */
export function markLarge(files: readonly FoundFile[], room: number): readonly FoundFile[] {
  let needed = 0;
  const sizes = files.map(({ size }) => size).sort((one, other) => one - other);
  const firstLeftOut = sizes.find((size) => {
    needed += size;
    return size > LARGEST || needed > room;
  });
  if (firstLeftOut === undefined) return files;
  return files.map((file) => (file.size < firstLeftOut ? file : { ...file, mode: LARGE }));
}
