/*
 * Pins down the rules of the board without drawing it: which column a card stands in, how items
 * are ordered, found and kept, which acts their stages allow, and how selecting toggles. Tickets
 * come from one small builder and mostly pass through `boardItems` first.
 */
import type { OfficeTicket, TicketStage } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { cardMenuItems } from './boardCardMenu';
import { actsFor, boardItems, columnOf, findItems, toggleIds } from './boardItems';

/**
 * The key serves as the id too, and a dot makes a part: "T.2" gets the parent "T". `actor` is
 * taken out because it belongs in the history entry; everything else overrides the defaults.
 */
const ticket = (
  key: string,
  stage: TicketStage,
  { actor = 'system', ...rest }: Partial<OfficeTicket> & { actor?: string } = {},
): OfficeTicket => ({
  ref: {
    id: key,
    key,
    title: `Do ${key}`,
    projectId: '/garden',
    ...(key.includes('.') && { parentId: key.split('.')[0] }),
  },
  stage,
  reviewRounds: 0,
  qaRounds: 0,
  history: [{ ts: 1, stage, actor }],
  updatedAt: 1,
  detail: {},
  ...rest,
});

const itemsOf = (...tickets: readonly OfficeTicket[]) => boardItems(tickets);

test.each([
  ['of the system', 'system', 'you'],
  ['of the user', 'user', 'done'],
])('a stop %s leads to the column "%s"', (_name, actor, column) =>
  expect(itemsOf(ticket('T', 'stopped', { actor })).map(columnOf)).toEqual([column]),
);

test('a card stands with its least advanced open part, and then with itself', () => {
  // The ticket itself is in progress, and its parts are numbered from 0 in the order of the given
  // stages.
  const columnWith = (...stages: readonly TicketStage[]) =>
    itemsOf(
      ticket('T', 'in-progress'),
      ...stages.map((stage, part) => ticket(`T.${part}`, stage)),
    ).map(columnOf);
  expect(columnWith('in-progress', 'in-review')).toEqual(['build']);
  expect(columnWith('done', 'in-review')).toEqual(['review']);
  // Neither part counts as open here, so the card falls back to the ticket's own stage and stands
  // in "build".
  expect(columnWith('done', 'awaiting-approval')).toEqual(['build']);
  // An unknown stage must still lead to a column, or the ticket would be missing from the board.
  expect(itemsOf(ticket('T', 'a stage of a newer host' as TicketStage)).map(columnOf)).toEqual([
    'plan',
  ]);
});

test('a card has its parts in the order of their keys, and everyone once', () => {
  const [item] = itemsOf(
    ticket('T', 'in-progress', { assignee: 'deniz' }),
    ticket('T.10', 'ready', { assignee: 'kai', reviewer: 'deniz' }),
    ticket('T.2', 'done', { assignee: 'arda', tester: 'ines' }),
  );
  // Keys are ordered by number, as plain text would put "T.10" before "T.2". People follow the
  // parts in that order, so "deniz" comes last as a reviewer, although also the assignee of the
  // ticket itself.
  expect(item).toMatchObject({
    parts: [{ ref: { key: 'T.2' } }, { ref: { key: 'T.10' } }],
    people: ['arda', 'ines', 'kai', 'deniz'],
    finished: 1,
  });
});

test('the latest change comes first, and a ticket that was started again is gone', () => {
  const items = itemsOf(
    ticket('A', 'ready'),
    ticket('B', 'ready', { updatedAt: 9 }),
    ticket('C', 'stopped', { startedAgainAs: 'D' }),
  );
  expect(items.map((item) => item.ticket.ref.key)).toEqual(['B', 'A']);
  // The search ignores case and outer spaces, so " do b " finds the title "Do B".
  expect(findItems(items, '', ' do b ').map((item) => item.ticket.ref.key)).toEqual(['B']);
  expect(findItems(items, '/harbour', '')).toEqual([]);
});

test('an event about one ticket leaves all other cards as they are', () => {
  const tickets = [ticket('A', 'ready'), ticket('B', 'in-progress'), ticket('B.1', 'ready')];
  const [a, b] = boardItems(tickets);
  // `with` copies the list and replaces one ticket; the others stay the same objects. Items are
  // compared by identity, because equal content alone would not show that A's item was reused.
  const [sameA, otherB] = boardItems(tickets.with(2, ticket('B.1', 'done')));
  expect([sameA === a, otherB === b]).toEqual([true, false]);
});

test('what can be done follows from the stages of a ticket and its parts', () => {
  const items = itemsOf(
    ticket('RUNNING', 'in-progress'),
    ticket('HALF', 'stopped'),
    ticket('HALF.1', 'in-progress'),
    ticket('OVER', 'stopped'),
    ticket('OVER.1', 'done'),
    ticket('DONE', 'done'),
    ticket('WAITS', 'awaiting-approval'),
  );
  const acts = actsFor(items);
  // HALF can be started again but not cleared, as one of its parts still runs. OVER allows both,
  // and WAITS appears nowhere because it allows none of these acts.
  expect(acts).toEqual({
    stop: ['RUNNING'],
    again: ['HALF', 'OVER'],
    gone: ['OVER', 'DONE'],
  });

  // A separator has no label and is shown as a dash, so its place in the menu is tested too.
  const labelsOf = (entries: ReturnType<typeof cardMenuItems>) =>
    entries.map((entry) => ('label' in entry ? entry.label : '—'));
  expect(labelsOf(cardMenuItems({ acts }))).toEqual([
    'Stop 1',
    'Start again 2',
    'Archive 2',
    'Delete 2 for good…',
  ]);
  const none = () => undefined;
  const card = { isSelected: true, onOpen: none, onToggle: none };
  const own = actsFor(items.filter((item) => item.ticket.ref.key === 'DONE'));
  expect(labelsOf(cardMenuItems({ acts: own, card }))).toEqual([
    'Open',
    'Deselect',
    '—',
    'Archive',
    'Delete for good…',
  ]);
});

test('tickets are selected together unless all of them are', () => {
  const one = new Set(['a']);
  expect(toggleIds(one, ['a', 'b'])).toEqual(new Set(['a', 'b']));
  expect(toggleIds(new Set(['a', 'b', 'c']), ['a', 'b'])).toEqual(new Set(['c']));
  // With `isOn` set to true, an id that is already selected stays so instead of being toggled off.
  expect(toggleIds(one, ['a'], true)).toEqual(one);
});
