/*
 * Drives the composer in a browser with key presses, clicks and dispatched events, against a fake
 * bridge and a test chat that records its calls. `show` renders the thread and returns those calls
 * with the screen and the message field. A test then acts, waits for what becomes visible and
 * compares the calls. Drafts outlive a rendered thread, so the session's draft is cleared before
 * each test, and the bridge is installed anew. `bridge.answer` changes a single answer for the
 * test at hand.
 */
import { useEffect, useEffectEvent } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { registerTerminalRef } from '../../app/terminalRefs';
import { type FakeBridge, installFakeBridge } from '../../app/testing/fakeBridge';
import { changeChatDraft, clearChatDraft } from '../runtime/chatDrafts';
import { createTestChat, MODELS, SESSION, TestThread } from './testChat';

/**
 * The last path has a blank and Chinese characters, so that queries and references are tried with
 * more than plain ASCII names.
 */
const FILES = ['notes.md', 'src/tides.ts', 'src/潮汐 表.md'].map((relativePath) => ({
  path: `/code/tidebook/${relativePath}`,
  name: relativePath.split('/').at(-1),
  relativePath,
}));

/** It describes itself as the panes do, which React allows outside of rendering only. */
function Terminal() {
  const describe = useEffectEvent(() => ({ title: 'dev', cwd: '/code/tidebook' }));
  // The effect returns what `registerTerminalRef` returns, which React runs as the cleanup, so the
  // terminal is registered for as long as this component is mounted.
  useEffect(
    () =>
      registerTerminalRef('t1', {
        describe: () => describe(),
        take: () => ({ id: 't1', title: 'dev', cwd: '/code', blocks: [], tail: 'ready' }),
        paste: () => undefined,
      }),
    [],
  );
  return null;
}

let bridge: FakeBridge;
beforeEach(() => {
  clearChatDraft(SESSION.id);
  // `branchAtPath` answers by folder, so a chat that moves to `/copies/week` finds itself on
  // `week`. The remote branch is there to be filtered out by the chip.
  bridge = installFakeBridge({
    'providers.listConnectedModels': MODELS,
    'projectCache.getFileTree': FILES,
    'git.branchAtPath': (path: string) => ({ branch: path === '/copies/week' ? 'week' : 'main' }),
    'git.branches': { success: true, branches: { all: ['main', 'week', 'remotes/origin/main'] } },
  });
});

/**
 * The default chat is created on each call, so tests do not share their recorded calls. `calls` is
 * handed out before anything happens and fills up as the test goes on.
 */
async function show(
  props: Partial<Parameters<typeof TestThread>[0]> = {},
  test = createTestChat(),
) {
  const screen = await render(<TestThread chat={test.chat} {...props} />);
  const field = screen.getByRole('textbox', { name: 'Message' });
  return { ...test, screen, field };
}

test('the first text stores a new chat, and Enter sends it', async () => {
  const { calls, field } = await show({ stored: false });
  await userEvent.click(field);
  // Enter with Shift breaks the line, and Enter alone sends, so one message with two lines is
  // expected.
  await userEvent.keyboard('Water{Shift>}{Enter}{/Shift}the beans{Enter}');

  await expect.element(field).toHaveValue('');
  expect(calls).toMatchObject([['send', 'Water\nthe beans', { queue: true }]]);
});

test('while a turn runs, Enter queues the message and Control with Enter sends it at once', async () => {
  const { calls, screen, field } = await show({}, createTestChat({ isBusy: true }));
  await userEvent.click(field);
  // The first Enter empties the field, so `now` is a message of its own and not a continuation of
  // `later`.
  await userEvent.keyboard('later{Enter}now{Control>}{Enter}{/Control}');
  await screen.getByRole('button', { name: 'Stop response' }).click();

  expect(calls).toMatchObject([
    ['send', 'later', { queue: true }],
    ['send', 'now', { queue: false }],
    ['cancel'],
  ]);
});

test('files, terminals and a plan are chosen by keys, undone by keys, and go out with the message', async () => {
  const { calls, screen, field } = await show();
  await render(<Terminal />);
  await userEvent.click(field);
  // Choosing `/plan` brings its blank along, so `Mend` can follow at once.
  await userEvent.keyboard('/pl{Enter}Mend @潮');
  // Files arrive asynchronously, so Enter has to wait until there is a row to choose.
  await expect.element(screen.getByRole('option', { name: /潮汐 表.md/ })).toBeVisible();
  // Tab chooses a row just as Enter does. The chosen file leaves the text, which lets the next `@`
  // begin a new query.
  await userEvent.keyboard('{Enter}@dev{Tab}');
  await expect.element(screen.getByRole('status')).not.toBeInTheDocument();
  // File and terminal have gone from the text into the draft, while `/plan` stays in the field
  // until the message is sent.
  await expect.element(field).toHaveValue('/plan Mend ');
  await userEvent.keyboard('it{Enter}');

  // On sending, `/plan` turns into the mode and is cut from the text. The terminal's content
  // follows after an empty line, and the file goes out as a context path.
  expect(calls).toMatchObject([
    [
      'send',
      expect.stringMatching(/^Mend it\n\nContext from my terminal “dev”/),
      { mode: 'plan', contextPaths: ['src/潮汐 表.md'] },
    ],
  ]);
  // In the middle of a message this command puts its prompt into the text instead of running. A
  // single undo has to bring back what was typed.
  await userEvent.keyboard('see /rev{Enter}');
  await expect.element(field).toHaveValue('see Review my open changes ');
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.element(field).toHaveValue('see /rev');
});

test('a folder opens in the menu, and Escape closes it until the text changes', async () => {
  const { calls, screen, field } = await show();
  await userEvent.click(field);
  await userEvent.keyboard('@sr{Enter}');
  // A folder gets no blank behind it, so the query goes on and the menu lists what the folder
  // holds.
  await expect.element(field).toHaveValue('@src/');
  await expect.element(screen.getByRole('option', { name: /tides.ts/ })).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('listbox')).not.toBeInTheDocument();
  // With the menu closed, Enter sends the text as it stands instead of choosing a row.
  await userEvent.keyboard('{Enter}');
  expect(calls).toMatchObject([['send', '@src/', {}]]);
});

test('an attached terminal that has closed is nothing to send', async () => {
  // No terminal registers under this id, so its content cannot be taken when the message is sent.
  changeChatDraft(SESSION.id, { terminals: [{ id: 'gone', title: 'dev' }] });
  const { calls, screen } = await show();
  await screen.getByRole('button', { name: 'Send message' }).click();
  await expect
    .element(screen.getByRole('alert'))
    .toHaveTextContent('The attached terminal is no longer open, so there is nothing to send.');
  // The alert alone would not prove that the message was held back.
  expect(calls).toEqual([]);
});

test('a change that waits for an answer closes the composer, unless the chat has all permissions', async () => {
  // `as never` lets an action with nothing but its status pass the type check.
  const pending = createTestChat({
    messages: [
      {
        ...{ id: 'a', role: 'assistant', content: '', createdAt: 0 },
        requestedAction: { status: 'proposed' } as never,
      },
    ],
  });
  const { screen, field } = await show({}, pending);
  await expect
    .element(field)
    .toHaveAttribute('placeholder', 'Approve or reject the pending change first');
  await expect.element(field).toBeDisabled();
  // The question itself stays unanswered. Changing the permission is enough to open the field.
  await screen.getByRole('button', { name: 'Ask first' }).click();
  await screen.getByRole('menuitemcheckbox', { name: /Allow session/ }).click();
  await expect.element(field).toBeEnabled();
});

test('letters that nobody else hears go into the message, and the arrow up edits the last one', async () => {
  const edited: string[] = [];
  const { screen, field } = await show(
    { startEdit: (id, text) => edited.push(`${id}: ${text}`) },
    createTestChat({ messages: [{ id: 'u', role: 'user', content: 'Before', createdAt: 0 }] }),
  );
  await expect.element(field).toBeEnabled();
  // The branch chip is enabled once its list has arrived, so the composer has settled before the
  // keys come.
  await expect.element(screen.getByRole('combobox', { name: 'Branch: main' })).toBeEnabled();
  // Nothing was clicked before, so this key reaches the field without the field having been
  // focused by the test.
  await userEvent.keyboard('w');
  await expect.element(field).toHaveValue('w');
  // The arrow up starts an edit from an empty field, so the letter has to go first.
  await userEvent.keyboard('{Backspace}{ArrowUp}');
  expect(edited).toEqual(['u: Before']);
});

test('a branch has its own folder, and the chat moves there; a refusal is told', async () => {
  bridge.answer('git.chatBranch', {
    success: true,
    target: { branch: 'week', path: '/copies/week' },
  });
  const { screen } = await show();
  await screen.getByRole('combobox', { name: 'Branch: main' }).click();
  await screen.getByRole('option', { name: 'week' }).click();
  await expect.element(screen.getByRole('combobox', { name: 'Branch: week' })).toBeVisible();

  // Replaces the answer given above, so the same kind of click now meets a refusal.
  bridge.answer('git.chatBranch', { success: false, error: 'The branch is gone.' });
  await screen.getByRole('combobox', { name: 'Branch: week' }).click();
  await screen.getByRole('option', { name: 'main' }).click();
  await expect.element(screen.getByRole('alert')).toHaveTextContent('The branch is gone.');
});

/**
 * The path serves as the id, so two results for one path are the same attachment. `/shore.png`
 * gives the name `shore.png`.
 */
const image = (path: string) => ({
  outcome: 'attachment',
  attachment: {
    ...{ id: path, name: path.slice(1), path, mimeType: 'image/png', kind: 'image', size: 2048 },
    provenance: 'external',
  },
  dataUrl: 'data:,',
});

test('dropped images are attached once, project files become references, and refusals are counted', async () => {
  bridge.answer('fs.getPathForFile', '/shore.png');
  // The fake bridge gives these five results for a single dropped file, which covers a repeated
  // image, a project file and two refusals in one go.
  bridge.answer('fs.resolveAttachments', [
    image('/shore.png'),
    image('/shore.png'),
    { outcome: 'reference', path: 'src/tides.ts' },
    { outcome: 'refused', message: 'No image.' },
    { outcome: 'refused', message: 'Too large.' },
  ]);
  const { calls, screen, field } = await show();
  await expect.element(field).toBeEnabled();
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File(['x'], 'shore.png'));
  // The event has to bubble, because React listens at the root of its tree and not on the field.
  field.element().dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true }));

  // Of several refusals the first is told in full and the others are counted: two give `(+1
  // more)`.
  await expect.element(screen.getByRole('alert')).toHaveTextContent('No image. (+1 more)');
  await expect.element(screen.getByText('2 KB')).toBeVisible();
  await screen.getByRole('button', { name: 'Send message' }).click();
  // The text is empty, so attachments alone are enough to send. The image is expected once
  // although it was resolved twice.
  expect(calls).toMatchObject([
    ['send', '', { attachments: [image('/shore.png').attachment], contextPaths: ['src/tides.ts'] }],
  ]);
});

test('a pasted image is attached, and one that comes with a text is not', async () => {
  bridge.answer('fs.saveClipboardImage', { success: true, path: '/clip.png' });
  bridge.answer('fs.resolveAttachments', ({ paths }: { paths: string[] }) => paths.map(image));
  const { screen, field } = await show();
  await expect.element(field).toBeEnabled();
  function paste(text: string) {
    const clipboardData = new DataTransfer();
    // A copied table often comes as text and as a picture of itself, and then the text is what the
    // user wants.
    clipboardData.items.add(new File(['x'], 'image.png', { type: 'image/png' }));
    if (text) clipboardData.setData('text/plain', text);
    field.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  }
  paste('a table');
  paste('');
  await expect.element(screen.getByText('clip.png')).toBeVisible();
  // The paste with a text came first, so by the time the second image shows, a wrong save for the
  // first would have been counted too.
  expect(bridge.callsOf('fs.saveClipboardImage')).toHaveLength(1);
});

test('a very long text stands beside the message and goes out with it', async () => {
  const { calls, screen, field } = await show();
  await userEvent.click(field);
  // Thirteen characters, 100,000 times, make a text of 1.3 million characters.
  const log = 'All is well.\n'.repeat(100_000);
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', log);
  field.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  await expect.element(screen.getByText('Pasted text')).toBeVisible();
  await userEvent.keyboard('What is this?{Enter}');
  // The text goes out uncut, below the typed question and an empty line.
  expect(calls).toMatchObject([['send', `What is this?\n\n${log}`, {}]]);
});

test('the chat runs its own commands and says what they did', async () => {
  const { calls, screen, field } = await show();
  await userEvent.click(field);
  await userEvent.keyboard('/compact{Enter}');
  await expect.element(screen.getByText('Folded 12 earlier turns.')).toBeVisible();
  await userEvent.keyboard('/model{Enter}');
  await screen.getByRole('option', { name: /Sonnet/ }).click();
  await expect.element(screen.getByRole('combobox', { name: 'Model: Sonnet' })).toBeVisible();
  // `toEqual` with this one call shows that neither command was sent to the model as a message.
  expect(calls).toEqual([['compactNow']]);
});
