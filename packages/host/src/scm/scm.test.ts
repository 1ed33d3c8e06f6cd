import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { startGit } from '../git/startGit';
import { twoClones } from '../test/repository';
import { startTestHost } from '../test/testHost';
import { repositoryAt } from './startScm';

type Answers = Readonly<Record<string, unknown>>;

/** Answers as a provider does, to whoever brings the token. Each request is written down. */
async function startProvider(provider: 'GITHUB' | 'GITLAB', answers: Answers) {
  const requests: string[] = [];
  const server = createServer(async (request, response) => {
    const body =
      request.method === 'GET' ? '' : ` ${JSON.stringify(await json(request).catch(() => null))}`;
    const path = request.url?.split('?')[0] ?? '';
    requests.push(`${request.method} ${path}${body}`);
    const isKnown = request.headers.authorization === 'Bearer made-up';
    const answer = answers[`${request.method} ${path}`];
    response.statusCode = isKnown ? (answer === undefined ? 404 : 200) : 401;
    response.end(JSON.stringify(isKnown ? (answer ?? { message: 'Not Found' }) : {}));
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void server.close());
  vi.stubEnv(
    `BRENVIK_${provider}_API_URL`,
    `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
  );
  vi.stubEnv('PATH', `/usr/bin:/bin`);
  return requests;
}
afterEach(() => vi.unstubAllEnvs());

/** A project whose "origin" is at the provider, and lies in a folder here. */
function projectAt(site: string) {
  const { mine, theirs, remote } = twoClones();
  const address = `https://${site}/team/garden.git`;
  mine.git('remote', 'set-url', 'origin', address);
  mine.git('config', `url.${remote.path}.insteadOf`, address);
  return { mine, theirs, remote };
}

const pull = (more = {}) => ({
  ...{ number: 7, title: 'Beans', user: { login: 'ada' }, state: 'open', draft: false },
  ...{ updated_at: '2026-12-31T10:00:00Z', merged_at: null },
  head: { ref: 'beans', sha: 'abc', repo: { id: 1 } },
  base: { ref: 'main', repo: { id: 1 } },
  ...more,
});

test.each([
  ['https://github.com/team/garden.git', 'github.com', 'team/garden'],
  ['git@github.com:team/garden', 'github.com', 'team/garden'],
  ['ssh://git@gitlab.com:22/team/beds/garden.git', 'gitlab.com', 'team/beds/garden'],
  ['https://ada:secret@GitLab.com/team/garden/', 'gitlab.com', 'team/garden'],
  ['/srv/garden.git', '', ''],
])('%s lies at %s', (address, site, repository) =>
  expect(repositoryAt(address)).toEqual({ site, repository }),
);

test('a wrong token is not kept, and a good one shows the pull requests', async () => {
  await startProvider('GITHUB', {
    'GET /user': { login: 'ada' },
    'GET /repos/team/garden/pulls': [pull()],
  });
  const { mine } = projectAt('github.com');
  const { invoke } = startTestHost({ services: [startGit] });

  expect(await invoke('scm:githubConnectWithPat', 'guessed')).toMatchObject({ success: false });
  expect(await invoke('scm:getActiveProvider', mine.path)).toBeNull();
  expect(await invoke('scm:githubConnectWithPat', 'made-up')).toEqual({
    success: true,
    login: 'ada',
  });
  expect(await invoke('scm:getActiveProvider', mine.path)).toBe('github');
  expect(await invoke('scm:listPRs', mine.path, 'open')).toMatchObject({
    prs: [{ number: 7, headRefName: 'beans', baseRefName: 'main', author: { login: 'ada' } }],
  });
});

test('a merged pull request takes its branch along, but never one of a fork', async () => {
  const requests = await startProvider('GITHUB', {
    'GET /user': {},
    'GET /repos/team/garden': { default_branch: 'main' },
    'GET /repos/team/garden/pulls/7': pull(),
    'GET /repos/team/garden/pulls/8': pull({ head: { ref: 'main', repo: { id: 2 } } }),
    'PUT /repos/team/garden/pulls/7/merge': {},
    'PUT /repos/team/garden/pulls/8/merge': {},
  });
  const { mine } = projectAt('github.com');
  const { invoke } = startTestHost({ services: [startGit] });
  await invoke('scm:githubConnectWithPat', 'made-up');

  for (const id of [7, 8])
    expect(await invoke('scm:mergePR', mine.path, id, 'squash', true)).toEqual({ success: true });
  expect(requests.filter((request) => request.startsWith('DELETE'))).toEqual([
    'DELETE /repos/team/garden/git/refs/heads/beans null',
  ]);
});

test('a pull request is checked out under its number, and its conflicts are settled and pushed', async () => {
  await startProvider('GITHUB', { 'GET /user': {}, 'GET /repos/team/garden/pulls/7': pull() });
  const { mine, theirs, remote } = projectAt('github.com');
  theirs.git('checkout', '--quiet', '-b', 'beans');
  theirs.commit({ 'plan.md': 'beans\n' });
  theirs.git('push', '--quiet', 'origin', 'beans', 'beans:refs/pull/7/head');
  theirs.git('checkout', '--quiet', 'main');
  theirs.commit({ 'plan.md': 'peas\n' });
  theirs.git('push', '--quiet');
  const { invoke } = startTestHost({ services: [startGit] });
  await invoke('scm:githubConnectWithPat', 'made-up');

  expect(await invoke('scm:checkoutPRBranch', mine.path, 7)).toEqual({ success: true });
  expect(mine.git('log', '-1', '--format=%D %s')).toMatch(/^HEAD -> pr-7.* plan\.md$/);

  expect(await invoke('scm:getPRConflicts', mine.path, 7)).toEqual({
    success: true,
    files: ['plan.md'],
  });
  expect(await invoke('scm:getPRConflictContent', mine.path, 7, 'plan.md')).toMatchObject({
    content: expect.stringMatching(/^<<<<<<< .*\nbeans\n=======\npeas\n>>>>>>> /),
  });
  expect(await invoke('scm:commitPRResolution', mine.path, 7)).toMatchObject({ success: false });
  await invoke('scm:resolvePRConflict', mine.path, 7, 'plan.md', 'beans and peas\n');
  expect(await invoke('scm:commitPRResolution', mine.path, 7)).toEqual({ success: true });
  expect(await invoke('scm:pushPRResolution', mine.path, 7)).toEqual({ success: true });
  expect(remote.git('show', 'beans:plan.md')).toBe('beans and peas');
  expect(remote.git('log', '-1', '--format=%s', 'beans')).toBe("Merge branch 'main' into beans");
  expect(mine.git('status', '--porcelain')).toBe('');
});

test('GitLab speaks of the same things in other words', async () => {
  const request = {
    ...{ iid: 7, title: 'Beans', author: { username: 'ada' }, state: 'opened', merged_at: null },
    ...{ source_branch: 'beans', target_branch: 'main', updated_at: '2026-12-31T10:00:00Z' },
    ...{ web_url: 'https://gitlab.com/team/garden/7', description: 'Sow.' },
  };
  const root = '/projects/team%2Fgarden/merge_requests/7';
  await startProvider('GITLAB', {
    'GET /user': { username: 'ada' },
    [`GET ${root}`]: request,
    [`GET ${root}/approvals`]: { approved: true },
    [`GET ${root}/diffs`]: [
      { old_path: 'a', new_path: 'a', new_file: true, diff: '@@ -0,0 +1,2 @@\n+beans\n+peas\n' },
    ],
    [`GET ${root}/pipelines`]: [{ id: 3 }],
    'GET /projects/team%2Fgarden/pipelines/3/jobs': [{ name: 'test', status: 'failed' }],
  });
  const { mine } = projectAt('gitlab.com');
  const { invoke } = startTestHost({ services: [startGit] });
  expect(await invoke('scm:gitlabConnectWithPat', 'made-up')).toMatchObject({ login: 'ada' });

  expect(await invoke('scm:getPRDetails', mine.path, 7)).toMatchObject({
    details: { state: 'open', additions: 2, deletions: 0, reviewDecision: 'APPROVED' },
  });
  expect(await invoke('scm:getPRChecks', mine.path, 7)).toEqual({
    success: true,
    checks: [{ name: 'test', status: 'completed', conclusion: 'failure' }],
  });
  expect(await invoke('scm:submitReview', mine.path, 7, 'REQUEST_CHANGES')).toMatchObject({
    error: 'GitLab needs a text that says what to change.',
  });
});
