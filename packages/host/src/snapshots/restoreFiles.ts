import { randomUUID } from 'node:crypto';
import {
  chmod,
  lstat,
  mkdir,
  readdir,
  realpath,
  rename,
  rm,
  rmdir,
  statfs,
  unlink,
} from 'node:fs/promises';
import { dirname, join, posix } from 'node:path';
import { failure, type GitResult, messageOf } from '@brenvik/shared-types';
import { errorCodeOf, storageError, UNFINISHED_COPY } from '@brenvik/state';
import { DISK_FULL } from '../git/gitFailure';
import { checkOut } from './checkOut';
import { type FileContent, holds, readContentName } from './contentName';
import { LARGE, LINK, PROGRAM } from './foundFiles';
import type { Restored, RestoreOptions } from './snapshots';
import type { Store } from './store';

type Contents = Readonly<Record<string, string | null>>;

export async function restoreFiles(
  store: Store,
  givenFolder: string,
  wanted: Contents,
  unless: Contents,
  { allOrNone = false }: RestoreOptions = {},
): Promise<GitResult<Restored>> {
  const folder = await realpath(givenFolder).catch(() => undefined);
  if (!folder) return failure(`There is no folder "${givenFolder}".`);
  const paths = Object.keys(wanted).sort();
  const outside = paths.find((path) => !isInside(path));
  if (outside !== undefined) return failure(`"${outside}" is no file of this folder.`);

  /** What somebody else has changed since is theirs. */
  const stateOf = async (path: string): Promise<'done' | 'free' | 'theirs'> => {
    const isThere = await isReached(folder, path);
    const holdsNow = (content: string | null) =>
      isThere ? holds(join(folder, path), content) : content === null;
    if (await holdsNow(wanted[path] ?? null)) return 'done';
    return (await holdsNow(unless[path] ?? null)) ? 'free' : 'theirs';
  };

  const contents = new Map<string, FileContent>();
  const removed: string[] = [];
  const skipped: string[] = [];
  const restored: string[] = [];
  await severalAtOnce(paths, async (path) => {
    const state = await stateOf(path);
    if (state === 'done') return;
    const name = wanted[path] ?? null;
    const content = name === null ? undefined : readContentName(name);
    // The content of a large file was never kept, and a name that is no text has lost some of its bytes.
    const isKnown =
      (name === null || (content && content.mode !== LARGE)) && !path.includes('\ufffd');
    if (state === 'theirs' || !isKnown) skipped.push(path);
    else if (content) contents.set(path, content);
    else removed.push(path);
  });
  const outcome = () => ({
    success: true as const,
    restored: restored.sort().map((path) => ({ path })),
    skipped: skipped.sort().map((path) => ({ path })),
  });
  if (allOrNone && skipped.length > 0) return outcome();

  const copies = join(folder, `.brenvik-${randomUUID()}.tmp`);
  try {
    // All contents are on the disk before the first file changes, so a full disk changes none.
    if (contents.size > 0) await mkdir(copies);
    const numbered = [...contents].map(([, content], number) => [String(number), content] as const);
    const failed = await checkOut(store, copies, new Map(numbered));
    if (failed) return (await isNearlyFull(folder)) ? DISK_FULL : failed;

    // A folder may have to make room for a file, so all files go before the first one comes.
    await severalAtOnce(removed, async (path) => {
      if ((await stateOf(path)) !== 'free') {
        skipped.push(path);
        return;
      }
      await unlink(join(folder, path));
      await removeEmpty(folder, dirname(path));
      restored.push(path);
    });
    await severalAtOnce([...contents].entries(), async ([number, [path, { mode }]]) => {
      const isFree = (await stateOf(path)) === 'free';
      const copy = join(copies, String(number));
      if (isFree && (await putInPlace(copy, mode, folder, path))) restored.push(path);
      else skipped.push(path);
    });
    return outcome();
  } catch (error) {
    return failure(messageOf(storageError(error, folder)));
  } finally {
    await rm(copies, { recursive: true, force: true });
  }
}

const AT_ONCE = 16;

/** Ends when no item is being worked on any more. After a failure no further item is begun. */
async function severalAtOnce<T>(items: Iterable<T>, act: (item: T) => Promise<void>) {
  // All workers share the generator. A loop that fails closes it, and so ends the others as well.
  const rest = (function* () {
    yield* items;
  })();
  async function work() {
    for (const item of rest) await act(item);
  }
  for (const ended of await Promise.allSettled(Array.from({ length: AT_ONCE }, work))) {
    if (ended.status === 'rejected') throw ended.reason;
  }
}

const LEFT_OVER_MS = 60 * 60 * 1000;

/** A restore that was killed leaves its copies in the folder. */
export async function removeLeftOvers(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    if (!UNFINISHED_COPY.test(name)) continue;
    const copies = join(folder, name);
    const found = await lstat(copies).catch(() => undefined);
    if (found?.isDirectory() && Date.now() - found.mtimeMs > LEFT_OVER_MS) {
      await rm(copies, { recursive: true, force: true });
    }
  }
}

/** git only says that it cannot write, and has made some room again by then. */
async function isNearlyFull(folder: string): Promise<boolean> {
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize < 16 * 1024 * 1024;
}

/** Paths come from pages: none may lead out of the folder or into git's data. */
export function isInside(path: string): boolean {
  const isPlain = posix.normalize(path) === path && !/^\/|\/$|\0/.test(path);
  return isPlain && !path.split('/').some((part) => /^(\.|\.\.|\.git)$/i.test(part));
}

/** Whether a file can be at this path: behind a link lies another folder. */
async function isReached(folder: string, path: string): Promise<boolean> {
  for (let parent = dirname(path); parent !== '.'; parent = dirname(parent)) {
    const found = await lstat(join(folder, parent)).catch(() => undefined);
    if (found && !found.isDirectory()) return false;
  }
  return true;
}

/** False when something else stands in the way. */
async function putInPlace(copy: string, mode: string, folder: string, path: string) {
  const target = join(folder, path);
  try {
    if (!(await isReached(folder, path))) return false;
    const now = await lstat(target).catch(() => undefined);
    if (now?.isFile() && mode !== LINK) {
      const readers = (now.mode & 0o444) >> 2; // whoever may read a program may run it
      await chmod(copy, mode === PROGRAM ? now.mode | readers : now.mode & ~0o111);
    }
    await mkdir(dirname(target), { recursive: true });
    // Empty folders are in no snapshot, so one may stand where the file was.
    if (now?.isDirectory()) await rmdir(target);
    await rename(copy, target);
    return true;
  } catch (error) {
    if (/^(EISDIR|ENOTEMPTY|EEXIST|ENOTDIR)$/.test(errorCodeOf(error))) return false;
    throw error;
  }
}

async function removeEmpty(folder: string, path: string): Promise<void> {
  if (path === '.') return;
  const isRemoved = await rmdir(join(folder, path)).then(
    () => true,
    () => false, // it holds other files
  );
  if (isRemoved) await removeEmpty(folder, dirname(path));
}
