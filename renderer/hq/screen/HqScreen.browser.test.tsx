/*
 * Runs the rail, the screen and the page dialogs together in a real browser, against an example
 * company whose service is faked. The tests act through keys, clicks and now and then the store,
 * then check what is visible, what the store holds and which calls reached the fake. The company
 * must be started before the page is rendered, and the store is shared by all tests, so it is
 * reset after each one.
 */
import { failure } from '@brenvik/shared-types';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Locator, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { dispatchAppCommand } from '../../app/commandBus';
import { PageDialogs } from '../../app/dialogs/PageDialogs';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { connectHq } from '../store/connection';
import { hqActions } from '../store/hqActions';
import { getHqState, initialHqState, setHq } from '../store/hqState';
import { startExampleCompany } from '../testing/exampleCompany';
import { TIDEBOOK } from '../testing/exampleLog';
import { HqRail } from './HqRail';
import { HqScreen } from './HqScreen';

const press = (keys: string) => userEvent.keyboard(keys);
const button = (name: string | RegExp) => page.getByRole('button', { name });
const list = page.getByRole('list', { name: 'Company' });
/**
 * `hasText` matches a part of the text, so a name can find several lines. Where that may happen,
 * the tests add `first()`.
 */
const row = (name: string): Locator => list.getByRole('listitem').filter({ hasText: name });
const show = () =>
  render(
    <div style={{ display: 'flex', height: 700 }}>
      <div style={{ display: 'flex', width: 260 }}>
        <HqRail />
      </div>
      <HqScreen visible projects={[]} />
      <PageDialogs />
    </div>,
  );

// Settings kept in local storage would carry over from one test to the next. The fixed size keeps
// the layout from depending on the window of the runner.
beforeEach(async () => {
  localStorage.clear();
  await page.viewport(1400, 800);
});
// The store lives outside React, so unmounting the page does not clear it.
afterEach(() => setHq(initialHqState()));

test('a new company hires its assistant before anything else, and then shows its board', async () => {
  const { fake } = await startExampleCompany({
    empty: true,
    answers: {
      'providers.listConnectedModels': [
        { providerId: 'local', providerLabel: 'Local', model: { id: 'm1', label: 'M1' } },
      ],
    },
  });
  await show();
  // Without an assistant the board cannot be chosen yet. After the hiring, the same button must be
  // pressed without a click on it.
  await expect.element(button('Board')).toHaveAttribute('aria-disabled', 'true');
  await page.getByRole('textbox', { name: 'Company name' }).fill('Vik');
  await press('{Enter}{Control>}{Enter}{/Control}');
  await button('Hire Mia').click();
  await expect.element(button('Board')).toHaveAttribute('aria-pressed', 'true');
  await expect.element(page.getByRole('dialog', { name: 'Mia' })).toBeVisible();

  // The outer array has to match in length, so this also proves that the company was saved exactly
  // once.
  expect(fake.callsOf('hq.saveCompany')).toMatchObject([[{ name: 'Vik' }]]);
  const [[assistant]] = fake.callsOf('hq.saveAgent') as [[object]];
  expect(assistant).toMatchObject({
    position: 'assistant',
    model: { provider: 'local', model: 'm1' },
  });
  // Only one model is connected in this test, so there is nothing to fall back on and the key must
  // be absent.
  expect(assistant).not.toHaveProperty('fallbacks');
});

test('keys go between board and floor, to the side panel, and close the window in front', async () => {
  await startExampleCompany();
  await show();
  await press('{Control>}j{/Control}');
  // The floor shows this heading when it cannot be drawn in 3D. Here it is the sign that the
  // shortcut has left the board.
  await expect
    .element(page.getByRole('heading', { name: 'The 3D floor cannot open here' }))
    .toBeVisible();
  await button('tidebook').first().click();
  const project = page.getByRole('dialog', { name: 'tidebook' });
  await expect.element(project).toBeVisible();
  const panel = page.getByRole('complementary', { name: 'Side panel' });
  await press('{Control>}{Shift>}b{/Shift}{/Control}');
  await expect.element(panel).toBeVisible();
  // The shortcut above opened the panel. The command closes it again and must answer that it was
  // handled.
  expect(dispatchAppCommand('panel.toggle')).toBe(true);
  await expect.element(panel).not.toBeInTheDocument();

  await button(/^Hire someone/)
    .first()
    .click();
  // Both keys are pressed while the hire dialog is in front. Control and J must not reach the
  // stage, which would otherwise go back to the board, and Escape may close only the dialog, not
  // the project window behind it.
  await press('{Control>}j{/Control}{Escape}');
  await expect.element(page.getByRole('dialog', { name: 'Hire someone' })).not.toBeInTheDocument();
  await expect.element(project, { message: 'the dialog had the key' }).toBeVisible();
  expect(getHqState().stage).toBe('floor');
  await press('{Escape}');
  await expect.element(project).not.toBeInTheDocument();
});

test('of an open ticket and a window, the one that was opened last is in front and closes first', async () => {
  await startExampleCompany();
  await show();
  const ticket = page.getByRole('dialog', { name: /TIDE-41/ });
  const kai = page.getByRole('dialog', { name: 'Kai' });
  // A dialog that lies behind another still counts as visible, so this asks the browser what is
  // painted at a point near its upper right corner. With the right edge at 900 and the top at 100,
  // the point is 840, 120.
  const inFront = (dialog: Locator) => {
    const { right, top } = dialog.element().getBoundingClientRect();
    return dialog.element().contains(document.elementFromPoint(right - 60, top + 20));
  };
  await page.getByText('Round water heights').click();
  await row('Kai').getByRole('button').click();
  await expect.poll(() => inFront(kai)).toBe(true);
  await press('{Escape}');
  await expect.element(kai).not.toBeInTheDocument();
  await expect.element(ticket).toBeVisible();
  await press('{Escape}');
  await expect.element(ticket).not.toBeInTheDocument();

  // Now the other way round: the window of Kai is opened first and the ticket second, so the
  // ticket must be in front and close first.
  await row('Kai').getByRole('button').click();
  await expect.element(kai).toBeVisible();
  hqActions.showTicket('tide-41');
  await expect.poll(() => inFront(ticket)).toBe(true);
  await press('{Escape}');
  await expect.element(ticket).not.toBeInTheDocument();
  await expect.element(kai).toBeVisible();
});

test('what was typed to somebody is still there when the company comes back to the screen', async () => {
  await startExampleCompany();
  const screen = await show();
  const message = page.getByRole('combobox', { name: 'Message Kai' });
  await row('Kai').getByRole('button').click();
  await message.fill('How long will');
  // This throws away all component state, so the text can come back only from somewhere outside
  // the components.
  await screen.unmount();
  // No row is clicked after this, so the open window has to survive as well as its text.
  await show();
  await expect.element(message).toHaveValue('How long will');
  await press('{Escape}');
  await expect.element(message).not.toBeInTheDocument();
});

test('several people are picked and moved to a project at once', async () => {
  // The faked menu answers at once with this choice, as if the user had picked the project in it.
  const { fake } = await startExampleCompany({
    answers: { 'menu.showContext': `project:${TIDEBOOK}` },
  });
  await show();
  await row('Lena')
    .getByRole('button')
    .click({ modifiers: ['Control'] });
  await row('Taro')
    .getByRole('button')
    .click({ modifiers: ['Shift'] });
  // Other buttons can be pressed too, such as the one for the board. The title, which holds the
  // role, narrows this down to people.
  const picked = page.getByRole('button', { pressed: true }).and(page.getByTitle(/engineer/));
  // Control picks Lena alone, and Shift extends the picks as far as Taro, so two clicks make four.
  await expect.poll(() => picked.elements().map(({ textContent }) => textContent)).toHaveLength(4);
  expect(getHqState().widgets, 'nobody was opened').toEqual([]);

  // Noor was never clicked but lies in the range. The right click must therefore open the menu for
  // all four, and the picks are gone once its choice is carried out.
  await row('Noor').getByRole('button').click({ button: 'right' });
  await expect.poll(() => picked.elements()).toEqual([]);
  const [[items]] = fake.callsOf('menu.showContext') as [[{ label?: string }[]]];
  expect(items.at(-1)).toMatchObject({ label: 'Remove 4 people…' });
  const team = getHqState().company.grants[0]?.team;
  // The order and any further members of the team are left open.
  expect(team).toEqual(expect.arrayContaining(['lena', 'noor', 'taro']));
});

test('a project leaves the company only after a question', async () => {
  await startExampleCompany();
  await show();
  const remove = async (answer: string) => {
    await row('tidebook').hover();
    await button('Remove tidebook from the company').click();
    // The harmless answer has the focus, so a stray Enter does not remove the project.
    await expect.element(button('Cancel')).toHaveFocus();
    await page.getByRole('dialog').getByRole('button', { name: answer, exact: true }).click();
  };
  await remove('Cancel');
  await expect.element(row('tidebook').first()).toBeVisible();
  await remove('Remove');
  await expect.element(row('changes + runs')).not.toBeInTheDocument();
});

test('what the service refuses is told in one line, until it is dismissed', async () => {
  // The fake refuses this one call. The button must still say "Pause all" afterwards, since
  // nothing was paused.
  await startExampleCompany({ answers: { 'hq.setPaused': failure('The disk is full.') } });
  await show();
  await button('Pause all').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The disk is full.');
  await expect.element(button('Pause all')).toBeVisible();
  await button('Dismiss').click();
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
});

test('an unreachable service is tried again, and a page without one says what it needs', async () => {
  // The bridge has to be in place before `connectHq` asks it for the state.
  installFakeBridge({ 'hq.getState': { backendError: 'The log is locked.', agents: [] } });
  setHq(initialHqState());
  await connectHq();
  await show();
  await expect.element(page.getByText('Backend unreachable — retrying…')).toBeVisible();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The log is locked.');

  // This replaces the first bridge while the page stays mounted, so the retry alone must bring the
  // new message.
  installFakeBridge({ hq: null });
  hqActions.retryState();
  await expect.element(page.getByRole('alert')).toHaveTextContent('need the desktop app');
});
