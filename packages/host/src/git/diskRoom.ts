import { statfs } from 'node:fs/promises';
import type { GitFailure } from '@brenvik/shared-types';
import { DISK_FULL } from './gitFailure';
import type { Repository } from './repository';
import { runGit } from './runGit';

const PLENTY = 256 * 1024 * 1024;
const BLOCK = 4096;

/**
 * On a full disk git stops in the middle of a checkout or a merge, with some files of each side. So on one that is
 * nearly full, the new files are counted first.
 */
export async function refuseWithoutRoom(
  { root }: Repository,
  target: string,
): Promise<GitFailure | undefined> {
  const { bavail, bsize } = await statfs(root);
  const free = bavail * bsize;
  if (free > PLENTY) return undefined;
  const args = ['diff', '--raw', '-z', '--no-renames', '--no-abbrev', '--diff-filter=d'];
  const changed = await runGit(root, [...args, 'HEAD', target, '--']);
  if (!changed.success) return undefined; // git will say what is wrong with it
  const hashes = [...changed.stdout.matchAll(/:\d+ \d+ \w+ (\w+) [A-Z]\0/g)].map(
    ([, hash]) => hash,
  );
  const input = hashes.map((hash) => `${hash}\n`).join('');
  const sizes = await runGit(root, ['cat-file', '--batch-check=%(objectsize)'], { input });
  const needed = (sizes.success ? sizes.stdout.split('\n') : [])
    .map((size) => Math.ceil((Number(size) || 0) / BLOCK) * BLOCK)
    .reduce((sum, size) => sum + size, PLENTY / 64); // the index, and what git notes of its work
  return needed > free ? DISK_FULL : undefined;
}
