/*
 * Checks the functions that keep a project's chat list: grouping, titles, repair, branching,
 * saving in batches, joining changes from elsewhere, and search. Each test builds plain records
 * with the two helpers below, passes them through one function or two, and compares the result. No
 * state is shared between tests. Several checks use toBe instead of toEqual, because an unchanged
 * list or record must come back as the same object: what has to be saved is found by identity.
 */
import type { ChatSessionRecord } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import type { ChatMessageRecord } from '../chatMessage';
import { joinJournal } from './joinJournal';
import { joinRemoteChanges } from './remoteChanges';
import { batchSessionChanges } from './saveSessions';
import { searchSessions } from './searchSessions';
import {
  branchOf,
  chatTitleFrom,
  cleanSessions,
  groupSessionsByDate,
  latestSession,
  withMessages,
} from './sessionList';

const DAY = 24 * 60 * 60 * 1000;
/**
 * Later spreads win, so a test names only the fields it is about. The default title is the one
 * that withMessages may replace, and updatedAt is 1, so any later message time moves it forward.
 */
const chat = (id: string, fields: Partial<ChatSessionRecord> = {}): ChatSessionRecord => ({
  ...{ id, title: 'New chat', providerId: '', modelId: '', worktreePath: '/p' },
  ...{ permissionMode: 'ask-before-change', messages: [], createdAt: 1, updatedAt: 1 },
  ...fields,
});
/**
 * The time 5 lies above the updatedAt of 1 that a fresh chat has, which lets a test see the chat
 * take over the time of its last message.
 */
const said = (
  id: string,
  content: string,
  fields: Partial<ChatMessageRecord> = {},
): ChatMessageRecord => ({ id, role: 'user', content, createdAt: 5, ...fields });

test('chats are grouped by pin and by day, and the archived ones are in no group', () => {
  // The month counts from 0, so 4 is May. Both times are local, as is the midnight that
  // groupSessionsByDate works out with setHours.
  const now = new Date(2026, 4, 20, 15).getTime();
  const midnight = new Date(2026, 4, 20).getTime();
  const groups = groupSessionsByDate(
    [
      chat('week', { updatedAt: midnight }),
      chat('old', { updatedAt: midnight - 7 * DAY }),
      chat('today', { updatedAt: now }),
      chat('pin', { pinnedAt: 3, updatedAt: 0 }),
      chat('later pin', { pinnedAt: 4, updatedAt: 0 }),
      chat('gone', { archivedAt: 9 }),
    ],
    now,
  );
  // Both limits are hit exactly. A chat changed at midnight itself is not after it, so it falls
  // under the previous 7 days with a distance of 0. One that is exactly 7 days older is no longer
  // below the limit and counts as old. Pins ignore updatedAt, and the pin at 4 comes before the
  // pin at 3.
  expect(groups.map(({ label, sessions }) => [label, ...sessions.map(({ id }) => id)])).toEqual([
    ['Pinned', 'later pin', 'pin'],
    ['Today', 'today'],
    ['Previous 7 days', 'week'],
    ['Older', 'old'],
  ]);
});

test('the latest chat that is not archived takes the place of one that left the list', () => {
  // The archived chat has the highest updatedAt, so 'b' can win only if archived chats are left
  // out before sorting.
  const all = [chat('a'), chat('b', { updatedAt: 9 }), chat('c', { updatedAt: 99, archivedAt: 1 })];
  expect(latestSession(all)).toBe('b');
  expect(latestSession([chat('c', { archivedAt: 1 })])).toBeNull();
});

test.each([
  ['\n  Water the beans  \nand more', 'Water the beans'],
  ['', 'New chat'],
  ['x'.repeat(60), `${'x'.repeat(47)}…`],
])('a text gives its chat a title: %j', (text, title) => expect(chatTitleFrom(text)).toBe(title));

test('a stored thread names its chat once, and the same thread changes nothing', () => {
  const named = withMessages(chat('a'), [said('1', 'Hello')]);
  expect(named).toMatchObject({ title: 'Hello', updatedAt: 5 });
  // The message is a new object with equal content, so identity alone would report a change. The
  // comparison as JSON finds it equal, and the chat comes back untouched.
  expect(withMessages(named, [said('1', 'Hello')])).toBe(named);
  expect(withMessages({ ...named, title: 'Mine' }, [said('1', 'Other')]).title).toBe('Mine');
  // The text is blank, so the title comes from the presence of an attachment. Only the length of
  // the list is read, which is why an empty object will do.
  const image = said('1', ' ', { attachments: [{}] as never });
  expect(withMessages(chat('a'), [image]).title).toBe('Image');
});

test('what is no time is removed from stored chats, and deleted ones are dropped', () => {
  const fine = [chat('a', { pinnedAt: 4 })];
  expect(cleanSessions(fine)).toBe(fine);
  // NaN and 0 are both no valid time, so both fields go and a plain chat is left. The second chat
  // has a valid deletedAt and is dropped whole.
  const odd = [chat('a', { pinnedAt: Number.NaN, archivedAt: 0 }), chat('b', { deletedAt: 7 })];
  expect(cleanSessions(odd)).toEqual([chat('a')]);
  // Each odd field has its own repair: the title falls back to the default, the time becomes 0,
  // and the null message is left out while the sound one stays.
  const broken = {
    ...chat('a'),
    title: { a: 1 },
    updatedAt: 'now',
    messages: [null, said('1', 'Hi')],
  };
  expect(cleanSessions([broken as never])).toEqual([
    chat('a', { updatedAt: 0, messages: [said('1', 'Hi')] }),
  ]);
});

test('a branch ends at its message and leaves behind what waited for an answer', () => {
  const plan = [{ title: 'Dig', status: 'pending' as const }];
  const source = chat('a', {
    pinnedAt: 3,
    messages: [
      said('1', 'Dig'),
      said('2', 'Plan', { plan, planState: 'paused', proposal: { files: [], patch: '' } }),
      said('3', 'later'),
    ],
  });
  // The branch includes the message it is named after, so '1' and '2' are copied and '3' is not.
  const branch = branchOf(source, '2', 'b', 10);
  expect(branch).toMatchObject({ id: 'b', parentSessionId: 'a', branchedFromMessageId: '2' });
  expect(branch).not.toHaveProperty('pinnedAt');
  // The proposal is gone, but the plan stays readable with its steps as they were. Only its state
  // turns from 'paused' to 'discarded'.
  expect(branch?.messages).toEqual([
    said('1', 'Dig'),
    said('2', 'Plan', { plan, planState: 'discarded' }),
  ]);
  expect(branchOf(source, 'none', 'b', 10)).toBeUndefined();
});

test('a save is cut by the number of changes and by their size', () => {
  const large = [chat('a', { title: 'x'.repeat(300) }), chat('b', { title: 'x'.repeat(300) })];
  // Three removals and two chats make five changes. With at most 2 in a batch they are cut into 2,
  // 2 and 1, removals first.
  const batches = batchSessionChanges(
    { upsert: large, remove: ['1', '2', '3'] },
    { most: 2, bytes: 500 },
  );
  expect(batches.map(({ upsert, remove }) => [remove.length, upsert.length])).toEqual([
    [2, 0],
    [1, 1],
    [0, 1],
  ]);
});

test('changes of another window come in, but never over unsaved work of this one', () => {
  const [kept, edited, removed] = [chat('kept'), chat('edited'), chat('removed')];
  const mine = { ...edited, title: 'mine' };
  // The map holds what was last saved. 'edited' differs from it by identity, and 'deleted here' is
  // in it but no longer in the list, so both stand for unsaved work.
  const saved = new Map([kept, edited, removed, chat('deleted here')].map((it) => [it.id, it]));
  const loaded = ['kept', 'edited', 'deleted here', 'new'].map((id) => chat(id, { title: 'X' }));
  const joined = joinRemoteChanges(
    [kept, mine, removed],
    saved,
    new Map(loaded.map((session) => [session.id, session])),
    { upserted: ['kept', 'edited', 'deleted here', 'new'], removed: ['removed'] },
  );
  expect(joined.sessions.map(({ id, title }) => `${id}: ${title}`)).toEqual([
    'new: X',
    'kept: X',
    'edited: mine',
  ]);
  expect(joined.saved.has('removed')).toBe(false);
});

test('turns that ended unseen complete their replies, or are added once', () => {
  const reply = said('1', 'Done', { role: 'assistant', requestId: 'r1' });
  const proposal = { files: [], patch: 'p' };
  // The entries are out of order on purpose: 'r2' settled at 7 and must come before 'r3' at 9.
  // 'r4' has only blank text and no error, so no reply is expected for it.
  const entries = [
    { requestId: 'r1', content: 'Done', settledAt: 8, proposal },
    { requestId: 'r3', content: 'Late', settledAt: 9 },
    { requestId: 'r2', content: '', settledAt: 7, error: 'No', errorKind: 'timeout' as const },
    { requestId: 'r4', content: ' ', settledAt: 9 },
  ];
  const joined = joinJournal([reply], entries);
  expect(joined).toMatchObject([
    { id: '1', proposal },
    { id: 'r2', error: 'No', errorKind: 'timeout' },
    { id: 'r3', content: 'Late' },
  ]);
  // Joining the same entries again must return the very same thread, or each reading of the
  // journal would look like a change.
  expect(joinJournal(joined, entries)).toBe(joined);
});

test('chats are found by their title first, then by what was said', () => {
  // This chat is the newer one, 9 against 1, so the order shows that a title match outranks time.
  // The repeated word puts the match far into the text, which makes the snippet start with an
  // ellipsis.
  const told = chat('told', {
    updatedAt: 9,
    messages: [said('1', `Do you know the ${'very '.repeat(20)}old (beans)?`)],
  });
  const found = searchSessions([chat('titled', { title: 'Old (Beans)' }), told], ' (beans) ');
  expect(found.map(({ session }) => session.id)).toEqual(['titled', 'told']);
  expect(found[1]?.snippet).toMatch(/^….*old \(beans\)\?$/);
});
