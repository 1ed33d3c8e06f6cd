/*
 * Drives a chat runtime through conversations against a fake host and checks the thread, the state
 * and the calls that reach the host. Each test opens a chat with `startFakeChat`, sends, lets
 * pending work run with `settled`, and then plays the host through `turns[n]`: `tell` delivers
 * events and `end` gives the result. `turns` grows with the requests that arrive, so its length
 * shows whether a message was sent or held back. Reloads and second windows are played by
 * `page.close` and `open`, while drafts stay in their module.
 */
import type { ChatTurnRequest } from '@brenvik/shared-types';
import { beforeAll, expect, test, vi } from 'vitest';
import { messagesForStorage } from '../storedMessages';
import { settled, startFakeChat } from '../testing/fakeChat';
import { changeChatDraft, chatDraft } from './chatDrafts';
import { repeatableIds } from './repeatableTurns';

// A frame is a timer of one millisecond here, short enough for `settled` to wait out. The handle
// comes from `setTimeout`, so `clearTimeout` can cancel it; the two stubs belong together.
beforeAll(() => {
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw, 1));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});

const streaming = { kind: 'status', stage: 'streaming' } as const;
const text = (piece: string) => ({ kind: 'text', text: piece }) as const;
const file = (name: string) => ({ id: name, path: name, added: 2, removed: 1 });
/**
 * Builds a proposal with one patch section per file. `before` and `leftBy` are keyed by the same
 * names, so a test can follow each file when only a part of the change is kept.
 */
const live = (...names: readonly string[]) => ({
  files: names.map(file),
  patch: names.map((name) => `diff --git a/${name} b/${name}\n+${name}\n`).join(''),
  live: {
    before: Object.fromEntries(names.map((name) => [name, 'old'])),
    leftBy: Object.fromEntries(names.map((name) => [name, 'hash'])),
  },
});

test('a message is sent with the thread, and its reply streams in once per frame', async () => {
  const { chat, turns, page, sessionId } = startFakeChat();
  // `send` settles when the turn is over. Awaiting it here would block the test before the host
  // could reply, so the promise is kept until after `end`.
  const first = chat.send('Hello');
  await settled();
  turns[0]?.tell(streaming, text('Good '), text('day'));
  await turns[0]?.end();
  expect(await first).toBe('completed');

  changeChatDraft(sessionId, { text: ' And now? ' });
  void chat.send(undefined, { contextPaths: [' notes.md ', 'notes.md'] });
  await settled();
  expect(chatDraft(sessionId).snapshot().text).toBe('');
  const [before] = page.state.messages;
  turns[1]?.tell(streaming);
  // Counting starts after the status event, so that it measures the text. 500 pieces arrive in one
  // go: no render at first, then one for all of them.
  let renders = 0;
  chat.state.subscribe(() => {
    renders += 1;
  });
  for (let piece = 0; piece < 500; piece++) turns[1]?.tell(text('la '));
  expect(renders).toBe(0);
  await settled();
  expect(renders).toBe(1);
  // This checks identity, not equality. A finished message must stay the same object while another
  // one streams, so that a view can tell by reference that nothing changed.
  expect(page.state.messages[0]).toBe(before);
  expect(page.state).toMatchObject({ stage: 'streaming', isBusy: true, canRetry: false });
  expect(page.lines[3]).toBe(`assistant: ${'la '.repeat(500)}`);
  expect(turns[1]?.request.messages.map(({ content }) => content)).toEqual([
    'Hello',
    'Good day',
    'And now?\n\nSelected files from the active worktree (read these before responding):\n- @notes.md',
  ]);
  await turns[1]?.end();
  expect(page.state).toMatchObject({ stage: 'idle', isBusy: false, canRetry: true });
});

// 'Hi' has streamed before each of these endings. A result's own `content` replaces it, while a
// failure or a stop keeps it. A result with a foreign `requestId` is not taken: the text stays,
// and the send counts as cancelled.
test.each([
  [
    'a failure names its kind',
    { success: false, errorKind: 'network', error: 'Offline' } as const,
    'Hi | Could not reach the provider. Check your connection.\nOffline',
    'failed',
  ],
  [
    'a stopped reply keeps its text',
    { success: false, errorKind: 'cancelled' } as const,
    'Hi',
    'cancelled',
  ],
  ['another final text replaces the streamed one', { content: 'Ho' }, 'Ho', 'completed'],
  ['a result of another turn changes nothing', { requestId: 'x' }, 'Hi', 'cancelled'],
])('%s', async (_name, result, line, outcome) => {
  const { chat, turns, page } = startFakeChat();
  const sent = chat.send('Hello');
  await settled();
  turns[0]?.tell(streaming, text('Hi'));
  await turns[0]?.end(result);
  expect(await sent).toBe(outcome);
  expect(page.lines[1]).toBe(`assistant: ${line}`);
});

// Silence is a failure only if the turn left nothing to look at or decide. A command alone still
// fails, with its tool calls counted in the error, whereas changed files or a proposal make up for
// the missing text.
test.each([
  ['nothing at all', {}, undefined, 'The model returned an empty response.', 'failed'],
  [
    'only a command',
    {},
    { kind: 'activity', phase: 'tool-start', tool: 'Bash' } as const,
    'The model stopped without a reply after 1 tool call. See what it ran above, or ask it to continue.',
    'failed',
  ],
  ['changed files', { changed: [file('a.md')] }, undefined, undefined, 'completed'],
  ['a proposal', { proposal: live('a.md') }, undefined, undefined, 'awaiting-approval'],
])('a reply without text and with %s', async (_name, result, event, error, outcome) => {
  const { chat, turns, page } = startFakeChat();
  const sent = chat.send('Hello');
  await settled();
  turns[0]?.tell(streaming, ...(event ? [event] : []));
  await turns[0]?.end(result);
  expect([await sent, page.state.messages[1]?.error]).toEqual([outcome, error]);
});

test('repeated events count once, and after a gap the turn is read again', async () => {
  const { chat, bridge, turns, page, sessionId } = startFakeChat();
  void chat.send('Hello');
  await settled();
  const { requestId } = turns[0]?.request ?? {};
  // Goes past the turn's own `tell`, so that the test can choose the sequence numbers.
  const emit = (seq: number, piece: string) =>
    bridge.emit('providers.onChatEvent', { ...text(piece), sessionId, requestId, seq });
  for (const [seq, piece] of [
    [1, 'a'],
    [2, 'b'],
    [2, 'b'],
    [3, 'c'],
  ] as const)
    emit(seq, piece);
  await settled();
  expect(page.lines[1]).toBe('assistant: abc');
  // A repeated number is no reason to read the turn again, so the count stays at one.
  expect(bridge.callsOf('providers.chatSnapshot')).toHaveLength(1);

  const whole = { requestId, stage: 'streaming', content: 'abcde', segments: [], steps: [] };
  // 5 after 3 means that 4 is missing, so the whole turn is fetched. The snapshot already reaches
  // up to 5, so the 'e' of the event must not be added a second time.
  bridge.answer('providers.chatSnapshot', [{ ...whole, seq: 5, permissions: [] }]);
  emit(5, 'e');
  await settled();
  expect(page.lines[1]).toBe('assistant: abcde');
  // This answer is older than what has been heard.
  bridge.answer('providers.chatSnapshot', [{ ...whole, seq: 6, content: 'old', permissions: [] }]);
  // 6 is missing, which causes another reading, but 8 has been heard before its answer for 6 is
  // used. Taking that answer would put 'old' in place of newer text; instead 'g' and 'h' follow
  // what was there.
  emit(7, 'g');
  emit(8, 'h');
  await settled();
  expect(page.lines[1]).toBe('assistant: abcdegh');
});

test('a tool waits for an answer, in this window or in another one', async () => {
  const { chat, bridge, turns, page } = startFakeChat();
  void chat.send('Hello');
  await settled();
  for (const questionId of ['one', 'two', 'three'])
    turns[0]?.tell({ kind: 'permission', questionId, tool: 'Bash', detail: 'ls' });
  expect(page.state.permissions).toHaveLength(3);
  // The first answer removes the question at once, so the second one for the same id finds nothing
  // and does not reach the host. 'two' is closed by an event, as when another window has answered
  // it.
  chat.answerPermission('one', true);
  chat.answerPermission('one', false);
  turns[0]?.tell({ kind: 'permission-closed', questionId: 'two' });
  expect(page.state.permissions.map(({ questionId }) => questionId)).toEqual(['three']);
  const { requestId } = turns[0]?.request ?? {};
  expect(bridge.callsOf('providers.answerChatPermission')).toEqual([[requestId, 'one', true]]);
  // The end of a turn takes its open questions with it: 'three' was not answered and is gone all
  // the same.
  await turns[0]?.end();
  expect(page.state.permissions).toEqual([]);
});

test('messages wait for the running turn, and what the user writes meanwhile stays', async () => {
  const { chat, turns, page, sessionId } = startFakeChat();
  void chat.send('one');
  await settled();
  // A queued send answers at once and not at the end of its turn, so it can be awaited while 'one'
  // is running.
  for (const words of ['two', 'three', 'now'])
    expect(await chat.send(words, { queue: true })).toBe('queued');
  changeChatDraft(sessionId, { text: 'typing' });
  const waiting = chatDraft(sessionId).snapshot().queue;
  // 'now' is third in the queue and overtakes the other two. It runs beside 'one', which makes two
  // live requests.
  chat.sendQueuedNow(waiting[2]?.id ?? '');
  await settled();
  expect(page.state.liveRequests.size).toBe(2);
  await turns[0]?.end({ content: 'ok' });
  // 'one' is done, but 'now' still runs, so nothing leaves the queue yet.
  expect(turns).toHaveLength(2);
  // A change that waits for the user holds the queue.
  await turns[1]?.end({ proposal: live('a.md') });
  expect(turns).toHaveLength(2);
  // The decision frees the queue, and one message leaves it. 'two' is then the running turn, so
  // 'three' goes on waiting.
  await chat.approveLast();
  await settled();
  expect(turns[2]?.request.messages.at(-1)?.content).toBe('two');
  expect(chatDraft(sessionId).snapshot()).toMatchObject({
    text: 'typing',
    queue: [{ text: 'three' }],
  });
});

test('a stop gives waiting texts back, and holds what is more than a text', async () => {
  const { chat, bridge, turns, page, sessionId } = startFakeChat();
  const sent = chat.send('one');
  await settled();
  turns[0]?.tell(streaming, text('He'));
  await chat.send('two', { queue: true });
  await chat.send('three', { queue: true });
  await chat.send('with a file', { queue: true, contextPaths: ['a.md'] });
  changeChatDraft(sessionId, { text: 'typing ' });
  // Messages that are only text return to the draft: 'two' and 'three' follow 'typing', parted by
  // blank lines. 'with a file' has a path that a plain text would lose, so it stays in the queue,
  // which is paused. The second stop makes no second call to the host.
  chat.cancel();
  chat.cancel();
  // The turn is still stopping, so `isBusy` stays true, but later pieces are not shown. The line
  // remains at 'He' until the end brings 'Hello'.
  turns[0]?.tell(text('llo'));
  expect(page.lines[1]).toBe('assistant: He');
  expect(bridge.callsOf('providers.cancelChat')).toHaveLength(1);
  expect(page.state).toMatchObject({ isBusy: true, stage: 'idle', queuePaused: true });
  expect(chatDraft(sessionId).snapshot()).toMatchObject({
    text: 'typing\n\ntwo\n\nthree',
    queue: [{ text: 'with a file' }],
  });
  await turns[0]?.end({ success: false, errorKind: 'cancelled', proposal: live('a.md') });
  expect(await sent).toBe('cancelled');
  expect(page.lines[1]).toBe('assistant: Hello');
  expect(page.state.messages[1]).toMatchObject({ errorKind: 'cancelled', proposal: live('a.md') });
  bridge.answer('providers.restoreChatBaseline', { success: true, restored: [], skipped: [] });
  // Putting the change back settles the proposal and leaves the pause of the stop in force. The
  // held message goes out after `resumeQueue`.
  await chat.rejectLast();
  expect(turns).toHaveLength(1);
  chat.resumeQueue();
  await settled();
  expect(turns).toHaveLength(2);
});

test('some files of a change are kept, and those that were edited since are named', async () => {
  const { chat, bridge, turns, page } = startFakeChat();
  void chat.send('Hello');
  await settled();
  await turns[0]?.end({ content: 'ok', proposal: live('a.md', 'b.md', 'c.md') });

  // Keeping two of three files means putting the third one back first. If that fails, nothing
  // counts as kept, and the user can decide again. `proposal: {}` matches any object, so it checks
  // just that a proposal is still there.
  bridge.answer('providers.restoreChatBaseline', { success: false, error: 'The disk is full.' });
  await chat.approveLast(['c.md', 'a.md']);
  expect(page.state.messages[1]).toMatchObject({ error: 'The disk is full.', proposal: {} });
  // No file of the proposal has this name, so the call must not use the proposal up.
  await chat.approveLast(['other.md']);
  expect(page.state.messages[1]?.proposal).toBeDefined();

  const answer = { success: true, restored: [], skipped: [{ path: 'b.md' }] };
  // The answer is delayed so that the second approval falls into the time when the first is at
  // work. It must have no effect, or all files would be kept after all; a single claim of the
  // journal shows that.
  bridge.answer('providers.restoreChatBaseline', () => settled().then(() => answer));
  await Promise.all([chat.approveLast(['c.md', 'a.md']), chat.approveLast()]);
  expect(page.lines.slice(1)).toEqual([
    'assistant: ok',
    'assistant: Put back 0 files. Left as they are: b.md — changed after the turn.',
  ]);
  const [, kept] = page.state.messages;
  expect(kept?.proposal).toBeUndefined();
  // Files and patch are cut down to what was kept. They follow the proposal's order, 'a.md' before
  // 'c.md', although the call named 'c.md' first.
  expect(kept?.appliedChange).toMatchObject({
    files: [file('a.md'), file('c.md')],
    patch: 'diff --git a/a.md b/a.md\n+a.md\ndiff --git a/c.md b/c.md\n+c.md\n',
    preImages: { 'a.md': 'old', 'c.md': 'old' },
    postHashes: { 'a.md': 'hash', 'c.md': 'hash' },
  });
  expect(bridge.callsOf('providers.claimChatJournal')).toHaveLength(1);

  // An empty error text is replaced by a fixed sentence, so that the user sees a reason. A success
  // clears it, and the third call finds nothing to undo: two calls reach the host, not three.
  bridge.answer('providers.undoChatPatch', { success: false, error: '' });
  await chat.undoApplied(kept?.id ?? '');
  expect(page.state.messages[1]?.error).toBe('Undo was blocked.');
  bridge.answer('providers.undoChatPatch', { success: true });
  await chat.undoApplied(kept?.id ?? '');
  await chat.undoApplied(kept?.id ?? '');
  expect(page.state.messages[1]?.error).toBeUndefined();
  expect(bridge.callsOf('providers.undoChatPatch')).toHaveLength(2);
});

test('a change is put back, and an action is run or declined', async () => {
  const { chat, bridge, turns, page } = startFakeChat();
  const action = { kind: 'delete', mode: 'line', lineNumber: 3, targetPath: 'a.md' } as const;
  const asked = { ...action, requestId: 'r', summary: '', status: 'proposed' } as const;
  void chat.send('one');
  await settled();
  await turns[0]?.end({ content: 'ok', proposal: live('a.md') });
  const answer = { success: true, restored: [{ path: 'a.md' }], skipped: [] };
  bridge.answer('providers.restoreChatBaseline', answer);
  await chat.rejectLast();
  expect(page.lines.at(-1)).toBe('assistant: Put back 1 file.');
  expect(page.state.messages[1]).toMatchObject({
    actionEvent: { status: 'rejected', summary: 'Change put back' },
  });

  void chat.send('two');
  await settled();
  await turns[1]?.end({ content: 'May I?', requestedAction: asked });
  expect(page.state.messages.at(-1)?.actionEvent).toEqual({
    ...{ status: 'proposed', summary: 'May I?', detail: 'Remove line 3 from a.md' },
  });
  // Declining is reported to the host too. It is the first of the two calls counted at the end.
  bridge.answer('providers.resolveChatAction', { success: true });
  await chat.rejectLast();
  expect(page.lines.at(-1)).toBe('assistant: Cancelled. I left line 3 in a.md unchanged.');

  void chat.send('three');
  await settled();
  await turns[2]?.end({ content: 'May I?', requestedAction: asked });
  // A rejected call must end as an error on the message and not as an exception for the caller.
  // The action is then 'failed' and no longer open, so the next approval does not ask the host
  // again.
  bridge.answer('providers.resolveChatAction', Promise.reject(new Error('The line has changed.')));
  await chat.approveLast();
  expect(page.state.messages.at(-1)).toMatchObject({
    ...{ error: 'The line has changed.', requestedAction: { status: 'failed' } },
  });
  await chat.approveLast();
  expect(bridge.callsOf('providers.resolveChatAction')).toHaveLength(2);
});

test('the project is rewound, and the rewind can be rewound itself', async () => {
  const { chat, bridge, turns, page } = startFakeChat();
  void chat.send('one');
  await settled();
  await turns[0]?.end({ content: 'ok', checkpoint: 'before' });
  const paths = [{ path: 'a.md' }];
  // `undoCheckpoint` goes to the message that reports the rewind. Rewinding from that message
  // therefore sends 'after', where the reply's own checkpoint sent 'before'.
  bridge.answer('providers.restoreChatCheckpoint', {
    ...{ success: true, restored: paths, skipped: paths, undoCheckpoint: 'after' },
  });
  await chat.restoreCheckpoint(page.state.messages[1]?.id ?? '');
  // Nothing was restored and there is no `undoCheckpoint`, so the report of this rewind offers no
  // further one.
  bridge.answer('providers.restoreChatCheckpoint', { success: true, restored: [], skipped: [] });
  await chat.restoreCheckpoint(page.state.messages[2]?.id ?? '');
  expect(bridge.callsOf('providers.restoreChatCheckpoint')).toEqual([
    ['/garden', 'before'],
    ['/garden', 'after'],
  ]);
  expect(page.lines.slice(2)).toEqual([
    'assistant: Rewound 1 file to before that turn. Could not restore: a.md. Rewind on this message puts the project back the way it was before this rewind.',
    'assistant: Nothing to rewind — the project already matches that point.',
  ]);
  expect(page.state.messages[3]?.checkpoint).toBeUndefined();
});

test('a message is asked again in place of what followed, which never comes back', async () => {
  const { chat, turns, page, open } = startFakeChat();
  for (const words of ['one', 'two']) {
    void chat.send(words, { mode: 'plan', contextPaths: ['a.md'] });
    await settled();
    await turns.at(-1)?.end({ content: `${words}!` });
  }
  // Asking the first message again drops both turns and sends 'uno' with the mode and the paths of
  // the original, which the caller does not repeat.
  void chat.reask(page.state.messages[0]?.id ?? '', 'uno');
  await settled();
  expect(turns[2]?.request).toMatchObject({ permissionMode: 'plan', contextPaths: ['a.md'] });
  await turns[2]?.end({ success: false, error: 'Offline', errorKind: 'network' });
  // The failed reply is replaced and not followed by another one, so two lines remain after four
  // requests.
  void chat.retryLast();
  await settled();
  await turns[3]?.end({ content: 'uno!' });
  expect(page.lines).toEqual(['user: uno', 'assistant: uno!']);

  page.close();
  // The page opens again with the shortened thread. Taking up turns from the host must not bring
  // 'one' and 'two' back into it.
  const later = open(page.state.messages);
  await settled();
  expect(later.lines).toEqual(['user: uno', 'assistant: uno!']);

  void later.chat.send('go');
  await settled();
  // A turn that changed files is not simply run again. It blocks the earlier message as well,
  // because asking that one again would drop this turn. Neither call below sends anything, so
  // there are still five requests.
  await turns[4]?.end({ content: 'ok', changed: [file('a.md')] });
  expect(later.state.canRetry).toBe(false);
  expect(repeatableIds(later.state.messages)).toEqual(new Set());
  await later.chat.retryLast();
  await later.chat.reask(later.state.messages[0]?.id ?? '');
  expect(turns).toHaveLength(5);
});

test('a long thread is folded before it is sent, unless the provider knows it', async () => {
  const { chat, bridge, turns, page, choose } = startFakeChat({ contextWindow: 1000 });
  // Each turn adds 400 characters in both directions, and each reply names the session 'cli'.
  // While the provider can resume that session, no summary is asked for.
  for (let turn = 0; turn < 4; turn++) {
    void chat.send(`${turn}`.repeat(400));
    await settled();
    await turns.at(-1)?.end({ content: 'x'.repeat(400), cliSessionId: 'cli' });
  }
  expect(turns[3]?.request.resume).toEqual({ sessionId: 'cli' });
  expect(bridge.callsOf('providers.summarizeChat')).toEqual([]);

  choose({ modelId: 'small' });
  // A promise runs its executor at once, so `answer` is already the real resolver when it is
  // called below. Holding the summary open lets the test see the interim step in the activity of
  // the waiting reply.
  let answer = (_summary: object) => {};
  const summary = new Promise((resolve) => {
    answer = resolve;
  });
  bridge.answer('providers.summarizeChat', () => summary);
  void chat.send('And?');
  await settled();
  expect(page.state.activity.get(page.state.messages.at(-1)?.requestId ?? '')).toMatchObject([
    { detail: "Summarising earlier turns so the thread fits the model's context…" },
  ]);
  answer({ success: true, text: 'Numbers.' });
  await settled();
  // Eight earlier messages and the new one make nine. Seven are sent, and the first of them
  // carries the summary.
  expect(turns[4]?.request.messages).toHaveLength(7);
  expect(turns[4]?.request.messages[0]?.content).toContain('Numbers.');
  await turns[4]?.end({ content: 'ok' });

  // A stop does not wait for the summary, and then nothing is sent.
  bridge.answer('providers.summarizeChat', () => new Promise(() => {}));
  const long = chat.send('y'.repeat(4000));
  await settled();
  chat.cancel();
  expect(await long).toBe('cancelled');
  // The message and a stopped reply are in the thread, yet no sixth request was made and the chat
  // is free again.
  expect([turns.length, page.state.isBusy, page.lines.at(-1)]).toEqual([
    ...[5, false, 'assistant:  | Stopped.'],
  ]);

  bridge.answer('providers.summarizeChat', { success: true, text: 'All.' });
  // The first call folds what can be folded, so the second has too little left and says so.
  expect(await chat.compactNow()).toBe('Folded 6 earlier messages into a summary.');
  expect(await chat.compactNow()).toBe('Nothing to fold yet — the thread is already short.');
});

test('after a reload, a running turn goes on where it was, and ends with what the host knows', async () => {
  const { chat, bridge, turns, page, open } = startFakeChat();
  void chat.send('Plan it', { mode: 'plan' });
  await settled();
  turns[0]?.tell(streaming, text('1. Dig\n'));
  turns[0]?.tell({ kind: 'permission', questionId: 'q', tool: 'Read' });
  page.close();

  // Only the user's message was stored. The half-written reply and its open question have to come
  // from the host.
  const later = open([...page.state.messages.slice(0, 1)]);
  await settled();
  expect(later.lines).toEqual(['user: Plan it', 'assistant: 1. Dig\n']);
  expect(later.state).toMatchObject({ isBusy: true, stage: 'streaming', permissions: [{}] });
  turns[0]?.tell(text('2. Sow'));
  await turns[0]?.end();
  expect(later.state).toMatchObject({ isBusy: false, permissions: [] });
  // The plan is read from the whole text: 'Dig' arrived before the reload and 'Sow' after it, and
  // both become steps.
  expect(later.state.messages).toMatchObject([
    {},
    { content: '1. Dig\n2. Sow', planState: 'pending', plan: [{ title: 'Dig' }, { title: 'Sow' }] },
  ]);
  expect(bridge.callsOf('providers.chatSnapshot')).toHaveLength(3);
  later.close();

  // The ended turn is in the stored thread this time, so opening the chat must neither add it
  // again nor alter it.
  const again = open(later.state.messages);
  await settled();
  expect(again.state.messages).toEqual(later.state.messages);
});

test('a turn that ends while it is taken up is not left running', async () => {
  const { chat, bridge, turns, page, open } = startFakeChat();
  void chat.send('Hello');
  await settled();
  turns[0]?.tell(streaming, text('Hi'));
  page.close();
  const running = { stage: 'streaming', seq: 2, content: 'Hi', segments: [], steps: [] };
  const { requestId } = turns[0]?.request ?? {};
  await turns[0]?.end({ proposal: live('a.md') });
  const [ended] = [{ ...running, requestId, permissions: [], startedAt: 1 }];
  let reads = 0;
  // The first reading still calls the turn running although its end has passed, so no further
  // event will announce that end. Later readings are empty, and the reply has to be settled with
  // its proposal instead of staying busy.
  bridge.answer('providers.chatSnapshot', () => {
    reads += 1;
    return reads === 1 ? [ended] : [];
  });
  const later = open([]);
  await settled();
  expect(later.state).toMatchObject({ isBusy: false, messages: [{ proposal: { files: [{}] } }] });
});

test('a turn that was taken up is stopped, and its changes are still put to the user', async () => {
  const { chat, turns, page, open } = startFakeChat();
  void chat.send('Hello');
  await settled();
  turns[0]?.tell(streaming, text('Hi'));
  page.close();
  const later = open([]);
  await settled();
  later.chat.cancel();
  turns[0]?.tell(text(' there'));
  expect(later.state).toMatchObject({ isBusy: true, stage: 'idle' });
  // The stop does not discard what the turn did to files. The reply is marked as cancelled and
  // carries the proposal, so the user can still decide about it.
  await turns[0]?.end({ success: false, errorKind: 'cancelled', proposal: live('a.md') });
  expect(later.state.isBusy).toBe(false);
  expect(later.state.messages[0]).toMatchObject({ errorKind: 'cancelled', proposal: {} });
});

test('queued messages wait until the turns that ended unseen are in the thread', async () => {
  const { chat, turns, page, open, sessionId } = startFakeChat();
  void chat.send('one');
  await settled();
  page.close();
  turns[0]?.tell(text('one!'));
  await turns[0]?.end({ proposal: live('a.md') });
  // The queue belongs to the draft and not to the runtime, so a message can wait there while no
  // page shows the chat.
  changeChatDraft(sessionId, { queue: [{ id: 'q', text: 'two' }] });

  const stored = page.state.messages.slice(0, 1);
  const later = open(stored);
  await settled();
  // The turn that ended unseen left a proposal, and that holds the queue. If the queue moved
  // before this turn was in the thread, 'two' would go out ahead of the user's decision.
  expect(turns).toHaveLength(1);
  const [, reply] = later.state.messages;
  const proposal = live('a.md');
  // This is the same turn under another message id. It has the same `requestId`, so it must be
  // joined with the reply on screen and not become a third message.
  later.chat.adoptTurns([...stored, ...(reply ? [{ ...reply, id: 'other', proposal }] : [])]);
  await settled();
  expect(later.state.messages).toMatchObject([{ content: 'one' }, { content: 'one!', proposal }]);
  expect(turns).toHaveLength(1);
  // Drafts outlive the runtime in a map of their module, so the waiting message is taken out
  // before the page closes.
  changeChatDraft(sessionId, { queue: [] });
  later.close();
});

test('a second window follows a turn, gets its question, and sends nothing away', async () => {
  const { chat, turns, page, open } = startFakeChat();
  const other = open([]);
  await settled();
  void chat.send('Hello');
  await settled();
  turns[0]?.tell(streaming, text('Hi'));
  // The event belongs to a message that this window does not have yet, so it shows nothing.
  expect(other.lines).toEqual([]);
  // The stored message makes the turn known here. 'Hi' was streamed before that and is caught up
  // on, and ' there' then follows as usual.
  other.chat.joinStored([], messagesForStorage(page.state.messages.slice(0, 1)));
  await settled();
  turns[0]?.tell(text(' there'));
  await settled();
  expect(other.lines).toEqual(['user: Hello', 'assistant: Hi there']);
  expect(other.state.isBusy).toBe(true);
  await turns[0]?.end({ proposal: live('a.md') });
  expect(other.state).toMatchObject({ isBusy: false, messages: [{}, { proposal: {} }] });
  // Both windows must give the reply the same id, or joining their stored threads could show it
  // twice.
  expect(other.state.messages.map(({ id }) => id)).toEqual(page.state.messages.map(({ id }) => id));

  // What is stored here is a part of what the other window has.
  const stored = messagesForStorage(page.state.messages);
  void chat.send('And?');
  await settled();
  const { messages } = page.state;
  // `before` and `now` are the same, so there is nothing to take over. The turn of 'And?' is
  // missing from `stored` and must not be dropped for that; even the list stays the same object.
  chat.joinStored(stored, stored);
  expect(page.state.messages).toBe(messages);
  await turns[1]?.end({ content: 'ok' });
});

test('a turn outlives the connection to the host', async () => {
  const { chat, bridge, turns, page, play, sessionId } = startFakeChat();
  let loseConnection = () => {};
  const lost = new Promise((_, reject) => {
    loseConnection = () => reject(new Error('The connection was lost'));
  });
  // `play` still hands the request to the fake host, but the call itself can fail first. The
  // runtime must then stay busy, follow the events, and settle `sent` with the turn's real
  // outcome.
  bridge.answer('providers.chat', (request: ChatTurnRequest) =>
    Promise.race([play(request), lost]),
  );
  const sent = chat.send('Hello');
  await settled();
  turns[0]?.tell(streaming, text('Hi'));
  loseConnection();
  await settled();
  expect(page.state.isBusy).toBe(true);
  turns[0]?.tell(text(' there'));
  await turns[0]?.end({ proposal: live('a.md') });
  expect(await sent).toBe('awaiting-approval');
  expect(page.lines[1]).toBe('assistant: Hi there');

  // A host that was started anew knows nothing of it.
  bridge.answer('providers.chat', () => lost);
  // `lost` is already rejected and `play` is left out, so the host has no such turn to follow. The
  // send ends as a failure with the connection's error.
  expect(await chat.send('And?')).toBe('failed');
  expect(page.lines.at(-1)).toBe('assistant:  | The connection was lost');

  // It was only away for long, and is still at work.
  const { requestId = '' } = page.state.messages.at(-1) ?? {};
  const turn = { requestId, stage: 'streaming', seq: 5, content: 'Still', startedAt: 1 };
  const lists = { segments: [], steps: [], permissions: [] };
  bridge.answer('providers.chatSnapshot', [{ ...turn, ...lists }]);
  // Event and snapshot both stand at 5, so 'Still' appears once. The reply that had failed is
  // running again, and its line no longer shows the error.
  bridge.emit('providers.onChatEvent', { ...text('Still'), sessionId, requestId, seq: 5 });
  chat.joinStored([], []);
  await settled();
  expect([page.lines.at(-1), page.state.isBusy]).toEqual(['assistant: Still', true]);
  page.close();
});
