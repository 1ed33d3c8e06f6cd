import { randomUUID } from 'node:crypto';
import { mkdir, readlink, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { HostCore } from '../../hostCore';
import { contentAt, readContentName } from '../../snapshots/contentName';
import { createSnapshots } from '../../snapshots/createSnapshots';
import { LINK } from '../../snapshots/foundFiles';
import { openStore } from '../../snapshots/store';
import { mergeCommits } from './mergeCommits';
import { AUTHOR, type ProjectRepository } from './projectRepository';
import { contains, hasBranch } from './workingTrees';

interface Change {
  readonly branch: string;
  readonly message: string;
  /** The branch of the project on which the ticket began. On another one, or on none, only the files change. */
  readonly home: string;
  /** The commit of an earlier try that was killed. */
  readonly known?: string;
  /** Keeps the new commit before the project moves on to it. */
  readonly remember: (commit: string) => void;
}

interface Obstacle {
  /** The files that do not fit. */
  readonly files: readonly string[];
  /** The user has not committed their edits, so the team cannot take them in. */
  readonly isUncommitted?: boolean;
}

/** Puts a finished change into the project, all files or none. Answers with what stands in the way. */
export function applyChange(
  core: Pick<HostCore, 'stateDir'>,
  repository: ProjectRepository,
  change: Change,
): Promise<Obstacle | undefined> {
  // The turn begins again when another git held a lock, also after the project has moved on to the commit.
  let { known } = change;
  function remember(commit: string) {
    known = commit;
    change.remember(commit);
  }
  // Looked up before its turn: a folder without commits is recorded in a turn of its own.
  return repository
    .head()
    .then((head) =>
      repository.inTurn('apply', () =>
        apply(core, repository, { ...change, known, remember }, head),
      ),
    );
}

async function apply(
  core: Pick<HostCore, 'stateDir'>,
  repository: ProjectRepository,
  { branch, message, home, known, remember }: Change,
  head: string,
): Promise<Obstacle | undefined> {
  const { root, look, change, isPrivate } = repository;
  if (known && !isPrivate && (await contains(repository, known, 'HEAD'))) {
    await unstage(repository, await changedPaths(repository, `${known}^`, known));
    return undefined;
  }
  if (!(await hasBranch(repository, branch)))
    throw new Error(`The branch "${branch}" with this change was deleted.`);
  const { tree, conflict } = await mergeCommits(repository, head, `refs/heads/${branch}`);
  if (conflict.length > 0) return { files: conflict };
  const paths = await changedPaths(repository, head, tree);
  if (paths.length === 0) return undefined;
  const isHome = home !== '' && (await currentBranch(repository)) === home;
  if (isHome) {
    // Also what the user has only staged would be lost.
    const listed = await look(['diff', '--cached', '--name-only', '--no-renames', '-z', head]);
    const staged = new Set(listed.split('\0'));
    const taken = paths.filter((path) => staged.has(path));
    if (taken.length > 0) return { files: taken, isUncommitted: true };
    // Nothing is staged there, so this changes nothing. It fails while the user's own git holds the index.
    await unstage(repository, paths);
  }

  const copies = join(repository.gitDir, `brenvik-apply-${randomUUID()}`);
  const snapshots = createSnapshots(core);
  try {
    const now = await contentsOf(core, repository, head, paths, join(copies, 'now'));
    const next = await contentsOf(core, repository, tree, paths, join(copies, 'next'));
    const put = await snapshots.restore(root, next, now, { allOrNone: true });
    if (!put.success) throw new Error(put.error);
    if (put.skipped.length > 0)
      return { files: put.skipped.map(({ path }) => path), isUncommitted: !isPrivate };
    if (!isHome) return undefined;

    const author = await look(['var', 'GIT_COMMITTER_IDENT']).then(
      () => [],
      () => AUTHOR, // the user has not told git a name yet
    );
    const commit = ['commit-tree', tree, '-p', head, '-m', message];
    const applied = await change(commit, { config: author });
    remember(applied);
    try {
      await change(['update-ref', '-m', `brenvik: ${message}`, 'HEAD', applied, head]);
    } catch (error) {
      // Somebody committed in this instant. The next try begins with that commit.
      await snapshots.restore(root, now, next);
      throw error;
    }
    await unstage(repository, paths);
    return undefined;
  } finally {
    await rm(copies, { recursive: true, force: true });
  }
}

const currentBranch = ({ look }: ProjectRepository) =>
  look(['symbolic-ref', '--quiet', 'HEAD']).catch(() => '');

async function changedPaths({ look }: ProjectRepository, from: string, to: string) {
  const args = ['diff', '--name-only', '--no-renames', '--no-relative', '-z', from, to, '--'];
  return (await look(args)).split('\0').filter(Boolean);
}

/** git's index is part of the change: the user's next "commit --all" would take the change out again. */
async function unstage({ change }: ProjectRepository, paths: readonly string[]): Promise<void> {
  const args = ['reset', '--quiet', '--pathspec-from-file=-', '--pathspec-file-nul'];
  await change(args, { input: paths.join('\0') });
}

/** The files of a commit as git would write them on the disk, kept in the store of the folder's snapshots. */
async function contentsOf(
  { stateDir }: Pick<HostCore, 'stateDir'>,
  { root, change }: ProjectRepository,
  commit: string,
  paths: readonly string[],
  copies: string,
): Promise<Readonly<Record<string, string | null>>> {
  await mkdir(copies, { recursive: true });
  const env = { GIT_INDEX_FILE: join(copies, '..', 'index') };
  await change(['read-tree', commit], { env });
  const wanted = new Set(paths);
  const listed = (await change(['ls-files', '-z'], { env })).split('\0');
  const args = ['checkout-index', '--force', `--prefix=${copies}/`, '-z', '--stdin'];
  await change(args, { env, input: listed.filter((path) => wanted.has(path)).join('\0') });

  const opened = await openStore(stateDir, root);
  if (!opened.success) throw new Error(opened.error);
  const { git } = opened.store;
  const keep = async (source: readonly string[], input: string) => {
    const stored = await git(['hash-object', '-w', '--no-filters', ...source], { input });
    if (!stored.success) throw new Error(stored.error);
  };
  const contents: Record<string, string | null> = {};
  const files: string[] = [];
  for (const path of paths) {
    const copy = join(copies, path);
    const content = await contentAt(copy);
    contents[path] = content;
    const mode = content && readContentName(content)?.mode;
    if (mode === LINK) await keep(['--stdin'], await readlink(copy));
    else if (mode && copy.includes('\n')) await keep(['--', copy], '');
    else if (mode) files.push(copy);
  }
  if (files.length > 0) await keep(['--stdin-paths'], files.join('\n'));
  return contents;
}
