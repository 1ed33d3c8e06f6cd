/*
 * Mounts the whole panel in a browser on a fake bridge, plays the user with keyboard, pointer and
 * drops, and plays the host by emitting events. The checks look at the screen as well as at the
 * calls that reached the bridge. Where an event makes the panel read the chat state again, the
 * test first sets that state with `answer` and then emits, since the other order could deliver the
 * old state. The voice call store belongs to its module and not to a panel, so it is put back
 * after each test.
 */
import '../../app/look/index.css';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { type FakeAnswers, installFakeBridge } from '../../app/testing/fakeBridge';
import { voiceCall } from '../voice/voiceCall';
import { AssistantPanel } from './AssistantPanel';

const EMPTY = { messages: [], partial: '', running: false };
/**
 * Read while the module loads, before a test touches the store. If it were not restored, the
 * active call or the microphone error of one test would show in the panel of the next.
 */
const silence = voiceCall.snapshot();
afterEach(() => voiceCall.set(silence));

/**
 * The answers of a test are spread last, so they replace the defaults of the same name. The box is
 * held to 400 by 600 pixels, which hundreds of event rows cannot fit into, so the checks of what
 * is in view mean something.
 */
async function openPanel(answers: FakeAnswers = {}) {
  const fake = installFakeBridge({
    'assistant.chatState': EMPTY,
    'assistant.ask': { success: true },
    ...answers,
  });
  const page = await render(
    <div style={{ display: 'flex', height: 600, width: 400 }}>
      <AssistantPanel projectPath="/code/garden" onClose={() => undefined} />
    </div>,
  );
  const emit = (event: object) => fake.emit('assistant.onChatEvent', event);
  return {
    ...fake,
    fake,
    page,
    emit,
    field: page.getByRole('textbox', { name: 'Ask the assistant' }),
  };
}
/**
 * The tool is the same each time, so the tests tell cards apart by id and task.
 */
const proposal = (id: string, task: string) => ({
  kind: 'action',
  action: { id, task, tool: 'run_command' },
});

test('a question is sent with Enter, and the answer takes its place in the stream', async () => {
  const { page, emit, callsOf, field, answer } = await openPanel();
  // The keyboard calls type into whatever has the focus, so the panel must have moved it to the
  // field first.
  await expect.element(field).toHaveFocus();
  // Shift with Enter breaks the line and Enter alone sends, which gives one question of two lines.
  await userEvent.keyboard('What{Shift>}{Enter}{/Shift}runs?{Enter}');
  expect(callsOf('assistant.ask')).toEqual([['What\nruns?', '/code/garden', []]]);
  await expect.element(page.getByText('Thinking')).toBeVisible();

  emit({ kind: 'text', text: 'The **server**' });
  await expect.element(page.getByText('server')).toBeVisible();
  // The element is taken while the answer is still being streamed, to be compared with the one
  // that holds the finished message.
  const shown = page.getByText('server').element().closest('.prose');
  const messages = [
    { role: 'user', content: 'What\nruns?', at: 1 },
    { role: 'assistant', content: 'The **server** runs.', at: 2 },
  ];
  answer('assistant.chatState', { ...EMPTY, messages });
  emit({ kind: 'done' });
  await expect.element(page.getByText('runs.')).toBeVisible();
  // Another element would flash, and lose what the user has selected.
  expect(page.getByText('runs.').element().closest('.prose')).toBe(shown);
});

test('an act runs only when its own button is pressed, and its whole text can be seen', async () => {
  const asked = { ...EMPTY, messages: [{ role: 'user', content: 'Clean up', at: 1 }] };
  const { page, emit, callsOf, field, answer } = await openPanel({ 'assistant.chatState': asked });
  await expect.element(page.getByText('Clean up')).toBeVisible();
  // U+202E turns the direction of the letters after it and U+202C ends that, so a plain rendering
  // would show "/emoh" backwards. The card has to spell both marks out.
  const hostile = proposal('a', 'rm -rf \u202e/emoh\u202c');
  emit(hostile);
  emit(proposal('b', 'ls'));
  await expect.element(page.getByText('rm -rf U+202E/emohU+202C')).toBeVisible();
  // Enter pressed while cards are waiting must not count as consent to one of them.
  await userEvent.keyboard('{Enter}{Enter}');
  expect(callsOf('assistant.resolveAction')).toEqual([]);

  // The other card moves under the pointer, and the second click was not meant for it.
  answer('assistant.chatState', { ...asked, pendingActions: [hostile.action] });
  // Proposals stand in the order they came, so the last button belongs to "b". The state set above
  // holds "a" alone, which takes "b" off the screen once it is settled.
  await page.getByRole('button', { name: 'Run it' }).last().dblClick();
  await expect.element(page.getByText('ls')).not.toBeInTheDocument();
  expect(callsOf('assistant.resolveAction')).toEqual([['b', true]]);
  await expect.element(field).toHaveFocus();

  // With no proposal left in the state, the card that held the focus goes, and the field must get
  // the focus back.
  answer('assistant.chatState', asked);
  await page.getByRole('button', { name: 'Not now' }).click();
  expect(callsOf('assistant.resolveAction').at(-1)).toEqual(['a', false]);
  await expect.element(field).toHaveFocus();
});

test('an offer to undo stands for five minutes, and only where there is something to undo', async () => {
  // A fresh offer with a terminal is the one that should be shown. Below, "b" lacks the terminal,
  // and "c" is a setting that is 300,001 ms old, one millisecond past the five minutes.
  const offer = { label: 'Ran a command', detail: 'ls', auto: true, at: Date.now(), kind: 'act' };
  const { page, callsOf } = await openPanel({
    'assistant.undoAction': { success: true },
    'assistant.chatState': {
      ...EMPTY,
      undoable: [
        { ...offer, id: 'a', terminalId: 't' },
        { ...offer, id: 'b' },
        { ...offer, id: 'c', kind: 'setting', at: Date.now() - 300_001 },
      ],
    },
  });
  await expect.element(page.getByText('Ran a command · without asking')).toBeVisible();
  // The locator has to match a single button, so this click also fails if "b" or "c" offers an
  // undo.
  await page.getByRole('button', { name: 'Undo' }).click();
  expect(callsOf('assistant.undoAction')).toEqual([['a']]);
  await expect.element(page.getByRole('group', { name: 'Undo' })).not.toBeInTheDocument();
});

test('a dropped file goes with the question, and the call hears of it', async () => {
  const { page, callsOf, field } = await openPanel({
    'fs.getPathForFile': (file: File) => `/code/${file.name}`,
  });
  // The call must be active before the question is sent, because the panel looks at the store at
  // that moment to decide whether to tell the call.
  voiceCall.set({ ...silence, voice: { active: true, phase: 'listening' } });
  // The event is sent to the field but handled at the root of the panel, so it has to bubble.
  const drop = (fill: (data: DataTransfer) => void) => {
    const dataTransfer = new DataTransfer();
    fill(dataTransfer);
    const options = { dataTransfer, bubbles: true, cancelable: true };
    field.element().dispatchEvent(new DragEvent('drop', options));
  };
  drop(({ items }) => items.add(new File(['x'], 'notes.md')));
  drop((data) => data.setData('text/plain', 'https://tide.example'));
  // Taking the link away again shows that one attachment can be removed while the other stays for
  // the question.
  await page.getByRole('button', { name: 'Remove https://tide.example' }).click();
  await userEvent.click(field);
  await userEvent.keyboard('Read it{Enter}');

  const attached = [{ kind: 'file', name: 'notes.md', path: '/code/notes.md' }];
  expect(callsOf('assistant.ask')).toEqual([['Read it', '/code/garden', attached]]);
  // The call gets one text made of the path and the question, not the list that the chat gets.
  expect(callsOf('assistant.voiceText')).toEqual([
    ['The user just handed you a file at /code/notes.md. Read it'],
  ]);
  await expect.element(page.getByRole('list', { name: 'Attached' })).not.toBeInTheDocument();
});

test('what happens in the workspace is shown on request', async () => {
  const event = { kind: 'runner-exit', projectPath: '/code/garden', exitCode: 1 };
  const { page, fake } = await openPanel({
    'assistant.feed': [{ ...event, id: 'a', at: Date.now() - 60_000 }],
  });
  const row = page.getByText('dev server exited (1)');
  // The feed is read even while events are hidden. Checking for no rows before that call would
  // prove nothing.
  await vi.waitFor(() => expect(fake.callsOf('assistant.feed')).toHaveLength(1));
  expect(row.elements()).toHaveLength(0);
  await page.getByRole('button', { name: 'Show workspace events' }).click();
  // The stored event is 60,000 ms old, which reads as "1m".
  await expect.element(page.getByText('1m')).toBeVisible();
  fake.emit('assistant.onFeedEvent', { ...event, id: 'b', at: Date.now() });
  await expect.poll(() => row.elements()).toHaveLength(2);
});

test('the newest event stays in view while it pushes the oldest ones out', async () => {
  // The id doubles as exit code, so "(299)" names one event. Each is a millisecond younger than
  // the one before, starting 100 seconds ago, which fixes their order.
  const event = (id: number) => ({
    ...{ kind: 'runner-exit', projectPath: '/code/garden', exitCode: id },
    ...{ id: `${id}`, at: Date.now() - 100_000 + id },
  });
  const { page, fake } = await openPanel({
    'assistant.feed': Array.from({ length: 300 }, (_, id) => event(id)),
  });
  await page.getByRole('button', { name: 'Show workspace events' }).click();
  await expect.element(page.getByText('(299)')).toBeInViewport();
  // The 300 stored events are already more than the 160 entries the stream asks for, so new rows
  // at the end displace old ones at the top, and the scroll position has to hold against both.
  for (let id = 300; id < 400; id += 1) fake.emit('assistant.onFeedEvent', event(id));
  await expect.element(page.getByText('(399)')).toBeInViewport();
  for (let id = 400; id < 500; id += 1) fake.emit('assistant.onFeedEvent', event(id));
  await expect.element(page.getByText('(499)')).toBeInViewport();
  // The button is drawn when the stream no longer follows its end, so its absence shows that
  // following was not lost on the way.
  expect(page.getByRole('button', { name: 'Jump to latest' }).elements()).toEqual([]);
});

test('why a call has failed is told beside the fault of a question, and goes with the next question', async () => {
  const { page, emit } = await openPanel();
  emit({ kind: 'error', message: 'No model is connected.' });
  // This error lives in the voice store and the one above in the chat, so sending a question has
  // to clear both places.
  voiceCall.set({ ...silence, micError: 'There is no microphone.' });
  await expect.element(page.getByText('No model is connected.')).toBeVisible();
  await expect.element(page.getByText('There is no microphone.')).toBeVisible();
  await userEvent.keyboard('What runs?{Enter}');
  await expect.poll(() => page.getByRole('alert').elements()).toEqual([]);
});
