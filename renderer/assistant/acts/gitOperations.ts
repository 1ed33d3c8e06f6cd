/*
 * Turns a git command from the assistant's model into calls on the bridge and a sentence about how
 * it went. A table holds, by operation, the input it cannot do without, the call and the texts;
 * one function walks through it: check the project and the operation, tidy the input, check the
 * need, run, then word the answer. A failure that git reports comes back as a result with ok
 * false, while a bridge call that rejects is not caught here and reaches the caller.
 */
import type { AppCommand, AssistantGitOperation, BranchList } from '@brenvik/shared-types';
import { bridge } from '../../app/bridge';

/** What the assistant's model is told. */
export interface Told {
  /**
   * Stays true when git stopped at a conflict. Just the detail tells that apart from a clean
   * finish.
   */
  readonly ok: boolean;
  readonly detail: string;
}
type GitCommand = Extract<AppCommand['command'], { readonly kind: 'git' }>;
/** The parts of git's answers that matter here. No answer at all counts as a success. */
type Answer =
  | {
      readonly success: boolean;
      readonly error?: string;
      readonly errorCode?: string;
      readonly hasConflicts?: boolean;
      readonly commit?: { readonly hash?: string };
      readonly branches?: BranchList;
    }
  | undefined;

interface Input {
  readonly cwd: string;
  readonly branch: string;
  readonly ref: string;
  readonly files: readonly string[];
  /**
   * Passed through as written, undefined included. Commit trims it for itself; amend and
   * create_tag hand it on unchanged.
   */
  readonly message: string | undefined;
  readonly mode: string;
  readonly tag: string;
}
/**
 * One row of the table. Whatever is optional here has a fallback in runGitOperation, so a plain
 * operation needs no more than a call and a sentence.
 */
interface Operation {
  /** Without this input nothing is called, and the model is told the text. */
  readonly needs?: readonly [name: 'branch' | 'ref' | 'files' | 'message' | 'tag', text: string];
  readonly run: (input: Input) => Promise<Answer>;
  /**
   * A function must bear an undefined answer, because silence counts as success and still gets its
   * sentence.
   */
  readonly done: string | ((input: Input, answer: Answer) => string);
  /** Said when git gives no reason. */
  readonly refused?: string;
  /** Follows git's reason. */
  readonly hint?: (answer: Answer) => string;
  /** Begins the sentence about conflicts. */
  readonly stuck?: (input: Input) => string;
}

const BRANCHES_TOLD = 40;
/**
 * Follows a dash in the finished sentence, hence the small first letter.
 */
const CONFLICTS =
  'the resolver has opened in the side panel with the first stuck file; Review lists the rest under Conflicts. Do not try to resolve them yourself.';
const paths = ({ files }: Input) => `${files.length} path(s)`;
const noBranch = ['branch', 'No branch named.'] as const;
const noCommit = ['ref', 'No commit named.'] as const;

/**
 * Keyed by the union of operations, so a new one does not compile until it has a row.
 */
const OPERATIONS: Readonly<Record<AssistantGitOperation, Operation>> = {
  list_branches: {
    run: ({ cwd }) => bridge.git.branches(cwd),
    // The count is taken from the full list and the names from the cut one: 50 branches read as
    // 50, with 40 names after it. Without any answer it says "on unknown" and 0 branches rather
    // than failing.
    done(_input, answer) {
      const { all = [], current } = answer?.branches ?? {};
      const names = all.slice(0, BRANCHES_TOLD).join(', ');
      return `on ${current || 'unknown'} — ${all.length} branch(es): ${names}`;
    },
  },
  switch_branch: {
    needs: noBranch,
    run: ({ cwd, branch }) => bridge.git.checkout(cwd, branch),
    done: ({ branch }) => `Switched to ${branch}.`,
  },
  create_branch: {
    needs: ['branch', 'No branch name given.'],
    run: ({ cwd, branch }) => bridge.git.createBranch(cwd, branch),
    done: ({ branch }) => `Created and switched to ${branch}.`,
  },
  pull: { run: ({ cwd }) => bridge.git.pull(cwd), done: 'Pulled.' },
  fetch: { run: ({ cwd }) => bridge.git.fetch(cwd), done: 'Fetched.' },
  stash: { run: ({ cwd }) => bridge.git.stash(cwd), done: 'Stashed the working tree.' },
  stash_pop: { run: ({ cwd }) => bridge.git.stashPop(cwd), done: 'Popped the last stash.' },
  stash_drop: {
    // Git numbers stashes from the newest, so 0 is the one the sentence calls most recent.
    run: ({ cwd }) => bridge.git.stashDrop(cwd, 0),
    done: 'Dropped the most recent stash. That one is gone.',
  },
  stage_all: { run: ({ cwd }) => bridge.git.stageAll(cwd), done: 'Staged everything.' },
  unstage_all: { run: ({ cwd }) => bridge.git.unstageAll(cwd), done: 'Unstaged everything.' },
  stage: {
    needs: ['files', 'No files named to stage.'],
    run: ({ cwd, files }) => bridge.git.add(cwd, files),
    done: (input) => `Staged ${paths(input)}.`,
  },
  unstage: {
    needs: ['files', 'No files named to unstage.'],
    run: ({ cwd, files }) => bridge.git.unstage(cwd, files),
    done: (input) => `Unstaged ${paths(input)}.`,
  },
  discard: {
    needs: ['files', 'No files named to discard.'],
    run: ({ cwd, files }) => bridge.git.discardFiles(cwd, files),
    done: (input) => `Discarded the changes in ${paths(input)}. They are not recoverable.`,
  },
  commit: {
    needs: ['message', 'A commit needs a message.'],
    // The default is there for the type alone. A missing or blank message has been refused through
    // `needs` before this runs.
    run: ({ cwd, message = '' }) => bridge.git.commit(cwd, message.trim()),
    done({ message = '' }, answer) {
      // The hash is optional: '0123456789abcdef' gives "Committed as 01234567: Begin", and no hash
      // gives "Committed: Begin".
      const hash = answer?.commit?.hash;
      return `Committed${hash ? ` as ${hash.slice(0, 8)}` : ''}: ${message.trim()}`;
    },
    refused: 'git refused the commit.',
    // Joined straight onto the reason, so a hint brings its own leading space.
    hint: (answer) => (answer?.errorCode ? ` (${answer.errorCode})` : ''),
  },
  amend: {
    run: ({ cwd, message }) => bridge.git.amendCommit(cwd, message),
    done: 'Amended the last commit.',
  },
  undo_last_commit: {
    run: ({ cwd }) => bridge.git.undoLastCommit(cwd),
    done: 'Undid the last commit. Its changes are back in the working tree.',
  },
  push: {
    run: ({ cwd }) => bridge.git.push(cwd),
    done: 'Pushed.',
    refused: 'git refused the push.',
    hint: () => ' If it has no upstream, set_upstream first.',
  },
  set_upstream: {
    run: ({ cwd }) => bridge.git.setUpstream(cwd),
    done: 'Set the upstream for this branch.',
  },
  delete_branch: {
    needs: noBranch,
    run: ({ cwd, branch }) => bridge.git.deleteBranch(cwd, branch),
    done: ({ branch }) => `Deleted ${branch}.`,
  },
  rename_branch: {
    needs: ['branch', 'No new name given.'],
    // Takes two calls, since the bridge wants the old name and the model gives just the new one.
    // If the current branch cannot be read, it returns a failure of its own and nothing is
    // renamed.
    async run({ cwd, branch }) {
      const listed: Answer = await bridge.git.branches(cwd);
      const current = listed?.branches?.current;
      if (!current) return { success: false, error: 'Could not tell which branch is checked out.' };
      const renamed: Answer = await bridge.git.renameBranch(cwd, current, branch);
      // Carries the old name to `done`, which has no other way to learn it. The spread keeps a
      // refusal's success and error as they came, and a silent bridge is turned into a success.
      return { ...(renamed ?? { success: true }), branches: { all: [], current, branches: [] } };
    },
    done: ({ branch }, answer) => `Renamed ${answer?.branches?.current} to ${branch}.`,
  },
  merge: {
    needs: ['branch', 'No branch named to merge.'],
    run: ({ cwd, branch }) => bridge.git.merge(cwd, branch),
    done: ({ branch }) => `Merged ${branch}.`,
    refused: 'git refused the merge.',
    // Takes the place of the `done` sentence on a conflict, so it has to name the branch itself.
    stuck: ({ branch }) => `Merged ${branch} and it conflicts`,
  },
  rebase: {
    needs: ['branch', 'No branch named to rebase onto.'],
    run: ({ cwd, branch }) => bridge.git.rebase(cwd, branch),
    done: ({ branch }) => `Rebased onto ${branch}.`,
    refused: 'git refused the rebase.',
    stuck: ({ branch }) => `Rebasing onto ${branch} stopped at a conflict`,
  },
  cherry_pick: {
    needs: noCommit,
    run: ({ cwd, ref }) => bridge.git.cherryPick(cwd, ref),
    done: ({ ref }) => `Cherry-picked ${ref}.`,
  },
  revert: {
    needs: noCommit,
    run: ({ cwd, ref }) => bridge.git.revertCommit(cwd, ref),
    done: ({ ref }) => `Reverted ${ref} — as a new commit, so nothing was rewritten.`,
  },
  reset: {
    needs: ['ref', 'No commit named to reset to.'],
    run: ({ cwd, ref, mode }) => bridge.git.resetToCommit(cwd, ref, mode),
    done: ({ ref, mode }) =>
      mode === 'hard'
        ? `Reset hard to ${ref}. Everything uncommitted is gone; the reflog is the only way back.`
        : `Reset ${mode} to ${ref}. The changes are still in the working tree.`,
  },
  create_tag: {
    needs: ['tag', 'No tag name given.'],
    // An empty ref goes on as undefined, so the bridge sees no difference between a blank ref and
    // none.
    run: ({ cwd, tag, message, ref }) =>
      bridge.git.createTag(cwd, tag, message, ref === '' ? undefined : ref),
    done: ({ tag }) => `Tagged ${tag}.`,
  },
  delete_tag: {
    needs: ['tag', 'No tag name given.'],
    run: ({ cwd, tag }) => bridge.git.deleteTag(cwd, tag),
    done: ({ tag }) => `Deleted the tag ${tag}.`,
  },
};

/** A model has written the command, so its texts are tidied first. */
function inputOf({ projectPath, branch, ref, files, message, mode, tag }: GitCommand): Input {
  // Absent texts become '' and absent files an empty list, so the check for needed input and the
  // sentences meet no undefined there. File names are trimmed and blank ones dropped: [' ', '']
  // ends as [], which stage then refuses. String() keeps trim from throwing on an entry that is
  // not a string.
  return {
    cwd: projectPath,
    branch: (branch ?? '').trim(),
    ref: (ref ?? '').trim(),
    files: (files ?? []).map((file) => String(file).trim()).filter((file) => file !== ''),
    message,
    mode: mode ?? 'soft',
    tag: tag ?? '',
  };
}

export async function runGitOperation(command: GitCommand): Promise<Told> {
  if (!bridge.git || !command.projectPath)
    return { ok: false, detail: 'No project to run git in.' };
  // Asks for an own key, because a plain lookup of 'toString' would find the function that objects
  // inherit and get past this check.
  if (!Object.hasOwn(OPERATIONS, command.op))
    return { ok: false, detail: 'Unknown git operation.' };
  const operation = OPERATIONS[command.op];
  const input = inputOf(command);
  // Without `needs` both names are undefined, and the check below lets the operation through.
  const [name, missing] = operation.needs ?? [];
  // Either a text or the list of files, which is why emptiness is tested in two ways: a blank text
  // and a list of length 0 both count as missing.
  const needed = name && input[name];
  if (missing && (typeof needed === 'string' ? !needed.trim() : !needed?.length))
    return { ok: false, detail: missing };

  const answer = await operation.run(input);
  // Compared with false on purpose: undefined has to pass as a success.
  if (answer?.success === false) {
    // An empty error text falls through to the next reason as well. A failed commit with its code
    // reads "Nothing is staged. (NOTHING_TO_COMMIT)".
    const reason = answer.error || operation.refused || 'git refused that.';
    return { ok: false, detail: reason + (operation.hint?.(answer) ?? '') };
  }
  const done = typeof operation.done === 'string' ? operation.done : operation.done(input, answer);
  if (!answer?.hasConflicts) return { ok: true, detail: done };
  // Operations without their own wording put the conflict after the usual sentence: a pull gives
  // "Pulled. It stopped at a conflict", then the dash and the advice.
  const stuck = operation.stuck?.(input) ?? `${done} It stopped at a conflict`;
  return { ok: true, detail: `${stuck} — ${CONFLICTS}` };
}
