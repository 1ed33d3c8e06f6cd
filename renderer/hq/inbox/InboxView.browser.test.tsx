/*
 * Runs the inbox in a real browser against an example company, whose bridge is a fake that records
 * calls and gives prepared answers. The tests act as a user would, by role and visible name, then
 * check both the page and the recorded calls. Events from the company are played in with happen,
 * and a prepared answer can be exchanged midway to let a second try succeed. The focus is checked
 * as well, since moving between list and item depends on it.
 */
import { failure, type InboxItem } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { hqActions } from '../store/hqActions';
import { getHqState } from '../store/hqState';
import { useHq } from '../store/useHq';
import { startExampleCompany } from '../testing/exampleCompany';
import { InboxView } from './InboxView';

/**
 * Feeds the view from the live store, so that events reach it as they do in the app. The fixed
 * height matters: the list draws only rows near the visible part, and needs a box to scroll in.
 */
function Inbox() {
  const { company, roster, office, decisions } = useHq();
  return (
    <div style={{ display: 'flex', flexDirection: 'column', width: 440, height: 640 }}>
      <InboxView {...{ company, roster, office, decisions }} />
    </div>
  );
}

test('a change is looked at, applied, and stands among the decided ones', async () => {
  const { fake } = await startExampleCompany();
  const page = await render(<Inbox />);
  await expect.element(page.getByText('Needs you 8')).toBeVisible();
  // The row's accessible name joins the title with the line below it, so this also checks the
  // sender and the kind.
  await page.getByRole('button', { name: /Round water heights.*Deniz · Ready to apply/ }).click();
  await page.getByRole('button', { name: /^units.ts src/ }).click();
  await expect.element(page.getByText('export function hour(date: Date)')).toBeVisible();

  await page.getByRole('button', { name: 'Apply to project' }).click();
  // The outer list holds the calls and each inner one the arguments of a call, so this also proves
  // that there was just one.
  expect(fake.callsOf('hq.decide')).toEqual([[{ itemId: 'inbox-tide-41', decision: 'applied' }]]);
  await expect.element(page.getByText('Applied')).toBeVisible();
  // The Apply button went away with the decision, and the heading has to catch the focus.
  await expect.element(page.getByRole('heading', { name: /Round water heights/ })).toHaveFocus();

  await page.getByRole('button', { name: 'Inbox' }).click();
  // The fold starts closed, so the applied item has no row until this click.
  await page.getByRole('button', { name: 'Decided 5' }).click();
  await expect.element(page.getByRole('listitem').filter({ hasText: 'Round' })).toBeVisible();
  await page.getByRole('button', { name: 'Clear all' }).click();
  // One of them waits for changes, so it stays.
  expect(fake.callsOf('hq.clearRecords')[0]).toMatchObject([{ scope: 'inbox', forget: false }]);
  await expect.element(page.getByRole('button', { name: 'Decided 1' })).toBeVisible();
});

test('a change that no longer fits says why, and the team can bring it up to date', async () => {
  // The call itself fails here, and the event below then reports why the change did not fit.
  const { fake, happen } = await startExampleCompany({
    answers: { 'hq.decide': failure('Your project has changed') },
  });
  const page = await render(<Inbox />);
  await page.getByRole('button', { name: /Round water heights/ }).click();
  await page.getByRole('button', { name: 'Apply to project' }).click();
  happen({
    kind: 'inbox.decided',
    itemId: 'inbox-tide-41',
    decision: 'applied',
    ok: false,
    error: 'src/units.ts was changed since.',
    conflict: ['src/units.ts'],
  });
  await expect.element(page.getByText('src/units.ts was changed since.')).toBeVisible();
  await page.getByRole('button', { name: 'Have the team bring it up to date' }).click();
  // The ticket is asked for, not the inbox item: the page has found it through the item's id.
  expect(fake.callsOf('hq.requestChanges')).toEqual([[{ ticketId: 'tide-41', sync: true }]]);
});

test('a question is answered, and the answer stays when it does not arrive', async () => {
  const { fake } = await startExampleCompany({ answers: { 'hq.answer': failure('Not now.') } });
  const page = await render(<Inbox />);
  // Opens the item through the store instead of a click on its row, which covers the way in from
  // elsewhere in the app.
  hqActions.openInboxItem('inbox-auto-size');
  const answer = page.getByRole('textbox', { name: 'Your answer' });
  await answer.fill('The small one');
  await page.getByRole('button', { name: 'Answer' }).click();
  // Polled, because the error reaches the store only after the failed call has come back.
  await expect.poll(() => getHqState().liveError).toBe('Not now.');
  await expect.element(answer).toHaveValue('The small one');

  // From here on the same call succeeds, and only now may the field be emptied.
  fake.answer('hq.answer', { success: true });
  await page.getByRole('button', { name: 'Answer' }).click();
  await expect.element(answer).toHaveValue('');
});

test('letting somebody go is not what Enter does after the item was opened with it', async () => {
  const { fake } = await startExampleCompany();
  const page = await render(<Inbox />);
  const row = page.getByRole('button', { name: /Let go · Taro/ });
  // A click would move the pointer there too. The focus alone is set, so that Enter is what opens
  // the item.
  (row.element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('button', { name: 'Keep' })).toBeVisible();
  // The focus is on the heading by now. If it had landed on a button, these two would have decided
  // the item.
  await userEvent.keyboard('{Enter}{Enter}');
  expect(fake.callsOf('hq.decide')).toEqual([]);

  await page.getByRole('button', { name: 'Inbox' }).click();
  await expect.element(row).toHaveFocus();
});

test('of a long change among 500 items only the lines near those in sight are drawn', async () => {
  const { happen } = await startExampleCompany();
  // A patch with 20,000 added lines, each with its number in the text, so that a test can look for
  // a certain one.
  const lines = Array.from({ length: 20_000 }, (_none, line) => `+line ${line + 1}`).join('\n');
  const body = `diff --git a/big.ts b/big.ts\n--- a/big.ts\n+++ b/big.ts\n@@ -0,0 +1,20000 @@\n${lines}\n`;
  const item = (index: number): InboxItem => ({
    id: `inbox-big-${index}`,
    kind: 'patch',
    agentId: 'kai',
    title: `Change ${index}`,
    body,
    files: [{ path: 'big.ts', added: 20_000, removed: 0 }],
  });
  // All 500 items arrive in a single call. The last of them, Change 499, is the newest and so
  // stands at the top of the list.
  happen(
    ...Array.from({ length: 500 }, (_none, index) => ({
      kind: 'inbox.added' as const,
      item: item(index),
    })),
  );
  const page = await render(<Inbox />);
  await page.getByRole('button', { name: /Change 499/ }).click();
  await page.getByRole('button', { name: /^big.ts/ }).click();
  await expect.element(page.getByText('line 1', { exact: true })).toBeVisible();
  // Only what is near the visible lines is drawn, and the rest comes with scrolling.
  expect(page.getByText('line 19999').query()).toBeNull();
  const diff = page.getByText('line 1', { exact: true }).element().closest('.diff') as HTMLElement;
  await expect
    .poll(() => {
      diff.scrollTop = diff.scrollHeight;
      return page.getByText('line 1500', { exact: true }).query();
    })
    .not.toBeNull();
});

test('a finished file is copied into a folder of the user, and the working files stay folded', async () => {
  const { fake } = await startExampleCompany({
    answers: { 'hq.saveToFolder': failure('The disk is full.') },
  });
  const page = await render(<Inbox />);
  await page.getByRole('button', { name: /What the ferry survey says/ }).click();
  const files = page.getByRole('region', { name: 'Files made' });
  await expect.element(files.getByText('ferry-survey.md')).toBeVisible();
  // The working file is behind the fold, which is not just closed but leaves its rows undrawn.
  expect(files.getByText('answers.csv').query()).toBeNull();

  // A locator looks the button up anew for each click, so it can be used again after the failed
  // save.
  const save = files.getByRole('button', { name: 'Save to survey' });
  await save.click();
  await expect.poll(() => getHqState().liveError).toBe('The disk is full.');
  fake.answer('hq.saveToFolder', { success: true, path: '/home/robin/survey/ferry-survey.md' });
  await save.click();
  // The button changes its name only after a successful save, and now shows the copy, not the
  // original file.
  await files.getByRole('button', { name: 'Saved to survey' }).click();
  expect(fake.callsOf('shell.revealItem')).toEqual([['/home/robin/survey/ferry-survey.md']]);
});

test('Escape leaves the reply first, with its text, and then the item', async () => {
  await startExampleCompany();
  const page = await render(<Inbox />);
  await page.getByRole('button', { name: /Ideas from this week/ }).click();
  const reply = page.getByRole('textbox', { name: 'Reply' });
  await reply.fill('Show the wind');
  await userEvent.keyboard('{Escape}');
  // The first Escape must leave the text as it was. The second one then goes back to the list.
  await expect.element(reply).toHaveValue('Show the wind');
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('button', { name: /Ideas from this week/ })).toHaveFocus();
});
