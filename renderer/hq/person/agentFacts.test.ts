/*
 * Checks the pure helpers behind the agent window without rendering anything: finding a run's
 * ticket, adding up its usage, sorting tickets and wording a failure.
 */
import type { OfficeEvent, OfficeTicket, StaffAgent } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { agentWork, runEventsOf, runUsage, statusWords, ticketInReason } from './agentFacts';

/**
 * Builds just the fields that the helpers read and casts the rest away.
 */
const ticket = (key: string, facts: Partial<OfficeTicket> = {}) =>
  ({
    ref: { id: key, key, parentId: 'whole' },
    reviewRounds: 0,
    qaRounds: 0,
    ...facts,
  }) as OfficeTicket;

// T-1 begins both T-1.2 and T-12, so a plain prefix match would pick the wrong ticket.
test.each([
  ['T-1.2 · Sort the list', 'T-1.2'],
  ['T-1 review', 'T-1'],
  ['T-12', undefined],
  [undefined, undefined],
])('the run "%s" is for %s', (reason, key) =>
  expect(ticketInReason([ticket('T-1'), ticket('T-1.2')], reason)?.ref.key).toBe(key),
);

test('a turn costs what its own run has used', () => {
  const usage = (runId: string, costUsd: number) =>
    ({ kind: 'run.usage', agentId: 'kai', runId, tokens: 100, costUsd }) as OfficeEvent;
  // The first entry belongs to an earlier run and must not count: 0.25 + 0.5 gives 0.75, with 2 ×
  // 100 tokens.
  const seen = [usage('old', 5), usage('now', 0.25), usage('now', 0.5)];
  expect(runUsage(runEventsOf(seen, 'kai', 'now'))).toEqual({ tokens: 200, costUsd: 0.75 });
});

test('first pass counts what the agent has built and nobody sent back', () => {
  const done = { stage: 'done', assignee: 'kai' } as const;
  const work = agentWork(
    [
      ticket('a', done),
      ticket('b', { ...done, qaRounds: 1 }),
      ticket('c', { ...done, reviewRounds: 1 }),
      ticket('d', { stage: 'done', reviewer: 'kai' }),
      ticket('e', { stage: 'in-qa', assignee: 'kai' }),
      ticket('f', { stage: 'stopped', assignee: 'kai' }),
    ],
    'kai',
  );
  // Open is e, finished are a to d, and the stopped f is in neither. Kai built a, b and c, of
  // which a alone was never sent back: 1 of 3 is 33 percent. The reviewed d does not count towards
  // it.
  expect([work.open.length, work.finished.length, work.firstPass]).toEqual([1, 4, 33]);
});

test('a failure without words says so, and the reason that is known comes first', () => {
  const source = {
    agent: {} as StaffAgent,
    view: { phase: 'failed' } as never,
    runEvents: [{ kind: 'run.phase', phase: 'failed', detail: '' } as OfficeEvent],
    blocker: undefined,
    backendError: null,
  };
  // The empty detail of the failed phase must not leave the user with a blank line.
  expect(statusWords(source).detail).toBe('No reason was given.');
  // Same failure, but now a cause is known, and it takes the place of the stock sentence.
  const blocker = { kind: 'blocked', text: 'No model left' } as const;
  expect(statusWords({ ...source, blocker }).detail).toBe('No model left');
});
