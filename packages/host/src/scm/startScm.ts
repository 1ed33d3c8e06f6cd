import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  done,
  failure,
  fieldsOf,
  type GitResult,
  IPC,
  type Result,
  type ReviewEvent,
  type ScmAccount,
  type ScmProviderId,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import type { GitNetwork } from '../git/gitNetwork';
import { lookAt } from '../git/lookAt';
import { changeGit, outcomeOf, runGit } from '../git/runGit';
import type { HostCore } from '../hostCore';
import { createApi, text } from './api';
import { createDeviceFlow } from './deviceFlow';
import type { Forge, PullRequestSource } from './forge';
import { createGitHub } from './github';
import { createGitLab } from './gitlab';
import {
  checkOutRequest,
  commitMerge,
  fetchRequest,
  fileInTree,
  type TrialMerge,
  tryMerge,
} from './requestBranch';
import {
  apiAddress,
  chooseProvider,
  chosenProvider,
  forgetToken,
  isProviderId,
  isToolInstalled,
  PROVIDER_IDS,
  PROVIDERS,
  saveToken,
  tokenFor,
  toolToken,
} from './scmAccounts';

const NO_PROVIDER = failure('This project is not connected to GitHub or GitLab.');

/** "git@github.com:team/garden.git" is the repository "team/garden" of the site "github.com". */
export function repositoryAt(address: string) {
  const [, site = '', path = ''] =
    /^(?:\w+:\/\/)?(?:[^/@]*@)?([^/:]+)(?::\d+(?=\/))?[:/]+(.+?)(?:\.git)?\/*$/.exec(
      address.trim(),
    ) ?? [];
  return { site: site.toLowerCase(), repository: path };
}

/** What is settled of a pull request's conflicts, until it is pushed. */
interface Settling {
  readonly merge: TrialMerge;
  readonly source: PullRequestSource;
  readonly settled: Map<string, string>;
  commit?: string;
}

/** Pull requests, at whichever provider the project's "origin" lies. */
export function startScm({ router, stateDir }: HostCore, network: GitNetwork): Stop {
  const flows = { github: createDeviceFlow('github'), gitlab: createDeviceFlow('gitlab') };
  const settlings = new Map<string, Settling>();

  async function origin(projectPath: string) {
    // As it was written down: a rewritten address may lead past the provider.
    const found = await runGit(projectPath, ['config', '--get', 'remote.origin.url']);
    return repositoryAt(found.success ? found.stdout : '');
  }
  async function providerOf(projectPath: string): Promise<ScmProviderId | undefined> {
    const chosen = chosenProvider(stateDir, projectPath);
    if (chosen) return chosen;
    const { site } = await origin(projectPath);
    return PROVIDER_IDS.find((id) => PROVIDERS[id].site === site);
  }
  async function forgeOf(projectPath: string): Promise<Forge | undefined> {
    const provider = await providerOf(projectPath);
    const token = provider && (await tokenFor(stateDir, provider));
    const { repository } = await origin(projectPath);
    if (!provider || !token || !/^[\w.-]+(\/[\w.-]+)+$/.test(repository)) return undefined;
    const api = createApi(apiAddress(provider), token, PROVIDERS[provider].name);
    return provider === 'github' ? createGitHub(api, repository) : createGitLab(api, repository);
  }
  async function ask<T extends object>(
    projectPath: string,
    act: (forge: Forge) => Promise<Result<T>>,
  ): Promise<Result<T>> {
    const forge = await forgeOf(projectPath);
    return forge ? act(forge) : NO_PROVIDER;
  }

  /** Who the token belongs to; a token that nobody knows is not kept. */
  async function connect(provider: ScmProviderId, token: string) {
    if (!/^\S+$/.test(token)) return failure('A token is one word.');
    const answer = await createApi(apiAddress(provider), token, PROVIDERS[provider].name)('/user');
    if (!answer.success) return answer;
    const { login, username } = fieldsOf(answer.data);
    saveToken(stateDir, provider, token);
    return { success: true as const, login: text(login ?? username) };
  }
  async function account(provider: ScmProviderId): Promise<ScmAccount> {
    const token = await tokenFor(stateDir, provider);
    if (!token) return { provider, connected: false };
    const answer = await createApi(apiAddress(provider), token, PROVIDERS[provider].name)('/user');
    if (!answer.success) return { provider, connected: false, error: answer.error };
    const { login, username } = fieldsOf(answer.data);
    return { provider, connected: true, login: text(login ?? username) };
  }
  async function awaitFlow(provider: ScmProviderId) {
    const answer = await flows[provider].token();
    return answer.success ? connect(provider, answer.token) : answer;
  }

  /** With the newest commits of the pull request in git's store. */
  const withRequest = <T extends object>(
    projectPath: string,
    number: number,
    work: (
      root: string,
      source: PullRequestSource,
      limits: Parameters<Parameters<GitNetwork>[3]>[0],
    ) => Promise<GitResult<T>>,
  ) =>
    ask<T>(projectPath, async (forge) => {
      const found = await forge.source(number);
      if (!found.success) return found;
      return network<T>(projectPath, 'fetch', ['origin'], (limits) =>
        lookAt(projectPath, async ({ root }) => {
          const fetched = await fetchRequest(root, number, found.source, limits);
          return fetched.success ? work(root, found.source, limits) : fetched;
        }),
      );
    });
  const keyOf = (projectPath: string, number: number) => `${number} ${projectPath}`;
  const NOT_READ = failure('Read the conflicts of the pull request first.');

  return stopAll([
    flows.github.cancel,
    flows.gitlab.cancel,
    router.register(IPC.scm.listProviders, () => Promise.all(PROVIDER_IDS.map(account))),
    router.register(IPC.scm.getStatus, () => Promise.all(PROVIDER_IDS.map(account))),
    router.register(IPC.scm.githubCheckCli, async () => ({
      installed: await isToolInstalled(),
      signedIn: (await toolToken()) !== undefined,
    })),
    router.register(IPC.scm.githubStartDeviceFlow, () => flows.github.start()),
    router.register(IPC.scm.githubCancelDeviceFlow, () => flows.github.cancel()),
    router.register(IPC.scm.githubAwaitDeviceFlow, () => awaitFlow('github')),
    router.register(IPC.scm.githubConnectWithPat, (_, token) => connect('github', token.trim())),
    router.register(IPC.scm.gitlabStartDeviceFlow, () => flows.gitlab.start()),
    router.register(IPC.scm.gitlabCancelDeviceFlow, () => flows.gitlab.cancel()),
    router.register(IPC.scm.gitlabAwaitDeviceFlow, () => awaitFlow('gitlab')),
    router.register(IPC.scm.gitlabConnectWithPat, (_, token) => connect('gitlab', token.trim())),
    router.register(IPC.scm.disconnect, (_, provider) => {
      if (!isProviderId(provider)) return failure(`"${provider}" is no provider.`);
      forgetToken(stateDir, provider);
      return done;
    }),
    router.register(IPC.scm.getActiveProvider, async (_, projectPath) => {
      const provider = await providerOf(projectPath);
      return provider && (await tokenFor(stateDir, provider)) ? provider : null;
    }),
    router.register(IPC.scm.setActiveProvider, (_, projectPath, provider) => {
      if (provider !== null && !isProviderId(provider))
        return failure(`"${provider}" is no provider.`);
      chooseProvider(stateDir, projectPath, provider);
      return done;
    }),

    router.register(IPC.scm.listPRs, (_, path, state) =>
      ask(path, (forge) => forge.list(state === 'open' || state === 'closed' ? state : 'all')),
    ),
    router.register(IPC.scm.getPRDetails, (_, path, id) => ask(path, (forge) => forge.details(id))),
    router.register(IPC.scm.getPRDiff, (_, path, id) => ask(path, (forge) => forge.diff(id))),
    router.register(IPC.scm.getPRChecks, (_, path, id) => ask(path, (forge) => forge.checks(id))),
    router.register(IPC.scm.addComment, (_, path, id, body) =>
      ask(path, (forge) => forge.comment(id, body)),
    ),
    router.register(IPC.scm.submitReview, (_, path, id, event, body = '') =>
      ask(path, (forge) => forge.review(id, event, body, [])),
    ),
    router.register(IPC.scm.submitReviewWithComments, (_, path, id, event, body, comments) =>
      ask(path, (forge) => forge.review(id, event as ReviewEvent, body, comments)),
    ),
    router.register(IPC.scm.getPRReviewComments, (_, path, id) =>
      ask(path, (forge) => forge.reviewComments(id)),
    ),
    router.register(IPC.scm.mergePR, (_, path, id, method, deleteBranch = false) =>
      ask(path, (forge) => forge.merge(id, method, deleteBranch)),
    ),
    router.register(IPC.scm.closePR, (_, path, id) =>
      ask(path, (forge) => forge.setOpen(id, false)),
    ),
    router.register(IPC.scm.reopenPR, (_, path, id) =>
      ask(path, (forge) => forge.setOpen(id, true)),
    ),
    router.register(IPC.scm.createPR, (_, path, input) =>
      ask(path, (forge) => forge.create(input)),
    ),
    router.register(IPC.scm.getRepoLabels, (_, path) => ask(path, (forge) => forge.labels())),
    router.register(IPC.scm.getRepoCollaborators, (_, path) =>
      ask(path, (forge) => forge.collaborators()),
    ),

    router.register(IPC.scm.checkoutPRBranch, (_, path, id) =>
      withRequest(path, id, (root) => checkOutRequest(root, id)),
    ),
    router.register(IPC.scm.getPRConflicts, (_, path, id) =>
      withRequest(path, id, async (root, source, limits) => {
        const tried = await tryMerge(root, id, source, limits);
        if (!tried.success) return tried;
        settlings.set(keyOf(path, id), { merge: tried.merge, source, settled: new Map() });
        return { success: true, files: tried.merge.files };
      }),
    ),
    router.register(IPC.scm.getPRConflictContent, (_, path, id, filePath) => {
      const settling = settlings.get(keyOf(path, id));
      if (!settling) return NOT_READ;
      const content = settling.settled.get(filePath);
      if (content !== undefined) return { success: true as const, content };
      return lookAt(path, ({ root }) => fileInTree(root, settling.merge.tree, filePath));
    }),
    router.register(IPC.scm.resolvePRConflict, (_, path, id, filePath, resolved) => {
      const settling = settlings.get(keyOf(path, id));
      if (!settling) return NOT_READ;
      if (!settling.merge.files.includes(filePath))
        return failure(`"${filePath}" is not in conflict.`);
      settling.settled.set(filePath, resolved);
      return done;
    }),
    router.register(IPC.scm.commitPRResolution, async (_, path, id, message) => {
      const settling = settlings.get(keyOf(path, id));
      if (!settling) return NOT_READ;
      const { merge, source, settled } = settling;
      const open = merge.files.filter((file) => !settled.has(file));
      if (open.length > 0) return failure(`Still in conflict: ${open.join(', ')}`);
      const said = message?.trim() || `Merge branch '${source.base}' into ${source.branch}`;
      const index = join(tmpdir(), `brenvik-index-${randomUUID()}`);
      const answer = await lookAt(path, ({ root }) =>
        commitMerge(root, merge, settled, said, index),
      );
      await rm(index, { force: true });
      if (!answer.success) return answer;
      settling.commit = answer.commit;
      return done;
    }),
    router.register(IPC.scm.pushPRResolution, async (_, path, id) => {
      const { commit, source } = settlings.get(keyOf(path, id)) ?? {};
      if (!commit || !source) return failure('Commit the resolution first.');
      if (source.isFork)
        return failure('The branch lies in another repository, to which only its owner pushes.');
      const target = `${commit}:refs/heads/${source.branch}`;
      const pushed = await network(path, 'push', ['origin'], async (limits) =>
        outcomeOf(await changeGit(path, ['push', '--', 'origin', target], limits)),
      );
      if (pushed.success) settlings.delete(keyOf(path, id));
      return pushed;
    }),
  ]);
}
