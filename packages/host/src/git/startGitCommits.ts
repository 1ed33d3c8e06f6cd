/*
 * Makes, undoes and rewrites commits, each request in its turn in the repository's queue. Requests
 * that name files bring them into the index where needed and then commit just those paths.
 * Squashing, rewording and changing an author write new commit objects through the helpers of
 * `rewriteCommits`, whereas dropping and the interactive rebase replay commits and hand their
 * result to `withConflicts`, since a replay can stop halfway.
 */
import { done, failure, type GitResult, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { commit } from './commit';
import { readIndex } from './indexEntries';
import { interactiveRebase } from './interactiveRebase';
import { ofFile } from './lookAt';
import { pathsFromTop } from './pathsFromTop';
import type { Repository } from './repository';
import type { RepositoryQueue } from './repositoryQueue';
import {
  encodeMessage,
  inUtf8,
  moveHead,
  readRawCommits,
  refuseUnderway,
  resolveCommit,
  rewriteCommit,
  storeCommits,
} from './rewriteCommits';
import { changeGit, type GitOutput, outcomeOf, runGit } from './runGit';
import { stage, stageAll } from './staging';
import { withConflicts } from './withConflicts';

/** The changes of the last commit stay, ready to be committed again. */
async function undoLastCommit(repository: Repository): Promise<GitResult> {
  const { root } = repository;
  const refused = await refuseUnderway(repository);
  if (refused) return refused;
  // With `--quiet` git fails silently when HEAD has no parent. If there is one, the soft reset
  // moves only the branch, so the index and the disk keep the undone changes.
  const parent = await runGit(root, ['rev-parse', '--verify', '--quiet', 'HEAD^']);
  if (parent.success) return changeGit(root, ['reset', '--soft', parent.stdout.trim()]);
  // A missing parent means either the first commit or no commit at all, and resolving HEAD tells
  // the two apart. The hash goes to `update-ref` as the expected old value: git deletes the ref
  // only if it still points there.
  const head = await resolveCommit(repository, 'HEAD');
  if (!head.success) return failure('There is no commit to undo.');
  // The first commit of all leaves a branch without any.
  return changeGit(root, ['update-ref', '-d', 'HEAD', head.hash]);
}

/**
 * The mode is built into an option of `git reset`, so only these words may get through.
 */
const RESETS = ['soft', 'mixed', 'hard', 'merge', 'keep'];

/** The newest commits become one, with the files as they are; it keeps the author of the oldest. */
async function squash(repository: Repository, count: number, message: string): Promise<GitResult> {
  const refused = await refuseUnderway(repository);
  if (refused) return refused;
  if (!Number.isInteger(count) || count < 2) return failure('It takes two commits to squash.');
  if (!message.trim()) return failure('A commit needs a message.');
  // The count includes HEAD: for 3 commits the oldest is `HEAD~2`. If that does not resolve, the
  // branch is too short.
  const [head, oldest] = await Promise.all([
    resolveCommit(repository, 'HEAD'),
    resolveCommit(repository, `HEAD~${count - 1}`),
  ]);
  if (!head.success) return head;
  if (!oldest.success) return failure(`The branch has fewer than ${count} commits.`);
  const raw = await readRawCommits(repository, [head.hash, oldest.hash]);
  if (!raw.success) return raw;
  // The names here rely on the commits coming back in the order in which their hashes were asked
  // for.
  const [newestHead = '', oldestHead = ''] = raw.commits.map((one) => inUtf8(one.head));
  // Returns every header line of that name, so a commit without parents gives none and a merge
  // gives several.
  const line = (text: string, name: string) =>
    text.split('\n').filter((one) => one.startsWith(`${name} `));
  // With A, B, C, D and a count of 3, the new commit has the tree of D and the parent of B, which
  // is A. B and C thus leave the history while the files stay as in D. Headers not named here,
  // such as a signature, are not carried over.
  const stored = await storeCommits(repository, [
    {
      head: [
        ...line(newestHead, 'tree'),
        ...line(oldestHead, 'parent'),
        ...line(oldestHead, 'author'),
        ...line(newestHead, 'committer'),
      ].join('\n'),
      message: encodeMessage(message),
    },
  ]);
  if (!stored.success) return stored;
  return moveHead(repository, 'squash', stored.hashes[0] ?? '', head.hash);
}

async function drop(repository: Repository, name: string): Promise<GitOutput> {
  const commit = await resolveCommit(repository, name);
  if (!commit.success) return commit;
  // `^` is the first parent. The rebase needs it as its new base, so a commit without one is
  // refused.
  const parent = await resolveCommit(repository, `${commit.hash}^`);
  if (!parent.success) return failure('The first commit of a branch cannot be dropped.');
  // Replays what follows the commit onto its parent: in A, B, C, D, dropping B puts C and D on A.
  // `--rebase-merges` recreates merges on the way instead of flattening them.
  const args = ['rebase', '--rebase-merges', '--onto', parent.hash, commit.hash];
  return changeGit(repository.root, args);
}

export function startGitCommits({ router }: HostCore, queue: RepositoryQueue): Stop {
  // Shared by squash, reword and the change of author. Dropping and the interactive rebase go
  // round it, because their result has to pass through `withConflicts`.
  const rewrite = (dirPath: string, work: (repository: Repository) => Promise<GitResult>) =>
    queue.change(dirPath, 'rebase', async (repository) => outcomeOf(await work(repository)));

  return stopAll([
    router.register(IPC.git.commit, (_, dirPath, message, userName, userEmail, options) =>
      queue.change(dirPath, 'commit', ({ root }, signal) =>
        // A hook that waits for somebody can be stopped.
        commit(root, { message, userName, userEmail, options }, signal),
      ),
    ),
    router.register(
      IPC.git.commitSingleFile,
      (_, dirPath, given, message, userName, userEmail, options) =>
        queue.change(dirPath, 'commit', (repository) =>
          ofFile(repository, given, async (_, path) => {
            const known = await readIndex(repository, [path]);
            if (!known.success) return known;
            // A path that the index already has is not staged again; a new file must be put there
            // first, or git would not know it by name.
            const staged = known.entries.length > 0 ? done : await stage(repository, [path]);
            if (!staged.success) return staged;
            return commit(repository.root, { message, userName, userEmail, options, only: [path] });
          }),
        ),
    ),
    router.register(IPC.ai.commitGroup, (_, dirPath, files, message, body = '') =>
      queue.change(dirPath, 'commit', async (repository) => {
        // All paths are checked before anything is staged, so one bad path leaves the index as it
        // was.
        const checked = pathsFromTop(repository, files);
        if (!checked.success) return checked;
        const { paths } = checked;
        if (paths.length === 0) return failure('This commit names no files.');
        // Only what is in the index can be committed by its name.
        const staged = await stage(repository, paths);
        if (!staged.success) return staged;
        // An empty line parts subject and body. The outer `trim` removes it again when one of them
        // is empty: `Fix` without a body stays `Fix`.
        const text = `${message.trim()}\n\n${body.trim()}`.trim();
        return outcomeOf(await commit(repository.root, { message: text, only: paths }));
      }),
    ),
    router.register(IPC.git.amendCommit, (_, dirPath, message) =>
      queue.change(dirPath, 'commit', async ({ root }) =>
        outcomeOf(await commit(root, { message, options: { amend: true } })),
      ),
    ),
    router.register(IPC.git.undoLastCommit, (_, dirPath) =>
      queue.change(dirPath, 'reset', async (repository) =>
        outcomeOf(await undoLastCommit(repository)),
      ),
    ),
    router.register(IPC.git.resetToCommit, (_, dirPath, name, mode = 'mixed') =>
      queue.change(dirPath, 'reset', async (repository) => {
        if (!RESETS.includes(mode)) return failure(`git knows no reset of the kind "${mode}".`);
        // The name is resolved first, so `git reset` is given a hash and cannot take the name for
        // a path.
        const commit = await resolveCommit(repository, name);
        if (!commit.success) return commit;
        const args = ['reset', '--quiet', `--${mode}`, commit.hash];
        return outcomeOf(await changeGit(repository.root, args));
      }),
    ),
    router.register(IPC.git.autoCommitCheckpoint, (_, dirPath) =>
      queue.change(dirPath, 'commit', async (repository) => {
        // Refuses while there are conflicts, so that no checkpoint is made of files with conflict
        // markers.
        const staged = await stageAll(repository);
        if (!staged.success) return staged;
        // The first 16 characters of the ISO form end with the minutes; the time is in UTC.
        const at = new Date().toISOString().slice(0, 16).replace('T', ' ');
        const made = await commit(repository.root, { message: `Checkpoint ${at}`, isOurs: true });
        if (made.success) return { success: true, hash: made.commit.hash };
        // Having nothing to commit counts as success here, with `null` for the hash; other
        // failures are returned as they are.
        return made.errorCode === 'NOTHING_TO_COMMIT' ? { success: true, hash: null } : made;
      }),
    ),

    router.register(IPC.git.squashCommits, (_, dirPath, count, message) =>
      rewrite(dirPath, (repository) => squash(repository, count, message)),
    ),
    router.register(IPC.git.rewordCommit, (_, dirPath, name, message) =>
      rewrite(dirPath, async (repository) =>
        message.trim()
          ? rewriteCommit(repository, name, ({ head }) => ({
              head: inUtf8(head),
              message: encodeMessage(message),
            }))
          : failure('A commit needs a message.'),
      ),
    ),
    router.register(IPC.git.rewriteCommitAuthor, (_, dirPath, commitName, { name, email }) =>
      rewrite(dirPath, async (repository) => {
        // Both texts need at least one character that is not a space. Angle brackets, line breaks
        // and NUL are refused because they would end the field or the header line early and change
        // how git reads the commit.
        const isIdentity = [name, email].every((text) =>
          /^[^<>\n\0]*[^<>\s\0][^<>\n\0]*$/.test(text),
        );
        if (!isIdentity) return failure('An author needs a name and an e-mail address.');
        // Holds the UTF-8 bytes with one character for each byte, so `é` takes two.
        const author = Buffer.from(`author ${name.trim()} <${email.trim()}>`).toString('latin1');
        // The pattern runs to the last `>` of the author line, which leaves the time and zone
        // after it untouched. The replacement is a function so that a `$&` in a name is taken
        // literally.
        return rewriteCommit(repository, commitName, ({ head }) => ({
          head: head.replace(/^author .*>/m, () => author),
        }));
      }),
    ),
    router.register(IPC.git.dropCommit, (_, dirPath, name) =>
      queue.change(dirPath, 'rebase', async (repository) =>
        withConflicts(repository, await drop(repository, name)),
      ),
    ),
    router.register(IPC.git.interactiveRebase, (_, dirPath, base, todos) =>
      queue.change(dirPath, 'rebase', async (repository) =>
        withConflicts(repository, await interactiveRebase(repository, base, todos)),
      ),
    ),
  ]);
}
