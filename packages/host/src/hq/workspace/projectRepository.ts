import { createHash } from 'node:crypto';
import { lstat, mkdir, readdir, readFile, realpath, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { done, failure, type GitFailure, messageOf } from '@brenvik/shared-types';
import { PRIVATE_FOLDER } from '@brenvik/state';
import { newRun, RUN_VARIABLE } from '../../agents/program/runProcesses';
import type { Setting } from '../../git/gitProcess';
import { findRepository } from '../../git/repository';
import type { RepositoryQueue } from '../../git/repositoryQueue';
import { changeGit, type GitLimits, type GitOutput, runGit } from '../../git/runGit';
import { BYTES_STAY_BYTES, FETCHED } from '../../snapshots/store';
import { removeStaleLocks, whileMarked } from './staleLocks';

/** Every git of this process carries it, so that the next service ends those that were left behind. */
const OURS = { [RUN_VARIABLE]: newRun() };

class GitError extends Error {
  constructor(readonly failure: GitFailure) {
    super(failure.error);
  }
}
/** A clean-up of git's own would go on in the background, and hold up the user's next commit. */
const QUIET: readonly Setting[] = [
  ['gc.auto', '0'],
  ['maintenance.auto', 'false'],
];

function textOf(answer: GitOutput): string {
  if (!answer.success) throw new GitError(answer);
  return answer.stdout.replace(/\n$/, '');
}

/**
 * Where the company keeps the commits of a project: in its own repository, or, when the project has none or no commit
 * yet, in a private one beside the company's log.
 */
export interface ProjectRepository {
  /** The top folder of the files that its commits hold. */
  readonly root: string;
  /** Where the project lies in it: "" or "packages/app/". */
  readonly prefix: string;
  readonly gitDir: string;
  readonly isPrivate: boolean;
  /** Stands for a file that does not exist. */
  readonly noHash: string;
  /** Answers what git prints, and throws when it fails. */
  readonly look: (args: readonly string[], limits?: GitLimits) => Promise<string>;
  readonly change: (args: readonly string[], limits?: GitLimits) => Promise<string>;
  /** The same in one of its working trees. */
  readonly changeAt: (tree: string, args: readonly string[], limits?: GitLimits) => Promise<string>;
  /** Waits until nobody else changes the repository. The work may run again when git's own lock is taken. */
  readonly inTurn: <T>(label: string, work: () => Promise<T>) => Promise<T>;
  /** The project's files as they are committed. Without commits, as they lie in the folder. */
  readonly head: () => Promise<string>;
}

export async function openProjectRepository(
  folder: string,
  companyFolder: string,
  queue: RepositoryQueue,
  /** A ticket stays where it has begun, also when the project becomes a repository in the meantime. */
  isPrivate?: boolean,
): Promise<ProjectRepository> {
  const root = await realpath(folder).catch(() => undefined);
  if (!root) throw new Error(`The folder "${folder}" does not exist any more.`);
  const found = await findRepository(root);
  if (!isPrivate && found.success) {
    const { repository } = found;
    const head = ['rev-parse', '--verify', '--quiet', 'HEAD'];
    if (isPrivate === false || (await runGit(repository.root, head)).success) {
      const { commonDir: gitDir, prefix, noHash } = repository;
      await cleanOnce(repository.root, gitDir);
      return withGit(queue, { root: repository.root, prefix, gitDir, noHash, isPrivate: false });
    }
  }
  if (isPrivate === false) throw new Error(`"${folder}" is no git repository any more.`);
  const name = createHash('sha256').update(root).digest('hex').slice(0, 32);
  const gitDir = join(companyFolder, 'repositories', name);
  await makePrivate(gitDir);
  await cleanOnce(root, gitDir);
  return withGit(queue, { root, prefix: '', gitDir, noHash: '0'.repeat(40), isPrivate: true });
}

/** Made under another name and then renamed: one that is there is a whole one. */
async function makePrivate(gitDir: string): Promise<void> {
  if (await lstat(gitDir).catch(() => undefined)) return;
  const copy = `${gitDir}.new`;
  await rm(copy, { recursive: true, force: true });
  await mkdir(copy, { recursive: true, mode: PRIVATE_FOLDER });
  const args = ['init', '--quiet', '--bare', '--template=', '--', copy];
  textOf(await changeGit(copy, args, { env: { GIT_DEFAULT_HASH: 'sha1' } }));
  await mkdir(join(copy, 'info'), { recursive: true });
  await writeFile(join(copy, 'info/attributes'), BYTES_STAY_BYTES);
  await writeFile(join(copy, 'info/exclude'), FETCHED);
  await rename(copy, gitDir);
}

/** By the repository's own folder. The first look at it after a start clears away what a killed service has left. */
const cleaned = new Map<string, Promise<void>>();

function cleanOnce(root: string, gitDir: string): Promise<void> {
  const cleaning = cleaned.get(gitDir) ?? removeStaleLocks(root, gitDir);
  cleaned.set(gitDir, cleaning);
  cleaning.catch(() => cleaned.delete(gitDir));
  return cleaning;
}

/** Where git keeps the index and the HEAD of a working tree. */
export async function administration(gitDir: string, tree: string): Promise<string | undefined> {
  const parent = join(gitDir, 'worktrees');
  for (const name of await readdir(parent).catch(() => [])) {
    const entry = join(parent, name);
    const link = await readFile(join(entry, 'gitdir'), 'utf8').catch(() => '');
    if (dirname(link.trim()) === tree) return entry;
  }
  return undefined;
}

type Place = Pick<ProjectRepository, 'root' | 'prefix' | 'gitDir' | 'noHash' | 'isPrivate'>;

function withGit(queue: RepositoryQueue, place: Place): ProjectRepository {
  const { root, gitDir, isPrivate } = place;
  const env = isPrivate ? { ...OURS, GIT_DIR: gitDir, GIT_WORK_TREE: root } : OURS;
  const changeIn = async (
    folder: string,
    args: readonly string[],
    own: Readonly<Record<string, string>>,
    { env: more, config = [], ...limits }: GitLimits = {},
  ) => {
    const settings = [...QUIET, ...config];
    return textOf(
      await changeGit(folder, args, { ...limits, env: { ...own, ...more }, config: settings }),
    );
  };
  const look: ProjectRepository['look'] = async (args, limits) =>
    textOf(await runGit(root, args, { ...limits, env: { ...env, ...limits?.env } }));

  async function inTurn<T>(label: string, work: () => Promise<T>): Promise<T> {
    let answer: { readonly value: T } | undefined;
    const outcome = await queue.run(root, label, async () => {
      try {
        answer = { value: await whileMarked(gitDir, work) };
        return done;
      } catch (error) {
        return error instanceof GitError ? error.failure : failure(messageOf(error));
      }
    });
    if (!outcome.success || !answer) throw new Error(outcome.success ? '' : outcome.error);
    return answer.value;
  }

  const repository: ProjectRepository = {
    ...{ ...place, look, inTurn },
    change: (args, limits) => changeIn(root, args, env, limits),
    async changeAt(tree, args, limits) {
      // An agent may have changed the file in the tree that names the repository.
      const entry = await administration(gitDir, tree);
      if (!entry) throw new Error(`"${tree}" is no working tree any more.`);
      return changeIn(tree, args, { ...OURS, GIT_DIR: entry, GIT_WORK_TREE: tree }, limits);
    },
    head: () =>
      isPrivate
        ? inTurn('snapshot', () => commitFolder(repository))
        : look(['rev-parse', '--verify', 'HEAD^{commit}']),
  };
  return repository;
}

const BRANCH = 'refs/heads/project';
/** A folder without git may hold films and databases. They are left out of the work. */
const LARGEST_BYTES = 50 * 1024 * 1024;

async function commitFolder({ root, gitDir, look, change }: ProjectRepository): Promise<string> {
  const listed = await look(['ls-files', '--cached', '--others', '--exclude-standard', '-z']);
  const large: string[] = [];
  for (const path of new Set(listed.split('\0').filter(Boolean))) {
    const found = await lstat(join(root, path)).catch(() => undefined);
    if (found?.isFile() && found.size > LARGEST_BYTES) large.push(path);
  }
  const rules = large.map((path) => `/${path.replace(/[\\*?[\]!# ]/g, '\\$&')}\n`);
  await writeFile(join(gitDir, 'info/exclude'), FETCHED + rules.join(''));
  await change(['add', '--all', '--', '.']);
  const tree = await change(['write-tree']);
  const known = await look(['rev-parse', '--verify', '--quiet', BRANCH]).catch(() => '');
  if (known && (await look(['rev-parse', `${known}^{tree}`])) === tree) return known;
  const parent = known ? ['-p', known] : [];
  const commit = await change(['commit-tree', tree, ...parent, '-m', 'The project'], {
    config: AUTHOR,
  });
  await change(['update-ref', BRANCH, commit]);
  return commit;
}

/** For commits that the user has not approved. */
export const AUTHOR = [
  ['user.name', 'Brenvik'],
  ['user.email', 'company@brenvik.invalid'],
] as const;
