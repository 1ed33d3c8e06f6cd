/*
 * Tests the chat without a page: `openChat` starts one on a fake bridge, and the tests call its
 * methods, emit host events and read its copy through `now`. The copy changes at once on what the
 * user does, while the state read from the host replaces it when an answer ends or a proposal is
 * settled. Several tests therefore change the host's answer first and then cause the next reading.
 */
import type { AssistantAction, AssistantUndoable } from '@brenvik/shared-types';
import { afterEach, expect, test, vi } from 'vitest';
import { type FakeAnswers, installFakeBridge } from '../../app/testing/fakeBridge';
import { createAssistantChat } from './assistantChat';

const stops: (() => void)[] = [];
afterEach(() => {
  // `splice(0)` empties the list as it hands it over, so no chat is stopped a second time after a
  // later test.
  for (const stop of stops.splice(0)) stop();
});

const EMPTY = { messages: [], partial: '', running: false };
const action = (id: string): AssistantAction => ({ id, tool: 'run_command', task: 'ls' });
/**
 * The time 1 lies far in the past, and the tests still expect the offer to be held: the age limit
 * is not applied by the chat.
 */
const undoable = (id: string): AssistantUndoable => ({
  ...{ id, kind: 'setting', label: 'Changed the theme', detail: 'moss', auto: true, at: 1 },
});

async function openChat(answers: FakeAnswers = {}) {
  const fake = installFakeBridge({ 'assistant.chatState': EMPTY, ...answers });
  const chat = createAssistantChat();
  stops.push(chat.start());
  // This waits for the first reading to be asked for, not for its result. A test that needs
  // something from that state has to wait once more.
  await vi.waitFor(() => expect(fake.callsOf('assistant.chatState')).toHaveLength(1));
  const emit = (event: object) => fake.emit('assistant.onChatEvent', event);
  // The methods are taken off their object, so they must work without `this`. `now` is the
  // function that takes a snapshot, so each call sees the latest copy.
  return { ...fake, ...chat, emit, now: chat.copy.snapshot };
}

test('a question and its answer are shown as they come, and read whole at the end', async () => {
  const { ask, emit, answer, now } = await openChat({ 'assistant.ask': { success: true } });
  await ask('What runs?', '/garden');
  emit({ kind: 'text', text: 'The dev ' });
  emit({ kind: 'text', text: 'server.' });
  expect(now()).toMatchObject({
    ...{ running: true, partial: 'The dev server.' },
    messages: [{ role: 'user', content: 'What runs?' }],
  });

  // A second question during an answer leaves the streamed text alone. With no words of its own it
  // is shown by the number of its attachments, here "(1 attached)".
  await ask('', '/garden', [{ kind: 'link', name: 'a', text: 'a' }]);
  expect(now()).toMatchObject({ running: true, partial: 'The dev server.' });
  expect(now().messages.at(-1)?.content).toBe('(1 attached)');

  const messages = [{ role: 'assistant', content: 'The dev server.', at: 2 }];
  answer('assistant.chatState', { ...EMPTY, messages });
  emit({ kind: 'done' });
  await vi.waitFor(() => expect(now()).toMatchObject({ messages, running: false, partial: '' }));
});

test('a state that was read before the last question does not take the question away', async () => {
  const { ask, answer, emit, now } = await openChat({ 'assistant.ask': { success: true } });
  let answerLate = (_state: object) => {};
  answer('assistant.chatState', () => new Promise((resolve) => (answerLate = resolve)));
  // This begins a reading that stays open. The question is asked meanwhile, so the empty state
  // that `answerLate` delivers is out of date, and applying it would remove the question.
  emit({ kind: 'done' });
  void ask('And now?', '/garden');
  // The time 5 occurs only in the later state, so finding it proves that the state was read again
  // and not just that the old one was ignored.
  const messages = [{ role: 'user', content: 'And now?', at: 5 }];
  answer('assistant.chatState', { ...EMPTY, messages, running: true });
  answerLate(EMPTY);

  await vi.waitFor(() => expect(now().messages).toEqual(messages));
  expect(now().running).toBe(true);
});

test('proposals and undo offers are held once, and the latest offer comes last', async () => {
  const { emit, now } = await openChat();
  // "a" comes twice. As a proposal it keeps its first place, giving a, b; as an offer it moves to
  // the end, giving b, a.
  for (const id of ['a', 'b', 'a']) {
    emit({ kind: 'action', action: action(id) });
    emit({ kind: 'undoable', undo: undoable(id) });
  }
  const ids = () => [now().pendingActions, now().undoable].map((list) => list.map(({ id }) => id));
  expect(ids()).toEqual([
    ['a', 'b'],
    ['b', 'a'],
  ]);
  emit({ kind: 'undoGone', id: 'a' });
  expect(ids()[1]).toEqual(['b']);
});

test('a proposal stays until the host has settled it', async () => {
  // The host state names a single `pendingAction` here, and the chat takes it into its list of
  // proposals.
  const { resolveAction, answer, callsOf, now } = await openChat({
    'assistant.chatState': { ...EMPTY, pendingAction: action('a') },
    'assistant.resolveAction': () => Promise.reject(new Error('lost')),
  });
  await vi.waitFor(() => expect(now().pendingActions).toHaveLength(1));
  // The call fails and the state still lists the action, so the card has to stay for another try.
  // The rejection must not reach the caller.
  await resolveAction('a', true);
  expect(callsOf('assistant.resolveAction')).toEqual([['a', true]]);
  expect(now().pendingActions).toHaveLength(1);

  // The second call fails as well, yet the proposal goes, because the state no longer holds it.
  // The state decides, not the result of the call.
  answer('assistant.chatState', EMPTY);
  await resolveAction('a', true);
  expect(now().pendingActions).toEqual([]);
});

test('what the host refuses is said in its words, and the next end of an answer clears it', async () => {
  const refusal = { success: false, error: 'Connect a model first.' };
  const { ask, undo, emit, answer, now } = await openChat({
    'assistant.ask': refusal,
    'assistant.undoAction': { success: false, error: 'The terminal has ended.' },
  });
  await ask('Hello', '/garden');
  expect(now()).toMatchObject({ running: false, error: refusal.error });
  // The error is checked right after the event, with no wait, so it must be cleared before the
  // state has been read.
  emit({ kind: 'done' });
  expect(now().error).toBe('');

  emit({ kind: 'undoable', undo: undoable('a') });
  // Not awaited yet, to show that the offer goes at once, before the host has answered. The
  // refusal is read after the wait.
  const undone = undo('a');
  expect(now().undoable).toEqual([]);
  await undone;
  expect(now().error).toBe('The terminal has ended.');

  // A rejected call brings no words from the host, so the chat has to supply a sentence of its
  // own.
  answer('assistant.ask', () => Promise.reject(new Error('lost')));
  await ask('Hello', '/garden');
  expect(now()).toMatchObject({ running: false, error: expect.stringContaining('reached') });
});

test('a cleared conversation is empty at once, also when the host does not answer', async () => {
  const { clear, emit, now } = await openChat({
    'assistant.clearChat': () => Promise.reject(new Error('lost')),
  });
  emit({ kind: 'text', text: 'Half an' });
  emit({ kind: 'action', action: action('a') });
  // Nothing is awaited after this, so the copy must be emptied in the same step. The comparison
  // covers the whole copy, with the half answer and the proposal gone.
  clear();
  expect(now()).toEqual({ ...EMPTY, leftOut: 0, error: '', pendingActions: [], undoable: [] });
});
