/*
 * Renders the approval card and the plan card in a browser page, and checks what they say, which
 * buttons they offer and what they hand to their callbacks. Small builders fill in a whole record
 * or set of props, so that a case names just what matters to it. The callbacks are mocks that
 * change no props: after a click the card still holds the same data, and a new state has to come
 * in through a rerender.
 */
import type { PlanStep } from '@brenvik/shared-types';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import type { ChatMessageRecord, PlanState } from '../chatMessage';
import { ApprovalCard, approvalTitle } from './ApprovalCard';
import { PlanCard } from './PlanCard';
import type { PlanCardProps } from './props';

/**
 * The id is the bare name while the path has "src/" before it, so an assertion can tell which of
 * the two a card hands over.
 */
const fileOf = (name: string, added = 1, removed = 1) => ({
  ...{ id: name, path: `src/${name}`, added, removed },
});
const messageOf = (message: Partial<ChatMessageRecord>): ChatMessageRecord => ({
  ...{ id: 'm', role: 'assistant', content: '', createdAt: 0 },
  ...message,
});
/**
 * A proposal with this is asked about with "Keep", one without it with "Apply".
 */
const LIVE = { before: {}, leftBy: {} };
const action = {
  requestId: 'r',
  summary: 'x',
  targetPath: '/a/b/notes.md',
  status: 'proposed',
} as const;

// With no removed lines the title says "additions", and two files are counted instead of named. A
// line action names its line, and a file write has a title without the file's name.
test.each([
  [{ proposal: { files: [fileOf('a.ts')], patch: '', live: LIVE } }, 'Keep changes to a.ts?'],
  [{ proposal: { files: [fileOf('a.ts', 2, 0)], patch: '' } }, 'Apply additions to a.ts?'],
  [{ proposal: { files: [fileOf('a'), fileOf('b')], patch: '' } }, 'Apply changes to 2 files?'],
  [{ requestedAction: { ...action, kind: 'delete', mode: 'file' } }, 'Delete notes.md?'],
  [
    { requestedAction: { ...action, kind: 'delete', mode: 'line', lineNumber: 12 } },
    'Remove line 12 from notes.md?',
  ],
  [{ requestedAction: { ...action, kind: 'file-write' } }, 'Apply this change?'],
] as const)('what waits for the user is asked in one line: %#', (message, title) =>
  expect(approvalTitle(messageOf(message))).toBe(title),
);

test('some files of a change are kept, and the others are left out', async () => {
  const calls = { onReject: vi.fn(), onApprove: vi.fn(), onAlwaysAllow: vi.fn() };
  const files = ['a.ts', 'b.ts', 'c.ts'].map((name) => fileOf(name));
  // Each file gets its own "diff --git" header, by which the patch can be divided, and a text with
  // its path in it, so that the opened region shows whose lines it holds.
  const patch = files
    .map(
      ({ path }) => `diff --git a/${path} b/${path}\n@@ -1,1 +1,1 @@\n-old ${path}\n+new ${path}\n`,
    )
    .join('');
  const pending = messageOf({ proposal: { files, patch, live: LIVE } });
  const card = (approvalInFlight: boolean) => (
    <ApprovalCard {...{ pending, approvalInFlight, branch: 'main' }} {...calls} />
  );
  const page = await render(card(false));
  await page.getByRole('checkbox', { name: 'Include src/b.ts' }).click();
  await page.getByRole('button', { name: 'src/c.ts' }).click();
  const change = page.getByRole('region', { name: 'Changes to src/c.ts' });
  await expect.element(change).toHaveTextContent('new src/c.ts');
  await page.getByRole('button', { name: 'Keep 2 of 3' }).click();
  // The answer carries the ids of the files still ticked, in the order of the proposal, and then
  // the id of the message.
  expect(calls.onApprove).toHaveBeenCalledExactlyOnceWith(['a.ts', 'c.ts'], 'm');

  // Unticking the last two leaves nothing to keep. The button then loses its "2 of 3" and cannot
  // be pressed, while Reject still works.
  for (const name of ['a.ts', 'c.ts'])
    await page.getByRole('checkbox', { name: `Include src/${name}` }).click();
  await expect.element(page.getByRole('button', { name: 'Keep changes' })).toBeDisabled();
  await page.getByRole('button', { name: 'Reject' }).click();
  expect(calls.onReject).toHaveBeenCalledExactlyOnceWith('m');

  // Same message and callbacks, so the disabled button and the new text come from approvalInFlight
  // alone.
  await page.rerender(card(true));
  await expect.element(page.getByRole('button', { name: 'Reject' })).toBeDisabled();
  await expect.element(page.getByText('Settling the files…')).toBeVisible();
});

/**
 * One finished step, one in trouble and one still open: with no active step, the plan is at step 2
 * of 3.
 */
const STEPS: readonly PlanStep[] = [
  { title: 'Dig', status: 'done' },
  { title: 'Sow', status: 'failed', note: 'No seeds.' },
  { title: 'Water', status: 'pending' },
];

/**
 * `more` is spread last and so wins over the defaults before it.
 */
function planOf(state: PlanState, more: Partial<PlanCardProps> = {}) {
  const none = () => undefined;
  return (
    <PlanCard
      {...{ steps: STEPS, state, overflow: undefined, blocker: undefined, live: false }}
      {...{ changes: { fileCount: 1, added: 3, removed: 0 }, running: false, collapsed: false }}
      {...{ onToggle: none, onStart: none, onStartKeepAll: none, onStop: none }}
      {...{ onDiscard: none, onReplan: none, onEdit: none }}
      {...more}
    />
  );
}

// The buttons are compared as one string, which fixes their order as well as their names. The
// paused case also shows that a blocker takes the place of the usual note.
test.each([
  [
    'failed',
    {},
    'A step failed: No seeds. Retry runs it again.',
    'Discard Edit Re-plan rest Run and keep every change Retry step',
  ],
  ['running', { running: true }, 'Working through the plan — step 2 of 3.', 'Discard Stop'],
  ['awaiting-approval', {}, "Waiting for this step's change to be reviewed below.", 'Discard Stop'],
  ['observing', {}, "The agent's own task list.", 'Dismiss'],
  [
    'paused',
    { blocker: 'Decide first.' },
    'Decide first.',
    'Discard Edit Re-plan rest Run and keep every change Resume plan',
  ],
] as const)(
  'a plan that is %s says so, and offers what can be done',
  async (state, more, note, buttons) => {
    const page = await render(planOf(state, more));
    await expect.element(page.getByText(note, { exact: true })).toBeVisible();
    const foot = [...page.container.querySelectorAll('footer button')];
    expect(foot.map((button) => button.textContent).join(' ')).toBe(buttons);
  },
);

test('the open steps of a plan are skipped, moved, written anew and deleted', async () => {
  const onEdit = vi.fn();
  const page = await render(planOf('failed', { onEdit }));
  // The finished step offers no Skip, so the first one belongs to "Sow".
  await page.getByRole('button', { name: 'Skip' }).first().click();
  const skipped = { title: 'Sow', status: 'skipped', note: 'Skipped by you.' };
  // The callback gets the whole list, with the untouched steps as they were.
  expect(onEdit).toHaveBeenLastCalledWith([STEPS[0], skipped, STEPS[2]]);

  await page.getByRole('button', { name: 'Edit' }).click();
  await expect.element(page.getByRole('textbox', { name: 'Step 1' })).toBeDisabled();
  await page.getByRole('textbox', { name: 'Step 3' }).fill('Water twice');
  // Positions count from zero: "Water twice" moves above "Sow", which makes "Sow" the third step
  // and the one deleted next.
  await page.getByRole('button', { name: 'Move up' }).nth(2).click();
  await page.getByRole('button', { name: 'Delete step' }).nth(2).click();
  await page.getByRole('button', { name: 'Save plan' }).click();
  expect(onEdit).toHaveBeenLastCalledWith([STEPS[0], { title: 'Water twice', status: 'pending' }]);
});
