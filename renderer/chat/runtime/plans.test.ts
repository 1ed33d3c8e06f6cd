/*
 * Follows a plan from the reply that contains it to its last step. The first cases read numbered
 * lists, the next ones the status line of a step's reply, and then the prompts for a step and for
 * a new plan are compared. The later cases derive step states from message fields, carry them into
 * the plan and choose the plan to show. The shared `steps` and `reply` are the base for these
 * later cases.
 */
import type { PlanStep } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import type { ChatMessageRecord } from '../chatMessage';
import {
  NO_STATUS_LINE_TEXT,
  parseStepStatus,
  planStepPrompt,
  readableReply,
  replanPrompt,
  stepStateFromReply,
} from './planProtocol';
import { planFieldsFor, planFromReply } from './planReader';
import {
  canRunPlan,
  findActivePlanMessage,
  firstOpenStep,
  planBlockedReason,
  syncPlanSteps,
} from './planSteps';

const titles = (text: string) => planFromReply(text)?.steps.map(({ title }) => title);

// The heading "Plan" wins over a longer list elsewhere. In the row with text between the steps,
// that text ends a run of one, which is too short, so the second search over numbered lines alone
// has to find the plan. The inner list is indented by three, at least two more than the outer one,
// and so adds no steps.
test.each([
  [
    'the list under the heading "Plan"',
    '## Plan\n1. Dig\n2. Sow\n## Notes\n1. one\n2. two\n3. three',
    ['Dig', 'Sow'],
  ],
  [
    'the longest list',
    '**Notes**\n1. one\n2. two\n\nAnd:\n1) Dig\n2) Sow\n3) Reap',
    ['Dig', 'Sow', 'Reap'],
  ],
  ['a list with blank lines', '1. **Dig** the `bed`:\n\n2. Sow', ['Dig the bed', 'Sow']],
  ['steps with text between them', '1. Dig\nIt takes a while.\n2. Sow', ['Dig', 'Sow']],
  ['only the outer list', '1. Dig\n   1. by hand\n   2. with care\n2. Sow', ['Dig', 'Sow']],
  ['nothing in a single step', '1. Dig\n\nThat is all.', undefined],
  ['nothing without numbers', '- Dig\n- Sow', undefined],
])('of a reply, the plan is %s', (_name, text, steps) => expect(titles(text)).toEqual(steps));

test('a plan has at most twelve steps, and their details an end', () => {
  // The limit is 1200 characters. After the 1190 of the first line, a line break and 20 more would
  // make 1211, so the second line is left out. The third still fits, with 1196.
  const detail = `  ${'a'.repeat(1190)}\n  ${'b'.repeat(20)}\n  short`;
  const lines = Array.from(
    { length: 15 },
    (_, index) => `${index + 1}. Step ${index + 1}\n${detail}`,
  );
  const plan = planFieldsFor({ content: lines.join('\n'), mode: 'plan' });
  expect(plan).toMatchObject({ planState: 'pending', planOverflow: 3 });
  expect(plan.plan).toHaveLength(12);
  expect(plan.plan?.[0]?.detail).toBe(`${'a'.repeat(1190)}\nshort`);
  expect(planFieldsFor({ content: lines.join('\n'), mode: 'allow-session' })).toEqual({});
});

// In the last row the status is the fifth line from the end, one too far up. `toEqual` treats a
// missing key like an undefined one, so rows without a status or note need no special case.
test.each([
  ['Dug it.\n**STATUS:** Done — two beds\n\n', 'done', 'two beds'],
  ['Dug it.\n\nSTATUS: done', 'done', 'Dug it.'],
  ['  *status* : **blocked** -- no spade', 'blocked', 'no spade'],
  ['STATUS: skipped', 'skipped', undefined],
  ['Dug it.\nSTATUS: done.', undefined, 'Dug it.'],
  ['STATUS: doneish', undefined, 'STATUS: doneish'],
  ['STATUS: done\n1\n2\n3\n4', undefined, 'STATUS: done'],
])('%j reports the status %s and notes "%s"', (text, status, note) =>
  expect(parseStepStatus(text)).toEqual({ status, note }),
);

// The second row is cut off in mid-word, as in a reply that is still arriving. In the last one,
// STATUS does not begin the line, so the sentence stays whole.
test.each([
  ['Dug it.\n\nSTATUS: done — two beds', false, 'Dug it.'],
  ['Dug it.\nSTATUS: do', true, 'Dug it.'],
  ['STATUS: blocked — no spade', false, ''],
  ['The STATUS is fine.', true, 'The STATUS is fine.'],
])('of a step that says %j, live: %s, the user reads %j', (text, isLive, read) =>
  expect(readableReply({ planStep: { planId: 'a', index: 0 } }, text, isLive).trim()).toBe(read),
);

/**
 * One finished step, one open and one blocked: enough to tell apart what is finished, what is
 * current and what only has a note.
 */
const steps: readonly PlanStep[] = [
  { title: 'Dig', status: 'done', note: 'two beds' },
  { title: 'Sow', status: 'pending', detail: 'beans\npeas' },
  { title: 'Reap', status: 'blocked', note: 'too early' },
];

test('a step is asked for with the plan around it, and the rest can be planned anew', () => {
  // Only the head of the prompt is compared. Step 2 is pending but marked as active, and the note
  // of step 3 is missing because that step comes after the current one.
  expect(planStepPrompt(steps, 1, 'openai').split('\n').slice(0, 8)).toEqual([
    'Approved plan — step 2/3: Sow',
    '  beans',
    '  peas',
    '',
    'The plan, with progress:',
    '[x] 1. Dig — two beds',
    '[>] 2. Sow',
    '[!] 3. Reap',
  ]);
  // A provider that is not in the list for whole plans gets the sentence instead.
  expect(planStepPrompt(steps, 1, 'local')).toContain(
    'Progress: steps 1 are finished; 1 after this one.',
  );
  expect(planStepPrompt(steps, 0, '')).toContain(
    'Progress: this is the first step; 2 after this one.',
  );
  // Blank lines separate the parts, so the slice drops the opening and closing sentences. Steps 2
  // and 3 keep their old numbers.
  expect(replanPrompt(steps).split('\n\n').slice(1, 3)).toEqual([
    'Already finished:\n1. Dig — two beds',
    'Still to do:\n2. Sow\n3. Reap (blocked: too early)',
  ]);
});

/**
 * The text has no status line, so in the cases below the outcome depends on the added fields
 * unless they bring other content.
 */
const reply = (rest: Partial<ChatMessageRecord> = {}): ChatMessageRecord => ({
  ...{ id: 'reply', role: 'assistant', content: 'Sown.', createdAt: 1, requestId: 'r' },
  ...rest,
});
/**
 * Empty contents are enough: the step's state depends on whether these objects are there and on
 * `revertedAt`.
 */
const proposal = { files: [], patch: '' };
const applied = { patch: '', files: [], appliedAt: 1 };

// The kept change and the undone one have the same text and differ in `revertedAt`. Only the kept
// one makes up for the missing status line and takes "Sown." as its note.
test.each([
  ['a stopped turn', { errorKind: 'cancelled' }, 'pending', undefined],
  ['a failure', { error: 'No answer\nat all' }, 'failed', 'No answer'],
  ['a change that waits', { proposal }, 'active', undefined],
  ['a change that was put back', { approved: true }, 'failed', 'The change was declined.'],
  ['a kept change', { approved: true, appliedChange: applied }, 'done', 'Sown.'],
  [
    'a change that was undone',
    { appliedChange: { ...applied, revertedAt: 2 } },
    'failed',
    NO_STATUS_LINE_TEXT,
  ],
  ['its own word', { content: 'STATUS: skipped — rain' }, 'skipped', 'rain'],
  ['no word at all', {}, 'failed', NO_STATUS_LINE_TEXT],
] as const)('after %s, a step counts as it stands', (_name, fields, status, note) =>
  expect(stepStateFromReply(reply(fields), false)).toEqual(note ? { status, note } : { status }),
);

test('steps that were being worked on follow their replies, and the rest stays as it is', () => {
  const plan: readonly PlanStep[] = [
    { title: 'Dig', status: 'done' },
    { title: 'Sow', status: 'active', requestId: 'r', note: 'old' },
    { title: 'Reap', status: 'active' },
  ];
  const thread = [reply({ content: 'STATUS: done — in rows' })];
  // 'Sow' finds its reply, and the new note replaces 'old'. 'Reap' has no request id, so it falls
  // back to 'pending'.
  expect(syncPlanSteps(plan, thread, new Set()).slice(1)).toEqual([
    { title: 'Sow', status: 'done', requestId: 'r', note: 'in rows' },
    { title: 'Reap', status: 'pending' },
  ]);
  const live = plan.slice(0, 2);
  // `toBe` asks for the very same list. The reply already says done, but as its request is still
  // live, the step stays active.
  expect(syncPlanSteps(live, thread, new Set(['r']))).toBe(live);
});

test('the newest open plan is shown, and a completed one until the user goes on', () => {
  const plan = (id: string, planState: ChatMessageRecord['planState']) =>
    reply({ id, plan: steps, planState });
  const question = (hidden: boolean) => reply({ role: 'user', hidden });
  // The only open plan is the oldest, and it still comes before the completed one. Without it, the
  // completed plan is shown, because the newer one is discarded.
  const thread = [plan('a', 'paused'), plan('b', 'completed'), plan('c', 'discarded')];
  expect(findActivePlanMessage(thread)?.id).toBe('a');
  expect(findActivePlanMessage(thread.slice(1))?.id).toBe('b');
  // A hidden user message does not count as the user going on; a visible one does.
  expect(canRunPlan([...thread, question(true)], 'b')).toBe(true);
  expect(canRunPlan([...thread, question(false)], 'b')).toBe(false);
  expect(canRunPlan(thread, 'c')).toBe(false);
  // From position 2 the blocked step is found, as it is not finished. A list with only the
  // finished step gives -1.
  expect([firstOpenStep(steps), firstOpenStep(steps, 2), firstOpenStep(steps.slice(0, 1))]).toEqual(
    [1, 2, -1],
  );
});

// In the first two rows more than one reason applies, which fixes their order: mode, waiting
// change, running turn.
test.each([
  ['suggestion-only', true, true, 'Suggestion only'],
  ['allow-session', true, true, 'Review the change'],
  ['allow-session', false, true, 'Wait for the running turn'],
  ['allow-session', false, false, undefined],
] as const)(
  'with %s, a change (%s) and a turn (%s), a plan waits for: %s',
  (permissionMode, pendingChange, busy, reason) => {
    const text = planBlockedReason({ permissionMode, pendingChange, busy });
    expect(reason ? text?.startsWith(reason) : text === undefined).toBe(true);
  },
);
