import { lstat, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { done, failure, type GitResult } from '@brenvik/shared-types';
import { storageError, writeFileWhole } from '@brenvik/state';
import { readPlainFile } from '../files/readPlainFile';
import { applyHunk } from './applyHunk';
import { chooseLines } from './chooseLines';
import { UNRESOLVED } from './gitFailure';
import {
  conflictedPaths,
  type IndexEntry,
  readHead,
  readIndex,
  SUBMODULE,
  writeIndex,
} from './indexEntries';
import { parseStatus } from './parseStatus';
import { isAmong } from './pathsFromTop';
import { originsOf, stagedDiff, workingDiff } from './readDiff';
import type { Repository } from './repository';
import { changeGit, readGitBytes, runGit } from './runGit';

const LARGEST_TEXT = 50 * 1024 * 1024;
const nulEnded = (paths: readonly string[]) => paths.map((path) => `${path}\0`).join('');

/** Stages files as they are on the disk, deleted ones as well, and whole folders. */
export async function stage(repository: Repository, paths: readonly string[]): Promise<GitResult> {
  const { root } = repository;
  if ([...(await conflictedPaths(repository))].some(isAmong(paths))) return UNRESOLVED;
  // With 10,000 paths `git add` compares each with each.
  const args = ['update-index', '--add', '--remove', '--replace', '-z', '--stdin'];
  const added = await changeGit(root, args, { input: nulEnded(paths) });
  if (added.success) return added;
  // It takes no folder, and explains little.
  const all = ['add', '--all', '--pathspec-from-file=-', '--pathspec-file-nul'];
  return changeGit(root, all, { input: nulEnded(paths) });
}

export async function stageAll(repository: Repository): Promise<GitResult> {
  if ((await conflictedPaths(repository)).size > 0) return UNRESOLVED;
  return changeGit(repository.root, ['add', '--all']);
}

export async function unstage(
  repository: Repository,
  paths: readonly string[],
): Promise<GitResult> {
  const conflicted = await conflictedPaths(repository);
  return [...conflicted].some(isAmong(paths)) ? UNRESOLVED : restoreIndex(repository, paths);
}

export const unstageAll = (repository: Repository) => restoreIndex(repository, ['.']);

/** The index gets files back as HEAD has them; the disk keeps what it has. */
async function restoreIndex(repository: Repository, paths: readonly string[]): Promise<GitResult> {
  const { root } = repository;
  // The sides of a conflict stay: without them its markers would count as an ordinary change.
  const args = ['diff-index', '--cached', '--no-renames', '--diff-filter=u', '--name-only', '-z'];
  const changed = await runGit(root, [...args, 'HEAD', '--']);
  const listed = changed.success ? changed : await runGit(root, ['ls-files', '-z']);
  if (!listed.success) return listed;
  const staged = listed.stdout.split('\0').filter(Boolean);
  const chosen = staged.filter(isAmong(paths));
  if (chosen.length === 0) return done;

  let head = await readHead(repository, chosen);
  if (!head.success) return head;
  const known = new Set(head.entries.map(({ path }) => path));
  const added = chosen.filter((path) => !known.has(path));
  // A renamed file stands in two places of the index.
  const origins = added.length > 0 ? await originsOf(repository, added) : [];
  if (origins.length > 0) head = await readHead(repository, [...chosen, ...origins]);
  if (!head.success) return head;
  const gone = added.map((path) => ({ path, mode: '0' as const }));
  const written = await writeIndex(repository, [...gone, ...head.entries]);
  if (written.success) await noteTimes(repository);
  return written;
}

/** Without the files' times in the index, every look at the status would read them all. */
const noteTimes = ({ root }: Repository) => changeGit(root, ['update-index', '-q', '--refresh']);

/**
 * Tracked files go back to the index, untracked ones go. All are looked at before any is touched. With a folder, only
 * its tracked files are meant: git has no copy of the others.
 */
export async function discard(
  repository: Repository,
  paths: readonly string[],
): Promise<GitResult> {
  const { root } = repository;
  const args = ['status', '--porcelain=v2', '-z', '--no-renames', '--untracked-files=all'];
  const status = await runGit(root, [...args, '--ignore-submodules=dirty']);
  if (!status.success) return status;
  const isChosen = isAmong(paths);
  const named = new Set(paths);
  const untracked: string[] = [];
  const tracked: string[] = [];
  for (const { path, index, working_dir } of parseStatus(status.stdout).files) {
    const name = path.replace(/\/$/, '');
    if (working_dir === ' ' || !isChosen(name) || (index === '?' && !named.has(name))) continue;
    if (isConflict(index, working_dir)) return UNRESOLVED;
    const found = await lstat(join(root, name)).catch(() => undefined);
    if (found?.isDirectory()) return staysAsItIs(name);
    if (working_dir === 'A') {
      // Announced with "git add -N": the index has an empty file in its stead.
      return failure(`git has no copy of "${name}" yet. Delete the file if you do not need it.`);
    }
    (index === '?' ? untracked : tracked).push(name);
  }
  if (tracked.length + untracked.length === 0) {
    for (const path of paths) {
      const isThere = await lstat(join(root, path)).catch(() => undefined);
      if (!isThere) return failure(`There is no file "${path}".`);
    }
  }
  if (tracked.length > 0) {
    const back = ['checkout-index', '--force', '-z', '--stdin'];
    const written = await changeGit(root, back, { input: nulEnded(tracked) });
    if (!written.success) return written;
    await noteTimes(repository);
  }
  for (const path of untracked) {
    const file = join(root, path);
    try {
      await rm(file, { force: true });
    } catch (error) {
      return failure(storageError(error, file).message);
    }
  }
  return done;
}

const staysAsItIs = (path: string) =>
  failure(`"${path}" is a folder or a repository of its own, and is left as it is.`);
const isConflict = (index: string, workingDir: string) =>
  index === 'U' || workingDir === 'U' || /^(AA|DD)$/.test(index + workingDir);

const MOVED_ON = failure('This change is not there any more as it was shown.', {
  errorCode: 'HUNK_APPLY_FAILED' as const,
  suggestion: 'Refresh the changes, or take the whole file.',
});

async function modeOnDisk(file: string): Promise<string | undefined> {
  const found = await lstat(file).catch(() => undefined);
  if (!found) return undefined;
  if (found.isSymbolicLink()) return '120000';
  return found.mode & 0o100 ? '100755' : '100644';
}

/** Brings changed places of a file into the index, or takes them back out of it, all at once. */
export async function stageHunks(
  repository: Repository,
  path: string,
  hunks: readonly string[],
  isReverse: boolean,
): Promise<GitResult> {
  const { root } = repository;
  const [index, head] = await Promise.all([
    readIndex(repository, [path]),
    readHead(repository, [path]),
  ]);
  if (!index.success) return index;
  if (index.entries.some(({ stage }) => stage > 0)) return UNRESOLVED;
  const [staged] = index.entries;
  const [committed] = head.success ? head.entries : [];
  // All that changes in a submodule is its commit.
  if ((staged ?? committed)?.mode === SUBMODULE) {
    return isReverse ? unstage(repository, [path]) : stage(repository, [path]);
  }
  const content = await contentOf(repository, staged);
  if (!content.success) return content;
  // From the last to the first: the lines above keep their numbers.
  const changed = hunks.reduceRight<Buffer | undefined>(
    (text, hunk) => text && applyHunk(text, hunk, isReverse),
    content.bytes,
  );
  if (!changed) return MOVED_ON;

  const mode = await modeOnDisk(join(root, path));
  // With its last line goes a file that the other side does not have either.
  const isGone = changed.length === 0 && !(isReverse ? committed : mode);
  if (isGone) return writeIndex(repository, [{ path, mode: '0' }]);
  const stored = await changeGit(root, ['hash-object', '-w', '--stdin'], { input: changed });
  if (!stored.success) return stored;
  const kept = staged?.mode ?? (isReverse ? committed?.mode : mode) ?? '100644';
  return writeIndex(repository, [{ path, mode: kept, hash: stored.stdout.trim() }]);
}

/** Lines count as the file has them on the disk, or in the index when they are taken back from there. */
export async function stageLines(
  repository: Repository,
  path: string,
  [from, to]: readonly [number, number],
  isReverse: boolean,
): Promise<GitResult> {
  const diff = await (isReverse ? stagedDiff : workingDiff)(repository, path);
  if (!diff.success) return diff;
  const hunks = chooseLines(diff.diff, from, to, isReverse);
  if (hunks.length === 0) return failure('These lines have no changes.');
  return stageHunks(repository, path, hunks, isReverse);
}

async function contentOf({ root }: Repository, entry: IndexEntry | undefined) {
  if (!entry) return { success: true as const, bytes: Buffer.alloc(0) };
  return readGitBytes(root, ['cat-file', 'blob', entry.hash]);
}

/** Takes one changed place of a file on the disk back to what the index has. */
export async function discardHunk(
  repository: Repository,
  path: string,
  hunk: string,
): Promise<GitResult> {
  const file = join(repository.root, path);
  const index = await readIndex(repository, [path]);
  if (!index.success) return index;
  if (index.entries.some(({ stage }) => stage > 0)) return UNRESOLVED;
  const [staged] = index.entries;
  try {
    const found = await lstat(file).catch(() => undefined);
    if (found?.isDirectory()) return staysAsItIs(path);
    if (found && !found.isFile()) return failure(`"${path}" can only be discarded as a whole.`);
    const content = found ? await readPlainFile(file, LARGEST_TEXT) : Buffer.alloc(0);
    const changed = applyHunk(content, hunk, true);
    if (!changed) return MOVED_ON;
    if (changed.length === 0 && !staged) {
      return failure('git has no copy of this file. To delete it, use "Discard file".');
    }
    const mode = found ? undefined : Number.parseInt(staged?.mode.slice(-3) ?? '644', 8);
    await writeFileWhole(file, changed, mode);
    return { success: true };
  } catch (error) {
    return failure(storageError(error, file).message);
  }
}
