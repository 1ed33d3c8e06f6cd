/*
 * Checks the functions behind the ticket view with small made-up tickets, patches and events,
 * without rendering anything. The builders ticket, passed, patch, file, event and started fill in
 * what a case does not care about, so that each test shows only the fields it is about. Agents are
 * looked up in exampleRoster, and an id such as gone stands for someone who is not in it. The
 * tests share no changing state and can run in any order.
 */
import type {
  InboxItem,
  OfficeEvent,
  OfficeState,
  OfficeTicket,
  TicketDetail,
  TicketStage,
} from '@brenvik/shared-types';
import { initialOfficeState } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { exampleRoster } from '../testing/exampleLog';
import { codePieces, splitRuns } from './diffColors';
import { checkedWords, marksOf } from './marks';
import { readReviewRows } from './ReviewDiff';
import { groupComments, type ReviewComment, reviewMessage, reviewTitle } from './reviewComments';
import { roadLabel, roadPosition } from './roadPosition';
import { buildTicketEvidence, evidenceSummary, modelForTicketRun } from './ticketEvidence';
import { changesOf, hunksOf, peopleOf, waitingItem } from './ticketView';

const byId = (id: string) => exampleRoster.find((agent) => agent.id === id);

/**
 * The key alone makes the family: T-1.2 gets the parent hq#T-1, and a key without a dot gets none.
 * The title is made from the key too, which later tests rely on. What is in rest comes last and
 * replaces the defaults.
 */
const ticket = (
  key: string,
  stage: TicketStage,
  detail: TicketDetail = {},
  rest: Partial<OfficeTicket> = {},
): OfficeTicket => ({
  ref: {
    id: `hq#${key}`,
    key,
    title: `Do ${key}`,
    projectId: '/garden',
    ...(key.includes('.') && { parentId: `hq#${key.split('.')[0]}` }),
  },
  stage,
  reviewRounds: 0,
  qaRounds: 0,
  history: [],
  updatedAt: 0,
  detail,
  ...rest,
});
/**
 * The place in the list serves as the time, so the stages are in the order in which they were
 * passed.
 */
const passed = (...stages: readonly TicketStage[]) => ({
  history: stages.map((stage, ts) => ({ ts, stage, actor: 'system' })),
});

// The last two rows are about early ends: one falls back to the last stage before the stop, the
// other has no such stage and lands on the first step.
test.each<[TicketStage, readonly TicketStage[], string, number]>([
  ['ready', [], 'Step 1 of 6 · next: Building', 0],
  ['awaiting-approval', [], 'Step 5 of 6 · next: Done', 4],
  ['done', [], 'All six steps done', 5],
  ['changes-requested', [], 'Sent back at Building', 1],
  ['qa-failed', [], 'Sent back at QA', 3],
  ['stopped', ['planning', 'in-progress', 'in-review', 'stopped'], 'Ended at Review', 2],
  ['declined', ['declined'], 'Ended at Planned', 0],
])('the road of a ticket in %s after %j says "%s"', (stage, history, label, at) => {
  // Takes the history alone, which is all that roadPosition reads of a ticket.
  const position = roadPosition(passed(...history), stage);
  expect([roadLabel(position), position.at]).toEqual([label, at]);
});

// Each detail holds a single check, and the array in the expectation also proves that no second
// mark is made. The empty tests object is still a result and gives a skip mark, and the reviewer
// who is not found is named by the role.
test.each<[TicketDetail, string, string]>([
  [
    { tests: { command: 'npm test', ok: true, output: '4 passed' } },
    'ok',
    'Passed — npm test\n\n4 passed',
  ],
  [{ tests: { command: 'npm test', ok: false } }, 'bad', 'Failing — npm test'],
  [{ tests: {} }, 'skip', 'Not run — '],
  [
    { review: { verdict: 'approve', by: 'deniz', comments: ['a', 'b'] } },
    'ok',
    'Deniz approved it\n\na\n\nb',
  ],
  [{ review: { verdict: 'changes', by: 'gone' } }, 'bad', 'Reviewer asked for changes'],
  [{ review: { verdict: 'skipped', comments: ['Docs only'] } }, 'skip', 'Not reviewed — Docs only'],
  [
    {
      qa: {
        verdict: 'fail',
        by: 'ines',
        note: 'Two tabs',
        checks: [{ command: 'npm test', ok: false }],
      },
    },
    'bad',
    'Ines found a bug\nTwo tabs\n✗ npm test',
  ],
  [{ qa: { verdict: 'skipped' } }, 'skip', 'Skipped — '],
])('the checks %j are marked "%s"', (detail, tone, text) =>
  expect(marksOf(detail, byId)).toMatchObject([{ tone, text }]),
);

/**
 * A patch with one hunk, in which the line gets an exclamation mark.
 */
const patch = (path: string, line: string) =>
  `diff --git a/${path} b/${path}\n--- a/${path}\n+++ b/${path}\n@@ -1 +1 @@\n-${line}\n+${line}!\n`;
const file = (path: string, added = 1, removed = 1) => ({ path, added, removed });

test('a finished change is called reviewed and tested only as far as that was done', () => {
  // The empty command makes this a skipped check although ok is true.
  const tests = { command: '', ok: true, note: 'no tests' };
  const skipped = { verdict: 'skipped' } as const;
  const words = (...details: readonly TicketDetail[]) => checkedWords(details);
  const review = { verdict: 'approve' } as const;
  // Tests and review come from two different tickets, and together they count for the whole
  // change.
  expect(words({ tests: { ...tests, command: 'npm test' }, qa: skipped }, { review })).toBe(
    'Built, reviewed and tested',
  );
  expect(words({ tests, qa: skipped }, { review })).toBe('Built and reviewed, not tested');
  // Here there is no review mark at all, in the next case there is a skipped one; both read the
  // same.
  expect(words({ tests })).toBe('Built, neither reviewed nor tested');
  expect(words({ tests, qa: skipped, review: skipped })).toBe('Built, neither reviewed nor tested');
});

test('the changes of all parts are one list, where a file that two of them changed stands once', () => {
  const parts = [
    ticket('T.1', 'done', { files: [file('a.ts', 5), file('b.ts')], patch: patch('a.ts', 'one') }),
    ticket('T.2', 'done', { files: [file('a.ts')], patch: patch('a.ts', 'two') }),
  ];
  // Has no files of its own, so the changes are those of the parts.
  const whole = ticket('T', 'in-progress');
  // a.ts has 5 + 1 lines added and 1 + 1 removed; with b.ts that makes 7 and 3.
  expect(changesOf(whole, parts)).toEqual({
    files: [file('a.ts', 6, 2), file('b.ts')],
    added: 7,
    removed: 3,
  });
  // Both patches of a.ts follow each other, and each opens with a hunk row whose text is empty.
  const rows = readReviewRows(hunksOf(whole, parts).get('a.ts') ?? '');
  expect(rows.map(({ text }) => text)).toEqual(['', 'one', 'one!', '', 'two', 'two!']);

  // A ticket with files of its own keeps to them, even when parts are given.
  const own = ticket('T', 'awaiting-approval', { files: [file('c.ts')] });
  expect(changesOf(own, parts).files).toEqual([file('c.ts')]);
});

test('a removed comment of SQL is a row, git remarks and blank lines at the end are none', () => {
  // Only the first character of a line inside a hunk is its sign, so the third line is a removed
  // "-- old" and not a file header.
  const rows = readReviewRows(
    '@@ -10,3 +12,2 @@\n a\n--- old\n+b\n\\ No newline at end of file\n \n',
  );
  // The numbers start at 10 and 12. The unchanged line moves both on, the removed one only the old
  // number, the added one only the new.
  expect(rows.map(({ kind, oldNo, newNo, text }) => [kind, oldNo, newNo, text])).toEqual([
    ['hunk', null, null, ''],
    ['ctx', 10, 12, 'a'],
    ['del', 11, null, '-- old'],
    ['add', null, 13, 'b'],
  ]);
  // The new side takes the unchanged and the added line; the hunk row and the removed line are
  // passed over.
  expect(codePieces(rows, 'add').map((piece) => piece.map(({ text }) => text))).toEqual([
    ['a', 'b'],
  ]);
  // A run that spans two lines is cut at the break and keeps its colour on both, and the next run
  // goes on in the second line.
  expect(splitRuns([['/* a\nb */', 'faint'], [' c']])).toEqual([
    [['/* a', 'faint']],
    [
      ['b */', 'faint'],
      [' c', undefined],
    ],
  ]);
});

test('the item that waits for the user is the one that the ticket names', () => {
  const item = (id: string, rest: Partial<InboxItem> = {}): InboxItem => ({
    ...{ id, kind: 'report', agentId: 'mira', title: '', body: '' },
    ...rest,
  });
  const task = { title: 'Do T', description: '' };
  const report = item('inbox-space-1', { projectId: '/garden', task });
  // The first item of the ticket is still in the inbox but already has an answer in decided, which
  // is why the one ending in r2 is expected below.
  const office = {
    ...initialOfficeState([]),
    inbox: [report, item('inbox-hq#T'), item('inbox-hq#T-r2'), item('inbox-space-2')],
    decided: { 'inbox-hq#T': 'changes' as const },
  };
  const found = (stage: TicketStage, detail?: TicketDetail, from: OfficeState = office) =>
    waitingItem(ticket('T', stage, detail), from)?.id;
  // From the surest sign to the weakest: the id that the ticket names, then an open item with the
  // ticket's id in its own, then a report with the same project and task title. A ticket in
  // progress waits for nothing.
  expect(found('awaiting-approval', { inboxItemId: 'inbox-space-2' })).toBe('inbox-space-2');
  expect(found('awaiting-approval')).toBe('inbox-hq#T-r2');
  expect(found('awaiting-approval', {}, { ...office, inbox: [report] })).toBe('inbox-space-1');
  expect(found('in-progress')).toBeUndefined();
});

test('the lead of the project answers for a ticket, else who led it', () => {
  // The cast lets a case give the team and nothing else.
  const grant = (team: readonly string[]) => ({ team }) as Parameters<typeof peopleOf>[2];
  const whole = ticket('T', 'in-progress', { lead: 'kai' }, { assignee: 'gone' });
  const leadOf = (...team: readonly string[]) => peopleOf(whole, [], grant(team), byId).lead?.id;
  // The same ticket with three teams: the last one has nobody who leads, so the lead noted in the
  // ticket is taken.
  expect([leadOf('selin', 'maya', 'deniz'), leadOf('selin', 'maya'), leadOf('selin')]).toEqual([
    'deniz',
    'maya',
    'kai',
  ]);
  // The assignee is not in the roster and drops out of those involved.
  expect(peopleOf(whole, [], undefined, byId).involved.map(({ id }) => id)).toEqual(['kai']);
});

const OPUS = { provider: 'anthropic', model: 'opus' };
const GPT = { provider: 'openai', model: 'gpt-6' };
/**
 * The cast allows events with only the fields that a case needs; run r1 is the default, and fields
 * may replace it.
 */
const event = (fields: object) => ({ ts: 0, seq: 0, runId: 'r1', ...fields }) as OfficeEvent;
const started = (reason: string, runId = 'r1', model = OPUS) =>
  event({ kind: 'run.started', agentId: 'kai', reason, runId, model });
const fellBack = event({ kind: 'run.fallback', agentId: 'kai', to: GPT });

// The fallback handed in is undefined, so a row that expects undefined shows that no run was
// accepted. In the second row the later run belongs to T-9 and must not lend its model.
test.each<[string, readonly OfficeEvent[], 'build' | 'review', object | undefined]>([
  ['its last model', [started('T-1.2'), fellBack], 'build', GPT],
  ['not that of later work', [started('T-1.2'), started('T-9', 'r2', GPT)], 'build', OPUS],
  ['not that of a part with a longer key', [started('T-1.25')], 'build', undefined],
  ['not that of a review', [started('review of T-1.2')], 'build', undefined],
  ['that of a review', [started('Review of T-1.2')], 'review', OPUS],
])('the model of a run is %s', (_name, seen, kind, model) =>
  expect(modelForTicketRun(seen, 'kai', 'T-1.2', kind, undefined)).toEqual(model),
);

test('the evidence adds up the parts, and names each open point once', () => {
  const checked: TicketDetail = {
    files: [file('a.ts')],
    tests: { command: 'npm test', ok: true },
    review: { verdict: 'approve', by: 'deniz', comments: ['Slow'], reviewedOn: GPT },
    qa: { verdict: 'pass', unverified: 'Safari', app: { started: true } },
  };
  const usage = (key: string) =>
    event({
      kind: 'run.usage',
      agentId: 'kai',
      tokens: 10,
      costUsd: 0.5,
      ticket: key,
    });
  // "Slow" stands in the review of T-1.1 and in the sign-off of T-1, a.ts in both parts. The usage
  // of T-11 is there to show that a key with the same beginning is not counted.
  const office: OfficeState = {
    ...initialOfficeState(exampleRoster),
    tickets: [
      ticket('T-1', 'awaiting-approval', { signOff: { verdict: 'approve', notes: ['Slow'] } }),
      ticket('T-1.1', 'done', checked, { assignee: 'kai' }),
      ticket('T-1.2', 'done', { files: [file('a.ts'), file('b.ts')] }),
    ],
    seen: [usage('T-1'), usage('T-1.2'), usage('T-11')],
  };
  const evidence = buildTicketEvidence(office, 'hq#T-1');
  // Two events count, T-1 and T-1.2, with 10 tokens and 0.5 each.
  expect(evidence).toMatchObject({
    openPoints: ['Safari', 'Slow'],
    totals: { turns: 2, tokens: 20, costUsd: 1 },
    parts: [{ key: 'T-1.1', developer: { id: 'kai' } }, { key: 'T-1.2' }],
  });
  // The app was started but nothing was clicked or typed, hence "opened" and not "tried".
  expect(evidence && evidenceSummary(evidence)).toBe(
    '2 files · checks passed · reviewed on Codex · QA opened the app · 2 open points',
  );
  expect(buildTicketEvidence(office, 'gone')).toBeUndefined();
});

test('comments go to the people whom they name, with the code they are about', () => {
  // The text doubles as the id. The code holds a fence of three backticks, so the message has to
  // use four.
  const comment = (text: string, assignee?: string): ReviewComment => ({
    ...{ id: text, file: 'a.md', from: 1, to: 1, lines: 'line 4', code: '+```sh' },
    ...{ text, assignee },
  });
  const comments = [comment('@Kai  sort it', 'kai'), comment('Why?'), comment('And this', 'kai')];
  // Both comments for kai make one group; the one without an assignee is counted as for nobody.
  const { groups, forNobody } = groupComments(comments, exampleRoster);
  expect([groups.map(({ comments: own }) => own.length), forNobody]).toEqual([[2], 1]);
  // The mention goes together with both spaces after it. When nothing else is left, as in the next
  // case, the file name takes its place.
  expect(reviewTitle('T-1', comments)).toBe('Review T-1: sort it');
  expect(reviewTitle('T-1', [comment('@Kai')])).toBe('Review T-1: a.md');
  expect(reviewMessage(ticket('T-1', 'done'), comments.slice(0, 1))).toBe(
    'Review comments on T-1 — Do T-1. Do what each one asks, in that file and at those lines; nothing else.\n\n' +
      '1. a.md, line 4\n````diff\n+```sh\n````\n@Kai  sort it',
  );
});
