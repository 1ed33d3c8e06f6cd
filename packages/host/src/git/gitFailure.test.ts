import { expect, test } from 'vitest';
import { explainOutcome } from './gitFailure';

test.each([
  ["fatal: Unable to create '/a/.git/index.lock': File exists.", 'delete "/a/.git/index.lock"'],
  ['error: could not lock config file .git/config: File exists', 'delete ".git/config"'],
  ["fatal: sha1 file '.git/index.lock' write error. Out of diskspace", 'The disk is full.'],
  ['error: open("my file.txt"): Permission denied\nfatal: adding files failed', '"my file.txt"'],
  ['git@example.com: Permission denied (publickey).', 'Authentication failed.'],
  ["error: RPC failed\nfatal: unable to access 'https://robin:token@x/'", 'Cannot connect'],
  ['fatal: odd https://robin:token@example.com/ odd', 'odd https://example.com/ odd'],
  ['On branch main\nUntracked files:\n  a\nnothing added to commit but …', 'Nothing is staged.'],
  ['fatal: No rebase in progress?', 'no rebase under way'],
  ['merge: topic - not something we can merge', 'no branch or commit "topic"'],
  ["fatal: bad revision 'HEAD'", 'no branch or commit "HEAD"'],
  ["fatal: ambiguous argument 'x': unknown revision or path not in …", 'no branch or commit "x"'],
  ['Receiving objects:  42% (3/7)\rfatal: early EOF', 'early EOF'],
])('%j is told as "%s"', (stderr, sentence) => {
  const outcome = { end: 'failed', code: 128, stdout: Buffer.alloc(0), stderr } as const;
  const { error } = explainOutcome(outcome, '/a');
  expect(error).toContain(sentence);
  expect(error).not.toContain('token');
});
