/*
 * Checks the palette on an example company: first the list of actions as plain data, then two ways
 * through the real picker with the keyboard. The fake from startExampleCompany records the calls,
 * which shows what was sent and, as important, what was not. Storage is cleared before each test
 * and the state is put back after it, so that no test sees what another left.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { PageDialogs } from '../../app/dialogs/PageDialogs';
import { hqActions } from '../store/hqActions';
import { getHqState, initialHqState, setHq } from '../store/hqState';
import { readHq } from '../store/timeline';
import { startExampleCompany } from '../testing/exampleCompany';
import { HqPalette } from './HqPalette';
import { hqPaletteActions, waitingCount } from './hqPaletteActions';

const press = (keys: string) => userEvent.keyboard(keys);
/**
 * Read anew at each call, so it can be polled until the list has caught up with the typing.
 */
const rows = () =>
  page
    .getByRole('option')
    .elements()
    .map((row) => row.querySelector('.row-title')?.textContent);
/**
 * The palette is opened in the store before it is drawn. PageDialogs is there for the question
 * that comes before somebody is let go.
 */
const show = () => {
  hqActions.openPalette();
  return render(
    <>
      <HqPalette />
      <PageDialogs />
    </>,
  );
};

beforeEach(() => localStorage.clear());
afterEach(() => setHq(initialHqState()));

test('what waits comes first, with the same words as in the inbox, and each thing counts once', async () => {
  await startExampleCompany();
  const { company } = getHqState();
  // The first project becomes read-only, which is why the list of projects below has no new ticket
  // for tidebook.
  const [tidebook, ...others] = company.grants;
  if (tidebook)
    setHq({ company: { ...company, grants: [{ ...tidebook, scope: 'read' }, ...others] } });
  const actions = hqPaletteActions(readHq());
  const titles = (group: string) =>
    actions.filter((action) => action.group === group).map(({ title }) => title);

  expect(titles('Waiting for you')).toEqual([
    'Apply — TIDE-41 · Round water heights to centimetres',
    'Decline — TIDE-41 · Round water heights to centimetres',
    'Look at the change — TIDE-41 · Round water heights to centimetres',
    'Answer Maya',
    'Read — NOTES-8 · What the ferry survey says',
    'Mark read — What the ferry survey says',
    'Read — Ideas from this week',
    'Mark read — Ideas from this week',
    'Hire — Emre, iOS engineer',
    'Decline hiring — Emre, iOS engineer',
    'Read — Staff harbour-board',
    'Staff it — Staff harbour-board',
    'Not now — Staff harbour-board',
    'Read — Let go · Taro, DevOps engineer',
    'Let go — Taro, DevOps engineer',
    'Keep — Taro, DevOps engineer',
    'Read — Standing duties for tidebook',
    'Set them up — Standing duties for tidebook',
    'Not now — Standing duties for tidebook',
    'Restart stopped ticket TIDE-36',
  ]);
  // The 20 rows stand for nine things: one to apply, one to answer, five to read, one to hire and
  // one to restart.
  expect(waitingCount(actions)).toBe(9);
  // The assistant is listed before everybody else.
  expect(titles('People')[0]).toBe('Talk to Selin');
  expect(titles('Projects').slice(0, 4)).toEqual([
    'Open tidebook',
    'Board — tidebook',
    'Team & settings — tidebook',
    'Open harbour-board',
  ]);
});

test('a question is answered in the field that found it', async () => {
  const { fake } = await startExampleCompany();
  await show();
  await press('answer maya{Enter}');
  const field = page.getByRole('combobox', { name: /^Answer Maya: The small size/ });
  await expect.element(field).toHaveFocus();
  // Enter on an empty answer sends nothing and leaves the field open.
  await press('{Enter}');
  await expect.poll(rows).toEqual(['Type it, then Enter']);
  await press('The wide one');
  await expect.poll(rows).toEqual(['Send — “The wide one”']);
  await press('{Enter}');
  expect(fake.callsOf('hq.answer')).toEqual([
    [{ itemId: 'inbox-auto-size', text: 'The wide one' }],
  ]);
  expect(getHqState().paletteOpen).toBe(false);
});

test('nobody is let go by Enter alone', async () => {
  const { fake } = await startExampleCompany();
  await show();
  // The row for reading the proposal matches these words as well and comes first, so one step down
  // leads to the row that lets go.
  await press('let go taro devops{ArrowDown}{Enter}');
  const question = page.getByRole('dialog', { name: 'Taro, DevOps engineer: let go?' });
  // With the focus on Cancel, a second Enter would let nobody go.
  await expect.element(question.getByRole('button', { name: 'Cancel' })).toHaveFocus();
  expect(fake.callsOf('hq.decide')).toEqual([]);
  await question.getByRole('button', { name: 'Let go' }).click();
  // The decision is sent only after the dialog has given its answer, hence the polling.
  await expect
    .poll(() => fake.callsOf('hq.decide'))
    .toEqual([[{ itemId: 'inbox-fire-1', decision: 'applied' }]]);
});
