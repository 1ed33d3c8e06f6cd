/*
 * Drives the view actions against an example company that is started before each test, and reads
 * the outcome from the shared store. Open windows are compared by their keys in list order, which
 * is not their order from back to front. The last test reads through `readHq`, because the office
 * at the cursor is worked out there and not in the store.
 */
import { beforeEach, expect, test } from 'vitest';
import { type ExampleCompany, startExampleCompany } from '../testing/exampleCompany';
import { HARBOUR, TIDEBOOK } from '../testing/exampleLog';
import { hqActions } from './hqActions';
import { getHqState, subscribeHq } from './hqState';
import { readHq } from './timeline';

let example: ExampleCompany;
beforeEach(async () => {
  example = await startExampleCompany({ extraTickets: 1500 });
});
const open = () => getHqState().widgets.map(({ key }) => key);

test('one window is open, or up to four, of which the one left alone longest closes', () => {
  hqActions.setMultiWindow(false);
  hqActions.selectAgent('kai');
  hqActions.selectProject(TIDEBOOK);
  expect(open()).toEqual([`project:${TIDEBOOK}`]);

  hqActions.setMultiWindow(true);
  hqActions.selectAgent('kai');
  hqActions.setPanel('inbox');
  hqActions.setPanel('work');
  // Raising the project leaves the agent's window with the lowest z, so that one closes when a
  // fifth is opened. The list keeps its order, since raising changes only z.
  hqActions.raiseWidget(`project:${TIDEBOOK}`);
  hqActions.selectProject(HARBOUR);
  expect(open()).toEqual([`project:${TIDEBOOK}`, 'inbox', 'work:all', `project:${HARBOUR}`]);

  hqActions.raiseWidget('inbox');
  hqActions.setMultiWindow(false);
  expect([open(), getHqState().panel]).toEqual([['inbox'], 'inbox']);
});

test('an open window is asked for a tab again and again, and stays where it is', () => {
  hqActions.selectAgent('kai', { x: 5, y: 5 }, 'work');
  const [first] = getHqState().widgets;
  // The window is open already, so the new point is dropped while the tab request is replaced. Two
  // calls raise `n` by two, so the second, identical request counts as well.
  hqActions.talkWith('kai', { x: 90, y: 90 });
  hqActions.talkWith('kai');
  const [again] = getHqState().widgets;
  expect(again).toMatchObject({ at: { x: 5, y: 5 }, tabRequest: { tab: 'chat' } });
  expect(again?.tabRequest?.n).toBeGreaterThan((first?.tabRequest?.n ?? 0) + 1);
});

test('a request to the board is a new one each time, and what stands on the floor leaves the board', () => {
  hqActions.showBoard(TIDEBOOK);
  hqActions.showBoard(TIDEBOOK);
  expect(getHqState()).toMatchObject({ stage: 'board', boardAsk: { project: TIDEBOOK, n: 2 } });
  hqActions.openTicketOnBoard('tide-41');
  expect(getHqState().boardAsk).toEqual({ ticket: 'tide-41', n: 3 });

  // Toggling the feed leaves the board for the floor, so the same call now sets `floorTicket`
  // instead of asking the board.
  hqActions.toggleFeed();
  hqActions.openTicketOnBoard('tide-41');
  expect(getHqState()).toMatchObject({ stage: 'floor', feed: true, floorTicket: 'tide-41' });
});

test('what the board reports again redraws nothing', () => {
  hqActions.noteBoardTicket('tide-41');
  let redrawn = 0;
  const stop = subscribeHq(() => {
    redrawn += 1;
  });
  hqActions.noteBoardTicket('tide-41');
  stop();
  expect(redrawn).toBe(0);
});

test('the past is shown as it was, as soon as the whole log is here', async () => {
  const stageThen = () => readHq().office.tickets.find(({ ref }) => ref.id === 'tide-41')?.stage;
  expect([stageThen(), getHqState().historyComplete]).toEqual(['awaiting-approval', false]);
  const end = readHq().end;
  // 500 ms before the end is within the 1000 that count as live.
  hqActions.seek(end - 500);
  expect(getHqState().following).toBe(true);
  hqActions.seek(end - 90 * 60_000);
  // The cursor is in the past already, but the live office stays on screen until the log is
  // complete.
  expect(stageThen()).toBe('awaiting-approval');
  await expect.poll(() => getHqState().historyComplete).toBe(true);
  expect(stageThen()).toBe('planning');
  expect(example.fake.callsOf('hq.eventsSince').length).toBeGreaterThan(3);

  // New events go on in the live office, which is not the one on screen.
  example.happen({ kind: 'ticket.moved', ticketId: 'tide-41', stage: 'done', actor: 'user' });
  expect(stageThen()).toBe('planning');
  hqActions.follow();
  expect(stageThen()).toBe('done');
});
