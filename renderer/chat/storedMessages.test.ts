/*
 * Follows message threads to storage and back, and checks the summaries of what a completed plan
 * has changed. Threads are built from small helpers, run through the functions of storedMessages,
 * and compared by value, or by identity where an unchanged record must be used again.
 */
import type { PlanStep } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import type { ChatMessageRecord } from './chatMessage';
import {
  completedPlanSummaries,
  messagesForStorage,
  normalizeLoadedMessages,
  turnChangeSummary,
} from './storedMessages';

const user = (id: string, rest: Partial<ChatMessageRecord> = {}): ChatMessageRecord => ({
  ...{ id, role: 'user', content: 'Go on', createdAt: 1 },
  ...rest,
});
const reply = (id: string, rest: Partial<ChatMessageRecord> = {}): ChatMessageRecord => ({
  ...{ id, role: 'assistant', content: '', createdAt: 2 },
  ...rest,
});
const steps = (...all: readonly [string, PlanStep['status']][]): readonly PlanStep[] =>
  all.map(([title, status]) => ({ title, status }));
const file = (path: string) => ({ id: path, path, added: 2, removed: 1 });

test('what is hidden, empty or decided is not stored, and an unchanged message stays the same record', () => {
  // The proposal was approved, so it is dropped together with the mode, the flag and the event.
  // The text alone remains.
  const decided = reply('decided', {
    ...{ content: 'Done', approved: true, proposal: { files: [file('a')], patch: '' } },
    ...{ mode: 'ask-before-change', actionEvent: { status: 'rejected', summary: 'Put back' } },
  });
  const failed = reply('failed', { error: 'No answer' });
  const thread = [user('step', { hidden: true }), reply('empty'), failed, decided];
  const stored = messagesForStorage(thread);
  expect(stored).toEqual([
    failed,
    { id: 'decided', role: 'assistant', content: 'Done', createdAt: 2 },
  ]);
  // Storing a longer thread must yield the same object for the failed reply, not an equal copy.
  expect(messagesForStorage([...thread, reply('new', { content: 'Hi' })])[0]).toBe(stored[0]);
});

// The first three rows depend on the stored state alone. The last two have none, so the question
// before the plan decides: one step is still open, and only a question sent in plan mode makes
// that 'pending'.
test.each([
  ['running', [], 'paused'],
  ['observing', [], 'completed'],
  ['awaiting-approval', [], 'awaiting-approval'],
  [undefined, [user('q', { sentMode: 'plan' })], 'pending'],
  [undefined, [user('q')], 'completed'],
] as const)('a plan stored as %s comes back as it can go on', (planState, before, state) => {
  const plan = steps(['Dig', 'done'], ['Sow', 'pending']);
  const thread = [...before, reply('plan', { plan, planState })];
  const [stored] = messagesForStorage(thread).slice(-1);
  expect(normalizeLoadedMessages([...before, stored]).at(-1)?.planState).toBe(state);
});

test('titles that were cut come back from the reply, and damaged messages hide no others', () => {
  const content = 'Plan\n\n1. Dig the long bed\n2. Sow';
  // The first cut title is the start of the first step in the reply and gets completed. The second
  // does not match 'Sow', so it stays cut.
  const plan = steps(['Dig the lo…', 'done'], ['Reap th…', 'pending']);
  const loaded = normalizeLoadedMessages([
    null,
    { id: 7 },
    { ...user('u'), attachments: 'none', error: {}, createdAt: 'yesterday', later: 1 },
    reply('plan', { content, plan }),
  ]);
  // The two fields of the wrong kind are gone and the unreadable time is 0, while the unknown
  // field 'later' survives.
  expect(loaded[0]).toEqual({ ...user('u'), createdAt: 0, later: 1 });
  expect(loaded[1]?.plan?.map(({ title }) => title)).toEqual(['Dig the long bed', 'Reap th…']);
});

test('changes count up to the next visible message, and a file counts once', () => {
  const done = { plan: steps(['Dig', 'done']), planState: 'completed' } as const;
  const thread = [
    reply('first', done),
    reply('plan', done),
    user('step', { hidden: true }),
    reply('one', { appliedChange: { files: [file('a')], patch: '', appliedAt: 1 } }),
    reply('two', { changed: [file('a'), file('b')] }),
    user('next'),
    reply('later', { changed: [file('c')] }),
  ];
  // File 'a' appears twice and 'b' once. Lines are summed over all three entries, 3 × 2 added and
  // 3 × 1 removed, but only two paths are counted.
  const changes = { fileCount: 2, added: 6, removed: 3 };
  expect(turnChangeSummary(thread, 'plan')).toEqual(changes);
  expect(turnChangeSummary(thread, 'gone')).toEqual({ fileCount: 0, added: 0, removed: 0 });
  const summaries = completedPlanSummaries(thread);
  // The second completed plan replaces the first, and the hidden message does not end the turn, so
  // there is one entry, under 'next'.
  expect([...summaries]).toEqual([['next', { plan: thread[1], changes }]]);
  const again = completedPlanSummaries([...thread, user('last')], summaries);
  expect(again.get('next')).toBe(summaries.get('next'));
});
