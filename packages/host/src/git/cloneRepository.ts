import {
  type CloneOptions,
  failure,
  type GitResult,
  isCloneableRepoUrl,
} from '@brenvik/shared-types';
import { changeGit, type GitLimits, refuseOptions } from './runGit';

const CLONE_SECONDS = 60 * 60;

/** Into exactly that folder, which git makes, and takes away again when it fails. */
export async function cloneRepository(
  url: string,
  target: string,
  { depth, branch }: CloneOptions = {},
  limits: GitLimits = {},
): Promise<GitResult<{ readonly path: string }>> {
  const address = url.trim();
  if (!isCloneableRepoUrl(address)) return failure('This is not an address that can be cloned.');
  const refused = refuseOptions(branch, target);
  if (refused) return refused;
  const args = [
    ...['clone', '--progress'],
    ...(depth ? [`--depth=${Math.trunc(depth)}`] : []),
    ...(branch ? [`--branch=${branch}`] : []),
    ...['--', address, target],
  ];
  // Other transports can name a program to run, also in the address of a submodule.
  const env = { ...limits.env, GIT_ALLOW_PROTOCOL: 'https:http:ssh:git:file' };
  const answer = await changeGit('/', args, { ...limits, env, seconds: CLONE_SECONDS });
  return answer.success ? { success: true, path: target } : answer;
}
