/*
 * Drives plans through a fake chat, in which a test ends each turn by hand and then reads the
 * state of the plan and of its steps. The usual rhythm is to start without awaiting, let things
 * settle, end the open turn, and compare the progress text. Starting is mostly not awaited because
 * the promise stays open until the run stops or needs the user. The cases cover normal progress,
 * the ways a step can stop a plan, approvals, reloads, stopping and editing.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import type { ChatMessageRecord } from '../chatMessage';
import { messagesForStorage, normalizeLoadedMessages } from '../storedMessages';
import { settled, startFakeChat } from '../testing/fakeChat';
import { NO_STATUS_LINE_TEXT } from './planProtocol';

// Frames become timers of one millisecond, so drawing goes on without a real display. The handle
// of setTimeout is what clearTimeout expects, so cancelling works too.
beforeAll(() => {
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw, 1));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});

const plan: ChatMessageRecord = {
  ...{ id: 'plan', role: 'assistant', content: '', createdAt: 1, planState: 'pending' },
  plan: ['Dig', 'Sow', 'Reap'].map((title) => ({ title, status: 'pending' })),
};
/**
 * Serves as the proposal that turns the end of a step into a wait for approval.
 */
const change = {
  files: [{ id: 'a', path: 'a.md', added: 1, removed: 0 }],
  patch: '',
  live: { before: { 'a.md': null }, leftBy: { 'a.md': 'hash' } },
};

/**
 * The two getters read the page anew on each access. Use them as fake.progress and fake.note,
 * because destructuring would freeze the value of that moment.
 */
function startPlanChat(answers = {}) {
  const fake = startFakeChat({ messages: [plan], answers });
  return {
    ...fake,
    /** "running: done done active", and the note of the latest step that has one. */
    get progress(): string {
      const message = fake.page.state.messages.find(({ id }) => id === 'plan');
      return `${message?.planState}: ${message?.plan?.map(({ status }) => status).join(' ')}`;
    },
    get note(): string | undefined {
      const message = fake.page.state.messages.find(({ id }) => id === 'plan');
      return message?.plan?.findLast(({ note }) => note)?.note;
    },
  };
}

test('a plan runs step by step, and waits where a change is to be reviewed', async () => {
  const fake = startPlanChat();
  const { chat, turns } = fake;
  void chat.startPlan();
  // The second call must be ignored: the run is registered before the first one waits for its
  // turn, so just one turn is sent.
  void chat.startPlan();
  await settled();
  expect(turns).toHaveLength(1);
  expect(turns[0]?.request.messages.at(-1)?.content).toContain('Approved plan — step 1/3: Dig');
  // The agent's own tasks are not shown beside the plan.
  turns[0]?.tell({ kind: 'plan', steps: [{ title: 'Find the spade', status: 'active' }] });
  // The status line gives both parts: "done" closes step 1 and "two beds" becomes its note. Step 2
  // is then sent without any call from the test.
  await turns[0]?.end({ content: 'Dug.\nSTATUS: done — two beds' });
  expect([fake.progress, fake.note]).toEqual(['running: done active pending', 'two beds']);

  // The reply says done, yet the step stays active, because an open proposal counts before the
  // status line.
  await turns[1]?.end({ content: 'Sown.\nSTATUS: done', proposal: change });
  expect(fake.progress).toBe('awaiting-approval: done active pending');
  void chat.approveLast();
  await settled();
  expect(fake.progress).toBe('running: done done active');
  // A skipped step doesn't stop the plan. As it is the last one, the plan is completed and the
  // running flag goes off.
  await turns[2]?.end({ content: 'STATUS: skipped — rain' });
  expect([fake.progress, fake.page.state.planRunning]).toEqual([
    'completed: done done skipped',
    false,
  ]);
  // Starting a finished plan must not send a fourth turn.
  await chat.startPlan();
  expect(turns).toHaveLength(3);
});

// Each row gives the result of the first turn, then the expected progress and note. A stop puts
// the step back to pending without a note, while a missing status line counts as a failed step
// although the turn itself succeeded.
test.each([
  ['no status', { content: 'Dug.' }, 'paused: failed pending pending', NO_STATUS_LINE_TEXT],
  [
    'a blocked step',
    { content: 'STATUS: blocked — no spade' },
    'paused: blocked pending pending',
    'no spade',
  ],
  [
    'a failure',
    { success: false, error: 'Offline' },
    'failed: failed pending pending',
    "The step's turn failed.",
  ],
  [
    'a stop',
    { success: false, errorKind: 'cancelled' } as const,
    'paused: pending pending pending',
    undefined,
  ],
])('after %s, the plan waits for the user', async (_name, result, progress, note) => {
  const fake = startPlanChat();
  void fake.chat.startPlan();
  await settled();
  await fake.turns[0]?.end(result);
  expect([fake.progress, fake.note, fake.turns.length]).toEqual([progress, note, 1]);
  // Both "Retry" and "Resume plan" go on with that step.
  void fake.chat.retryLast();
  await settled();
  // The same step is sent again, whether it had ended as failed, blocked or pending.
  expect(fake.turns[1]?.request.messages.at(-1)?.content).toContain('step 1/3: Dig');
});

test('a run that keeps every change still asks before an action', async () => {
  const fake = startPlanChat();
  const { chat, turns } = fake;
  void chat.startPlan({ keepAll: true });
  await settled();
  // This reply has no status line. With keepAll, the kept change is enough to mark the step as
  // done, and step 2 starts at once.
  await turns[0]?.end({ content: 'Dug.', proposal: change });
  expect(fake.progress).toBe('running: done active pending');
  const action = {
    requestId: 'r',
    kind: 'delete',
    targetPath: 'a.md',
    summary: 'Delete it',
  } as const;
  // A requested action still waits for the user, since keepAll covers proposals alone. Rejecting
  // it fails the step and pauses the plan.
  await turns[1]?.end({ content: 'May I?', requestedAction: { ...action, status: 'proposed' } });
  expect(fake.progress).toBe('awaiting-approval: done active pending');
  await chat.rejectLast();
  expect(fake.progress).toBe('paused: done failed pending');
});

test('a plan goes on after a reload when its change is kept, and pauses when it is put back', async () => {
  const answers = {
    'providers.restoreChatBaseline': { success: true, restored: [], skipped: [] },
  };
  // Both answers start from the same point: step 1 waits with a proposal when the page closes. The
  // later page has to find that step through its messages.
  for (const isKept of [true, false]) {
    const fake = startPlanChat(answers);
    void fake.chat.startPlan();
    await settled();
    await fake.turns[0]?.end({ content: 'Dug.', proposal: change });
    fake.page.close();
    const later = fake.open(fake.page.state.messages);
    await settled();
    void (isKept ? later.chat.approveLast() : later.chat.rejectLast());
    await settled();
    const [message] = later.state.messages;
    // The number of turns shows whether the plan went on: keeping the change sends step 2 as a
    // second turn, putting it back sends none.
    expect([message?.planState, message?.plan?.[0]?.status, fake.turns.length]).toEqual(
      isKept ? ['running', 'done', 2] : ['paused', 'failed', 1],
    );
  }
});

test('a step whose turn outlives a reload is done when its change is kept', async () => {
  const fake = startPlanChat();
  // The copy is renewed only when the thread grows, not when a message changes. It therefore holds
  // the thread from the time the step's message was added, before the turn ended.
  let stored = messagesForStorage(fake.page.state.messages);
  fake.chat.state.subscribe(() => {
    const { messages } = fake.page.state;
    if (messages.length > stored.length) stored = messagesForStorage(messages);
  });
  void fake.chat.startPlan();
  await settled();
  fake.page.close();
  const later = fake.open(normalizeLoadedMessages(stored));
  await settled();
  await fake.turns[0]?.end({ content: 'Dug.', proposal: change });
  await later.chat.approveLast();
  const [message] = later.state.messages;
  // The step is settled, but the plan stays paused, so the next step waits until the user starts
  // it.
  expect(message).toMatchObject({ planState: 'paused', plan: [{ status: 'done' }, {}, {}] });
});

test('a run is stopped with its turn, or ends before the next step when nothing may be written', async () => {
  const fake = startPlanChat();
  const { chat, bridge, turns, choose } = fake;
  void chat.startPlan();
  await settled();
  chat.stopPlan();
  // Stopping the plan also cancels the turn of its step, by that turn's request id.
  expect(bridge.callsOf('providers.cancelChat')).toEqual([[turns[0]?.request.requestId]]);
  await turns[0]?.end({ success: false, errorKind: 'cancelled' });
  // The step still reads active: the stopped run writes nothing more when its turn ends. The next
  // start takes that step up again.
  expect(fake.progress).toBe('paused: active pending pending');

  void chat.startPlan();
  await settled();
  // The mode changes while the turn is under way. The turn's result still counts, so step 1 is
  // done, but the mode is read again before step 2 and the plan pauses there.
  choose({ permissionMode: 'suggestion-only' });
  await turns[1]?.end({ content: 'STATUS: done' });
  expect([fake.progress, turns.length]).toEqual(['paused: done pending pending', 2]);
  // In this mode even an explicit start sends nothing.
  await chat.startPlan();
  expect(turns).toHaveLength(2);
  choose({ permissionMode: 'ask-before-change' });

  void chat.startPlan();
  await settled();
  chat.discardPlan();
  await turns[2]?.end({ success: false, errorKind: 'cancelled' });
  // The late end of the cancelled turn must not overwrite the discarded state.
  expect(fake.progress).toBe('discarded: done active pending');
});

test("a plan is edited, the rest is planned anew, and the agent's own list can become a plan", async () => {
  const fake = startPlanChat();
  const { chat, turns, page } = fake;
  // An edit that leaves no step with a title is ignored, so the three steps are still there for
  // the next edit.
  chat.editPlan('plan', [{ title: ' ', status: 'pending' }]);
  chat.editPlan('plan', [
    { title: ' Dig ', status: 'done' },
    { title: 'Sow', status: 'pending' },
  ]);
  expect(page.state.messages[0]?.plan?.map(({ title }) => title)).toEqual(['Dig', 'Sow']);
  void chat.replanRest();
  await settled();
  expect(turns[0]?.request).toMatchObject({ permissionMode: 'plan' });
  await turns[0]?.end({ content: '1. Sow peas\n2. Sow beans' });
  // The old plan is discarded once the answer has brought a new pending one.
  expect(fake.progress).toBe('discarded: done pending');
  expect(page.state.messages.at(-1)?.planState).toBe('pending');

  void chat.send('Go');
  await settled();
  const steps = [{ title: 'Water', status: 'active' }] as const;
  // Outside a plan run, the agent's own tasks are shown as a list that is merely observed.
  turns[1]?.tell({ kind: 'plan', steps });
  await settled();
  const list = () => page.state.messages.at(-1);
  expect(list()?.planState).toBe('observing');
  await turns[1]?.end({ content: 'ok' });
  expect(list()?.planState).toBe('completed');
  chat.editPlan(list()?.id ?? '', steps);
  // The edited list has an open step again, so it turns from completed into a paused plan that can
  // be started.
  expect(list()?.planState).toBe('paused');
});
