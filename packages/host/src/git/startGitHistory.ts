/*
 * Answers questions about commits: logs, the graph, searches, diffs, blame, the reflog and
 * signatures. Each handler first has its directory resolved to a repository by lookAt or
 * lookAtFile, then hands over to a function that asks git. Where a path is optional, lookAtSome
 * stands between and turns it into a list of paths from the top of the repository. Nothing is
 * remembered between requests, and no handler here waits in the repository queue.
 */
import { type GitResult, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { blame } from './blame';
import {
  atMost,
  commitDetails,
  commitDiff,
  compareBranches,
  compareDiff,
  fileDiffAtCommit,
  fileHistory,
  isPushed,
  listCommits,
  listGraph,
  readReflog,
  searchCommits,
  verifySignature,
} from './history';
import { lookAt, lookAtFile } from './lookAt';
import { pathsFromTop } from './pathsFromTop';
import { fileAtRef } from './readDiff';
import type { Repository } from './repository';

/** What was committed, and when, and by whom. */
export function startGitHistory({ router }: HostCore): Stop {
  /** Looks at one file, or at all of them. */
  const lookAtSome = <T extends object>(
    dirPath: string,
    path: string | undefined,
    look: (repository: Repository, paths: readonly string[]) => Promise<GitResult<T>>,
  ) =>
    lookAt(dirPath, async (repository) => {
      // Without a path, or with an empty one, the list is empty, and the look then covers all
      // files. A path that cannot be placed in the repository ends the request here, before git is
      // asked about any commit.
      const checked = pathsFromTop(repository, path ? [path] : []);
      return checked.success ? look(repository, checked.paths) : checked;
    });

  // In the graph request the number to skip is made whole and not negative, so 2.7 becomes 2 and
  // -3 becomes 0. HEAD is named beside branches, remotes and tags, because commits made on a
  // detached HEAD are reachable from none of those. The date order shows no parent before its
  // children, which a drawn graph relies on.
  return stopAll([
    router.register(IPC.git.log, (_, dirPath, maxCount) =>
      lookAt(dirPath, async (repository) => {
        // The limit is handed over as an argument for git, and the commits are wrapped as log.all,
        // the shape this request answers with.
        const found = await listCommits(repository, [atMost(maxCount)]);
        return found.success ? { success: true, log: { all: found.commits } } : found;
      }),
    ),
    router.register(IPC.git.logWithGraph, (_, dirPath, maxCount, skip = 0) =>
      lookAt(dirPath, (repository) =>
        listGraph(repository, [
          ...['--date-order', atMost(maxCount), `--skip=${Math.max(Math.trunc(skip), 0)}`],
          ...['--branches', '--remotes', '--tags', 'HEAD'],
        ]),
      ),
    ),
    router.register(IPC.git.searchCommits, (_, dirPath, query, options = {}) =>
      lookAtSome(dirPath, options.path, (repository, paths) =>
        searchCommits(repository, query, paths, options),
      ),
    ),
    router.register(IPC.git.commitDetails, (_, dirPath, hash) =>
      lookAt(dirPath, (repository) => commitDetails(repository, hash)),
    ),
    router.register(IPC.git.commitDiff, (_, dirPath, hash, path) =>
      lookAtSome(dirPath, path, (repository, paths) => commitDiff(repository, hash, paths)),
    ),
    router.register(IPC.git.compareBranches, (_, dirPath, base, compared) =>
      lookAt(dirPath, (repository) => compareBranches(repository, base, compared)),
    ),
    router.register(IPC.git.compareBranchesDiff, (_, dirPath, base, compared, path) =>
      lookAtSome(dirPath, path, (repository, paths) =>
        compareDiff(repository, base, compared, paths),
      ),
    ),
    router.register(IPC.git.getLastCommit, (_, dirPath) =>
      lookAt(dirPath, async (repository) => {
        // An empty list is still a success, and its missing first entry is answered as null.
        const found = await listCommits(repository, [atMost(1)]);
        return found.success ? { success: true, commit: found.commits[0] ?? null } : found;
      }),
    ),
    router.register(IPC.git.fileHistory, (_, dirPath, path) =>
      lookAtFile(dirPath, path, fileHistory),
    ),
    router.register(IPC.git.fileDiffAtCommit, (_, dirPath, path, hash) =>
      lookAtFile(dirPath, path, (repository, fromTop) =>
        fileDiffAtCommit(repository, fromTop, hash),
      ),
    ),
    router.register(IPC.git.fileAtRef, (_, dirPath, ref, path) =>
      lookAtFile(dirPath, path, (repository, fromTop) => fileAtRef(repository, ref, fromTop)),
    ),
    router.register(IPC.git.blame, (_, dirPath, path) => lookAtFile(dirPath, path, blame)),
    router.register(IPC.git.blameRange, (_, dirPath, path, from, to) =>
      lookAtFile(dirPath, path, (repository, fromTop) => blame(repository, fromTop, [from, to])),
    ),
    router.register(IPC.git.reflog, (_, dirPath, maxCount) =>
      lookAt(dirPath, (repository) => readReflog(repository, maxCount)),
    ),
    router.register(IPC.git.verifyCommitSignature, (_, dirPath, hash) =>
      lookAt(dirPath, (repository) => verifySignature(repository, hash)),
    ),
    router.register(IPC.git.isCommitPushed, (_, dirPath, hash) =>
      lookAt(dirPath, (repository) => isPushed(repository, hash)),
    ),
  ]);
}
