/*
 * Checks the rules by which tickets, inbox items, typed text and diffs are read for display. The
 * ticket tests build small lists with one helper and pass them to the functions of the stages
 * module, where the parts of a split ticket decide much of the result. The later tests need no
 * tickets and compare plain inputs with the expected text or position.
 */
import type { OfficeTicket, TicketStage } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { hunksByFile, languageForPath, lineRangeLabel } from './diffs';
import {
  ageLabel,
  boardStage,
  effectiveStage,
  finishedTickets,
  inboxTicketId,
  stoppedNote,
  withoutSplitParents,
} from './stages';
import { mentionQueryAt, slashCommandQuery, typedPart } from './typing';
import { waitingItemProject } from './waiting';

/**
 * The id carries the family: "a.1" becomes a part of "a", and an id without a dot has no parent.
 * The fields in more are spread last, so they replace the defaults.
 */
function ticket(id: string, stage: TicketStage, more: Partial<OfficeTicket> = {}): OfficeTicket {
  const parentId = id.includes('.') ? id.split('.')[0] : undefined;
  return {
    ref: { id, key: id, title: id, projectId: 'garden', parentId },
    stage,
    reviewRounds: 0,
    qaRounds: 0,
    history: [],
    updatedAt: 0,
    detail: {},
    ...more,
  };
}

// The board ignores settled parts, so done and stopped parts leave the ticket in its own column,
// while its name follows the stopped one. A ticket awaiting approval keeps its column but is still
// named after a part in review. Once done, it ignores its parts in both.
test.each<[own: TicketStage, parts: TicketStage[], board: TicketStage, called: TicketStage]>([
  ['in-progress', [], 'in-progress', 'in-progress'],
  ['in-progress', ['in-qa', 'in-review'], 'in-review', 'in-review'],
  ['in-progress', ['done', 'stopped'], 'in-progress', 'stopped'],
  ['awaiting-approval', ['in-review'], 'awaiting-approval', 'in-review'],
  ['done', ['stopped'], 'done', 'done'],
])(
  'a ticket in %s with parts in %j stands in %s and is called %s',
  (own, stages, board, called) => {
    const parts = stages.map((stage, index) => ticket(`t.${index}`, stage));
    expect([boardStage(ticket('t', own), parts), effectiveStage(ticket('t', own), parts)]).toEqual([
      board,
      called,
    ]);
  },
);

test('a ticket is finished when nothing of it is open any more', () => {
  const tickets = [
    ticket('a', 'done'),
    ticket('a.1', 'stopped'),
    ticket('b', 'stopped'),
    ticket('b.1', 'in-progress'),
    ticket('c', 'declined'),
    ticket('d', 'in-progress'),
  ];
  // A done ticket counts as over whatever its parts say, but the stopped "b" is held back by
  // "b.1", which is still in progress. Parts are not listed themselves.
  expect(finishedTickets(tickets).map(({ ref }) => ref.id)).toEqual(['a', 'c']);
  // The helper puts its tickets into "garden", so another project has none.
  expect(finishedTickets(tickets, 'harbour')).toEqual([]);
  expect(withoutSplitParents(tickets).map(({ ref }) => ref.id)).toEqual(['a.1', 'b.1', 'c', 'd']);
});

test('the reason for a stop is that of the part stopped last', () => {
  const because = (note: string, updatedAt: number) =>
    ({ updatedAt, history: [{ ts: 0, stage: 'stopped', actor: 'hq', note }] }) as const;
  // The whole ticket is newer than both parts, yet its note counts just when no part was stopped.
  // Either dash after "Needs you" is cut off, and so is everything from the first line break.
  const whole = ticket('a', 'stopped', because('needs you - no model\nis left', 9));
  const parts = [
    ticket('a.1', 'stopped', because('Needs you — an icon', 5)),
    ticket('a.2', 'stopped', because('An older one', 4)),
  ];
  expect([stoppedNote(whole, parts), stoppedNote(whole, [])]).toEqual(['an icon', 'no model']);
});

// A round suffix such as "-r3" is dropped. Automatic items and ids without the prefix have no
// ticket.
test.each([
  ['inbox-t12-r3', 't12'],
  ['inbox-t12', 't12'],
  ['inbox-auto-x', null],
  ['t12', null],
])('the inbox item %s is about the ticket %s', (id, ticketId) =>
  expect(inboxTicketId(id)).toBe(ticketId),
);

test('an inbox item without a ticket belongs to the project that it names, else to where its agent works', () => {
  const agent = { id: 'kai', phase: 'idle', tokens: 0, costUsd: 0, since: 0 } as const;
  const model = { provider: 'anthropic', model: 'sonnet' };
  const office = {
    tickets: [ticket('t1', 'done')],
    agents: { kai: { ...agent, model, engaged: 'harbour' } },
  };
  const projectOf = (id: string, projectId?: string) =>
    waitingItemProject({ id, agentId: 'kai', projectId }, office);
  expect(projectOf('inbox-t1')).toBe('garden');
  expect(projectOf('inbox-auto-1')).toBe('harbour');
  // Here the id yields "space-1", which matches no ticket, so the given project comes before the
  // "harbour" of the agent.
  expect(projectOf('inbox-space-1', 'newsroom')).toBe('newsroom');
});

// Each unit is rounded down: 90 minutes are 1h and 49 hours are 2d.
test.each([
  [59_000, 'now'],
  [90 * 60_000, '1h'],
  [49 * 3_600_000, '2d'],
])('%d ms are shown as "%s"', (ms, label) => expect(ageLabel(ms)).toBe(label));

// In "aaa" the prefilled "aa" fits both the start and the end, but its letters may be used up
// once, which leaves one "a".
test.each([
  ['Fix login now please', 'Fix login', 'now please'],
  ['Fix the login', 'Fix login', 'the'],
  ['aaa', 'aa', 'a'],
  [' all mine ', '', 'all mine'],
  ['same', 'same', ''],
])('of "%s", filled in as "%s", the user typed "%s"', (text, prefilled, typed) =>
  expect(typedPart(text, prefilled)).toBe(typed),
);

test('a mention and a command are found while they are typed', () => {
  expect(mentionQueryAt('ask @Bo now', 7)).toEqual({ start: 4, query: 'bo' });
  expect(mentionQueryAt('me@home', 7)).toBeNull();
  expect([slashCommandQuery('/Cl'), slashCommandQuery('/cl x'), slashCommandQuery('a/')]).toEqual([
    'cl',
    null,
    null,
  ]);
});

test('the lines of a range are named by their new numbers', () => {
  const rows = [
    { kind: 'hunk', text: '@@ -12,2 +12,3 @@' },
    { kind: 'del', text: 'a', oldNo: 12 },
    { kind: 'add', text: 'b', newNo: 12 },
    { kind: 'ctx', text: 'c', oldNo: 13, newNo: 15 },
  ] as const;
  expect([
    lineRangeLabel(rows, 0, 2),
    lineRangeLabel(rows, 0, 3),
    lineRangeLabel(rows, 0, 0),
  ]).toEqual(['line 12', 'lines 12–15', '']);
});

test('the hunks of each file are found, whatever it is called', () => {
  // Git ends a name that contains a space with a tab on this line, and the tab must not become
  // part of the path.
  const text = (path: string, hunk: string) =>
    `diff --git a/${path} b/${path}\n--- a/${path}\n+++ b/${path}${path.includes(' ') ? '\t' : ''}\n${hunk}`;
  // The removed line looks like a file header but belongs to the hunk.
  const hunk = '@@ -1 +1 @@\n--- a removed comment\n+new\n';
  // Without --- and +++ lines the path must come from the first line, where " b/" also occurs
  // inside the name. The whole section is then kept as the hunk.
  const picture = 'diff --git a/a b/c.png b/a b/c.png\nBinary files differ\n';
  // The new side is /dev/null, so the name has to come from the old one.
  const gone =
    'diff --git a/x.ts b/x.ts\ndeleted file\n--- a/x.ts\n+++ /dev/null\n@@ -1 +0,0 @@\n-x\n';
  expect(hunksByFile(text('my notes b/a.sql', hunk) + picture + gone)).toEqual(
    new Map([
      ['my notes b/a.sql', hunk],
      ['a b/c.png', picture],
      ['x.ts', '@@ -1 +0,0 @@\n-x\n'],
    ]),
  );
  expect([languageForPath('src/A.TSX'), languageForPath('LICENSE')]).toEqual([
    'typescript',
    undefined,
  ]);
});
