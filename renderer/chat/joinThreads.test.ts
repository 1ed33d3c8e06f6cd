/*
 * Tries the joining of two windows' threads on short strings, where a word stands for a message.
 * The table covers messages sent or changed on either side since the common base; the two tests
 * after it cover messages that name the ones they replace, and a change kept on one side.
 */
import { expect, test } from 'vitest';
import type { ChatMessageRecord } from './chatMessage';
import { joinThreads } from './joinThreads';

/** "a1 b2": message "a" with the text "1", then "b" with "2". The order of the letters is that of time. */
const thread = (text: string): ChatMessageRecord[] =>
  text
    .split(' ')
    .filter(Boolean)
    .map(([id = '', content = '']) => ({
      ...{ id, role: 'user', content, createdAt: id.charCodeAt(0) },
    }));
/**
 * Turns messages back into the notation of thread, so that a failed case shows as two short
 * strings.
 */
const written = (messages: readonly ChatMessageRecord[]) =>
  messages.map(({ id, content }) => id + content).join(' ');

// The columns are base, ours, theirs and the result. In the second row both sides add after a1:
// their b is older than our c, so their run comes before c1 d1.
test.each([
  ['what both have stays', 'a1 b1', 'a1 b1', 'a1 b1', 'a1 b1'],
  ['both have sent something', 'a1', 'a1 c1 d1', 'a1 b1', 'a1 b1 c1 d1'],
  ['the other one did not know our newest yet', 'a1 b1', 'a1 b1', 'a1', 'a1 b1'],
  ['the other one has changed a message', 'a1 b1', 'a1 b1', 'a2 b1', 'a2 b1'],
  ['we have changed it', 'a1 b1', 'a2 b1', 'a1 b1 c1', 'a2 b1 c1'],
  ['both have changed it', 'a1', 'a2', 'a3', 'a2'],
  ['the thread is new here', '', '', 'a1 b1', 'a1 b1'],
])('of two windows, %s', (_name, base, ours, theirs, joined) =>
  expect(written(joinThreads(thread(base), thread(ours), thread(theirs)))).toBe(joined),
);

test('a message that was sent anew in one window goes in the other one, too', () => {
  const ours = thread('a1 b1 c1');
  const [first, ...next] = thread('a1 d1');
  const theirs = [first, ...next.map((message) => ({ ...message, replaces: ['b', 'c'] }))];
  // The first element may be undefined by its type, and this filter narrows it.
  const known = theirs.filter((message) => message !== undefined);
  expect(written(joinThreads(ours, ours, known))).toBe('a1 d1');
  expect(written(joinThreads(known, known, ours))).toBe('a1 d1');
  // When nothing changes for our side, the very array that was passed in comes back, which toBe
  // checks by identity.
  expect(joinThreads(known, known, ours)).toBe(known);
});

test('a change that was kept in one window is kept in the other one', () => {
  const [waiting] = thread('a1');
  if (!waiting) return;
  const kept = { ...waiting, appliedChange: { patch: '', files: [], appliedAt: 1 } };
  const settled = { ...waiting, content: '2' };
  // The settled side has the newer text "2", yet the side with appliedChange wins from either
  // position.
  expect(joinThreads([waiting], [settled], [kept])).toEqual([kept]);
  expect(joinThreads([waiting], [kept], [settled])).toEqual([kept]);
});
