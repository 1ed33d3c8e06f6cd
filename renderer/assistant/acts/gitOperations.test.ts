/*
 * Runs a table of cases through the git operations against a faked bridge and compares the whole
 * result, so a wrong ok fails as surely as a wrong text. A row gives just the parts of the command
 * that matter to it, and what the bridge answers; the test body fills in the rest and installs the
 * fake before the call.
 */
import type { AppCommand } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { type FakeAnswers, installFakeBridge } from '../../app/testing/fakeBridge';
import { runGitOperation } from './gitOperations';

type GitCommand = Extract<AppCommand['command'], { readonly kind: 'git' }>;

/**
 * b1 to b50, ten more than are told, so that one row shows both the full count and the cut after
 * b40.
 */
const names = Array.from({ length: 50 }, (_, index) => `b${index + 1}`);
const fail = (error: string, errorCode?: string) => ({ success: false, error, errorCode });

test.each<
  [rule: string, command: Partial<GitCommand>, answers: FakeAnswers, ok: boolean, detail: RegExp]
>([
  [
    'tells the first 40 of many branches',
    { op: 'list_branches' },
    { 'git.branches': { success: true, branches: { all: names, current: 'b1' } } },
    true,
    /^on b1 — 50 branch\(es\): b1, .*, b40$/,
  ],
  [
    'calls nothing without a file',
    { op: 'stage', files: [' ', ''] },
    {},
    false,
    /^No files named to stage\.$/,
  ],
  ['wants a message', { op: 'commit', message: '  ' }, {}, false, /^A commit needs a message\.$/],
  [
    'tells why a commit failed, with the code',
    { op: 'commit', message: 'Begin' },
    { 'git.commit': fail('Nothing is staged.', 'NOTHING_TO_COMMIT') },
    false,
    /^Nothing is staged\. \(NOTHING_TO_COMMIT\)$/,
  ],
  [
    'names the commit',
    { op: 'commit', message: ' Begin ' },
    { 'git.commit': { success: true, commit: { hash: '0123456789abcdef' } } },
    true,
    /^Committed as 01234567: Begin$/,
  ],
  [
    'resets softly when no mode is given',
    { op: 'reset', ref: 'HEAD~1' },
    {},
    true,
    /^Reset soft to HEAD~1\. The changes are still in the working tree\.$/,
  ],
  ['takes no answer for a success', { op: 'fetch' }, {}, true, /^Fetched\.$/],
  [
    'does not call a pull finished that stopped at a conflict',
    { op: 'pull' },
    { 'git.pull': { success: true, hasConflicts: true } },
    true,
    /conflict — the resolver has opened/,
  ],
  [
    'does not know what no table has',
    { op: 'toString' as GitCommand['op'] },
    {},
    false,
    /^Unknown git operation\.$/,
  ],
  ['needs a project', { op: 'fetch', projectPath: '' }, {}, false, /^No project to run git in\.$/],
])('git for the assistant %s', async (_rule, command, answers, ok, detail) => {
  const fake = installFakeBridge(answers);
  // The row is spread last so that it wins over the defaults: an empty projectPath replaces
  // '/code/garden' instead of being filled in.
  const whole = { kind: 'git', op: 'fetch', projectPath: '/code/garden', ...command } as const;
  const told = await runGitOperation(whole);
  expect(told).toEqual({ ok, detail: expect.stringMatching(detail) });
  // A refusal must come before the bridge is touched. The commit that git itself refuses has the
  // message 'Begin' and is left out here, since its call is what fails; the blank message '  '
  // trims to nothing, so that row is still checked.
  if (!ok && !command.message?.trim()) expect(fake.calls).toEqual([]);
});
