/*
 * Translates the output of a failed git command into a stable code, a message and a suggestion for
 * the user. The error is first reduced to text, then compared with an ordered table of patterns,
 * and the first row that fits supplies the answer. Without such a row, the text of git itself is
 * shown after its usual prefixes are removed. The matching relies on git's English wording, so
 * output in another language mostly ends in this last case.
 */
import { type Failure, messageOf } from './result';

/**
 * The one list from which both the type and the object `GitErrorCode` are made, so a new code is
 * added only here. A code does not need a row in the pattern table: `UNKNOWN` is set directly when
 * no row fits.
 */
const CODES = [
  'CONFLICT_MERGE',
  'CONFLICT_REBASE',
  'CONFLICT_CHERRY_PICK',
  'MERGE_IN_PROGRESS',
  'REBASE_IN_PROGRESS',
  'CHERRY_PICK_IN_PROGRESS',
  'UNCOMMITTED_CHANGES',
  'NOTHING_TO_COMMIT',
  'DETACHED_HEAD',
  'REJECTED_NON_FAST_FORWARD',
  'REMOTE_AHEAD',
  'NO_TRACKING_BRANCH',
  'NO_REMOTE',
  'NETWORK_ERROR',
  'AUTH_FAILED',
  'BRANCH_NOT_FOUND',
  'BRANCH_ALREADY_EXISTS',
  'PROTECTED_BRANCH',
  'BRANCH_NOT_FULLY_MERGED',
  'FILE_NOT_FOUND',
  'BINARY_FILE',
  'FILE_DELETED_BY_THEM',
  'FILE_DELETED_BY_US',
  'STASH_CONFLICT',
  'NO_STASH',
  'HOOK_FAILED',
  'HUNK_APPLY_FAILED',
  'OP_TIMEOUT',
  'OP_CANCELLED',
  'STALE_LOCK',
  'UNKNOWN',
] as const;

export type GitErrorCode = (typeof CODES)[number];
/**
 * Shares its name with the type, so one import serves for both. `Object.fromEntries` forgets the
 * literal keys and values; the cast restores them, and it holds because each code is paired with
 * itself.
 */
export const GitErrorCode = Object.fromEntries(CODES.map((code) => [code, code])) as {
  readonly [Code in GitErrorCode]: Code;
};

/**
 * `error` holds the sentence for the user, and `errorCode` is the part for code to compare, since
 * the wording may change.
 */
export interface GitErrorResult extends Failure {
  readonly errorCode: GitErrorCode;
  readonly suggestion: string;
}

export interface GitErrorContext {
  /** True when the failed operation was part of a rebase. */
  readonly rebase?: boolean;
}

interface ErrorPattern {
  /** A text matches anywhere in the output, regardless of upper and lower case. */
  readonly patterns: readonly (string | RegExp)[];
  readonly code: GitErrorCode;
  /**
   * Replaces git's own output in the result, so it has to make sense without it.
   */
  readonly message: string;
  readonly suggestion: string;
}

/**
 * Used by two rows, because the order needs them apart: the one for 401 and 403 has to come before
 * the network errors, the other comes after them.
 */
const AUTH_FAILED = {
  code: 'AUTH_FAILED',
  message: 'Authentication failed.',
  suggestion: 'Check your credentials (personal access token or SSH key) for this remote.',
} as const;

/** The first matching row is used, so specific rows come before general ones. */
const ERROR_PATTERNS: readonly ErrorPattern[] = [
  {
    // Git names the cherry-pick only in the hint after the conflict.
    patterns: [/cherry-pick.*conflict/i, 'git cherry-pick --continue'],
    code: 'CONFLICT_CHERRY_PICK',
    message: 'Cherry-pick conflicts detected.',
    suggestion: 'Resolve conflicts in Changes tab, then continue or abort the cherry-pick.',
  },
  {
    patterns: [
      // Only as a separate word: a merge conflict in "src/stash.ts" has nothing to do with a stash.
      /CONFLICT.*[^\w/.-]stash(ed)?(?![\w/-]|\.\w)/i,
      /stash.*conflict/i,
      /CONFLICT[\s\S]*stash entry is kept/i,
    ],
    code: 'STASH_CONFLICT',
    message: 'Stash apply/pop caused conflicts.',
    suggestion: 'Resolve the conflicts in Changes tab.',
  },
  {
    patterns: [/rebase.*conflict/i, 'could not apply'],
    code: 'CONFLICT_REBASE',
    message: 'Rebase conflicts detected.',
    suggestion: 'Resolve conflicts in Changes tab, then continue or abort the rebase.',
  },
  {
    patterns: ['conflict'],
    code: 'CONFLICT_MERGE',
    message: 'Merge conflicts detected.',
    suggestion: 'Go to Changes tab to resolve conflicts, then continue the merge.',
  },
  {
    patterns: ['MERGE_HEAD exists', 'merge in progress', 'You have not concluded your merge'],
    code: 'MERGE_IN_PROGRESS',
    message: 'A merge is already in progress.',
    suggestion: 'Complete or abort the current merge before starting a new operation.',
  },
  {
    patterns: ['rebase in progress', 'rebase-merge', 'rebase-apply'],
    code: 'REBASE_IN_PROGRESS',
    message: 'A rebase is already in progress.',
    suggestion: 'Complete or abort the current rebase before starting a new operation.',
  },
  {
    patterns: ['CHERRY_PICK_HEAD exists', 'cherry-pick is already in progress'],
    code: 'CHERRY_PICK_IN_PROGRESS',
    message: 'A cherry-pick is already in progress.',
    suggestion: 'Complete or abort the current cherry-pick before starting a new operation.',
  },
  {
    patterns: ['uncommitted changes', 'local changes', 'would be overwritten'],
    code: 'UNCOMMITTED_CHANGES',
    message: 'You have uncommitted changes.',
    suggestion: 'Commit or stash your changes first.',
  },
  {
    patterns: ['nothing to commit', 'working tree clean'],
    code: 'NOTHING_TO_COMMIT',
    message: 'Nothing to commit.',
    suggestion: 'Make some changes before committing.',
  },
  {
    patterns: ['HEAD detached', 'detached HEAD'],
    code: 'DETACHED_HEAD',
    message: 'HEAD is detached (not on any branch).',
    suggestion: 'Create a new branch to save your work, or checkout an existing branch.',
  },
  {
    patterns: ['rejected', 'fetch first', 'non-fast-forward'],
    code: 'REJECTED_NON_FAST_FORWARD',
    message: 'Push rejected - remote has newer changes.',
    suggestion: 'Pull the latest changes first, then push again.',
  },
  {
    patterns: ['no tracking information', 'no upstream branch', 'no such remote'],
    code: 'NO_TRACKING_BRANCH',
    message: 'No remote tracking branch configured.',
    suggestion: 'Set an upstream branch to enable push/pull.',
  },
  {
    // A refused login over HTTPS also contains "unable to access", like a missing network connection.
    patterns: ['returned error: 401', 'returned error: 403'],
    ...AUTH_FAILED,
  },
  {
    patterns: [
      'Could not resolve host',
      'unable to access',
      'Connection refused',
      'Connection timed out',
      'Network is unreachable',
    ],
    code: 'NETWORK_ERROR',
    message: 'Cannot connect to remote.',
    suggestion: 'Check your internet connection and try again.',
  },
  {
    patterns: [
      'permission denied',
      'Authentication failed',
      'could not read Username',
      'could not read Password',
      'Invalid credentials',
      'Host key verification failed',
      'support for password authentication was removed',
      'terminal prompts disabled',
      'HTTP 401',
      'HTTP 403',
      'remote: Repository not found',
    ],
    ...AUTH_FAILED,
  },
  {
    patterns: ['did not match any', 'not found', 'unknown revision'],
    code: 'BRANCH_NOT_FOUND',
    message: 'Branch or reference not found.',
    suggestion: 'Check the branch name and try again.',
  },
  {
    patterns: ['already exists'],
    code: 'BRANCH_ALREADY_EXISTS',
    message: 'Branch already exists.',
    suggestion: 'Choose a different name or delete the existing branch first.',
  },
  {
    patterns: ['not fully merged'],
    code: 'BRANCH_NOT_FULLY_MERGED',
    message: 'Branch is not fully merged.',
    suggestion: "Merge the branch first, or use force delete if you're sure.",
  },
  {
    patterns: ['protected branch'],
    code: 'PROTECTED_BRANCH',
    message: 'This branch is protected.',
    suggestion: 'Create a pull request instead of pushing directly.',
  },
  {
    patterns: ['No stash entries found', 'no stash found'],
    code: 'NO_STASH',
    message: 'No stash entries found.',
    suggestion: "Create a stash first with 'Stash Changes'.",
  },
  {
    patterns: ['hook', 'pre-commit', 'pre-push', 'commit-msg'],
    code: 'HOOK_FAILED',
    message: 'A git hook prevented the operation.',
    suggestion: 'Fix the issues reported by the hook and try again.',
  },
  {
    patterns: [
      'AbortError',
      'The operation was aborted',
      'The user aborted a request',
      'user aborted',
      'ECANCELED',
      'SIGTERM',
      'Process killed',
    ],
    code: 'OP_CANCELLED',
    message: 'Operation cancelled.',
    suggestion: 'The git operation was cancelled before it finished.',
  },
];

/** Explains a failed git operation to the user, as far as git's output allows it. */
export function classifyGitError(error: unknown, context: GitErrorContext = {}): GitErrorResult {
  // Regular expressions are tested against this text as git wrote it and need their own `i` flag.
  // They must not get a `g` flag, because `test` would then remember a position between calls and
  // could miss a match the next time.
  const text = textOf(error);
  const lowered = text.toLowerCase();
  // For "CONFLICT … could not apply 05b8d1", both the rebase row and the merge row fit, and the
  // rebase row wins because it is higher up. If the output also contains the hint "git cherry-pick
  // --continue", the cherry-pick row is found even before that.
  const row = ERROR_PATTERNS.find(({ patterns }) =>
    patterns.some((pattern) =>
      typeof pattern === 'string' ? lowered.includes(pattern.toLowerCase()) : pattern.test(text),
    ),
  );
  // The only case in which git's own words reach the user, so only here are they cleaned.
  if (!row) {
    return {
      success: false,
      error: cleanGitError(text),
      errorCode: 'UNKNOWN',
      suggestion: 'If this persists, try refreshing or check the terminal for details.',
    };
  }
  const { code, message, suggestion } = row;
  // During a rebase git can report a conflict in the same words as during a merge, so only the
  // caller can tell them apart. Just the code changes; the message and the suggestion stay those
  // of the merge row. Other codes, such as `STASH_CONFLICT`, are kept even during a rebase.
  const errorCode = code === 'CONFLICT_MERGE' && context.rebase ? 'CONFLICT_REBASE' : code;
  return { success: false, error: message, errorCode, suggestion };
}

/**
 * Must not throw, whatever was thrown at the caller, because it runs while another failure is
 * being reported. A message of 128 becomes "128", and an object without a prototype, which
 * `String` cannot convert, becomes "[object Object]".
 */
function textOf(error: unknown): string {
  try {
    return String(messageOf(error)); // The error has a message that is no text.
  } catch {
    return Object.prototype.toString.call(error); // The object cannot be converted to a text.
  }
}

/**
 * Each step removes at most one match, and the order matters. "Error: error: bad object" loses its
 * first prefix in the first step and the second in the third, which leaves "bad object". The last
 * step is not tied to the start and removes the text from "command failed" to the next colon on
 * that line: "Command failed with exit code 128: fatal: bad object" becomes "fatal: bad object",
 * because the step for `fatal:` has already run.
 */
function cleanGitError(text: string): string {
  return text
    .replace(/^error:\s*/i, '')
    .replace(/^fatal:\s*/i, '')
    .replace(/^error:\s*/i, '')
    .replace(/command failed.*?:\s*/i, '')
    .trim();
}
