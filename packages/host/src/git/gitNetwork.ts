import { type GitResult, IPC } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { currentBranch } from './currentBranch';
import type { Setting } from './gitProcess';
import { defaultRemote, hostOf } from './remotes';
import type { RepositoryQueue } from './repositoryQueue';
import { type GitLimits, refuseOptions, runGit } from './runGit';
import { withCredentials } from './withCredentials';

const NETWORK_SECONDS = 10 * 60;
/** A remote that takes the connection and then says nothing would keep git waiting for ever. */
const PATIENCE: readonly Setting[] = [
  ['http.lowSpeedLimit', '1'],
  ['http.lowSpeedTime', '60'],
];
const PATIENT_SSH: Setting = [
  'core.sshCommand',
  'ssh -o ConnectTimeout=60 -o ServerAliveInterval=20 -o ServerAliveCountMax=3',
];

async function patience(dirPath: string): Promise<readonly Setting[]> {
  const own = await runGit(dirPath, ['config', '--get', 'core.sshCommand']);
  return own.success || process.env.GIT_SSH ? PATIENCE : [...PATIENCE, PATIENT_SSH];
}

/** The last stage that git reports in a piece of its output, such as "Receiving objects:  42% (3/7)". */
function readProgress(text: string) {
  const [, stage, percent] = [...text.matchAll(/([A-Z][\w ]*):\s+(\d+)%/g)].at(-1) ?? [];
  return stage ? { stage, percent: Number(percent) } : undefined;
}

export type GitNetwork = ReturnType<typeof createGitNetwork>;

/** What speaks with a remote: one at a time for each repository, with the stored logins. */
export function createGitNetwork({ events, stateDir }: HostCore, queue: RepositoryQueue) {
  /** Runs with progress; a refused login is asked for in the app, because git has nobody to ask. */
  return function network<T extends object>(
    dirPath: string,
    operation: string,
    names: readonly (string | undefined)[],
    work: (limits: GitLimits) => Promise<GitResult<T>>,
  ): Promise<GitResult<T>> {
    const refused = refuseOptions(...names);
    if (refused) return Promise.resolve(refused);
    return queue.run(dirPath, operation, async (signal) => {
      const report = (text: string) => {
        const progress = readProgress(text);
        if (progress)
          events.emit(IPC.git.progress, { projectPath: dirPath, operation, ...progress });
      };
      const limits = { signal, report, seconds: NETWORK_SECONDS, outlivesUs: false };
      const waiting = await patience(dirPath);
      return withCredentials(
        stateDir,
        ({ config, env }) => work({ ...limits, env, config: [...waiting, ...config] }),
        async (refusedBy) => {
          if (operation === 'clone') return; // whoever clones reads it from the answer
          const remote = names[0] ?? (await defaultRemote(dirPath, await currentBranch(dirPath)));
          const host = refusedBy ?? (await hostOf(dirPath, remote));
          events.emit(IPC.git.credentialRequired, { projectPath: dirPath, host, operation });
        },
      );
    });
  };
}
