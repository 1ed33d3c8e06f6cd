/*
 * Drives the whole board in a real browser against an example company with a faked backend. Each
 * test starts from `showBoard`, acts by mouse and keyboard, and then checks the page, the store's
 * state or the calls that reached the fake. Checks that have to wait for the page use
 * `expect.element` or `expect.poll`, which retry; plain `expect` looks once, at that moment.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { hqActions } from '../store/hqActions';
import { getHqState } from '../store/hqState';
import { startExampleCompany } from '../testing/exampleCompany';
import { NOTES, TIDEBOOK } from '../testing/exampleLog';
import { BoardStage } from './BoardStage';

/**
 * The options go to the example company: prepared answers of the fake, extra tickets or no
 * projects at all. The fixed size gives the virtual lists a height to fill.
 */
async function showBoard(options: Parameters<typeof startExampleCompany>[0] = {}) {
  const example = await startExampleCompany(options);
  const screen = await render(
    <div style={{ display: 'flex', width: 1300, height: 700 }}>
      <BoardStage />
    </div>,
  );
  await expect.element(screen.getByRole('heading', { name: 'Board' })).toBeVisible();
  // A function, so that each call reads the page anew. A column becomes its label followed by its
  // titles: `['Building']` is a column without cards.
  const columns = () =>
    [...screen.container.querySelectorAll<HTMLElement>('.board-column')].map((column) => [
      column.getAttribute('aria-label'),
      ...[...column.querySelectorAll('.board-card-title')].map((title) => title.textContent),
    ]);
  // The exact name keeps a title from also matching a button whose name merely contains it.
  const card = (title: string) => screen.getByRole('button', { name: title, exact: true });
  return { ...example, screen, columns, card };
}

test('tickets stand in the column of their stage, and the search and a room leave some of them', async () => {
  const { screen, columns } = await showBoard();
  await expect.poll(() => columns().map(([label]) => label)).toHaveLength(8);
  expect(columns()).toContainEqual([
    'Review',
    'Berth colours that colour-blind people can tell apart',
  ]);

  // The slash moves the focus to the search, and the rest is typed into it.
  await userEvent.keyboard('/tide-41');
  await expect
    .poll(() => columns().flatMap(([, ...titles]) => titles))
    .toEqual(['Round water heights to centimetres']);
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByLabelText('Search tickets')).toHaveValue('');
  await screen.getByLabelText('Project').selectOptions(NOTES);
  // A column without cards still appears, as its label alone.
  await expect
    .poll(columns)
    .toEqual([
      ['To do', 'Collect the ferry survey answers'],
      ['Building'],
      ['Needs you', 'What the ferry survey says'],
      ['Done'],
    ]);
});

test('a ticket opens over the board, and closing it gives the focus back to its card', async () => {
  const { screen, card } = await showBoard();
  await card('Dark map tiles').click();
  const drawer = screen.getByRole('dialog', { name: 'HB-16 Dark map tiles' });
  await expect.element(drawer).toHaveFocus();
  expect(getHqState().boardTicket).toBe(
    getHqState().office.tickets.find(({ ref }) => ref.key === 'HB-16')?.ref.id,
  );
  // With the drawer open, the board's own keys must rest: the same key would otherwise begin a
  // ticket.
  await userEvent.keyboard('n');
  expect(getHqState().ticketDialog, 'keys of the board').toBeNull();

  await userEvent.keyboard('{Escape}');
  await expect.element(drawer).not.toBeInTheDocument();
  await expect.element(card('Dark map tiles')).toHaveFocus();
  expect(getHqState().boardTicket).toBeNull();
});

test('N begins a ticket, unless it belongs to the conversation in front or to a field', async () => {
  const { screen } = await showBoard();
  // Opens a conversation in front of the board, which then has the keys until it is closed.
  hqActions.talkWith('maya');
  await userEvent.keyboard('n');
  expect(getHqState().ticketDialog).toBeNull();
  hqActions.closeTopWidget();
  // Here the N is a letter in the search field, not a command.
  await userEvent.keyboard('/n');
  await expect.element(screen.getByLabelText('Search tickets')).toHaveValue('n');
  expect(getHqState().ticketDialog).toBeNull();
  // The Escapes take the focus out of the search first, so that this N reaches the board. No
  // project was picked, yet the new ticket gets one.
  await userEvent.keyboard('{Escape}{Escape}n');
  expect(getHqState().ticketDialog).toEqual({ projectId: TIDEBOOK });
});

test('another view of the company can ask for a project or a ticket, also while one is closing', async () => {
  const { screen, card } = await showBoard();
  hqActions.showBoard(TIDEBOOK);
  await expect.element(screen.getByLabelText('Project')).toHaveValue(TIDEBOOK);
  await card('Faster first paint').click();
  await userEvent.keyboard('{Escape}');
  const other = getHqState().office.tickets.find(({ ref }) => ref.key === 'HB-16');
  // Asked for right after Escape, while the first drawer may still be on its way out.
  hqActions.showTicket(other?.ref.id ?? '');
  await expect.element(screen.getByRole('dialog', { name: 'HB-16 Dark map tiles' })).toBeVisible();
  // Leaves time for the first closing to finish. If its end cleared whichever ticket is open, the
  // second drawer would be gone by the next check.
  await new Promise((late) => setTimeout(late, 300));
  await expect.element(screen.getByRole('dialog')).toBeVisible();
});

test('selected tickets are stopped, started again and deleted together, with two presses where work is lost', async () => {
  const { screen, card, fake } = await showBoard();
  // Control is held for the first card only. Once something is selected, plain clicks add to the
  // selection instead of opening the ticket.
  await userEvent.keyboard('{Control>}');
  await card('Dark map tiles').click();
  await userEvent.keyboard('{/Control}');
  await card('Faster first paint').click();
  await card('Share a tide as a picture').click();
  const bar = screen.getByRole('toolbar', { name: '3 selected' });
  // Three tickets give counts of 1, 1, 2 and 2, because Archive and Delete cover the same two.
  await expect.element(bar).toHaveTextContent('3 selectedStop 1Start again 1Archive 2Delete 2');

  await bar.getByRole('button', { name: 'Delete 2' }).click();
  // The first press only arms the button, so nothing may have reached the backend yet.
  expect(fake.callsOf('hq.clearRecords')).toEqual([]);
  await bar.getByRole('button', { name: 'Delete 2 for good? Click again' }).click();
  expect(fake.callsOf('hq.clearRecords')).toMatchObject([[{ scope: 'tickets', forget: true }]]);
  // The two deleted tickets have left the selection, and the third is still in it.
  await expect.element(screen.getByRole('toolbar', { name: '1 selected' })).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('toolbar')).not.toBeInTheDocument();
});

test('the menu of a card works on the whole selection', async () => {
  // The fake menu answers as if "stop" had been picked, as the native one cannot be clicked from
  // here.
  const { screen, card, fake } = await showBoard({ answers: { 'menu.showContext': 'stop' } });
  // `force` skips the checks that the box is visible and can be clicked.
  await screen.getByRole('checkbox', { name: 'Select HB-16' }).click({ force: true });
  await card('Berths open in a new tab').click();
  // This is HB-16, already selected by its checkbox, so the menu counts both selected tickets.
  await card('Dark map tiles').click({ button: 'right' });
  await expect
    .poll(() => fake.callsOf('menu.showContext'))
    .toEqual([[[{ id: 'stop', label: 'Stop 2' }]]]);
  // The store is called once for each ticket, not once for the pair.
  await expect.poll(() => fake.callsOf('hq.cancelTicket')).toHaveLength(2);
});

test('tickets are filed one after another, and a refused one keeps its text', async () => {
  const { screen, columns, fake } = await showBoard();
  // With one project picked, the button opens the quick box instead of the full sheet.
  await screen.getByLabelText('Project').selectOptions(TIDEBOOK);
  await screen
    .getByRole('region', { name: 'To do' })
    .getByRole('button', { name: 'New ticket' })
    .click();
  // No click into the field is needed, as it takes the focus when it opens.
  await userEvent.keyboard('Sort the stations{Enter}');
  await expect.poll(() => columns()[0]).toContain('Sort the stations');
  fake.answer('hq.createTicket', { success: false, error: 'This project has no team yet.' });
  // Typed straight away, which works only if the focus came back after the first ticket.
  await userEvent.keyboard('Print them{Enter}');
  await expect
    .element(screen.getByRole('alert'))
    .toHaveTextContent('This project has no team yet.');
  const field = screen.getByRole('textbox', { name: 'New ticket' });
  await expect.element(field).toHaveValue('Print them');
  // An emptied box closes once the focus leaves it; with text inside it would stay.
  await userEvent.keyboard('{Control>}a{/Control}{Delete}{Tab}');
  await screen.getByLabelText('Search tickets').click();
  await expect.element(field).not.toBeInTheDocument();
});

test('the arrows lead through a column and to the next one with cards', async () => {
  const { card } = await showBoard();
  // Focused directly, since a click would open the ticket.
  card('Import station names in two languages').element().focus();
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(card('Dark map tiles')).toHaveFocus();
  // From the second card of its column, the arrow lands on the card in Review.
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(card('Berth colours that colour-blind people can tell apart')).toHaveFocus();
});

test('a full column draws the cards in sight, and Done its latest twelve', async () => {
  const { screen } = await showBoard({ extraTickets: 2000 });
  const done = screen.getByRole('region', { name: 'Done' });
  const all = done.getByRole('button', { name: /Show all \d+/ });
  await expect.element(all).toBeVisible();
  // Counts cards on the whole page, so each long column has to draw only part of its rows.
  expect(document.querySelectorAll('[data-ticket]').length).toBeLessThan(150);
  await all.click();
  await expect.element(done.getByRole('button', { name: 'Show fewer' })).toBeVisible();
});

test('a company without projects cannot file tickets', async () => {
  const { screen } = await showBoard({ empty: true });
  // Neither way in may work without a project: the key is ignored and the button disabled.
  await userEvent.keyboard('n');
  expect(getHqState().ticketDialog).toBeNull();
  await expect.element(screen.getByRole('button', { name: 'New ticket' })).toBeDisabled();
});
