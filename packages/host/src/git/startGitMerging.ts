/*
 * Starts, continues, skips and aborts merges, rebases, cherry-picks and reverts, and resolves the
 * files they leave in conflict. Starting, skipping and most aborting goes through operate, which
 * refuses names that look like options, waits in the repository queue and has withConflicts shape
 * the answer. Continuing goes through goOn, which works with whatever operation is underway. Files
 * are settled one at a time through resolve, and all of them must be settled before goOn proceeds.
 */
import {
  done,
  failure,
  type GitFailure,
  type GitResult,
  IPC,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { commit } from './commit';
import { UNRESOLVED } from './gitFailure';
import { conflictedPaths } from './indexEntries';
import { lookAt, lookAtFile, ofFile } from './lookAt';
import { merge } from './merge';
import { readMergeState } from './mergeState';
import type { Repository } from './repository';
import type { RepositoryQueue } from './repositoryQueue';
import { conflictContent, conflictSide, keepOrDelete, markResolved, takeSide } from './resolving';
import { changeGit, type GitOutput, outcomeOf, refuseOptions, runGit } from './runGit';
import { readUnderway, type Underway } from './underway';
import { type Conflicts, withConflicts } from './withConflicts';

/** Of a merge commit, the change is what it brought to its first parent. */
async function mainline({ root }: Repository, hash: string): Promise<string[]> {
  // The second parent, hash^2, exists only for a merge commit. git refuses to pick or revert such
  // a commit without a mainline, and refuses a mainline for many ordinary ones, so the option is
  // added only when the lookup succeeds.
  const second = await runGit(root, ['rev-parse', '--verify', '--quiet', `${hash}^2`]);
  return second.success ? ['--mainline=1'] : [];
}

const ALREADY_THERE: GitFailure = failure('All that this commit changes is here already.', {
  errorCode: 'NOTHING_TO_COMMIT' as const,
});

/** Nobody needs a commit without changes. */
const skipEmpty = async ({ root }: Repository, output: GitOutput, operation: Underway) =>
  !output.success && output.errorCode === 'NOTHING_TO_COMMIT'
    ? changeGit(root, [operation, '--skip'])
    : output;

async function goOn(
  repository: Repository,
  message: string | undefined,
): Promise<GitResult<Conflicts>> {
  const { root } = repository;
  // This comes first, so neither a commit nor a continuation is tried while a path is still in
  // conflict.
  if ((await conflictedPaths(repository)).size > 0) return UNRESOLVED;
  // A blank message was trimmed to '' by the handler and counts as none. Having nothing to commit
  // is no obstacle, since the operation may still have to be continued.
  if (message) {
    const made = await commit(root, { message });
    if (!made.success && made.errorCode !== 'NOTHING_TO_COMMIT') return made;
  }
  // Read only after the commit, because committing can itself end a merge. With a message, finding
  // nothing underway then means the work is done.
  const operation = await readUnderway(repository);
  if (!operation) return message ? done : failure('There is nothing to continue.');
  // The person's own commit; a rebase only moves those that are made.
  const hooks = operation !== 'rebase' && operation !== 'am';
  const output = await changeGit(root, [operation, '--continue'], { hooks });
  // Continuing can stop again at the next commit, either empty, which is skipped, or in conflict,
  // which withConflicts reports.
  return withConflicts(repository, await skipEmpty(repository, output, operation));
}

/** Merges, rebases and picked commits, from their begin to their end or abortion. */
export function startGitMerging({ router }: HostCore, queue: RepositoryQueue): Stop {
  /** One operation that may stop at conflicts; `names` come from outside. */
  function operate(
    dirPath: string,
    label: string,
    names: readonly string[],
    work: (repository: Repository) => Promise<GitOutput>,
  ): Promise<GitResult<Conflicts>> {
    // Checked before queueing, so a refused name does not wait behind other work. This function is
    // not async, hence the wrapped result.
    const refused = refuseOptions(...names);
    if (refused) return Promise.resolve(refused);
    return queue.change(dirPath, label, async (repository) =>
      withConflicts(repository, await work(repository)),
    );
  }
  // No names to check: the operation and the way are fixed words from this code.
  const end = (dirPath: string, operation: Underway, way: '--skip' | '--abort') =>
    operate(dirPath, operation, [], ({ root }) => changeGit(root, [operation, way]));
  // The path is resolved by ofFile inside the queue, and the act gets it as seen from the top of
  // the repository.
  const resolve = (
    dirPath: string,
    path: string,
    act: (repository: Repository, path: string) => Promise<GitResult>,
  ): Promise<GitResult> =>
    queue.change(dirPath, 'add', async (repository) =>
      outcomeOf(await ofFile(repository, path, act)),
    );

  return stopAll([
    router.register(IPC.git.getMergeState, (_, dirPath) =>
      lookAt(dirPath, async (repository) => ({
        success: true,
        ...(await readMergeState(repository)),
      })),
    ),
    router.register(IPC.git.merge, (_, dirPath, branch) =>
      operate(dirPath, 'merge', [branch], (repository) => merge(repository, branch)),
    ),
    router.register(IPC.git.rebase, (_, dirPath, branch, options) =>
      operate(dirPath, 'rebase', [branch], ({ root }) =>
        changeGit(root, ['rebase', ...(options?.autostash ? ['--autostash'] : []), branch]),
      ),
    ),
    router.register(IPC.git.rebaseSkip, (_, dirPath) => end(dirPath, 'rebase', '--skip')),
    router.register(IPC.git.cherryPick, (_, dirPath, hash) =>
      operate(dirPath, 'cherry-pick', [hash], async (repository) => {
        // For a merge commit this gives 'cherry-pick', '--mainline=1' and the hash; for any other
        // just the command and the hash.
        const args = ['cherry-pick', ...(await mainline(repository, hash)), hash];
        const output = await changeGit(repository.root, args);
        const skipped = await skipEmpty(repository, output, 'cherry-pick');
        // skipEmpty hands back the same object unless it ran a skip, so identity tells the cases
        // apart. An untouched output passes on with its success or conflicts, and a failed skip
        // with its failure. After a successful skip nothing was picked, and the caller is told so
        // by ALREADY_THERE.
        return skipped === output || !skipped.success ? skipped : ALREADY_THERE;
      }),
    ),
    router.register(IPC.git.cherryPickSkip, (_, dirPath) => end(dirPath, 'cherry-pick', '--skip')),
    router.register(IPC.git.cherryPickAbort, (_, dirPath) =>
      end(dirPath, 'cherry-pick', '--abort'),
    ),
    router.register(IPC.git.revertCommit, (_, dirPath, hash, noCommit) =>
      operate(dirPath, 'revert', [hash], async (repository) => {
        // With --no-commit the reversal stays in the index and the working tree; --no-edit commits
        // it with git's own message instead of opening an editor.
        const way = noCommit ? '--no-commit' : '--no-edit';
        const args = ['revert', way, ...(await mainline(repository, hash)), hash];
        return changeGit(repository.root, args);
      }),
    ),
    router.register(IPC.git.revertAbort, (_, dirPath) => end(dirPath, 'revert', '--abort')),
    router.register(IPC.git.abortMerge, (_, dirPath) =>
      queue.change(dirPath, 'merge', async (repository) => {
        // Aborts whatever is underway, so during a rebase this runs 'rebase --abort'. With nothing
        // underway it falls back to merge, and git's refusal becomes the answer.
        const operation = (await readUnderway(repository)) ?? 'merge';
        return outcomeOf(await changeGit(repository.root, [operation, '--abort']));
      }),
    ),
    router.register(IPC.git.continueMerge, (_, dirPath, message) =>
      queue.change(dirPath, 'merge', (repository) => goOn(repository, message?.trim())),
    ),

    router.register(IPC.git.getConflictContent, (_, dirPath, path) =>
      lookAtFile(dirPath, path, conflictContent),
    ),
    router.register(IPC.git.getConflictBlobDataUrl, (_, dirPath, path, stage) =>
      lookAtFile(dirPath, path, (repository, fromTop) => conflictSide(repository, fromTop, stage)),
    ),
    router.register(IPC.git.markResolved, (_, dirPath, path, text) =>
      resolve(dirPath, path, (repository, fromTop) => markResolved(repository, fromTop, text)),
    ),
    router.register(IPC.git.resolveBinaryConflict, (_, dirPath, path, side) =>
      resolve(dirPath, path, (repository, fromTop) => takeSide(repository, fromTop, side)),
    ),
    router.register(IPC.git.resolveDeleteConflict, (_, dirPath, path, keep) =>
      resolve(dirPath, path, (repository, fromTop) => keepOrDelete(repository, fromTop, keep)),
    ),
  ]);
}
