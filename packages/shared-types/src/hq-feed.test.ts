/*
 * Checks how a described trigger becomes an event id, and when a workspace event meets that id. A
 * match carries the folder and a readable reason; everything else gives undefined.
 */
import { expect, test } from 'vitest';
import { feedEventId, matchFeed, type WorkspaceFeedEvent } from './hq-feed';

// An id is accepted as it is. Free text goes by its words, and "a git test" counts as a test.
test.each([
  ['git-failed', 'git-failed'],
  ['When the tests fail', 'test-failed'],
  ['a git test', 'test-failed'],
  ['When the dev server crashes', 'runner-crashed'],
  ['a command exits', 'command-failed'],
  ['a new ticket in the tracker', undefined],
])('"%s" means %s', (match, id) => expect(feedEventId(match)).toBe(id));

/**
 * Fails in `/p` by default, so each case names only what differs.
 */
const finished = (command: string | undefined, exitCode = 1, cwd = '/p') => ({
  ...{ kind: 'command-finished', command, exitCode, cwd },
});
const dir = '/p';

// "latest" contains "test" but is no test run. A success, an empty folder or an unknown id meets
// nothing, and a chat error of 90 characters is cut to 80.
test.each([
  ['test-failed', finished('./run-tests.sh'), { dir, reason: '`./run-tests.sh` failed (exit 1)' }],
  ['test-failed', finished('./check-style.sh'), undefined],
  ['test-failed', finished('npm run latest'), undefined],
  ['command-failed', finished(undefined, 2), { dir, reason: '`a command` failed (exit 2)' }],
  ['command-failed', finished('ls', 0), undefined],
  ['command-failed', finished('ls', 1, ''), undefined],
  [
    'git-failed',
    { kind: 'git-op', projectPath: dir, label: 'push', success: false, errorCode: 'AUTH_FAILED' },
    { dir, reason: 'git push failed (AUTH_FAILED)' },
  ],
  ['git-failed', { kind: 'git-op', projectPath: dir, label: 'push', success: true }, undefined],
  [
    'runner-crashed',
    { kind: 'runner-exit', projectPath: dir, exitCode: 137 },
    { dir, reason: 'The run command exited with 137' },
  ],
  [
    'chat-errored',
    { kind: 'chat-turn-settled', projectPath: dir, outcome: 'error', error: 'x'.repeat(90) },
    { dir, reason: `A chat turn failed: ${'x'.repeat(80)}` },
  ],
  ['anything', finished('ls'), undefined],
])('an agent that waits for "%s" meets %j', (id, event, match) => {
  expect(matchFeed(id, event as WorkspaceFeedEvent)).toEqual(match);
});
