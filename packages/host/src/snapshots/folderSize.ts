/*
 * Walks a folder breadth first and adds up allocated blocks, not file lengths; links are not
 * followed, and unreadable entries count as nothing.
 */
import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';

const MOST_FILES = 50_000;

/** The size on the disk. Counting stops early in a folder with very many files. */
export async function folderSize(folder: string) {
  const open = [folder];
  let [bytes, files] = [0, 0];
  // The list grows during the loop, which replaces recursion.
  for (const next of open) {
    const entries = await readdir(next, { withFileTypes: true }).catch(() => []);
    const folders = entries.filter((entry) => entry.isDirectory());
    open.push(...folders.map(({ name }) => join(next, name)));
    const sizes = entries.map(({ name }) => lstat(join(next, name)).catch(() => undefined));
    for (const found of await Promise.all(sizes)) bytes += (found?.blocks ?? 0) * 512;
    files += entries.length;
    // Checked after a whole folder, so the count may overshoot.
    if (files > MOST_FILES) return { bytes, sizeComplete: false };
  }
  return { bytes, sizeComplete: true };
}
