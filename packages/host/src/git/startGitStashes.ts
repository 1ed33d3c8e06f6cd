/*
 * Saves changes as stashes, brings them back, and shows what they hold. Commands that change
 * something go through the repository's queue, while lists and diffs only look. The list is read
 * first wherever files of a stash are wanted, and its hash then names the stash; the diff and the
 * changing commands go by position instead. Both ways of looking into a stash join its tracked and
 * its untracked part.
 */
import {
  type CommitFile,
  failure,
  type GitResult,
  IPC,
  type Stash,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { CHANGED_FILES, readChangedFiles } from './history';
import { lookAt } from './lookAt';
import { pathsFromTop } from './pathsFromTop';
import { diffAnswer, PLAIN_DIFF } from './readDiff';
import type { Repository } from './repository';
import type { RepositoryQueue } from './repositoryQueue';
import { changeGit, type GitOutput, runGit } from './runGit';
import { withConflicts } from './withConflicts';

async function readStashes({
  root,
}: Repository): Promise<GitResult<{ readonly stashes: readonly Stash[] }>> {
  // The NUL between the fields and the one that ends each entry are the same character, so the
  // output is one flat row with three values for each stash.
  const listed = await runGit(root, ['stash', 'list', '-z', '--format=%H%x00%cI%x00%gs']);
  if (!listed.success) return listed;
  const values = listed.stdout.split('\0');
  // Two stashes give six values and an empty one behind the last NUL: 7 / 3 rounds down to 2. No
  // output splits into one empty value, which gives no stash. The list starts with the newest, so
  // the position is also the number in "stash@{0}".
  const stashes = Array.from({ length: Math.floor(values.length / 3) }, (_, index) => {
    const [hash = '', date = '', text = ''] = values.slice(index * 3, index * 3 + 3);
    // "WIP on main: 1a2b3c4 last commit", or "On main: " and the user's own words
    const [, branch = '', message = text] = /^(?:WIP on|On) ([^:]+): (.*)$/s.exec(text) ?? [];
    // "WIP on main: 1a2b3c4 last commit" gives the branch "main" and the message "1a2b3c4 last
    // commit". A text of another form stays whole as the message, with null for the branch. "(no
    // branch)" is what git writes for a detached HEAD.
    return { index, hash, message, date, branch: branch === '(no branch)' ? null : branch || null };
  });
  return { success: true, stashes };
}

/** A stash is a merge: of what was committed, of the index, and of the new files when they were taken along. */
async function inStash(
  { root }: Repository,
  stash: string,
  args: readonly string[],
  paths: readonly string[] = [],
): Promise<GitOutput> {
  // The first parent is the commit that the stash was made on. The third holds untracked files and
  // has no parent itself, so `show` lists all of its files as new.
  const [tracked, untracked] = await Promise.all([
    runGit(root, ['diff', ...args, `${stash}^1`, stash, '--', ...paths]),
    runGit(root, ['show', '--format=', ...args, `${stash}^3`, '--', ...paths]),
  ]);
  // Most often a failure of the second command means that there is no third parent. The tracked
  // part is then the whole answer, or its failure is.
  if (!tracked.success || !untracked.success) return tracked;
  return { success: true, stdout: tracked.stdout + untracked.stdout };
}

async function filesIn(
  repository: Repository,
  stash: string,
): Promise<GitResult<{ readonly files: readonly CommitFile[] }>> {
  const output = await inStash(repository, stash, CHANGED_FILES);
  return output.success ? { success: true, files: readChangedFiles(output.stdout) } : output;
}

/** Index 0 is the newest. */
const nameOf = (index: number) => `stash@{${Math.max(Math.trunc(index), 0)}}`;

export function startGitStashes({ router }: HostCore, queue: RepositoryQueue): Stop {
  // git ends with an error when a stash does not apply cleanly; `withConflicts` turns that into a
  // success that tells of conflicts. After such a "pop", git keeps the stash in its list.
  const bringBack = (dirPath: string, way: 'pop' | 'apply', index: number) =>
    queue.change(dirPath, 'stash', async (repository) =>
      withConflicts(
        repository,
        await changeGit(repository.root, ['stash', way, '--quiet', nameOf(index)]),
      ),
    );

  return stopAll([
    router.register(IPC.git.stash, (_, dirPath, message) =>
      queue.change(dirPath, 'stash', async ({ root }) => {
        // A blank message is left out, and git writes its own "WIP on" text. Joined with "=", a
        // message that starts with a dash is still taken as text.
        const note = message?.trim() ? [`--message=${message.trim()}`] : [];
        // git ends without an error when it had nothing to stash, so its words decide below. New
        // files are not taken along; if there is nothing else, the answer is NOTHING_TO_COMMIT.
        const stashed = await changeGit(root, ['stash', 'push', ...note]);
        if (!stashed.success) return stashed;
        // Told as a success, the next "pop" would bring back an older stash.
        return /^No local changes/m.test(stashed.stdout)
          ? failure('There are no changes to stash.', { errorCode: 'NOTHING_TO_COMMIT' as const })
          : { success: true };
      }),
    ),
    router.register(IPC.git.stashPop, (_, dirPath) => bringBack(dirPath, 'pop', 0)),
    router.register(IPC.git.stashPopIndex, (_, dirPath, index) => bringBack(dirPath, 'pop', index)),
    router.register(IPC.git.stashApply, (_, dirPath, index) => bringBack(dirPath, 'apply', index)),
    router.register(IPC.git.stashDrop, (_, dirPath, index) =>
      queue.command(dirPath, [], ['stash', 'drop', '--quiet', nameOf(index)]),
    ),

    router.register(IPC.git.stashList, (_, dirPath) => lookAt(dirPath, readStashes)),
    router.register(IPC.git.stashListEnhanced, (_, dirPath) =>
      lookAt(dirPath, async (repository) => {
        const listed = await readStashes(repository);
        if (!listed.success) return listed;
        const stashes = await Promise.all(
          listed.stashes.map(async (stash) => {
            // The hash still fits if a stash is added or dropped meanwhile, which would shift the
            // positions. A stash whose files cannot be read stays in the list with none, so it
            // does not fail the others.
            const found = await filesIn(repository, stash.hash);
            return { ...stash, files: found.success ? found.files : [] };
          }),
        );
        return { success: true, stashes };
      }),
    ),
    router.register(IPC.git.stashDetails, (_, dirPath, index) =>
      lookAt(dirPath, async (repository) => {
        const listed = await readStashes(repository);
        if (!listed.success) return listed;
        // An index past the end, below zero or with a fraction finds nothing here, whereas
        // `nameOf` would bring the last two to a valid position.
        const stash = listed.stashes[index];
        if (!stash) return failure('There is no such stash any more.');
        const found = await filesIn(repository, stash.hash);
        return found.success ? { success: true, stash, files: found.files } : found;
      }),
    ),
    router.register(IPC.git.stashDiff, (_, dirPath, index, path) =>
      lookAt(dirPath, async (repository) => {
        // Without a path the list is empty, and the diff covers the whole stash.
        const checked = pathsFromTop(repository, path ? [path] : []);
        if (!checked.success) return checked;
        const output = await inStash(repository, nameOf(index), PLAIN_DIFF, checked.paths);
        return diffAnswer(output, path);
      }),
    ),
  ]);
}
