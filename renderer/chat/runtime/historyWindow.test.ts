/*
 * Checks how a chat thread is cut down to what one model request may carry. The cases follow the
 * data: `openHistory` drops messages and applies the summary, `splitFold` chooses what is folded,
 * and `requestMessages` builds the entries. File references and the reuse of a provider's session
 * are tried on their own. Small builders number the messages, so a result can be recognised by its
 * ids or texts.
 */
import type { ChatSummary } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import type { ChatMessageRecord } from '../chatMessage';
import {
  openHistory,
  requestMessages,
  reusableCliSession,
  splitFold,
  withContextPaths,
} from './historyWindow';

const message = (
  id: number | string,
  rest: Partial<ChatMessageRecord> = {},
): ChatMessageRecord => ({
  ...{ id: `${id}`, role: 'user', content: `text ${id}`, createdAt: 1 },
  ...rest,
});
const thread = (count: number, content?: string) =>
  Array.from({ length: count }, (_, index) => message(index, content ? { content } : {}));
const summaryUntil = (coversUntilMessageId: string, text = 'Earlier.'): ChatSummary => ({
  ...{ text, coversUntilMessageId, foldedCount: 3, createdAt: 1 },
});
/** 100 tokens. */
const LONG = 'x'.repeat(400);

// A settled action is dropped before the end of the summary is looked up. A summary that ends at
// 'done' therefore finds no match: it is not used, and message '1' is open again.
test('empty messages and settled actions are left out, and a summary covers what is before its end', () => {
  const action = { requestId: 'r', kind: 'delete', targetPath: 'a', summary: '' } as const;
  const all = [
    message(1),
    message('empty', { content: '  ' }),
    message('picture', { content: '', contextPaths: ['a.md'] }),
    message('done', { role: 'assistant', requestedAction: { ...action, status: 'executed' } }),
    message('open', { role: 'assistant', requestedAction: { ...action, status: 'proposed' } }),
    message('hidden', { hidden: true }),
  ];
  const ids = (until: string) => openHistory(all, summaryUntil(until)).open.map(({ id }) => id);
  expect(ids('1')).toEqual(['picture', 'open', 'hidden']);
  expect(ids('done')).toEqual(['1', 'picture', 'open', 'hidden']);
  expect(openHistory(all, summaryUntil('done')).summary).toBeUndefined();
});

// Each message counts 100 tokens, and 0.6 of the window may be used. For ten messages, a window of
// 1667 allows 1000.2 and folds none; 1500 allows 900 and folds one. The summary of 800 characters
// takes 200 of those 900, so three are folded. A window of 10 allows 6 tokens, yet the newest six
// messages stay.
test.each([
  ['without a known window', 50, undefined, undefined, 0],
  ['six messages, whatever their size', 6, 10, undefined, 0],
  ['what fits into the share of the window', 10, 1667, undefined, 0],
  ['the oldest ones beyond it', 10, 1500, undefined, 1],
  ['all but six, when even those are too large', 10, 10, undefined, 4],
  ['more, when a summary takes a part', 10, 1500, summaryUntil('0', LONG.repeat(2)), 3],
])('of a long thread are folded: %s', (_name, count, window, summary, folded) => {
  const split = splitFold({ summary, open: thread(count, LONG) }, window);
  expect(split.folded.map(({ id }) => id)).toEqual(thread(folded).map(({ id }) => id));
  expect(split.folded.length + split.kept.length).toBe(count);
});

// The note and the summary take entries of their own. Of 101 messages, 99 go out beside the note,
// so two are missing, not one. Of 150 with a summary, 98 fit beside both, and 52 are missing.
test.each([
  [100, undefined, ['text 0']],
  [
    101,
    undefined,
    ['(2 earlier messages were left out of this request to fit the history limit.)', 'text 2'],
  ],
  [
    150,
    undefined,
    ['(51 earlier messages were left out of this request to fit the history limit.)', 'text 51'],
  ],
  [
    150,
    summaryUntil('x'),
    [
      'Summary of this conversation so far:\n\nEarlier.',
      '(52 earlier messages were left out of this request to fit the history limit.)',
      'text 52',
    ],
  ],
])('a request for %i messages has at most 100 entries, and says so', (count, summary, begins) => {
  const entries = requestMessages({ summary, open: thread(count) });
  expect(entries).toHaveLength(100);
  expect(entries.slice(0, begins.length).map(({ content }) => content)).toEqual(begins);
});

// Message 2 is newer and gets all its five pictures; message 1 gets the three that remain of
// eight.
test('the newest messages get their pictures first, eight in all', () => {
  const attachments = Array.from({ length: 5 }, (_, index) => ({
    ...{ id: `${index}`, name: 'a.png', path: '/a.png', mimeType: 'image/png', size: 1 },
    ...{ kind: 'image' as const, provenance: 'project' as const },
  }));
  const open = [message(1, { attachments }), message(2, { attachments }), message(3)];
  const sent = requestMessages({ summary: undefined, open });
  expect(sent.map((entry) => entry.attachments?.length)).toEqual([3, 5, undefined]);
});

// Paths are trimmed before repeats are removed, so ' a.md' and 'a.md' give one entry.
test.each([
  ['Look', [' a.md', '', 'a.md'], 'Look\n\nSelected files'],
  ['', ['a.md'], 'Selected files'],
  ['Look', [' '], 'Look'],
])('"%s" with the files %j is sent as "%s…"', (text, paths, begins) => {
  const sent = withContextPaths(text, paths);
  expect(sent.startsWith(begins)).toBe(true);
  expect(sent.match(/- @a\.md/g)?.length ?? 0).toBe(begins.includes('Selected') ? 1 : 0);
});

// Each row after the first changes one thing, in the new turn or in the last reply, that must end
// the reuse.
test.each([
  ['is continued after its own last turn', {}, {}, 'cli'],
  ['not after another turn', {}, { requestId: 'other' }, undefined],
  ['not after a failure', {}, { error: 'No answer' }, undefined],
  ['not with another model', { modelId: 'small' }, {}, undefined],
  ['not in another folder', { cwd: '/copy' }, {}, undefined],
])("the provider's conversation %s", (_name, turn, last, id) => {
  const model = { providerId: 'anthropic', modelId: 'large' };
  const session = { id: 'cli', ...model, worktreePath: '/garden', afterRequestId: 'r' };
  const before = [message(1), message('reply', { role: 'assistant', requestId: 'r', ...last })];
  expect(reusableCliSession(session, { ...model, cwd: '/garden', ...turn }, before)).toBe(id);
});
