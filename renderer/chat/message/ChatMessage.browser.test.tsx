/*
 * Renders whole messages in a browser and checks what the user sees and which actions a click or
 * key asks for. propsOf fills in a plain finished reply, so a test names only what matters to it,
 * and notedActions records the calls in place of real actions. State such as live or editing comes
 * in through props, so the tests move a message on by rendering it again. Events to other parts of
 * the window are caught with onEvent, whose returned function ends the listening.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { onEvent } from '../../app/windowEvents';
import type { ChatMessageRecord } from '../chatMessage';
import { ChatMessage } from './ChatMessage';
import type { ChatMessageActions, ChatMessageProps } from './props';
import { SubagentPanel } from './SubagentPanel';

/** Notes which action was asked for. */
function notedActions() {
  // One entry for each call: the name of the action, then its arguments, in the order of the
  // calls.
  const asked: unknown[][] = [];
  const note =
    (_target: object, name: string | symbol) =>
    (...given: unknown[]) =>
      asked.push([name, ...given]);
  // The proxy answers the reading of any property with a recording function, so a new action needs
  // no change here.
  return { asked, actions: new Proxy<ChatMessageActions>({} as ChatMessageActions, { get: note }) };
}

/**
 * The spreads go from general to special: more comes last and wins over the defaults. The default
 * worktreePath and cwd are equal, which makes the project's own folder the place of work.
 */
const propsOf = (
  message: Partial<ChatMessageRecord>,
  more: Partial<ChatMessageProps> = {},
): ChatMessageProps => ({
  message: { id: 'm', role: 'assistant', content: '', createdAt: 0, ...message },
  ...{ live: false, steps: [], queuedBehind: false, asking: false, isLast: true, canRetry: true },
  ...{
    turnBusy: false,
    canBranch: true,
    canAskAgain: true,
    editing: false,
    editDraft: '',
    badge: undefined,
  },
  ...{ worktreePath: '/garden', cwd: '/garden', fold: undefined, archivedPlan: undefined },
  ...{ archivedChanges: undefined, found: false, actions: notedActions().actions },
  ...more,
});

// The last row has no label: such a failure offers Retry and no further help that the test would
// click.
test.each([
  ['auth-expired', 'Reconnect', 'openProviders'],
  ['model-not-found', 'Choose a model', 'chooseModel'],
  ['worktree-unavailable', 'Use the project folder', 'repairWorktree'],
  ['network', undefined, undefined],
] as const)('a turn that failed by %s offers what helps: %s', async (errorKind, label, action) => {
  const { asked, actions } = notedActions();
  const message = { error: 'The request failed.', errorKind };
  // The worktree differs from the default cwd, as for a chat that works in a copy of the project.
  const page = await render(
    <ChatMessage {...propsOf(message, { actions, worktreePath: '/garden-copy' })} />,
  );
  await expect.element(page.getByText('No detail was reported.')).toBeVisible();
  if (label) await page.getByRole('button', { name: label }).click();
  await page.getByRole('button', { name: 'Retry' }).click();
  // The help comes before the retry because the clicks were made in that order. Without an action
  // the list holds the retry alone.
  expect(asked).toEqual([...(action ? [[action]] : []), ['retry']]);
});

test('the work of a turn is watched while it goes on, and folds when it has ended', async () => {
  const steps = [
    { id: 's1', tool: 'Read', detail: '/garden/src/a.ts', done: true },
    { id: 's2', tool: 'Bash', detail: 'ls', done: true, result: 'one\ntwo\nthree' },
  ];
  const { asked, actions } = notedActions();
  // The turn began 65 seconds ago. The clock runs on while the test works, so the title is matched
  // only up to "1m".
  const trace = { startedAt: Date.now() - 65_000, steps: [] };
  const running = propsOf({ requestId: 'r', trace }, { live: true, steps, actions });
  const page = await render(<ChatMessage {...running} />);
  await expect.element(page.getByRole('button', { name: /^Working for 1m/ })).toBeVisible();
  await expect.element(page.getByText('src/a.ts')).toBeVisible();
  // The folded result shows its last line and the count of the two before it; the click brings out
  // all three.
  await page.getByRole('button', { name: 'three +2 lines' }).click();
  await expect.element(page.getByText('one two three')).toBeVisible();
  await page.getByRole('button', { name: 'Stop this turn' }).click();
  // Stopping passes the id of the request, not that of the message.
  expect(asked).toEqual([['stop', 'r']]);

  // Both times are fixed now, so the title can be matched in full: 65 seconds read as "1m 5s".
  const ended = { ...trace, endedAt: trace.startedAt + 65_000 };
  await page.rerender(<ChatMessage {...propsOf({ content: 'Done.', trace: ended }, { steps })} />);
  const title = page.getByRole('button', { name: 'Worked for 1m 5s' });
  await expect.element(title).toHaveAttribute('aria-expanded', 'false');
  // Folded steps leave the page altogether; they are not just hidden.
  await expect.element(page.getByText('src/a.ts')).not.toBeInTheDocument();
});

test('the run of a delegated agent is followed in the side panel', async () => {
  const [opened, labels]: [string[], string[]] = [[], []];
  const stop = onEvent('brenvik:subagent-open', ({ callId }) => opened.push(callId));
  const call = {
    id: 's1',
    tool: 'Task',
    callId: 'c1',
    agentKind: 'reviewer',
    detail: 'Review the tides',
  };
  // The parentCallId ties this step to the call c1, which is why the button of the agent counts
  // one step.
  const inside = { id: 's2', tool: 'Grep', detail: 'tides', parentCallId: 'c1', done: true };
  const steps = [{ ...call, done: false }, inside];
  // The panels get no steps as props, only the id of a call. The first finds the run that the
  // message beside it shows; the second asks for an unknown call and has to say so.
  const page = await render(
    <>
      <ChatMessage {...propsOf({}, { live: true, steps })} />
      <SubagentPanel callId="c1" worktreePath="/garden" onLabel={(label) => labels.push(label)} />
      <SubagentPanel callId="other" worktreePath="/garden" />
    </>,
  );
  await page.getByRole('button', { name: 'reviewer Review the tides 1 step' }).click();
  // Listening ends before the checks, so a failed one leaves no listener behind for the next test.
  stop();
  expect([opened, labels]).toEqual([['c1'], ['tides']]);
  await expect.element(page.getByText('Grep')).toBeVisible();
  await expect.element(page.getByText('no longer in this window')).toBeVisible();
});

test('a kept change is opened, looked at and undone', async () => {
  const { asked, actions } = notedActions();
  const reviewed: string[] = [];
  const stop = onEvent('brenvik:review-file', ({ path }) => reviewed.push(path));
  // Thirty added lines are six more than the card shows for a file, hence the "+6 more" below. The
  // hunk header does not count as a line.
  const lines = Array.from({ length: 30 }, (_, line) => `+line ${line}`).join('\n');
  const appliedChange = {
    files: [{ id: 'f', path: 'src/a.ts', added: 30, removed: 0 }],
    ...{ patch: `@@ -0,0 +1,30 @@\n${lines}`, preImages: {}, appliedAt: 1 },
  };
  const page = await render(<ChatMessage {...propsOf({ appliedChange }, { actions })} />);
  // Root and project folder are equal here, so the click asks for the review and not for the
  // editor.
  await page.getByRole('button', { name: 'src/a.ts' }).click();
  stop();
  expect(reviewed).toEqual(['src/a.ts']);
  await page.getByRole('button', { name: 'View diff' }).click();
  await expect.element(page.getByText('+6 more changed lines')).toBeVisible();
  await page.getByRole('button', { name: 'Undo' }).click();
  // The card calls its onUndo without arguments; the id of the message is added by the reply
  // around it.
  expect(asked).toEqual([['undo', 'm']]);

  // The earlier files are still present, so it is revertedAt alone that takes the Undo button
  // away.
  const undone = { ...appliedChange, revertedAt: 2 };
  await page.rerender(<ChatMessage {...propsOf({ appliedChange: undone })} />);
  await expect.element(page.getByText('Undone')).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Undo' })).not.toBeInTheDocument();
});

test('an earlier message is changed with the keyboard', async () => {
  const { asked, actions } = notedActions();
  const sent = { role: 'user', content: 'Water the beans' } as const;
  const page = await render(<ChatMessage {...propsOf(sent, { actions })} />);
  await page.getByRole('button', { name: 'Edit' }).click();
  expect(asked).toEqual([['startEdit', 'm', 'Water the beans']]);

  // The click above was only recorded. The edit box appears because the new props say so, and its
  // draft comes from them, too.
  const editing = { actions, editing: true, editDraft: 'Water the peas' };
  await page.rerender(<ChatMessage {...propsOf(sent, editing)} />);
  await expect.element(page.getByRole('textbox', { name: 'Edit message' })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  // The recorded actions change no props, so the box is still open after Enter and can take
  // Escape.
  await userEvent.keyboard('{Escape}');
  // The first entry is the startEdit from before and is skipped.
  expect(asked.slice(1)).toEqual([['submitEdit', 'm', 'Water the peas'], ['cancelEdit']]);
});

test('a reply is read out once, when it is complete', async () => {
  installFakeBridge();
  const spoken = vi.fn();
  // Puts a spy where the announcement ends up, so the test sees the text that a screen reader
  // would be given.
  Object.assign(Element.prototype, { ariaNotify: spoken });
  const live = (content: string) => <ChatMessage {...propsOf({ content }, { live: true })} />;
  const page = await render(live('The beans'));
  // The bold mark is still open here. As the turn goes on, nothing may be spoken yet.
  await page.rerender(live('The beans are **wat'));
  // The same message is rendered again with live false, and this step from true to false sets off
  // the reading. Mounted anew, it would stay silent.
  await page.rerender(<ChatMessage {...propsOf({ content: 'The beans are **watered**.' })} />);
  expect(spoken.mock.calls).toEqual([['The beans are watered.']]);
});
