/*
 * Checks the wording and tone that feedEventText gives for sample events, one table row per case.
 * Each row holds the fields that matter for its case, the expected text and, where there is one,
 * the tone.
 */
import type { OfficeEvent } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { feedEventText } from './feedEventText';

const names = {
  // An id without an entry comes back unchanged, so a missing name would show up in the expected
  // text.
  nameOf: (actor = '') => ({ a1: 'Mia', user: 'You' })[actor] ?? actor,
  // Cuts everything up to the last "#": "hq#T-1" becomes "T-1".
  ticketOf: (id: string) => id.replace(/.*#/, ''),
};
const at = { ts: 0, runId: 'hq', seq: 1 };
type Fact = Partial<OfficeEvent> & Pick<OfficeEvent, 'kind'>;

test.each<[Fact, string | undefined, string?]>([
  [{ kind: 'run.phase', agentId: 'b', phase: 'thinking' }, undefined],
  [
    { kind: 'run.phase', agentId: 'b', phase: 'asking', peer: 'a1', detail: 'which branch?' },
    'asked Mia — which branch?',
  ],
  [
    {
      ...{ kind: 'ticket.moved', ticketId: 'hq#T-1', stage: 'awaiting-approval', actor: 'a1' },
      ...{ assignee: 'a1', note: 'Ready.\nLook at it.' },
    },
    'moved T-1 to Waiting for you — Ready.',
    'you',
  ],
  [
    { kind: 'inbox.decided', itemId: 'i', decision: 'applied', ok: false },
    'approved an inbox item — failed: ',
    'bad',
  ],
  [
    { kind: 'desks.changed', projectId: 'p', extra: 1, spare: 0, by: 'a1' },
    'set the room up for 1 extra desk',
  ],
  [{ kind: 'records.cleared', scope: 'inbox', ids: ['i'] }, 'archived 1 inbox item'],
  [{ kind: 'agent.learned', agentId: 'a1', projectId: 'p', lesson: '' }, undefined],
  [{ kind: 'agent.moved', agentId: 'a1', to: null, by: 'user' }, 'sent Mia to their place'],
])('%o reads "%s"', (event, text, tone) => {
  // When there is no sentence, both optional reads give undefined, which matches a row that
  // expects undefined and lists no tone.
  const sentence = feedEventText({ ...at, ...event } as OfficeEvent, names);
  expect([sentence?.text, sentence?.tone]).toEqual([text, tone]);
});
