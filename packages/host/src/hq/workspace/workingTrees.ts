import { mkdir, readdir, rm, rmdir } from 'node:fs/promises';
import { basename, dirname, join, posix } from 'node:path';
import { PRIVATE_FOLDER } from '@brenvik/state';
import { linkPackages } from './linkPackages';
import { mergeCommits } from './mergeCommits';
import { AUTHOR, administration, type ProjectRepository } from './projectRepository';
import { BRANCH_FOLDERS } from './staleLocks';

/** What a part is built in. The names come from the ticket's key, so a killed step finds them again. */
export interface WorkingTree {
  readonly folder: string;
  readonly branch: string;
}

const remove = (path: string) => rm(path, { recursive: true, force: true });
const refOf = (branch: string) => `refs/heads/${branch}`;

export const hasBranch = ({ look }: ProjectRepository, branch: string): Promise<boolean> =>
  look(['rev-parse', '--verify', '--quiet', refOf(branch)]).then(
    () => true,
    () => false,
  );

export const contains = ({ look }: ProjectRepository, commit: string, tip: string) =>
  look(['merge-base', '--is-ancestor', commit, tip]).then(
    () => true,
    () => false,
  );

/**
 * Brings a working tree to a commit. What lies in it and is ignored stays, or every build would install its packages
 * again.
 */
export async function setTree(
  repository: ProjectRepository,
  { folder, branch }: WorkingTree,
  commit: string,
): Promise<void> {
  const { changeAt, change, inTurn, root } = repository;
  const entry = await administration(repository.gitDir, folder);
  if (entry) {
    // Nobody else works here, so a lock was left by a git that was killed.
    for (const name of await readdir(entry)) {
      if (name.endsWith('.lock')) await remove(join(entry, name));
    }
    const isSet = await changeAt(folder, ['reset', '--quiet', '--hard'])
      .then(() => changeAt(folder, ['checkout', '--quiet', '--force', '-B', branch, commit]))
      .then(() => changeAt(folder, ['clean', '--quiet', '-ffd']))
      .then(
        () => true,
        () => false, // it was killed while it was made
      );
    if (isSet) return;
  }
  await inTurn('worktree', async () => {
    await removeFolder(repository, folder);
    await mkdir(dirname(folder), { recursive: true, mode: PRIVATE_FOLDER });
    const args = ['worktree', 'add', '--quiet', '--force', '-B', branch, '--', folder, commit];
    await change(args);
  });
  const files = (await changeAt(folder, ['ls-files', '-z'])).split('\0');
  const manifests = files.filter((path) => posix.basename(path) === 'package.json');
  await linkPackages(root, folder, manifests.map(posix.dirname));
}

/** A killed "worktree add" leaves a locked entry, or an empty one, that git itself never clears away. */
async function removeFolder({ gitDir }: ProjectRepository, folder: string): Promise<void> {
  const entry = await administration(gitDir, folder);
  await remove(folder);
  const parent = join(gitDir, 'worktrees');
  if (entry) await remove(entry);
  for (const name of await readdir(parent).catch(() => [])) {
    // git names the entry after the folder. One that holds something is not removed here.
    if (name.startsWith(basename(folder))) await rmdir(join(parent, name)).catch(() => {});
  }
  await rmdir(parent).catch(() => {}); // it holds others
}

/** Removes a working tree, and its branch unless the user may still want what is on it. */
export async function removeTree(
  repository: ProjectRepository,
  { folder, branch }: WorkingTree,
  keepsBranch = false,
): Promise<void> {
  await repository.inTurn('worktree', async () => {
    await removeFolder(repository, folder);
    if (!keepsBranch && (await hasBranch(repository, branch)))
      await repository.change(['branch', '--quiet', '--delete', '--force', '--', branch]);
  });
}

/** Packages that an agent has installed are no part of its change, also where no ".gitignore" says so. */
const NOT_FETCHED = ['node_modules', '.venv', '__pycache__', '.DS_Store'].flatMap((name) => [
  `:(exclude,glob)**/${name}`,
  `:(exclude,glob)**/${name}/**`,
]);

/**
 * Tools that set up a project also make a repository in its folder. git would keep only the name of its last commit, and
 * its files would be lost with the tree.
 */
async function joinInnerRepositories({ changeAt }: ProjectRepository, folder: string) {
  for (let depth = 0; depth < 20; depth += 1) {
    // git looks into no other repository, and lists it as a folder.
    const listed = await changeAt(folder, ['ls-files', '--others', '--exclude-standard', '-z']);
    const inner = listed.split('\0').filter((path) => path.endsWith('/'));
    if (inner.length === 0) return;
    for (const path of inner) await remove(join(folder, path, '.git'));
  }
}

export async function commitTree(
  repository: ProjectRepository,
  folder: string,
  message: string,
): Promise<string> {
  const { changeAt } = repository;
  await joinInnerRepositories(repository, folder);
  const env = { GIT_LITERAL_PATHSPECS: '0' };
  await changeAt(folder, ['add', '--all', '--', '.', ...NOT_FETCHED], { env });
  const args = ['commit', '--quiet', '--allow-empty', '--no-gpg-sign', '--file=-'];
  await changeAt(folder, args, { input: message, config: AUTHOR });
  return changeAt(folder, ['rev-parse', 'HEAD']);
}

/** Conflicts are committed as they stand, so the developer's change shows how they were solved. */
export async function takeIn(
  repository: ProjectRepository,
  { folder }: WorkingTree,
  commit: string,
  message: string,
): Promise<readonly string[]> {
  const { changeAt, change } = repository;
  const head = await changeAt(folder, ['rev-parse', 'HEAD']);
  const { tree, conflict } = await mergeCommits(repository, head, commit);
  const parents = ['-p', head, '-p', commit];
  const merged = await change(['commit-tree', tree, ...parents, '-m', message], {
    config: AUTHOR,
  });
  await changeAt(folder, ['reset', '--quiet', '--hard', merged]);
  return conflict;
}

/** Files in which marks of the company's own merges are left. Their names are commits or its branches. */
export async function unsolvedFiles(
  { look }: ProjectRepository,
  commit: string,
): Promise<readonly string[]> {
  const marks = `^<<<<<<< ([0-9a-f]{40,64}|refs/heads/(${BRANCH_FOLDERS.join('|')})/.*)$`;
  const args = ['grep', '-z', '--name-only', '--full-name', '-I', '-E', marks, commit, '--'];
  const found = await look(args, { goodCodes: [0, 1] });
  return found.split('\0').flatMap((name) => name.slice(commit.length + 1) || []);
}

/** Takes a finished part into the branch of its ticket. Answers with the files that do not fit. */
export async function joinBranch(
  repository: ProjectRepository,
  part: string,
  whole: string,
): Promise<readonly string[]> {
  const { look, change, inTurn } = repository;
  return inTurn('merge', async () => {
    const [ours, theirs] = [refOf(whole), refOf(part)];
    if (await contains(repository, theirs, ours)) return [];
    const before = await look(['rev-parse', ours]);
    const { tree, conflict } = await mergeCommits(repository, before, theirs);
    if (conflict.length > 0) return conflict;
    const parents = ['-p', before, '-p', theirs];
    const joined = await change(['commit-tree', tree, ...parents, '-m', `Join ${part}`], {
      config: AUTHOR,
    });
    await change(['update-ref', ours, joined, before]);
    return [];
  });
}
