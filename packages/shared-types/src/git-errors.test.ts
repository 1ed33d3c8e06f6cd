/*
 * Checks which code a failure of git gets and which words the user sees. Many of the texts fit
 * several rows of the pattern table, so these cases guard the order of the rows: moving one can
 * change a result here.
 */
import { expect, test } from 'vitest';
import { classifyGitError, GitErrorCode } from './git-errors';

const conflict = 'CONFLICT (content): Merge conflict in';

// A refused login with 403 also contains "unable to access", and a protected branch also contains
// "rejected"; in both cases the earlier row decides. A file named `src/stash.ts` must not turn a
// merge conflict into a stash conflict.
test.each([
  [`${conflict} a.txt`, 'CONFLICT_MERGE'],
  [`${conflict} src/stash.ts`, 'CONFLICT_MERGE'],
  [`${conflict} a.txt\nThe stash entry is kept in case you need it again.`, 'STASH_CONFLICT'],
  ['CONFLICT (modify/delete): a modified in Stashed changes.', 'STASH_CONFLICT'],
  [
    `${conflict} a.txt\nerror: could not apply 05b8d1... b\nhint: "git cherry-pick --continue".`,
    'CONFLICT_CHERRY_PICK',
  ],
  ['error: could not apply 05b8d1... b', 'CONFLICT_REBASE'],
  ['error: Your local changes … The stash entry is kept', 'UNCOMMITTED_CHANGES'],
  ['! [remote rejected] main (protected branch)', 'REJECTED_NON_FAST_FORWARD'],
  [
    "fatal: unable to access 'https://example.com/x/': The requested URL returned error: 403",
    'AUTH_FAILED',
  ],
  ["fatal: unable to access 'https://example.com/x/': Could not resolve host", 'NETWORK_ERROR'],
  ['remote: Repository not found.', 'AUTH_FAILED'],
  ['PERMISSION DENIED', 'AUTH_FAILED'],
  [new Error('The operation was aborted'), 'OP_CANCELLED'],
])('%j is told as %s', (error, errorCode) => {
  expect(classifyGitError(error).errorCode).toBe(errorCode);
});

test('a conflict during a rebase keeps the advice and changes the code', () => {
  const text = `${conflict} a.txt`;
  expect(classifyGitError(text, { rebase: true })).toEqual({
    ...classifyGitError(text),
    errorCode: GitErrorCode.CONFLICT_REBASE,
  });
});

// One wrapper is removed at a time and in a fixed order, so `fatal:` stays when it follows
// "Command failed…:". The last three rows are errors whose message is no text or that cannot be
// converted to one.
test.each([
  ['fatal: bad object HEAD', 'bad object HEAD'],
  ['Error: error: bad object', 'bad object'],
  ['Error: Command failed with exit code 128: fatal: bad object', 'fatal: bad object'],
  [128, '128'],
  [Object.create(null), '[object Object]'],
  [Object.assign(new Error(), { message: 128 }), '128'],
])('an unknown failure shows the words of git without their wrapping', (error, message) => {
  expect(classifyGitError(error)).toEqual({
    success: false,
    error: message,
    errorCode: 'UNKNOWN',
    suggestion: 'If this persists, try refreshing or check the terminal for details.',
  });
});
