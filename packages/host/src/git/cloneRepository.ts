import { failure, type GitResult, isCloneableRepoUrl } from '@brenvik/shared-types';
import { type GitLimits, runGit } from './runGit';

const CLONE_SECONDS = 60 * 60;

/** Into exactly that folder, which git makes, and takes away again when it fails. */
export async function cloneRepository(
  url: string,
  target: string,
  limits: GitLimits = {},
): Promise<GitResult<{ readonly path: string }>> {
  const address = url.trim();
  if (!isCloneableRepoUrl(address)) return failure('This is not an address that can be cloned.');
  const args = ['clone', '--progress', '--', address, target];
  // Other transports can name a program to run, also in the address of a submodule.
  const env = { ...limits.env, GIT_ALLOW_PROTOCOL: 'https:http:ssh:git:file' };
  const answer = await runGit('/', args, { seconds: CLONE_SECONDS, ...limits, env });
  return answer.success ? { success: true, path: target } : answer;
}
