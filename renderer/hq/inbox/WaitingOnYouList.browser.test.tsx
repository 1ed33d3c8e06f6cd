/*
 * Tests the waiting list and the strip of work in progress in a real browser, against an example
 * company with a fake backend. Two small wrappers feed the components from the store, so a
 * decision or an event travels through the store and back to the screen. The tests cover the
 * keyboard, a refused decision, hidden tickets and the column filter.
 */
import { failure } from '@brenvik/shared-types';
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { useHq } from '../store/useHq';
import { startExampleCompany } from '../testing/exampleCompany';
import { WaitingOnYouList } from './WaitingOnYouList';
import { WorkInProgressStrip } from './WorkInProgressStrip';

/**
 * Reads the store on each render, so the list follows changes as it would in the app. Only the
 * number of windows is set by the test.
 */
function Waiting({ windows }: { windows?: number }) {
  const { company, roster, office, decisions } = useHq();
  return <WaitingOnYouList {...{ company, roster, office, decisions, windows }} />;
}

function Strip() {
  const { company, roster, office, cursor } = useHq();
  return <WorkInProgressStrip {...{ company, roster, office, cursor }} selectedProject={null} />;
}

// Hidden stopped tickets are kept in localStorage, so one test would otherwise change the entries
// of the next.
beforeEach(() => localStorage.clear());

test('Enter settles what is light, and only moves to the button of what is weighty', async () => {
  const { fake } = await startExampleCompany();
  const page = await render(<Waiting />);
  const chosen = () => page.getByRole('option', { selected: true });
  await expect.element(chosen()).toHaveTextContent('Round water heights');
  // The list acts on keys only when they come from a row, so the row needs the focus first.
  (chosen().element() as HTMLElement).focus();

  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('button', { name: 'Apply' })).toHaveFocus();
  // The first Enter has only moved the focus to the button. The second one presses it.
  expect(fake.callsOf('hq.decide')).toEqual([]);
  await userEvent.keyboard('{Enter}');
  // The next entry moves to its position and has the focus.
  await expect.element(chosen()).toHaveTextContent('Which size should the widget have?');
  await expect.element(chosen()).toHaveFocus();

  // A question has nothing to agree to, so Enter goes to its text field.
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('textbox', { name: 'Your answer' })).toHaveFocus();

  await page.getByRole('option', { name: /Ideas from this week/ }).click();
  // This entry is light: Enter settles it at once, and the entry after it is chosen.
  await userEvent.keyboard('{Enter}');
  await expect.element(chosen()).toHaveTextContent('Emre, iOS engineer');
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  await expect.element(page.getByRole('button', { name: 'Let go' })).toHaveFocus();
  // Exactly two decisions. Neither the question nor the entry with "Let go" has sent one, as Enter
  // only moved the focus there.
  expect(fake.callsOf('hq.decide')).toEqual([
    [{ itemId: 'inbox-tide-41', decision: 'applied' }],
    [{ itemId: 'inbox-auto-ideas', decision: 'applied' }],
  ]);
});

test('a refused decision brings its entry back', async () => {
  // A placeholder until the promise below is made. Its executor runs at once, so the real function
  // is in place before the test goes on.
  let refuse = () => {};
  const refused = new Promise((resolve) => {
    refuse = () => resolve(failure('No.'));
  });
  // The answer is held back, which lets the test see the list while the decision is still under
  // way.
  await startExampleCompany({ answers: { 'hq.decide': () => refused } });
  const page = await render(<Waiting />);
  const entry = page.getByRole('option', { name: /Round water heights/ });
  await page.getByRole('button', { name: 'Apply' }).click();
  // The entry goes before the backend has answered, and comes back only after the refusal.
  await expect.element(entry).not.toBeInTheDocument();
  refuse();
  await expect.element(entry).toBeVisible();
});

test('a hidden stopped ticket stays hidden, and a new window folds the list', async () => {
  await startExampleCompany();
  const page = await render(<Waiting windows={1} />);
  await page.getByText('Stopped · 1').click();
  await page.getByRole('button', { name: 'Hide all' }).click();
  await expect.element(page.getByText('8 things are waiting on you')).toBeVisible();
  // What is hidden must also reach the storage, or it would come back with the next start.
  expect(localStorage.getItem('hq.hiddenStopped')).toBe('["tide-36"]');

  await page.rerender(<Waiting windows={2} />);
  await expect.element(page.getByRole('listbox')).not.toBeInTheDocument();
  // Closing a window must not unfold the list: only a rise in the number changes it.
  await page.rerender(<Waiting windows={1} />);
  await expect.element(page.getByRole('listbox')).not.toBeInTheDocument();
});

test('work in flight shows the parts of a split ticket, and can be narrowed to one column', async () => {
  const { happen } = await startExampleCompany();
  const page = await render(<Strip />);
  const chips = page.getByRole('listitem');
  await expect.element(chips.first()).toHaveTextContent(/NOTES-8.*Waiting for you.*You/);
  // The parent of a split ticket is not shown, as its parts stand for it. The exact match keeps
  // longer texts that contain the key from counting.
  expect(page.getByText('TIDE-42', { exact: true }).query()).toBeNull();

  await page.getByRole('button', { name: 'QA 1' }).click();
  await expect.poll(() => chips.elements().length).toBe(1);
  // Moves the only ticket out of the QA column. The button goes with its last ticket, and the
  // strip shows all work again instead of an empty list.
  happen({ kind: 'ticket.moved', ticketId: 'tide-45.1', stage: 'done', actor: 'ines' });
  await expect.element(page.getByRole('button', { name: /^QA/ })).not.toBeInTheDocument();
  await expect.poll(() => chips.elements().length).toBeGreaterThan(1);
});
