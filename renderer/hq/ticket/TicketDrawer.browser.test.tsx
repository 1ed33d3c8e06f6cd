/*
 * Runs the ticket drawer in a real browser on an example company, from the press of a button to
 * the call that leaves the app. A test opens a ticket by its key, sets answers on the fake where
 * it needs them, and feeds in events with happen. Checks fall on two sides: what the user sees,
 * and which calls the fake has recorded. Since rendering follows the state with a delay, most
 * checks on the screen wait and retry.
 */
import { failure } from '@brenvik/shared-types';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { FloorTicketDrawer } from '../board/FloorTicketDrawer';
import { getHqState, setHq } from '../store/hqState';
import { useHqField } from '../store/useHq';
import { startExampleCompany } from '../testing/exampleCompany';

// Browser storage outlives a single test; what one leaves there must not turn up in the next.
beforeEach(() => localStorage.clear());

/**
 * Follows the store as an owner of the drawer would: no ticket, no drawer, and the key makes a
 * fresh drawer for another ticket.
 */
function OpenTicket() {
  const id = useHqField((hq) => hq.floorTicket);
  return id && <FloorTicketDrawer key={id} ticketId={id} />;
}

/**
 * The company has to be there first, since the id is looked up in its state by the readable key,
 * such as TIDE-41. The result joins the tools of the example with the screen and that id.
 */
async function openTicket(key: string, options?: Parameters<typeof startExampleCompany>[0]) {
  const example = await startExampleCompany(options);
  const ticket = getHqState().office.tickets.find(({ ref }) => ref.key === key);
  const id = ticket?.ref.id ?? '';
  setHq({ floorTicket: id });
  const screen = await render(
    <div style={{ position: 'relative', width: 1200, height: 800, overflow: 'hidden' }}>
      <OpenTicket />
    </div>,
  );
  // The drawer takes the focus in an effect after it is drawn. Waiting for it here keeps that
  // effect from taking the focus away from a field in the test.
  await expect.element(screen.getByRole('dialog')).toHaveFocus();
  return { ...example, screen, id };
}

test('lines are picked by number, and what was written about them goes to whoever is named', async () => {
  const { screen, fake, id } = await openTicket('TIDE-41');
  await screen.getByRole('button', { name: 'units.ts src' }).click();
  const table = screen.getByRole('table', { name: 'Changes to src/units.ts' });
  await table.getByRole('button', { name: 'Comment on new line 11' }).click();
  await userEvent.keyboard('{Shift>}');
  await table.getByRole('button', { name: 'Comment on new line 13' }).click();
  await userEvent.keyboard('{/Shift}');
  await expect.element(screen.getByText('Lines 11–13')).toBeVisible();
  await expect.element(screen.getByRole('textbox', { name: 'Your comment' })).toHaveFocus();
  await expect.element(screen.getByText('(built this file)')).toBeVisible();
  // Names nobody, so it goes to the one who built the file, here Kai. The comment below names
  // Selin and goes to her.
  await userEvent.keyboard('One line will do{Control>}{Enter}{/Control}');

  await table.getByRole('button', { name: 'Comment on old line 9' }).click();
  await userEvent.keyboard('@Selin why?{Control>}{Enter}{/Control}');
  await expect.element(screen.getByText('2 comments')).toBeVisible();

  // Refuses one of the two ways out: Kai is reached by a change request, Selin by a chat message,
  // so her comment still arrives. Just the refused one may stay in the list.
  fake.answer('hq.requestChanges', { success: false, error: 'Kai has left.' });
  await screen.getByRole('button', { name: 'Send to 2 people' }).click();
  await expect
    .element(screen.getByRole('alert'))
    .toHaveTextContent('Kai did not get the comments.');
  expect(fake.callsOf('hq.chat')).toMatchObject([[{ to: 'selin' }]]);
  await expect.element(screen.getByText('One line will do')).toBeVisible();
  await expect.element(screen.getByText('@Selin why?')).not.toBeInTheDocument();

  fake.answer('hq.requestChanges', { success: true });
  await screen.getByRole('button', { name: 'Send to Kai' }).click();
  await expect.element(screen.getByText('Sent to Kai — on the board as their work.')).toBeVisible();
  // The refused try was recorded as well, so the last call is the one to look at.
  expect(fake.callsOf('hq.requestChanges').at(-1)).toMatchObject([{ ticketId: id, to: 'kai' }]);
});

test('a change that could not be applied says why where "Apply" was pressed', async () => {
  const error = 'Your project has changed: your edits of src/units.ts are not committed.';
  // The call itself fails, and the event sent below reports the same failure for the inbox item,
  // with the file in conflict.
  const answers = { 'hq.decide': failure(error) };
  const { screen, happen } = await openTicket('TIDE-41', { answers });
  await screen.getByRole('button', { name: 'Apply' }).click();
  happen({
    ...{ kind: 'inbox.decided', itemId: 'inbox-tide-41', decision: 'applied', ok: false },
    ...{ error, conflict: ['src/units.ts'] },
  });
  await expect.element(screen.getByText(error)).toBeVisible();
});

test('the arrows move along the line numbers, and Enter picks one', async () => {
  const { screen } = await openTicket('TIDE-41');
  await screen.getByRole('tab', { name: 'Changes' }).click();
  const first = screen.getByRole('button', { name: 'Comment on new line 8' });
  // Sets the focus directly, because a click would already pick the line.
  first.element().focus();
  await userEvent.keyboard('{ArrowDown}{Enter}');
  // Exact, since a looser match would also accept a longer text with these words in it.
  await expect.element(screen.getByText('Line 9', { exact: true })).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect
    .element(screen.getByRole('textbox', { name: 'Your comment' }))
    .not.toBeInTheDocument();
  // Escape has closed the comment field and nothing more; the drawer around it must still be open.
  await expect.element(screen.getByRole('dialog')).toBeVisible();
});

test('a part shows the work on it as it happens, or why there is none', async () => {
  const { screen } = await openTicket('TIDE-42');
  // The three parts stand for three cases: one with work going on, one that is ready but has
  // nobody on it, and one that is finished.
  await screen.getByRole('button', { name: /Read the record first/ }).click();
  await expect.element(screen.getByText('The stored table shows at once.')).toBeVisible();
  await screen.getByRole('button', { name: /Say how old the table is/ }).click();
  await expect
    .element(screen.getByText('Kai is not on it this moment — it is ready.'))
    .toBeVisible();
  await screen.getByRole('button', { name: /Keep one record/ }).click();
  await expect.element(screen.getByText('Finished — nothing is running on it.')).toBeVisible();
});

test('a finished change is applied, and a refused order for more keeps its text', async () => {
  const { screen, fake, id } = await openTicket('TIDE-41');
  fake.answer('hq.requestChanges', { success: false, error: 'It was just applied.' });
  await screen.getByRole('radio', { name: 'Kai' }).click();
  const field = screen.getByRole('textbox', { name: 'What should change' });
  await field.fill('Round up');
  await screen.getByRole('button', { name: 'Send to Kai' }).click();
  // A refused change shows its reason in the error line of the company, not at the field, so the
  // state is asked for it.
  await expect.poll(() => getHqState().liveError).toBe('It was just applied.');
  await expect.element(field).toHaveValue('Round up');
  expect(fake.callsOf('hq.requestChanges')).toEqual([
    [{ ticketId: id, text: 'Round up', to: 'kai' }],
  ]);

  await screen.getByRole('button', { name: 'Apply' }).click();
  // Compares the whole list of calls, so a second decision from one press would fail here too.
  expect(fake.callsOf('hq.decide')).toEqual([[{ itemId: 'inbox-tide-41', decision: 'applied' }]]);
  await expect.element(screen.getByText('Ready for you')).not.toBeInTheDocument();
});

test('the talk about a ticket goes to its lead, and an unsent message stays', async () => {
  const { screen, fake, happen, id } = await openTicket('TIDE-36');
  await screen.getByRole('button', { name: 'Ask Deniz why' }).click();
  const field = screen.getByRole('textbox', { name: 'Message Deniz' });
  await expect.element(field).toHaveFocus();
  // Enter alone sends. The message then is the last in the thread and comes from the user, which
  // is what brings up the waiting line.
  await userEvent.keyboard('Why?{Enter}');
  await expect.element(screen.getByText('Deniz is looking into it…')).toBeVisible();
  const answer = {
    id: 'a1',
    from: 'deniz',
    to: 'user',
    kind: 'answer',
    body: '**No icon**',
    ticketId: id,
  } as const;
  // The ticket id puts the answer into this thread; as the last message is now from Deniz, the
  // waiting line goes.
  happen({ kind: 'crew.message', message: answer });
  await expect.element(screen.getByText('No icon')).toBeVisible();
  await expect.element(screen.getByText('Deniz is looking into it…')).not.toBeInTheDocument();

  fake.answer('hq.chat', { success: false });
  await userEvent.keyboard('And now?{Enter}');
  await expect.poll(() => getHqState().liveError).toBe('The message did not send');
  // The field must still hold the text after the failed sending.
  await expect.element(field).toHaveValue('And now?');
});

test('what QA has seen opens large, and pictures that are gone are left out', async () => {
  const url = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=';
  // Gives no picture for the file whose name starts with 1 and the same tiny one for the rest: of
  // three files, two buttons remain.
  const shot = vi.fn(async (file: string) => (file.startsWith('1') ? null : { url }));
  const { screen, happen, id } = await openTicket('TIDE-41', { answers: { 'hq.shot': shot } });
  const screenshots = ['1-open.png', '2-look.png', '3.png'];
  happen({
    kind: 'ticket.detail',
    ticketId: id,
    detail: { qa: { verdict: 'pass', by: 'ines', app: { started: true, screenshots } } },
  });
  // More than one mark can carry this name; the last one on the page is pressed. The pictures are
  // drawn once the mark is open.
  await screen.getByRole('button', { name: 'QA passed' }).last().click();
  const list = screen.getByRole('list', { name: 'What QA saw' });
  await expect.poll(() => list.getByRole('button').elements()).toHaveLength(2);
  await list.getByRole('button', { name: '2. Looked' }).click();
  await expect.element(screen.getByRole('img', { name: '2. Looked, large' })).toBeInTheDocument();
});
