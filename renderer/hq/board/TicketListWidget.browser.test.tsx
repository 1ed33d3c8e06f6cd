/*
 * Drives the ticket list and the new-ticket sheet in a real browser, on an example company whose
 * host is a fake with answers set by call name. `List` and `Sheet` connect the components to the
 * store, so a store action or an answer shows up on screen as it does in use.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { hqActions } from '../store/hqActions';
import { getHqState } from '../store/hqState';
import { useHqField } from '../store/useHq';
import { startExampleCompany } from '../testing/exampleCompany';
import { NewTicketSheet } from './NewTicketSheet';
import { TicketListWidget } from './TicketListWidget';

function List({ focusKey }: { focusKey: string | null }) {
  const tickets = useHqField((hq) => hq.office.tickets);
  const roster = useHqField((hq) => hq.roster);
  // The widget takes an id, while the tests name a ticket by its readable key. A key that is not
  // found, or null, focuses nothing.
  const focused = tickets.find(({ ref }) => ref.key === focusKey)?.ref.id ?? null;
  return (
    <div style={{ display: 'flex', width: 440, height: 500 }}>
      <TicketListWidget tickets={tickets} roster={roster} focusTicket={focused} />
    </div>
  );
}

function Sheet() {
  const company = useHqField((hq) => hq.company);
  const roster = useHqField((hq) => hq.roster);
  const asked = useHqField((hq) => hq.ticketDialog);
  // Draws nothing until `openTicket` has filled `ticketDialog`, and nothing again once that is
  // cleared, which is how the dialog can disappear at the end of the second test.
  return asked && <NewTicketSheet {...{ company, roster }} {...asked} initialTitle={asked.title} />;
}

test('a list that is asked for a ticket opens it, scrolls to it, and takes an order for a change', async () => {
  const { fake } = await startExampleCompany();
  const screen = await render(<List focusKey={null} />);
  await expect.element(screen.getByRole('radio', { name: /^Active/ })).toBeChecked();
  // The ticket is hidden under "Active" at first, so the later switch to "All" must come from the
  // focus.
  await expect.element(screen.getByText('Faster first paint')).not.toBeInTheDocument();

  await screen.rerender(<List focusKey="TIDE-41" />);
  await expect.element(screen.getByRole('radio', { name: 'All' })).toBeChecked();
  const order = screen.getByRole('button', { name: 'Request changes' });
  await expect.element(order).toBeInViewport();
  await order.click();
  await userEvent.keyboard('Round up');
  await screen.getByRole('button', { name: 'Cancel' }).click();
  // Nothing is typed after this second opening. The text found at the end has therefore outlived
  // both the Cancel and the refused sending.
  await order.click();
  fake.answer('hq.requestChanges', { success: false });
  await screen.getByRole('button', { name: 'Send to the team' }).click();
  // Polled because this is a plain store value, which changes only after the answer has come.
  await expect.poll(() => getHqState().liveError).toBe('Could not send the change');
  await expect.element(screen.getByRole('textbox')).toHaveValue('Round up');
});

test('a ticket is filed from the sheet by keyboard alone, and a refused one stays open', async () => {
  const { fake } = await startExampleCompany({
    answers: { 'hq.createTicket': { success: false, error: 'Tidebook may only be read.' } },
  });
  const screen = await render(<Sheet />);
  const [project] = getHqState().company.grants;
  hqActions.openTicket(project?.projectId ?? '', { title: 'Sort the stations' });
  await expect.element(screen.getByRole('textbox', { name: 'Title' })).toHaveFocus();
  await userEvent.keyboard('{Tab}By name{Control>}{Enter}{/Control}');
  await expect.element(screen.getByRole('alert')).toHaveTextContent('Tidebook may only be read.');
  // The lists must match in length too, so this also proves that the sheet was sent exactly once.
  expect(fake.callsOf('hq.createTicket')).toMatchObject([
    [{ title: 'Sort the stations', description: 'By name', typed: 'By name' }],
  ]);

  // Sent again without retyping: the refused sheet has kept its content and the focus inside it.
  fake.answer('hq.createTicket', { success: true });
  await userEvent.keyboard('{Control>}{Enter}{/Control}');
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
});
