/*
 * Checks which words an inbox item gets from its id and kind, before and after a decision, and
 * which reports a newer one replaces. The first test runs each row through wordsOf and
 * decidedLabel; the second hands replacedReports a list that runs from newest to oldest.
 */
import type { InboxItem } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { replacedReports } from '../store/waiting';
import { decidedLabel, wordsOf } from './inboxItems';

// The first four ids begin like an offer, so the offer's words win over those of the kind
// 'review'. The other ids, such as inbox-t-1, match no offer and fall back to their kind.
test.each([
  ['inbox-hire-1', 'review', 'Hiring: Hire / Decline', 'Hired', 'Not hired', true],
  ['inbox-fire-1', 'review', 'Letting go: Let go / Keep', 'Let go', 'Kept', true],
  ['inbox-staff-1', 'review', 'Staffing: Staff it / Not now', 'Staffed', 'Not staffed', true],
  [
    'inbox-duties-1',
    'review',
    'Standing duties: Set them up / Not now',
    'Set up',
    'Not set up',
    undefined,
  ],
  ['inbox-t-1', 'patch', 'Ready to apply: Apply / Decline', 'Applied', 'Declined', true],
  ['inbox-auto-1', 'report', 'Report: Mark read / Dismiss', 'Read', 'Dismissed', undefined],
  [
    'inbox-auto-2',
    'question',
    'Asks you: Answer / Let them decide',
    'Answered',
    'Not answered',
    undefined,
  ],
] as const)('%s (%s) is "%s"', (id, kind, buttons, applied, declined, isWeighty) => {
  const item = { id, kind };
  const words = wordsOf(item);
  expect([
    `${words.kind}: ${words.yes} / ${words.no}`,
    decidedLabel(item, 'applied'),
    decidedLabel(item, 'declined'),
    words.isWeighty,
  ]).toEqual([buttons, applied, declined, isWeighty]);
  expect(decidedLabel(item, 'changes')).toBe('Changes asked');
});

test('a newer report on the same task replaces open ones, and a decided one replaces none', () => {
  const report = (id: string, title: string, agentId = 'mira') =>
    ({ id, kind: 'report', agentId, projectId: 'notes', task: { title } }) as InboxItem;
  // Newest first. 'read' is decided, so it does not replace 'new'; 'new' is open and replaces
  // 'old', which has the same sender and title.
  const items = [
    report('read', 'Survey'),
    report('new', 'Survey'),
    report('other task', 'Ferries'),
    report('other sender', 'Survey', 'ines'),
    report('old', 'Survey'),
    { ...report('without a task', 'Survey'), task: undefined },
  ];
  expect([...replacedReports(items, ({ id }) => id === 'read')]).toEqual(['old']);
});
