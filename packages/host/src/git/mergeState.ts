/*
 * Tells which operation a repository is stopped in, with its branches, its source commit and the
 * conflicted files. The operation, the conflicts and HEAD are read together first; notes of a
 * particular operation, and the git calls that name commits and branches, follow only when one is
 * under way.
 */
import type { MergeState } from '@brenvik/shared-types';
import { conflictedFile, readConflicts } from './conflicts';
import type { Repository } from './repository';
import { runGit } from './runGit';
import { readNote, readUnderway } from './underway';

/**
 * Both prefixes go in one pass: "ref: refs/heads/main" becomes "main".
 */
const branchName = (ref: string | undefined) => ref?.replace(/^ref: |refs\/heads\//g, '') ?? null;

/** Asked every few seconds for each open repository: git's own notes are files, and mostly there are none. */
export async function readMergeState(repository: Repository): Promise<MergeState> {
  const { root } = repository;
  const note = (name: string) => readNote(repository, name);
  const [underway, conflicts, head] = await Promise.all([
    readUnderway(repository),
    readConflicts(repository),
    note('HEAD'),
  ]);
  const conflictedFiles = conflicts.map((conflict) => conflictedFile(repository, conflict));
  // A detached HEAD holds a bare hash, which is no branch name.
  const currentBranch = head?.startsWith('ref: ') ? branchName(head) : null;

  async function commitAt(hash: string | undefined) {
    if (!hash) return null;
    const found = await runGit(root, ['log', '-1', '--format=%h %s', hash, '--']);
    // "abc1234 Fix it" gives the hash "abc1234" and the message "Fix it". If git fails, the first
    // seven characters of the full hash stand in, with an empty message.
    const [short = hash.slice(0, 7), ...message] = found.success
      ? found.stdout.trim().split(' ')
      : [];
    return { hash: short, message: message.join(' ') };
  }
  async function branchAt(hash: string | undefined) {
    if (!hash) return null;
    const args = ['for-each-ref', '--format=%(refname:short)', `--points-at=${hash}`];
    const named = await runGit(root, [...args, 'refs/heads', 'refs/remotes']);
    // Several branches may point at the commit; the first one listed is taken. Empty output ends
    // as null.
    return (named.success && named.stdout.split('\n')[0]) || null;
  }

  if (underway === 'rebase' || underway === 'am') {
    // Git has two ways to rebase, each with its own folder and its own file names for the step and
    // the total.
    const isMerging = (await note('rebase-merge/onto')) !== undefined;
    const folder = isMerging ? 'rebase-merge' : 'rebase-apply';
    const [name, onto, source, step, total] = await Promise.all([
      note(`${folder}/head-name`),
      note(`${folder}/onto`),
      note('REBASE_HEAD'),
      note(`${folder}/${isMerging ? 'msgnum' : 'next'}`),
      note(`${folder}/${isMerging ? 'end' : 'last'}`),
    ]);
    // HEAD is detached during a rebase, so the branch comes from the note git made at the start.
    const branch = name?.startsWith('refs/heads/') ? branchName(name) : currentBranch;
    const [ontoBranch, sourceCommit] = await Promise.all([branchAt(onto), commitAt(source)]);
    return {
      state: 'rebasing',
      ...{ currentBranch: branch, mergingBranch: branch, ontoBranch, sourceCommit },
      rebaseStep: Number(step) || null,
      rebaseTotalSteps: Number(total) || null,
      conflictedFiles,
    };
  }
  if (underway === 'merge') {
    const [merged, message = ''] = await Promise.all([note('MERGE_HEAD'), note('MERGE_MSG')]);
    // A merge of several branches has one hash per line here; the first is used.
    const [hash] = merged?.split('\n') ?? [];
    // "Merge branch 'topic'" gives "topic". With any other message, a branch that points at the
    // merged commit is looked up.
    const [, named] = /^Merge (?:remote-tracking )?branch '([^']+)'/.exec(message) ?? [];
    const [mergingBranch, sourceCommit] = await Promise.all([
      named ?? branchAt(hash),
      commitAt(hash),
    ]);
    return { state: 'merging', currentBranch, mergingBranch, sourceCommit, conflictedFiles };
  }
  if (underway) {
    // A revert picks a commit as well, only backwards; its own message says so.
    const source = await commitAt((await note('CHERRY_PICK_HEAD')) ?? (await note('REVERT_HEAD')));
    const message = underway === 'revert' ? `Revert "${source?.message}"` : source?.message;
    const sourceCommit = source && { ...source, message: message ?? '' };
    // A revert is reported under this state too; only its message differs.
    return { state: 'cherry-picking', currentBranch, sourceCommit, conflictedFiles };
  }
  return { state: 'none', currentBranch, conflictedFiles };
}
