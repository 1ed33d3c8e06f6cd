/*
 * Starts the git services of the host and returns one stop for them together. A single repository
 * queue, made from the core, is shared by the services in the list, by the network part given to
 * `startScm` and by the creation of a repository, while reading, history and credentials get the
 * core alone.
 */
import { IPC, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { startScm } from '../scm/startScm';
import { startChatWorktrees } from '../snapshots/startChatWorktrees';
import { createGitNetwork } from './gitNetwork';
import { repositoryQueueOf } from './repositoryQueue';
import { changeGit, outcomeOf, runGit } from './runGit';
import { startGitBranches } from './startGitBranches';
import { startGitCommits } from './startGitCommits';
import { startGitConfiguration } from './startGitConfiguration';
import { startGitCredentials } from './startGitCredentials';
import { startGitHistory } from './startGitHistory';
import { startGitHooks } from './startGitHooks';
import { startGitMerging } from './startGitMerging';
import { startGitNetwork } from './startGitNetwork';
import { startGitReading } from './startGitReading';
import { startGitStaging } from './startGitStaging';
import { startGitStashes } from './startGitStashes';
import { startGitWorktrees } from './startGitWorktrees';

async function initialise(dirPath: string) {
  // `config --get` fails when the key is not set, and then `main` is named. With
  // `init.defaultBranch` set to `trunk`, no option is added and git uses `trunk`.
  const chosen = await runGit(dirPath, ['config', '--get', 'init.defaultBranch']);
  const branch = chosen.success ? [] : ['--initial-branch=main'];
  return outcomeOf(await changeGit(dirPath, ['init', ...branch]));
}

export function startGit(core: HostCore): Stop {
  const queue = repositoryQueueOf(core);
  const services = [
    ...[startGitStaging, startGitCommits, startGitMerging, startGitBranches, startGitStashes],
    ...[
      startGitNetwork,
      startGitWorktrees,
      startChatWorktrees,
      startGitConfiguration,
      startGitHooks,
    ],
  ];
  // `cancelAll` is handed over uncalled, to run at the stop; the entries after it start their
  // services while this list is built.
  return stopAll([
    queue.cancelAll,
    startGitReading(core),
    startGitHistory(core),
    startGitCredentials(core),
    startScm(core, createGitNetwork(core, queue)),
    ...services.map((start) => start(core, queue)),
    core.router.register(IPC.git.init, (_, dirPath) =>
      queue.run(dirPath, 'init', () => initialise(dirPath)),
    ),
  ]);
}
