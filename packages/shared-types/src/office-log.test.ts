/*
 * Checks which tickets and inbox items clearableRecords lets go, using one small log for all
 * cases.
 */
import { expect, test } from 'vitest';
import type { OfficeEvent } from './office-events';
import { clearableRecords } from './office-log';

const filed = (id: string, parentId?: string) => ({
  kind: 'ticket.created',
  ticket: { id, parentId },
});
const moved = (ticketId: string, stage: string) => ({ kind: 'ticket.moved', ticketId, stage });
const decided = (itemId: string, decision: string, ok: boolean) => ({
  kind: 'inbox.decided',
  ...{ itemId, decision, ok },
});
/**
 * `early` is moved before it is filed, so the move is ignored and it counts as open. `done` takes
 * its part along although that is still in review, while the stopped `open` is held back by its
 * unfinished part.
 */
const LOG = [
  ...[moved('early', 'done'), filed('early')],
  ...[filed('done'), filed('done.1', 'done'), moved('done.1', 'in-review'), moved('done', 'done')],
  ...[filed('open'), filed('open.1', 'open'), moved('open', 'stopped')],
  ...[
    filed('shut'),
    filed('shut.1', 'shut'),
    moved('shut', 'stopped'),
    moved('shut.1', 'declined'),
  ],
  ...[decided('applied', 'applied', true), decided('again', 'changes', true)],
  decided('failed', 'applied', false),
] as unknown as OfficeEvent[];

// Ids asked for twice come back once, a part cannot be cleared by itself, and unknown ids are
// dropped.
test.each([
  ['tickets', ['done', 'done'], ['done', 'done.1']],
  ['tickets', ['shut', 'open', 'early', 'shut.1', 'unknown'], ['shut', 'shut.1']],
  ['inbox', ['failed', 'again', 'applied', 'unknown', 'applied'], ['applied']],
] as const)('of the %s %j only %j may be cleared', (scope, asked, cleared) => {
  expect(clearableRecords(LOG, scope, asked)).toEqual(cleared);
});
