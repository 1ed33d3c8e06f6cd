/*
 * Checks the actions that change the company through the host, with a fake host that returns
 * prepared answers and records its calls. The tests look at both sides: what was sent, by
 * `callsOf`, and what the user sees, by the store or `readHq`. A prepared answer has to be set
 * before the action that uses it. Several tests also cover refusals, where the screen has to
 * return to what it showed before or keep what the user typed.
 */
import { failure, type InboxItem } from '@brenvik/shared-types';
import { beforeEach, expect, test, vi } from 'vitest';
import { type ExampleCompany, startExampleCompany } from '../testing/exampleCompany';
import { HARBOUR, TIDEBOOK } from '../testing/exampleLog';
import { hqActions } from './hqActions';
import { getHqState } from './hqState';
import { readHq } from './timeline';

let example: ExampleCompany;
beforeEach(async () => {
  example = await startExampleCompany();
});
/**
 * The id has to be in the example inbox: the cast lets a miss through as undefined without a type
 * error.
 */
const itemOf = (id: string) =>
  getHqState().office.inbox.find((item) => item.id === id) as InboxItem;

test('a decision shows at once, and is taken back when the host refuses it', async () => {
  const { fake } = example;
  const waiting = readHq().pendingInbox;
  const conflict = 'Your project has changed: src/units.ts';
  // Both refusals bring the item back, but only the first shows its text. The message about a
  // changed project leaves `liveError` null.
  for (const [error, line] of [
    ['The disk is full.', 'The disk is full.'],
    [conflict, null],
  ] as const) {
    fake.answer('hq.decide', failure(error));
    // Not awaited yet, so that the next check sees the count while the host's answer is still
    // pending.
    const deciding = hqActions.decide('inbox-tide-41', 'applied');
    expect(readHq()).toMatchObject({ pendingInbox: waiting - 1 });
    await deciding;
    expect(readHq()).toMatchObject({ pendingInbox: waiting, liveError: line });
  }
  // An item that is not in the inbox never reaches the host, so the two calls from the loop remain
  // the only ones.
  await hqActions.decide('inbox-unknown', 'applied');
  expect(fake.callsOf('hq.decide')).toHaveLength(2);
});

test('records are archived or deleted as the user chooses, and those still in progress are counted', async () => {
  const { fake } = example;
  fake.answer('menu.showContext', 'archive');
  fake.answer('hq.clearRecords', { success: true, kept: 2 });
  // The three ids give the number in the menu's labels. The prepared choice `archive` leads to
  // `forget: false`, and the `kept: 2` in the answer becomes the message at the end.
  await hqActions.offerClear('tickets', ['a', 'b', 'c'], 'finished tickets');
  expect(fake.callsOf('menu.showContext')).toEqual([
    [
      [
        { id: 'archive', label: 'Archive 3 finished tickets' },
        { type: 'separator' },
        { id: 'forget', label: 'Delete 3 finished tickets for good…' },
      ],
    ],
  ]);
  expect(fake.callsOf('hq.clearRecords')).toEqual([
    [{ scope: 'tickets', ids: ['a', 'b', 'c'], forget: false }],
  ]);
  expect(getHqState().liveError).toBe('2 of those are still in progress and were kept.');
});

test('a reply to a report of work is a new ticket for the same person, any other one a message', async () => {
  const { fake } = example;
  const report = itemOf('inbox-space-notes-8');
  // Blank text is refused before anything is sent, so the list of calls below holds just one
  // ticket. Its title is the first line of the reply, while `typed` keeps the whole text.
  expect(await hqActions.replyToReport(report, '  ')).toBe(false);
  expect(await hqActions.replyToReport(report, 'Ask the ferry, too\nBy Friday.')).toBe(true);
  expect(fake.callsOf('hq.createTicket')).toMatchObject([
    [{ title: 'Ask the ferry, too', direct: 'mira', typed: 'Ask the ferry, too\nBy Friday.' }],
  ]);
  expect(readHq().decisions[report.id]).toBe('applied');
  // The first reply has settled the report as applied, so a second one does not send the decision
  // again.
  await hqActions.replyToReport(report, 'And the wind');
  expect(fake.callsOf('hq.decide')).toHaveLength(1);

  await hqActions.replyToReport(itemOf('inbox-auto-ideas'), 'The wind first.');
  expect(fake.callsOf('hq.chat')).toEqual([
    [{ to: 'ines', body: 'About "Ideas from this week": The wind first.' }],
  ]);
});

test('a message to the team belongs to the project on screen', async () => {
  const { fake } = example;
  hqActions.selectProject(HARBOUR);
  // This project has no grant, so opening its floor does not change the selected project and the
  // message still goes to the one chosen before. The next floor is a granted one and takes over
  // the selection.
  hqActions.openFloor('/taken/back');
  await hqActions.post('all', 'Hello');
  hqActions.openFloor(TIDEBOOK);
  await hqActions.post('all', 'Hello');
  expect(fake.callsOf('hq.chat')).toMatchObject([
    [{ projectId: HARBOUR }],
    [{ projectId: TIDEBOOK }],
  ]);
});

test('a new ticket is shown in the live time, and its sheet stays open when it was refused', async () => {
  const ticket = { projectId: TIDEBOOK, title: 'Rain', description: '' };
  hqActions.openTicket('/unknown');
  expect(getHqState().ticketDialog).toBeNull();
  hqActions.openTicket(TIDEBOOK, { title: 'Rain' });
  // Going back to the start ends following, so the checks below can tell whether creating the
  // ticket returned to the live time.
  hqActions.seek(0);
  example.fake.answer('hq.createTicket', () => Promise.reject(new Error('Cut off')));
  // A rejected call comes back as a failure with the error's message instead of being thrown.
  expect(await hqActions.createTicket(ticket)).toEqual(failure('Cut off'));
  expect(getHqState()).toMatchObject({ ticketDialog: { title: 'Rain' }, following: false });

  example.fake.answer('hq.createTicket', { success: true });
  await hqActions.createTicket(ticket);
  expect(getHqState()).toMatchObject({ ticketDialog: null, following: true });
});

test('without the desktop nothing breaks, and what was asked for says what is missing', async () => {
  const { fake } = example;
  fake.answer('hq.dispatch', undefined);
  vi.stubGlobal('platform', {});
  vi.stubGlobal('bridge', {});
  // Stopping an agent fails quietly here, whereas talking to one leaves a message for the user.
  // Both return false.
  expect(await hqActions.stopAgent('kai')).toBe(false);
  expect(getHqState().liveError).toBeNull();
  expect(await hqActions.dispatch(undefined, TIDEBOOK, 'Rain')).toEqual(
    failure('HQ is not running'),
  );
  expect(await hqActions.talkTo('kai', 'Hello')).toBe(false);
  expect(getHqState().liveError).toBe('The agents are not running.');
  vi.unstubAllGlobals();
});
