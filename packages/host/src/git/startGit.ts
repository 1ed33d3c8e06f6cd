import { type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { createRepositoryQueue } from './repositoryQueue';
import { startGitChanges } from './startGitChanges';
import { startGitCredentials } from './startGitCredentials';
import { startGitMerging } from './startGitMerging';
import { startGitNetwork } from './startGitNetwork';
import { startGitReading } from './startGitReading';
import { startGitStaging } from './startGitStaging';

export function startGit(core: HostCore): Stop {
  const queue = createRepositoryQueue(core);
  return stopAll([
    queue.cancelAll,
    startGitReading(core),
    startGitStaging(core, queue),
    startGitChanges(core, queue),
    startGitMerging(core, queue),
    startGitNetwork(core, queue),
    startGitCredentials(core),
  ]);
}
