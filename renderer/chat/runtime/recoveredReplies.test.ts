/*
 * Checks how replies are recovered from the host's snapshot turns and from a stored copy of the
 * thread. Both factories give matching text by default, so a case has to name a request id or
 * other words to change the result. The tests go from choosing turns, through completing single
 * replies, to merging whole threads.
 */
import type { ChatSnapshotTurn } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import type { ChatMessageRecord } from '../chatMessage';
import { adoptReplies, recoverableTurns, withSnapshotTurns } from './recoveredReplies';

const turn = (rest: Partial<ChatSnapshotTurn> = {}): ChatSnapshotTurn => ({
  ...{ requestId: 'r', stage: 'done', seq: 3, content: 'Hi there', startedAt: 1, settledAt: 2 },
  ...{ segments: [], steps: [], permissions: [], providerId: 'anthropic', modelId: 'large' },
  ...rest,
});
/**
 * Has no requestId unless a test gives one, so by default a reply can match a turn through its
 * text alone.
 */
const reply = (rest: Partial<ChatMessageRecord> = {}): ChatMessageRecord => ({
  ...{ id: 'reply', role: 'assistant', content: 'Hi there', createdAt: 5 },
  ...rest,
});

test.each([
  ['a running turn', turn({ stage: 'waiting', content: '' }), [], true],
  ['an ended one', turn(), [], true],
  ['one whose text an older reply has', turn(), [reply()], false],
  ['one that the thread names', turn(), [reply({ requestId: 'r' })], true],
  ['a stopped one', turn({ stage: 'cancelled', errorKind: 'cancelled' }), [], false],
  ['an empty one', turn({ content: ' ' }), [], false],
  ['a failed one', turn({ content: '', error: 'Offline' }), [reply({ content: '' })], true],
])('%s comes into the thread or not', (_name, one, thread, isShown) => {
  // The failed case passes although the thread already holds an empty reply, because a turn
  // without text skips the comparison of texts.
  expect(recoverableTurns(thread, [one], () => false)).toHaveLength(isShown ? 1 : 0);
  // Once isKnown claims the request, even a running turn is left out.
  expect(recoverableTurns(thread, [one], () => true)).toEqual([]);
});

test('a reply that was stored half is completed, and one with other words keeps them', () => {
  const half = reply({ requestId: 'r', content: 'Hi', trace: { startedAt: 1, steps: [] } });
  const [whole] = withSnapshotTurns([half], [turn()]);
  expect(whole).toMatchObject({ content: 'Hi there', trace: { endedAt: 2 }, modelId: 'large' });
  const other = reply({ requestId: 'r', content: 'Ho' });
  expect(withSnapshotTurns([other], [turn()])[0]?.content).toBe('Ho');
});

test('a stored thread adds replies in their time, and only what is missing in others', () => {
  const thread = [
    reply({ id: 'a', requestId: 'a', usage: { inputTokens: 1 }, approved: true }),
    reply({ id: 'b', createdAt: 9 }),
  ];
  const proposal = { files: [], patch: '' };
  const stored = [
    reply({ id: 'a', requestId: 'a', usage: { inputTokens: 2 }, proposal, checkpoint: 'tree' }),
    reply({ id: 'c', requestId: 'c', createdAt: 7 }),
    reply({ id: 'older' }),
  ];
  // The usage in the thread stays at 1 and the proposal is refused because the reply is approved,
  // so checkpoint is what gets added. The reply from 7 lands between those from 5 and 9, and the
  // one without a requestId is dropped.
  expect(adoptReplies(thread, stored)).toEqual([
    { ...thread[0], checkpoint: 'tree' },
    stored[1],
    thread[1],
  ]);
  // toBe checks identity: with nothing to add, the very same array has to come back.
  expect(adoptReplies(thread, stored.slice(2))).toBe(thread);
});
