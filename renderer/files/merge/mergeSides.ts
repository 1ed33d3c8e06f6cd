/*
 * Puts git's state and its two-letter conflict codes into words for the page. mergeSides decides
 * which ref stands on which side and what the summary says; sideLabel turns a side into its label,
 * and the sentences of the conflict kinds are built from those labels. It is all pure functions
 * and one constant table, so nothing has to be called first.
 */
import type { MergeState } from '@brenvik/shared-types';

export interface MergeSide {
  /** git calls them ours and theirs, and means the other way round while it rebases. */
  readonly role: 'current' | 'incoming';
  /** The branch or the commit. */
  readonly ref: string | null;
}
export interface MergeSides {
  readonly ours: MergeSide;
  readonly theirs: MergeSide;
  /** What goes on, in a line. */
  readonly summary: string;
  /**
   * Empty except during a rebase, where the sides need explaining.
   */
  readonly note: string;
}

/** Also the words for buttons: "Abort the rebase". */
export const operationWord = (state: MergeState['state']) =>
  state === 'rebasing' ? 'rebase' : state === 'cherry-picking' ? 'cherry-pick' : 'merge';

export function mergeSides(merge: MergeState): MergeSides {
  const { currentBranch = null, mergingBranch = null, ontoBranch = null, sourceCommit } = merge;
  const commit = sourceCommit?.hash ?? null;
  // Joins what there is, "1f2e3d4 Sow" for instance; an empty message leaves the hash without a
  // blank behind it. Without a source commit it is undefined.
  const commitLabel = sourceCommit && [commit, sourceCommit.message].filter(Boolean).join(' ');
  const sides = (ours: string | null, theirs: string | null, summary: string, note = '') => ({
    ours: { role: 'current', ref: ours } as const,
    theirs: { role: 'incoming', ref: theirs } as const,
    summary,
    note,
  });

  if (merge.state === 'rebasing') {
    // The fallback is for the sentences alone. The side keeps its null ref, so its label is just
    // "Current".
    const onto = ontoBranch ?? 'upstream';
    const { rebaseStep: step, rebaseTotalSteps: total } = merge;
    // The commit being replayed says more than its branch, so it comes first here; a merge prefers
    // the branch. The step is left out when either number is missing or 0.
    return sides(
      ontoBranch,
      commit ?? mergingBranch,
      `Rebasing ${mergingBranch ?? 'your branch'} onto ${onto}${step && total ? ` · step ${step} of ${total}` : ''}`,
      `During a rebase, Current is ${onto} and Incoming is your own commit${commitLabel ? ` (${commitLabel})` : ''}.`,
    );
  }
  if (merge.state === 'cherry-picking') {
    const onto = currentBranch ? ` onto ${currentBranch}` : '';
    return sides(currentBranch, commit, `Cherry-picking ${commitLabel || 'a commit'}${onto}`);
  }
  // The state "none" comes through here too: it gets its sides from whatever refs are known, but a
  // neutral summary.
  const incoming = mergingBranch ?? commit;
  const into = currentBranch ? ` into ${currentBranch}` : '';
  return sides(
    currentBranch,
    incoming,
    merge.state === 'merging' ? `Merging ${incoming ?? 'a commit'}${into}` : 'Resolving conflicts',
  );
}

/**
 * An incoming side with the ref "beans" gives the long label "Incoming · beans"; without a ref,
 * long and short are the same.
 */
export function sideLabel({ role, ref }: MergeSide) {
  const short = role === 'current' ? 'Current' : 'Incoming';
  return { short, long: ref ? `${short} · ${ref}` : short };
}

export type ConflictKind = keyof typeof KINDS;
/**
 * The first letter stands for ours, the second for theirs. Only UU and AA are text conflicts. The
 * keys make up ConflictKind, so a new entry here widens that type by itself.
 */
const KINDS = {
  UU: { isText: true, short: 'both changed', sentence: () => 'Changed on both sides.' },
  AA: {
    isText: true,
    short: 'both added',
    sentence: () => 'Added on both sides with different contents.',
  },
  DD: { isText: false, short: 'both deleted', sentence: () => 'Deleted on both sides.' },
  DU: {
    isText: false,
    short: 'deleted on current',
    sentence: (ours: string, theirs: string) => `Deleted on ${ours}, changed on ${theirs}.`,
  },
  UD: {
    isText: false,
    short: 'deleted on incoming',
    sentence: (ours: string, theirs: string) => `Changed on ${ours}, deleted on ${theirs}.`,
  },
  AU: {
    isText: false,
    short: 'added on current',
    sentence: (ours: string) => `Added on ${ours} only, but git could not merge it cleanly.`,
  },
  UA: {
    isText: false,
    short: 'added on incoming',
    sentence: (_ours: string, theirs: string) =>
      `Added on ${theirs} only, but git could not merge it cleanly.`,
  },
} as const;

/** By the two letters of git's short status. */
export function conflictKindOf(index: string, working: string): ConflictKind | undefined {
  // The order counts: "D" and "U" give DU, deleted on ours, while UD is the reverse. Pairs outside
  // the table, such as "M ", give undefined.
  const code = index + working;
  return Object.hasOwn(KINDS, code) ? (code as ConflictKind) : undefined;
}
export const isConflictCode = (index: string, working: string) =>
  conflictKindOf(index, working) !== undefined;
/** Settled by editing the text; of the others only the whole file can stay or go. */
export const isTextConflict = (kind: ConflictKind) => KINDS[kind].isText;
export const conflictKindShort = (kind: ConflictKind) => KINDS[kind].short;
/**
 * Both labels are handed to every sentence; those that need one or none ignore the rest.
 */
export const conflictKindSentence = (kind: ConflictKind, { ours, theirs }: MergeSides) =>
  KINDS[kind].sentence(sideLabel(ours).long, sideLabel(theirs).long);
