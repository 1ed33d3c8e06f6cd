import { lstat, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { failure, type GitResult } from '@brenvik/shared-types';
import { storageError, writeFileWhole } from '@brenvik/state';
import { readPlainFile } from '../files/readPlainFile';
import { applyHunk } from './applyHunk';
import { chooseLines } from './chooseLines';
import {
  conflictedPaths,
  type IndexEntry,
  readHead,
  readIndex,
  SUBMODULE,
  UNRESOLVED,
  writeIndex,
} from './indexEntries';
import { parseStatus } from './parseStatus';
import { originsOf, stagedDiff, workingDiff } from './readDiff';
import type { Repository } from './repository';
import { changeGit, readGitBytes, runGit } from './runGit';

const LARGEST_TEXT = 50 * 1024 * 1024;
const nulEnded = (paths: readonly string[]) => paths.map((path) => `${path}\0`).join('');

/** Stages files as they are on the disk, deleted ones as well. */
export async function stage(repository: Repository, given: readonly string[]): Promise<GitResult> {
  const paths = given.map((path) => path.replace(/\/$/, ''));
  const conflicted = await conflictedPaths(repository);
  if (paths.some((path) => conflicted.has(path))) return UNRESOLVED;
  // With 10,000 paths `git add` compares each with each.
  const args = ['update-index', '--add', '--remove', '--replace', '-z', '--stdin'];
  const added = await changeGit(repository.root, args, { input: nulEnded(paths) });
  if (added.success) return added;
  // Whole folders are more than that command takes.
  const all = ['add', '--all', '--pathspec-from-file=-', '--pathspec-file-nul'];
  return changeGit(repository.root, all, { input: nulEnded(paths) });
}

export async function stageAll(repository: Repository): Promise<GitResult> {
  if ((await conflictedPaths(repository)).size > 0) return UNRESOLVED;
  return changeGit(repository.root, ['add', '--all']);
}

/** The index gets these files back as HEAD has them; the disk keeps what it has. */
export async function unstage(
  repository: Repository,
  paths: readonly string[],
): Promise<GitResult> {
  const { root } = repository;
  const conflicted = await conflictedPaths(repository);
  if (paths.some((path) => conflicted.has(path))) return UNRESOLVED;
  const head = await readHead(repository, paths);
  if (!head.success) return head;
  const known = new Map(head.entries.map((entry) => [entry.path, entry]));
  const added = paths.filter((path) => !known.has(path));
  // A renamed file stands in two places of the index.
  const origins = added.length > 0 ? await originsOf(repository, added) : [];
  const before = origins.length > 0 ? await readHead(repository, origins) : head;
  if (!before.success) return before;

  const entries = [
    ...added.map((path) => ({ path, mode: '0' as const })),
    ...head.entries,
    ...(before === head ? [] : before.entries),
  ];
  const written = await writeIndex(repository, entries);
  // Without the files' times in the index, every look at the status would read them all.
  if (written.success) await changeGit(root, ['update-index', '-q', '--refresh']);
  return written;
}

/** The sides of a conflict stay in the index: without them the markers would count as an ordinary change. */
export async function unstageAll(repository: Repository): Promise<GitResult> {
  const { root } = repository;
  const args = ['diff-index', '--cached', '--no-renames', '--diff-filter=u', '--name-only', '-z'];
  const changed = await runGit(root, [...args, 'HEAD']);
  const listed = changed.success ? changed : await runGit(root, ['ls-files', '-z']);
  if (!listed.success) return listed;
  return unstage(repository, listed.stdout.split('\0').filter(Boolean));
}

/** Tracked files go back to the index, untracked ones go. All paths are looked at before any is touched. */
export async function discard(
  repository: Repository,
  paths: readonly string[],
): Promise<GitResult> {
  const { root } = repository;
  const args = ['status', '--porcelain=v2', '-z', '--no-renames', '--untracked-files=all'];
  const status = await runGit(root, [...args, '--ignore-submodules=dirty']);
  if (!status.success) return status;
  const changes = new Map(parseStatus(status.stdout).files.map((file) => [file.path, file]));
  const untracked: string[] = [];
  const tracked: string[] = [];
  for (const path of paths) {
    const change = changes.get(path);
    if (!change || change.working_dir === ' ') continue; // somebody else was quicker
    if (
      change.index === 'U' ||
      change.working_dir === 'U' ||
      /^(AA|DD)$/.test(change.index + change.working_dir)
    )
      return UNRESOLVED;
    const found = await lstat(join(root, path)).catch(() => undefined);
    if (found?.isDirectory()) {
      return failure(
        `"${path}" is a folder now. Delete it first if you do not need what it holds.`,
      );
    }
    (change.index === '?' ? untracked : tracked).push(path);
  }
  if (tracked.length > 0) {
    const back = await changeGit(root, ['checkout-index', '--force', '-u', '-z', '--stdin'], {
      input: nulEnded(tracked),
    });
    if (!back.success) return back;
  }
  try {
    for (const path of untracked) await rm(join(root, path), { force: true });
  } catch (error) {
    return failure(storageError(error, String((error as NodeJS.ErrnoException).path)).message);
  }
  return { success: true };
}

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
  if (entry.mode === SUBMODULE) return failure(`"${entry.path}" is a repository of its own.`);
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
