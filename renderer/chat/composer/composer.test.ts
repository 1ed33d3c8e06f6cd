/*
 * Pins down the composer's helpers by calling them directly with small made-up drafts, files and
 * messages. Small builders such as filesOf, image and message fill in the fields that a case does
 * not care about, and the tests share no changing state. Many expected values sit right at a
 * limit, so a changed limit, sort order or wording shows up here first.
 */
import { expect, test } from 'vitest';
import type { ChatMessageRecord } from '../chatMessage';
import type { DraftAttachment } from '../runtime/chatDrafts';
import { attachmentState, formatAttachmentSize, validateAttachment } from './attachments';
import { completionRows, completionTrigger, indexFiles, listFileCompletions } from './completions';
import { insertSpoken, stripPlanCommand } from './composerText';
import { estimateContextUse, formatTokenCount, measureThread } from './contextUse';
import { exportChatMarkdown } from './exportChatMarkdown';
import { menuRepeatDelay } from './useHeldArrows';

// `start` is the place of the "@" or "/" itself, not of the blank before it. The last row is
// longer than the part that is searched, so it also proves that the start is counted from the
// beginning of the whole draft.
test.each([
  ['see @src/ti', { kind: 'file', query: 'src/ti', start: 4 }],
  ['@"my notes', { kind: 'file', query: 'my notes', start: 0 }],
  ['@潮', { kind: 'file', query: '潮', start: 0 }],
  ['one\n/pl', { kind: 'command', query: 'pl', start: 4 }],
  ['robin@example', undefined],
  ['src/tides', undefined],
  ['/usr/bin', undefined],
  [`${'x'.repeat(5000)} @ti`, { kind: 'file', query: 'ti', start: 5001 }],
])('the caret after "%s" asks for %o', (text, trigger) => {
  const found = completionTrigger(text, text.length);
  if (trigger) expect(found).toEqual({ ...trigger, end: text.length });
  else expect(found).toBeUndefined();
});

// An empty string and undefined differ: "/plan" alone is a plan without a task, while undefined
// means that there is no command. The third row shows that blank lines collapse but the indent of
// the next line stays.
test.each([
  ['/plan', ''],
  ['/PLAN mend the chart', 'mend the chart'],
  ['\n/plan\nFirst.\n\n  Second.', 'First.\n  Second.'],
  ['mend the chart /plan ', 'mend the chart'],
  ['what does /plan do?', undefined],
  ['/planning', undefined],
])('the draft "%s" asks for a plan of %o', (draft, task) =>
  expect(stripPlanCommand(draft)).toBe(task),
);

const filesOf = (...paths: string[]) =>
  paths.map((path) => ({
    path: `/${path}`,
    name: path.split('/').at(-1) ?? '',
    relativePath: path,
  }));
/**
 * Keeps folders before files, so the expected lists check the order as well as the matches.
 */
const paths = (found: ReturnType<typeof listFileCompletions>) =>
  [...found.folders, ...found.files].map(({ path }) => path);

test('files are found by any part of their path, and a folder lists what it holds', () => {
  // The umlaut is stored here as a letter and a combining mark. The search has to find it by its
  // normalized form and still return the path as stored, since that is the spelling on disk.
  const index = indexFiles(
    filesOf('notes.md', 'src/tides.ts', 'src/chart/TideChart.tsx', 'docs/U\u0308bersicht.md'),
  );
  const find = (query: string) => paths(listFileCompletions(index, query));
  // "src/TI" lists only direct children, so TideChart.tsx one folder deeper is left out.
  // "chart/ti" names no folder at the top and falls back to a search in whole paths.
  expect({
    top: find(''),
    name: find('tide'),
    folder: find('src/'),
    inFolder: find('src/TI'),
    partOfPath: find('chart/ti'),
    umlaut: find('über'),
    nothing: find('beans'),
  }).toEqual({
    top: ['docs/', 'src/', 'notes.md'],
    name: ['src/chart/TideChart.tsx', 'src/tides.ts'],
    folder: ['src/chart/', 'src/tides.ts'],
    inFolder: ['src/tides.ts'],
    partOfPath: ['src/chart/TideChart.tsx'],
    umlaut: ['docs/U\u0308bersicht.md'],
    nothing: [],
  });
});

test('many folders leave room for the files, and those near the top are found first', () => {
  // All 41 files and 41 folders match "store", so each side gets five of the ten rows. "store/"
  // wins among the folders by its smaller depth, and "store/store.ts" among the files by its name,
  // as the others match only through a folder.
  const many = Array.from({ length: 40 }, (_, n) => `packages/p${n}/store/index.ts`);
  const found = listFileCompletions(indexFiles(filesOf(...many, 'store/store.ts')), 'store');
  expect(found.folders.map(({ path }) => path)).toContain('store/');
  expect(found.files.map(({ path }) => path)).toContain('store/store.ts');
  expect(found.folders.length + found.files.length).toBe(10);
});

test('terminals and the changed files stand before the files, twelve rows in all', () => {
  // Six terminals are cut to four and thirty files to ten. With the diff row that makes 15, and
  // the limit of twelve leaves seven files.
  const index = indexFiles(filesOf(...Array.from({ length: 30 }, (_, n) => `f${n}.ts`)));
  const terminals = [1, 2, 3, 4, 5, 6].map((n) => ({
    id: `${n}`,
    title: `dev ${n}`,
    cwd: '/code',
  }));
  const rows = completionRows({ kind: 'file', query: '' }, { index, changes: [], terminals });
  expect(rows.map(({ kind }) => kind)).toEqual([
    ...Array(4).fill('terminal'),
    'source',
    ...Array(7).fill('file'),
  ]);
});

test('changed files are named with what happened to them, and blanks are quoted', () => {
  // Given in the wrong order on purpose, as the rows must come sorted by path. The blank
  // working_dir of the first makes the index letter "M" count.
  const changes = [
    { path: 'src/b.ts', index: 'M', working_dir: ' ' },
    { path: 'a file.md', index: '?', working_dir: '?' },
  ];
  const rows = completionRows(
    { kind: 'file', query: 'diff' },
    { index: undefined, changes, terminals: [] },
  );
  expect(rows.map(({ description, insertText }) => [description, insertText])).toEqual([
    ['untracked · a file.md', '@"a file.md"'],
    ['modified · src/b.ts', '@src/b.ts'],
  ]);
});

// Halfway through the 2.2 s the delay is halfway too: 155 lies in the middle of 240 and 70. After
// that it stays at 70.
test('a held arrow moves every 240 ms at first, and every 70 ms after 2.2 s', () =>
  expect([0, 1100, 2200, 9000].map(menuRepeatDelay)).toEqual([240, 155, 70, 70]));

test('spoken words stand apart from the words around them', () => {
  // The caret stands right after the spoken word, before the added blank: 3 for "see", 1 for the
  // blank and 3 for "now" make 7.
  expect(insertSpoken('seethat', { start: 3, end: 3 }, 'now')).toEqual({
    value: 'see now that',
    caret: 7,
  });
  expect(insertSpoken('', { start: 0, end: 0 }, 'now')).toEqual({ value: 'now', caret: 3 });
});

const MIB = 1024 * 1024;
// The first row is exactly at the limit of 10 MiB and passes; one byte more is refused. The row
// without a size shows that the type is checked even then. In the last row the file itself is
// fine, so only the provider can be the reason.
test.each([
  [{ name: 'photo.PNG', mimeType: 'image/png', size: 10 * MIB }, 'anthropic', undefined],
  [{ name: '.png', mimeType: 'image/png' }, 'anthropic', 'type-mismatch'],
  [{ name: 'a.jpg', mimeType: 'image/png' }, 'anthropic', 'type-mismatch'],
  [{ name: 'a.png', mimeType: 'image/png', size: 0 }, 'anthropic', 'empty'],
  [{ name: 'a.png', mimeType: 'image/png', size: 10 * MIB + 1 }, 'anthropic', 'too-large'],
  [{ name: 'a.png', mimeType: 'image/png', size: 9 }, 'cursor', 'provider-unsupported'],
])('%o for %s: %s', (attachment, providerId, reason) => {
  const check = validateAttachment(attachment, providerId);
  expect(check.ok ? undefined : check.reason).toBe(reason);
});

test('a message takes four images and 30 MB; what is still being read does not count', () => {
  const image = (id: number, size: number): DraftAttachment => ({
    ...{ id: `${id}`, name: `${id}.png`, path: `/${id}.png`, mimeType: 'image/png', kind: 'image' },
    ...{ size, provenance: 'external', status: 'ready', previewUrl: '' },
  });
  // Each size becomes a ready image, with its position as id and name.
  const state = (sizes: readonly number[], more: readonly DraftAttachment[] = []) =>
    attachmentState([...sizes.map((size, id) => image(id, size)), ...more], 'anthropic');
  const reading = { status: 'reading', id: 'r', name: 'r.png' } as const;
  // Each case breaks one rule alone: five tiny images exceed only the count, and four of 8 MiB
  // only the total. In the third, a fifth file still being read leaves the count at four. In the
  // last, both limits hold, so the error of the failed file comes through.
  expect([
    state([1, 1, 1, 1, 1]).blockingMessage,
    state([8, 8, 8, 8].map((size) => size * MIB)).blockingMessage,
    state([1, 1, 1, 1], [reading]),
    state([1], [{ ...reading, status: 'failed', error: 'It is gone.' }]).blockingMessage,
  ]).toMatchObject([
    'You can attach up to 4 images to one message.',
    'Attachments can use at most 30.0 MB per message.',
    { pending: true, blockingMessage: undefined },
    'It is gone.',
  ]);
  expect([1023, 2048, 1.5 * MIB].map(formatAttachmentSize)).toEqual(['1023 B', '2 KB', '1.5 MB']);
});

/**
 * Each message gets its own random id, so a summary can only match one whose id a test has set.
 */
const message = (fields: Partial<ChatMessageRecord>): ChatMessageRecord => ({
  ...{ id: crypto.randomUUID(), role: 'user', content: '', createdAt: 0 },
  ...fields,
});

test('the context is what the provider has counted, and an estimate of what came since', () => {
  // 900 tokens for 1000 characters would be 0.9 per character, which is held down to 0.5. The
  // reply is empty, so nothing is added to the 900 reported.
  const thread = [
    message({ content: 'x'.repeat(400) }),
    message({ role: 'assistant', usage: { inputTokens: 900 }, promptChars: 1000 }),
  ];
  const model = { providerId: 'anthropic', modelId: 'opus', contextWindow: undefined };
  const use = (messages: readonly ChatMessageRecord[], chars = 0) =>
    estimateContextUse(model, measureThread(messages, undefined), { chars, hasImages: false });

  expect(use(thread)).toMatchObject({ source: 'reported', used: 900, isApproximate: false });
  // One token for two characters at most, whatever was measured.
  expect(use(thread, 100)).toMatchObject({ draft: 50, used: 950, isApproximate: true });
  // Without any measurement the usual rate applies: 400 characters × 0.25 are 100 tokens, and a
  // ratio of 0.0005 means a window of 200,000.
  expect(use(thread.slice(0, 1))).toMatchObject({ source: 'estimated', used: 100, ratio: 0.0005 });
  expect(use([])).toMatchObject({ source: 'none', used: 0 });
  expect([999, 1500, 12_000, 1_250_000].map(formatTokenCount)).toEqual([
    '999',
    '1.5k',
    '12k',
    '1.3M',
  ]);
});

test('after a summary, only what it does not cover is counted', () => {
  const messages = [message({ id: 'old', content: 'x'.repeat(9000) }), message({ content: 'new' })];
  const summary = { text: 'short', coversUntilMessageId: 'old', foldedCount: 1, createdAt: 0 };
  // The 9000 characters of the covered message are gone; 5 for the summary, 1 for the separator
  // and 3 for "new" remain.
  expect(measureThread(messages, summary).threadChars).toBe('short new'.length);
});

test('a chat is exported as Markdown with its files and its failures', () => {
  // The blank title becomes "Chat", and the hidden and the empty message leave no trace. Of the
  // error only the first line is expected.
  const text = exportChatMarkdown(' ', [
    message({ content: ' Mend it ', contextPaths: ['src/tides.ts'] }),
    message({ content: 'secret', hidden: true }),
    message({}),
    message({
      role: 'assistant',
      error: 'The model stopped.\nStack',
      changed: [{ path: 'a.ts', added: 3, removed: 1 }],
    }),
  ]);
  // The times differ from run to run, so the rest of each heading after the dot is replaced before
  // comparing.
  expect(text.replace(/· .*/g, '· time')).toBe(
    [
      ...['# Chat', '', '## You · time', '', 'Mend it', '', 'Referenced:', '- `src/tides.ts`', ''],
      ...['## Assistant · time', '', '> Failed: The model stopped.', ''],
      ...['Changed:', '- `a.ts` (+3 −1)', ''],
    ].join('\n'),
  );
});
