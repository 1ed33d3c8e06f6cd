import { randomUUID } from 'node:crypto';
import { link, lstat, readFile, realpath, rename, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { GitFailure, GitResult } from '@brenvik/shared-types';
import { UNFINISHED_COPY } from '@brenvik/state';
import { findRepository } from '../git/repository';
import { type GitLimits, readGitBytes } from '../git/runGit';
import { hashOfPath, type Store } from './store';

/** Tools fetch or build these, also where no ".gitignore" says so. Those that the user's repository tracks count. */
const FETCHED = ['node_modules/', '.venv/', '__pycache__/', '.hg/', '.svn/', '.DS_Store'].flatMap(
  (pattern) => ['--exclude', pattern],
);

/** Names of files are bytes, which this keeps apart. git's lists end each one with a zero. */
const listOf = (bytes: Buffer) => bytes.toString('latin1').split('\0').filter(Boolean);
const bytesOf = (paths: readonly string[]) =>
  Buffer.from(paths.map((path) => `${path}\0`).join(''), 'latin1');
export const nameOf = (path: string) => Buffer.from(path, 'latin1').toString();

interface Place {
  /** The top of the user's repository, or the folder itself. */
  readonly top: string;
  /** "packages/app/" */
  readonly prefix: string;
  readonly hasRepository: boolean;
}

async function placeOf(folder: string): Promise<Place> {
  const alone = { top: await realpath(folder), prefix: '', hasRepository: false };
  const found = await findRepository(folder);
  if (!found.success) return alone;
  const { root, prefix } = found.repository;
  // A home folder under git often ignores all projects in it.
  const ignored = prefix
    ? await readGitBytes(root, ['check-ignore', '--quiet', '--', prefix])
    : undefined;
  return ignored?.success ? alone : { top: root, prefix, hasRepository: true };
}

/** What a folder holds now, as a tree in the store. */
export async function recordFolder(
  store: Store,
  folder: string,
): Promise<GitResult<{ readonly tree: string }>> {
  const place = await placeOf(folder);
  const index = join(store.gitDir, `index-${hashOfPath(folder)}`);
  /*
   * An index only spares reading files again. So each run works on its own and leaves it for the next one: nothing waits
   * for a lock that a killed process has left. A hard link keeps the time by which git knows which files to read again.
   */
  const own = join(store.gitDir, `working-${randomUUID()}`);
  const isFirst = await link(index, own).then(
    () => false,
    () => true,
  );
  try {
    const recorded = await record(store, place, own, isFirst);
    if (recorded.success) await rename(own, index);
    return recorded;
  } finally {
    await rm(own, { force: true });
    await rm(`${own}.lock`, { force: true });
  }
}

async function record(
  store: Store,
  place: Place,
  index: string,
  isFirst: boolean,
): Promise<GitResult<{ readonly tree: string }>> {
  const { top, prefix } = place;
  const git = (args: readonly string[], limits: GitLimits = {}) =>
    store.git(args, { ...limits, env: { GIT_WORK_TREE: top, GIT_INDEX_FILE: index } });
  const found = await findChanges(git, place, index, isFirst);
  if (!found.success) return found;
  const { gone, changed, repositories } = found;

  if (gone.length > 0) {
    const args = ['update-index', '--force-remove', '-z', '--stdin'];
    const removed = await git(args, { input: bytesOf(gone) });
    if (!removed.success) return removed;
  }
  if (changed.length > MANY_FILES) await storeMany(store, top, changed);
  const added = await addFiles(git, changed);
  if (added) return added;
  const written = await git(['write-tree', ...(prefix ? [`--prefix=${prefix}`] : [])]);
  if (!written.success) return written;
  return withRepositories(store, place, written.bytes.toString().trim(), repositories);
}

type Git = Store['git'];
interface Changes {
  readonly gone: readonly string[];
  readonly changed: readonly string[];
  /** Repositories inside the folder, submodules too. */
  readonly repositories: readonly string[];
}

async function findChanges(
  git: Git,
  { top, prefix, hasRepository }: Place,
  index: string,
  isFirst: boolean,
): Promise<GitResult<Changes>> {
  const listing = ['ls-files', '-z', '--exclude-standard', ...FETCHED];
  const within = prefix ? ['--', prefix] : [];
  const none = { success: true as const, bytes: Buffer.alloc(0) };
  const [others, differing, tracked] = await Promise.all([
    hasRepository
      ? readGitBytes(top, [...listing, '--others', ...within], { env: { GIT_INDEX_FILE: index } })
      : git([...listing, '--others']),
    isFirst ? none : git(['diff-files', '-z', '--name-status', ...within]),
    // What the user's repository tracks counts also when a pattern names it.
    hasRepository
      ? readGitBytes(top, [...listing, '--cached', '--ignored', '--stage', ...within])
      : none,
  ]);
  if (!others.success) return others;
  if (!differing.success) return differing;

  const changed = new Set<string>();
  const repositories = new Set<string>();
  const gone: string[] = [];
  const fields = listOf(differing.bytes);
  for (let at = 0; at < fields.length; at += 2) {
    const path = fields[at + 1] ?? '';
    if (fields[at] === 'D') gone.push(path);
    else changed.add(path);
  }
  for (const path of listOf(others.bytes)) {
    if (path.endsWith('/')) repositories.add(path);
    else changed.add(path);
  }
  for (const entry of tracked.success ? listOf(tracked.bytes) : []) {
    const path = entry.slice(entry.indexOf('\t') + 1);
    if (entry.startsWith('160000')) repositories.add(`${path}/`);
    else changed.add(path);
  }
  return {
    success: true,
    gone,
    changed: [...changed].filter((path) => !UNFINISHED_COPY.test(basename(path))),
    repositories: [...repositories].sort(),
  };
}

/** A file that cannot be read, or has gone meanwhile, must not keep the others out. */
async function addFiles(git: Git, paths: readonly string[]): Promise<GitFailure | undefined> {
  if (paths.length === 0) return undefined;
  const args = ['update-index', '--add', '--remove', '--replace', '-z', '--stdin'];
  const added = await git(args, { input: bytesOf(paths) });
  if (added.success) return undefined;
  if (/disk is full|only be read/.test(added.error)) return added;
  if (paths.length === 1) return undefined;
  const middle = Math.ceil(paths.length / 2);
  return (
    (await addFiles(git, paths.slice(0, middle))) ?? (await addFiles(git, paths.slice(middle)))
  );
}

const MANY_FILES = 200;
const PART_BYTES = 32 * 1024 * 1024;
const AT_ONCE = 16;

/** Puts the contents into a few packs. A file for each would take ten times as long. */
async function storeMany(store: Store, top: string, paths: readonly string[]): Promise<void> {
  const waiting = paths.values();
  let part: Buffer[] = [];
  let length = 0;
  async function send() {
    const input = Buffer.concat(part);
    part = [];
    length = 0;
    await store.git(['fast-import', '--quiet'], { input }); // whatever it misses is added file by file
  }
  async function read() {
    for (const path of waiting) {
      const file = Buffer.concat([Buffer.from(`${top}/`), Buffer.from(path, 'latin1')]);
      const found = await lstat(file).catch(() => undefined);
      if (!found?.isFile() || found.size > PART_BYTES) continue;
      const content = await readFile(file).catch(() => undefined);
      if (!content) continue;
      part.push(Buffer.from(`blob\ndata ${content.length}\n`), content, Buffer.from('\n'));
      length += content.length;
      if (length > PART_BYTES) await send();
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, read));
  await send();
}

/** A repository in the folder has its own rules on what counts, so it is recorded by itself and then put in. */
async function withRepositories(
  store: Store,
  { top, prefix }: Place,
  tree: string,
  repositories: readonly string[],
): Promise<GitResult<{ readonly tree: string }>> {
  if (repositories.length === 0) return { success: true, tree };
  const index = join(store.gitDir, `working-${randomUUID()}`);
  const git = (...args: readonly string[]) => store.git(args, { env: { GIT_INDEX_FILE: index } });
  try {
    const outer = await git('read-tree', tree);
    if (!outer.success) return outer;
    for (const path of repositories) {
      const inner = await recordFolder(store, join(top, nameOf(path)));
      if (!inner.success) continue; // a submodule that is not checked out
      const put = await git('read-tree', `--prefix=${path.slice(prefix.length)}`, inner.tree);
      if (!put.success) return put;
    }
    const written = await git('write-tree');
    return written.success ? { success: true, tree: written.bytes.toString().trim() } : written;
  } finally {
    await rm(index, { force: true });
  }
}
