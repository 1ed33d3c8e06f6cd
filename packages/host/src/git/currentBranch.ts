import { classifyGitError } from '@brenvik/shared-types';
import { runGit } from './runGit';

/** Also of a branch that has no commit yet; null: HEAD is on none. */
export async function currentBranch(dirPath: string): Promise<string | null> {
  const head = await runGit(dirPath, ['symbolic-ref', '--quiet', '--short', 'HEAD']);
  return (head.success && head.stdout.trim()) || null;
}

export const ON_NO_BRANCH = classifyGitError('detached HEAD');
