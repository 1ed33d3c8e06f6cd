import { randomUUID } from 'node:crypto';
import { mkdir, realpath } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { failure, type GitResult, isWithinFolder } from '@brenvik/shared-types';
import { PRIVATE_FOLDER } from '@brenvik/state';
import { currentBranch } from '../git/currentBranch';
import { findRepository, type Repository } from '../git/repository';
import { changeGit, runGit } from '../git/runGit';
import { listWorktrees } from '../git/startGitWorktrees';
import { noteWorktree } from './worktreeRegister';

/** All of them lie here, under names of their own. */
export const worktreesIn = async (stateDir: string) => join(await realpath(stateDir), 'worktrees');

/** Where a chat on this branch works. The branch of the project itself is never switched. */
export async function chatFolder(
  stateDir: string,
  repository: Repository,
  { projectPath, branch }: Record<'projectPath' | 'branch', string>,
): Promise<GitResult<{ readonly path: string }>> {
  const { root, prefix } = repository;
  if ((await currentBranch(root)) === branch) return { success: true, path: projectPath };
  const known = await runGit(root, ['rev-parse', '--verify', '--quiet', `refs/heads/${branch}`]);
  if (!known.success) return failure(`There is no branch "${branch}".`);
  // One whose folder was deleted would still hold the branch.
  await changeGit(root, ['worktree', 'prune']);
  const listed = await listWorktrees(repository);
  if (!listed.success) return listed;
  const taken = listed.worktrees.find((worktree) => worktree.branch === branch);
  const parent = await worktreesIn(stateDir);
  if (taken && !isWithinFolder(taken.path, parent))
    return failure(`"${branch}" is checked out in "${taken.path}". Open that folder instead.`);

  const name = `${basename(root).replace(/[^\w.-]+/g, '-')}-${randomUUID().slice(0, 8)}`;
  const folder = taken?.path ?? join(parent, name);
  // Noted first: a folder that is not in the register would stay for ever.
  noteWorktree(stateDir, { folder, branch, projectPath, root, usedAt: Date.now() });
  if (!taken) {
    await mkdir(parent, { recursive: true, mode: PRIVATE_FOLDER });
    const added = await changeGit(root, ['worktree', 'add', '--', folder, branch]);
    if (!added.success) return added;
  } else if (!(await findRepository(folder)).success) {
    // A project that was moved is no longer where its working trees look for it.
    await changeGit(root, ['worktree', 'repair', '--', folder]);
  }
  return { success: true, path: join(folder, prefix) };
}
