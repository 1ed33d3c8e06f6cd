/*
 * Feeds small made-up logs to createFeed and checks which rows come out, in which order and as
 * which objects. One shared story covers the project lookups, the filters and repeated messages.
 * The later tests call the same feed more than once, because what it remembers between calls is
 * what they check. They pass the same filter, tickets and name function each time unless the
 * change itself is being tested.
 */
import {
  type CrewMessage,
  type OfficeEvent,
  type OfficeTicket,
  STARTER_SPECIALIST,
} from '@brenvik/shared-types';
import { grow, growingList } from '@brenvik/shared-types/growing-list';
import { expect, test } from 'vitest';
import { createFeed, type FeedFilter, MOST_FEED_ROWS, namesOf } from './feedRows';

/**
 * One shared object on purpose: the feed compares filters by identity, so a fresh copy would make
 * it build a new array.
 */
const NOTHING: FeedFilter = { tab: 'all', projectId: '', search: '' };
const nameOf = namesOf([{ ...STARTER_SPECIALIST, id: 'a1', name: 'Mia' }]);
/**
 * Only T-1 is known. T-7 in the story has to get its name from its id, and it ends up without a
 * project.
 */
const tickets = [{ ref: { id: 'hq#T-1', key: 'T-1', projectId: 'garden' } }] as OfficeTicket[];

/**
 * Rises with each event, because the number is part of an event row's id and rows with equal ids
 * are dropped.
 */
let seq = 0;
const event = (fields: object) => ({ ts: 0, runId: 'hq', seq: ++seq, ...fields }) as OfficeEvent;
/**
 * The id doubles as the body, so the expected lists can name messages by their id. The given
 * fields come last and can replace either.
 */
const said = (id: string, fields: Partial<CrewMessage>) =>
  event({
    kind: 'crew.message',
    message: { id, from: 'a1', to: 'all', kind: 'message', body: id, ...fields },
  });
const moved = (ticketId: string, actor = 'user') =>
  event({ kind: 'ticket.moved', ticketId, stage: 'ready', actor });

/**
 * The failed phase has no project of its own and gets "shed" from the start of run r1. The second
 * "hello" repeats an id and must vanish. The run "other" lacks the crew prefix, so its message
 * belongs to no project.
 */
const story = [
  event({ kind: 'run.started', runId: 'r1', agentId: 'a1', projectId: 'shed', reason: 'T-9' }),
  event({ kind: 'run.phase', runId: 'r1', agentId: 'a1', phase: 'failed' }),
  moved('hq#T-1'),
  moved('old#T-7'),
  said('hello', { crewRunId: 'crew-garden' }),
  said('hello', { body: 'the same message again' }),
  said('for Mia', { from: 'user', to: 'a1', crewRunId: 'other' }),
];
/**
 * Makes a new feed for each case, so that no case profits from rows that another has read.
 */
const wordsOf = (filter: Partial<FeedFilter>) =>
  createFeed()(
    { origin: 0, log: growingList(story), tickets, nameOf },
    { ...NOTHING, ...filter },
  ).map((row) => (row.kind === 'event' ? row.text : row.message.body));

// The search is trimmed, ignores case and also covers names. " mia " finds the rows that Mia
// caused and the message sent to her, while both moves were made by "You" and drop out. "EVERYONE"
// matches the receiver of a message to all.
test.each<[Partial<FeedFilter>, string[]]>([
  [
    {},
    [
      'started work — T-9',
      'failed',
      'moved T-1 to Ready',
      'moved T-7 to Ready',
      'hello',
      'for Mia',
    ],
  ],
  [{ tab: 'chat' }, ['hello', 'for Mia']],
  [{ projectId: 'shed' }, ['started work — T-9', 'failed']],
  [{ projectId: 'garden' }, ['moved T-1 to Ready', 'hello']],
  [{ search: ' mia ' }, ['started work — T-9', 'failed', 'hello', 'for Mia']],
  [{ search: 'EVERYONE' }, ['hello']],
])('%o leaves these rows', (filter, words) => expect(wordsOf(filter)).toEqual(words));

test('somebody new is named as soon as the name is known', () => {
  const feed = createFeed();
  const hired = event({ kind: 'agent.hired', agentId: 'a2', by: 'user' });
  // Log and tickets stay the same for both calls. Only the name function differs, and that alone
  // must make the feed write its rows again.
  const source = { origin: 0, log: growingList([hired]), tickets };
  expect(feed({ ...source, nameOf }, NOTHING)).toMatchObject([{ text: 'hired a2' }]);
  const known = namesOf([{ ...STARTER_SPECIALIST, id: 'a2', name: 'Noah' }]);
  expect(feed({ ...source, nameOf: known }, NOTHING)).toMatchObject([{ text: 'hired Noah' }]);
});

test('rows stay the same objects while the log grows, and older events come before them', () => {
  const feed = createFeed();
  const read = (log: ReturnType<typeof growingList<OfficeEvent>>) =>
    feed({ origin: 0, log, tickets, nameOf }, NOTHING);
  // The first growth copies the list, which belongs to someone else until then.
  const log = grow(growingList(story), moved('hq#T-1'));
  const before = read(log);
  // An unchanged log has to return the very same array, not just an equal one.
  expect(read(log)).toBe(before);
  const longer = read(grow(log, said('new', {})));
  // Growth may add rows but not rebuild earlier ones, hence the comparison by identity.
  expect(longer.slice(0, -1).every((row, index) => row === before[index])).toBe(true);

  // A separate list with an older event in front is read from its start. The ids match because the
  // story's events are the same, and the slice leaves out the move that only the grown log has.
  const older = read(growingList([said('older', {}), ...story]));
  expect(older.map(({ id }) => id)).toEqual([
    'm-older',
    ...before.slice(0, -1).map(({ id }) => id),
  ]);
});

test('a cleared conversation leaves the feed, and a long one keeps its newest rows', () => {
  const cleared = event({ kind: 'chat.cleared', agentId: 'a1' });
  const read = (events: OfficeEvent[]) =>
    createFeed()({ origin: 0, log: growingList(events), tickets, nameOf }, NOTHING);
  expect(read([...story, cleared]).map(({ id }) => id)).not.toContain('m-for Mia');
  // With 5 messages too many, those numbered 0 to 4 fall away and "m-5" becomes the first row.
  const many = Array.from({ length: MOST_FEED_ROWS + 5 }, (_, index) => said(`${index}`, {}));
  expect([read(many).length, read(many)[0]?.id]).toEqual([MOST_FEED_ROWS, 'm-5']);
});
