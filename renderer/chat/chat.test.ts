/*
 * Checks the text rules of the composer, the chat drafts and the questions asked of a thread's
 * messages by calling their functions directly, with nothing rendered. Drafts are kept in
 * `localStorage`, so a map stands in for it, emptied before each test and taken out of the globals
 * at the end. Most rules are tables of input and expected outcome. Where a caret matters, it is
 * drawn as `|` into the text, so that one string comparison covers both value and position.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import {
  gitStatusWord,
  insertCompletion,
  matchingSlashCommands,
  parseFileQuery,
  parseSlashCommand,
  removeCompletion,
  startsTyping,
} from './composer/composerText';
import { changeChatDraft, chatDraft, clearChatDraft } from './runtime/chatDrafts';
import { findPendingApproval, otherModelLabel, showsInlineApproval } from './thread/chatMessages';

const stored = new Map<string, string>();
beforeEach(() => {
  stored.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
    removeItem: (key: string) => stored.delete(key),
  });
});
afterAll(() => {
  vi.unstubAllGlobals();
});

// Fake timers go on before the first change, so that the delayed write to storage can be run by
// hand.
test('a draft is shared by all who ask, after a reload its text is left, and blanks are no draft', () => {
  vi.useFakeTimers();
  const draft = chatDraft('a');
  changeChatDraft('a', { text: ' beans ', references: ['src/beans.ts'] });
  // A change is a patch: text and references from the call before survive it.
  changeChatDraft('a', { terminals: [] });
  expect(draft.snapshot()).toMatchObject({ text: ' beans ', references: ['src/beans.ts'] });
  vi.runAllTimers();
  // The references are not written to storage, and the text keeps its outer blanks.
  expect([...stored]).toEqual([['brenvik.chatDraft.a', ' beans ']]);
  changeChatDraft('a', { text: '  ' });
  vi.runAllTimers();
  expect(stored.size).toBe(0);
  vi.useRealTimers();

  stored.set('brenvik.chatDraft.b', 'from before the reload');
  expect(chatDraft('b').snapshot().text).toBe('from before the reload');
  clearChatDraft('b');
  expect(chatDraft('b').snapshot().text).toBe('');
});

// Case and outer blanks do not matter, but a further word does, so `/clear now` stays a message.
// `/constructor` guards against a lookup that finds names inherited from `Object.prototype`.
test.each([
  [' /New ', 'clear'],
  ['/export', 'export'],
  ['/clear now', undefined],
  ['/plan', undefined],
  ['/constructor', undefined],
])('the draft "%s" is the command %s', (draft, command) =>
  expect(parseSlashCommand(draft)).toBe(command),
);

test('commands are found by their name or by what they do', () => {
  expect(matchingSlashCommands('pl').map(({ id }) => id)).toEqual(['plan', 'explain']);
  // The empty query matches the whole list, so this number changes with each command added or
  // removed.
  expect(matchingSlashCommands('')).toHaveLength(9);
});

test.each([
  [
    'a completion brings its blank',
    insertCompletion('see @no', { start: 4, end: 7 }, '@notes.md'),
    'see @notes.md |',
  ],
  [
    'a blank that is there is enough',
    insertCompletion('@no now', { start: 0, end: 3 }, '@notes.md'),
    '@notes.md| now',
  ],
  ['a folder goes on', insertCompletion('@s', { start: 0, end: 2 }, '@src/', false), '@src/|'],
  [
    'what is taken out leaves one blank',
    removeCompletion('see  @no  now', { start: 5, end: 8 }),
    'see |now',
  ],
  ['at the start it leaves none', removeCompletion('@no now', { start: 0, end: 3 }), '|now'],
])('%s', (_name, { value, caret }, text) =>
  expect(`${value.slice(0, caret)}|${value.slice(caret)}`).toBe(text),
);

// `different` begins with `diff` too, but without the colon it is an ordinary file query.
test.each([
  ['/src', 'project', 'src'],
  ['diff', 'diff', ''],
  ['diff:tides', 'diff', 'tides'],
  ['different', 'project', 'different'],
])('"@%s" looks in the %s for "%s"', (text, source, query) =>
  expect(parseFileQuery(text)).toEqual({ source, query }),
);

// A deletion in the working folder wins over a modification in the index, as `MD` shows.
test.each([
  ['R', ' ', 'renamed'],
  [' ', '?', 'untracked'],
  ['M', 'D', 'deleted'],
  ['C', ' ', 'changed'],
])('git writes "%s%s" for a file that is %s', (index, working_dir, word) =>
  expect(gitStatusWord({ index, working_dir })).toBe(word),
);

test('letters of any script begin a message, keys of the app do not', () => {
  const press = (key: string, rest = {}) =>
    startsTyping({
      key,
      defaultPrevented: false,
      isComposing: false,
      metaKey: false,
      ctrlKey: false,
      altKey: false,
      ...rest,
    });
  expect([
    press('ж'),
    press('@'),
    press('Enter'),
    press('7'),
    press('v', { ctrlKey: true }),
  ]).toEqual([true, true, false, false, false]);
});

// `done` is skipped as already approved, then `open` is met before the older `failed`. `toBe` asks
// for that very object, not for an equal one.
test('the latest open question is shown, and a trusted chat asks only after a failure', () => {
  const open = { role: 'assistant', proposal: { files: ['a'] } };
  const done = { ...open, approved: true };
  const failed = { ...open, error: 'The file has changed.' };
  expect(findPendingApproval([failed, open, done])).toBe(open);
  expect([
    showsInlineApproval('ask-before-change', open),
    showsInlineApproval('allow-session', open),
    showsInlineApproval('allow-session', failed),
    showsInlineApproval('ask-before-change', undefined),
  ]).toEqual([true, false, true, false]);
});

// The model has the same id in both calls, so the second one shows that another provider alone is
// enough for the label.
test('a reply names its model only when the chat uses another one now', () => {
  const reply = { role: 'assistant', providerId: 'anthropic', modelId: 'large' };
  expect(otherModelLabel(reply, { providerId: 'anthropic', modelId: 'large' })).toBeUndefined();
  expect(otherModelLabel(reply, { providerId: 'openai', modelId: 'large' })).toBe(
    'anthropic · large',
  );
});
