import { failure, type GitFailure, type GitResult, type Remote } from '@brenvik/shared-types';
import type { Repository } from './repository';
import { runGit } from './runGit';

export const NO_REMOTE: GitFailure = failure('This repository has no remote.', {
  errorCode: 'NO_REMOTE' as const,
  suggestion: 'Add a remote first.',
});

/** The remote that the branch follows, else "origin", else the only one. */
export async function defaultRemote(
  dirPath: string,
  branch: string | null,
): Promise<string | undefined> {
  const followed = await runGit(dirPath, ['config', '--get', `branch.${branch}.remote`]);
  if (branch && followed.success) return followed.stdout.trim();
  const remotes = await runGit(dirPath, ['remote']);
  const names = remotes.success ? remotes.stdout.split('\n').filter(Boolean) : [];
  return names.includes('origin') ? 'origin' : names.length === 1 ? names[0] : undefined;
}

export async function follows(dirPath: string, branch: string): Promise<boolean> {
  return (await runGit(dirPath, ['config', '--get', `branch.${branch}.merge`])).success;
}

export async function hostOf(dirPath: string, remote: string | undefined): Promise<string> {
  const address = await runGit(dirPath, ['remote', 'get-url', '--', remote ?? 'origin']);
  const url = address.success ? address.stdout.trim() : '';
  if (/^https?:/i.test(url) && URL.canParse(url)) return new URL(url).host;
  const [, host = ''] = /^(?:\w+:\/\/)?(?:[^/@]*@)?([^/:]+)/.exec(url) ?? [];
  return host;
}

/** Some keep a token in the address; a page gets the address without it. */
export const withoutPassword = (address: string) =>
  address.replace(/^(\w+:\/\/[^/@:]*):[^/@]*@/, '$1@');

export async function readRemotes({
  root,
}: Repository): Promise<GitResult<{ readonly remotes: readonly Remote[] }>> {
  const listed = await runGit(root, ['remote', '--verbose']);
  if (!listed.success) return listed;
  const remotes = new Map<string, Remote>();
  for (const line of listed.stdout.split('\n')) {
    const [, name, address = '', use] = /^(.+?)\t(.*) \((fetch|push)\)/.exec(line) ?? [];
    if (!name) continue;
    const url = withoutPassword(address);
    const known = remotes.get(name) ?? { name, fetchUrl: url, pushUrl: url };
    remotes.set(name, { ...known, ...(use === 'push' ? { pushUrl: url } : { fetchUrl: url }) });
  }
  return { success: true, remotes: [...remotes.values()] };
}
