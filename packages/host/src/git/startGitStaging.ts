/*
 * Registers the channels that stage, unstage and discard changes, by file, by hunk or by line.
 * Each request becomes a change in the repository's queue, under a label that is git's word for
 * it: "add", "reset" or "restore". Requests that name files have their paths checked inside the
 * queued work, because the check needs the repository that the queue hands over. Hunks and lines
 * take the same way as a list of one path.
 */
import { type GitResult, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { pathsFromTop } from './pathsFromTop';
import type { Repository } from './repository';
import type { RepositoryQueue } from './repositoryQueue';
import { outcomeOf } from './runGit';
import {
  discard,
  discardHunk,
  stage,
  stageAll,
  stageHunks,
  stageLines,
  unstage,
  unstageAll,
} from './staging';

/**
 * Gets paths that have passed the check, and at least one of them.
 */
type ChangePaths = (repository: Repository, paths: readonly string[]) => Promise<GitResult>;

/** What goes into the next commit, and what goes back. */
export function startGitStaging({ router }: HostCore, queue: RepositoryQueue): Stop {
  const changePaths = (
    dirPath: string,
    label: string,
    given: readonly string[],
    act: ChangePaths,
  ): Promise<GitResult> =>
    queue.change(dirPath, label, async (repository) => {
      const checked = pathsFromTop(repository, given);
      // A failed check and an empty list both end here, before any git command. That matters for
      // the empty one: `git reset` without paths, for example, means the whole index.
      if (!checked.success || checked.paths.length === 0) return outcomeOf(checked);
      return outcomeOf(await act(repository, checked.paths));
    });
  // For work on a single file. The default '' only satisfies the type, since `changePaths` does
  // not call on with an empty list.
  const changeHunk = (
    dirPath: string,
    label: string,
    path: string,
    act: (repository: Repository, path: string) => Promise<GitResult>,
  ) =>
    changePaths(dirPath, label, [path], (repository, [fromTop = '']) => act(repository, fromTop));

  // Staging and unstaging share their functions: the last argument is false on the way into the
  // index and true on the way back. A hunk is wrapped in a list, and lines go as the pair of
  // `from` and `to`.
  return stopAll([
    router.register(IPC.git.add, (_, dirPath, paths) => changePaths(dirPath, 'add', paths, stage)),
    router.register(IPC.git.stageAll, (_, dirPath) =>
      queue.change(dirPath, 'add', async (repository) => outcomeOf(await stageAll(repository))),
    ),
    router.register(IPC.git.unstage, (_, dirPath, paths) =>
      changePaths(dirPath, 'reset', paths, unstage),
    ),
    router.register(IPC.git.unstageAll, (_, dirPath) =>
      queue.change(dirPath, 'reset', async (repository) => outcomeOf(await unstageAll(repository))),
    ),
    router.register(IPC.git.discardFiles, (_, dirPath, paths) =>
      changePaths(dirPath, 'restore', paths, discard),
    ),
    router.register(IPC.git.discardChanges, (_, dirPath, path) =>
      changePaths(dirPath, 'restore', [path], discard),
    ),
    router.register(IPC.git.stageHunk, (_, dirPath, path, hunk) =>
      changeHunk(dirPath, 'add', path, (repository, fromTop) =>
        stageHunks(repository, fromTop, [hunk], false),
      ),
    ),
    router.register(IPC.git.unstageHunk, (_, dirPath, path, hunk) =>
      changeHunk(dirPath, 'reset', path, (repository, fromTop) =>
        stageHunks(repository, fromTop, [hunk], true),
      ),
    ),
    router.register(IPC.git.stageLines, (_, dirPath, path, from, to) =>
      changeHunk(dirPath, 'add', path, (repository, fromTop) =>
        stageLines(repository, fromTop, [from, to], false),
      ),
    ),
    router.register(IPC.git.unstageLines, (_, dirPath, path, from, to) =>
      changeHunk(dirPath, 'reset', path, (repository, fromTop) =>
        stageLines(repository, fromTop, [from, to], true),
      ),
    ),
    router.register(IPC.git.discardHunk, (_, dirPath, path, hunk) =>
      changeHunk(dirPath, 'restore', path, (repository, fromTop) =>
        discardHunk(repository, fromTop, hunk),
      ),
    ),
  ]);
}
