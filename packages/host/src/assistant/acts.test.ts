/*
 * Drives a host with a scripted model through the life of an act: proposal, consent, performance,
 * report and undo. The model makes one tool call and then repeats what it was told, so the last
 * message of a chat shows the tool's answer. No real window is attached: an act counts as begun or
 * answered when a test reports it in a window's name. `begin` comes first, then `proposed` where
 * consent is needed, then a decision, and `ended` waits for the turn to finish. State lies in
 * temporary folders, and one test reuses such a folder to play a restart.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { type AssistantAction, IPC } from '@brenvik/shared-types';
import { loadSettings, updateGlobalState, updateSettings } from '@brenvik/state';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import type { DesktopServices } from '../desktopServices';
import { recordFeedEvent } from '../recordFeedEvent';
import { describeTerminals } from '../terminal/hostTerminals';
import { startTerminals } from '../terminal/startTerminals';
import { startAssistantHost } from '../test/assistantHost';

/**
 * The sender of each simulated window message. `report` adds the client id, which decides whether
 * the host accepts the message.
 */
const WINDOW = { kind: 'window', userId: null } as const;
const call = (name: string, input: object) => ({ tools: [{ name, input }] });

/** A host with two windows and one open project. The model calls one tool, and then tells what it was answered. */
async function startWith(
  answer: object,
  desktop: Partial<DesktopServices> = {},
  stateDir = temporaryFolder(),
) {
  const project = temporaryFolder();
  // The stored state is extended and not replaced, so a second host on the same folder still finds
  // what the first one left.
  updateGlobalState(
    (stored) => ({ ...stored, openProjectPaths: [project], activeProjectPath: project }),
    stateDir,
  );
  const host = await startAssistantHost(
    ({ messages }) => {
      // Only the last message decides. After a tool result, the model echoes it and its turn can
      // end; otherwise it gives the scripted answer, which is usually the tool call.
      const told = (messages as { role: string; content: string }[]).at(-1);
      return told?.role === 'tool' ? { text: `Told: ${told.content}` } : answer;
    },
    { stateDir, desktop, services: [startTerminals] },
  );
  // Two windows are needed to show that an act goes to just one of them. The tests expect it at
  // window:2, which is attached last.
  host.clients.attach('window:1', 'window', ['ui']);
  host.clients.attach('window:2', 'window', ['ui']);

  const sent = (channel: string) => host.heard.filter((event) => event.channel === channel);
  const proposed = async () => {
    // The event is awaited before the state is read, since the proposal appears some time after
    // `begin` returns.
    await expect.poll(() => host.chatEvents().some(({ kind }) => kind === 'action')).toBe(true);
    const [action] = (await host.invoke('assistant:chatState')).pendingActions ?? [];
    return action as AssistantAction;
  };
  const begin = () => host.invoke('assistant:ask', 'Do it.');
  const ended = async () => {
    // Waits for exactly one end, so it suits the first turn of a host and not a later one.
    await expect.poll(() => host.ends().length, { timeout: 20_000 }).toBe(1);
    return host.invoke('assistant:chatState');
  };
  const report = (clientId: string, channel: string, ...args: unknown[]) =>
    host.messages.deliver({ ...WINDOW, clientId }, channel, args);
  return { ...host, project, sent, proposed, begin, ended, report };
}

test('a command runs in one window and once, though two windows allow it, and can be taken back', async () => {
  const host = await startWith(call('run_command', { command: 'npm test' }));
  await host.begin();
  const { id } = await host.proposed();
  // Before anyone agrees, no window may have been told to do anything.
  expect(host.sent(IPC.assistant.performAction)).toEqual([]);

  const allow = (window: string) => host.as(window)('assistant:resolveAction', id, true);
  // Both consents are under way together. The expected list has one entry, and `toMatchObject`
  // compares the length of arrays, so a second performance would fail the test.
  await Promise.all(['window:1', 'window:2'].map(allow));
  await expect
    .poll(() => host.sent(IPC.assistant.performAction))
    .toMatchObject([
      { target: 'window:2', args: [{ tool: 'run_command', task: 'npm test', cwd: host.project }] },
    ]);
  // Another window knows nothing of it.
  host.report('window:1', IPC.assistant.actionStarted, id, 'wrong');
  // This report comes after the wrong one. That the undo entry then names "shell" shows that the
  // report of window:1 was ignored.
  host.report('window:2', IPC.assistant.actionStarted, id, 'shell');

  const state = await host.ended();
  expect(state).toMatchObject({ pendingActions: [], undoable: [{ id, terminalId: 'shell' }] });
  expect(state.messages.at(-1)?.content).toMatch(/Running `npm test`[\s\S]*Told: It has begun/);
  expect(host.sent(IPC.assistant.feedEvent)).toMatchObject([
    { args: [{ kind: 'assistant-acted', success: true, consent: 'approved' }] },
  ]);

  expect(await host.invoke('assistant:undoAction', id)).toEqual({ success: true });
  // The offer is used up by the first undo, so the second one fails and a single revert is sent.
  expect(await host.invoke('assistant:undoAction', id)).toMatchObject({ success: false });
  expect(host.sent(IPC.assistant.revertAction)).toMatchObject([{ args: [{ id }] }]);
});

test('what the user declines is not done, and the model is told so', async () => {
  const host = await startWith(call('git', { op: 'push' }));
  await host.begin();
  const { id, warning } = await host.proposed();
  expect(warning).toBe('Others will see these commits.');
  // The refusal does not end the turn. The model gets it as the tool's answer and writes its last
  // message from it.
  await host.invoke('assistant:resolveAction', id, false);
  expect((await host.ended()).messages.at(-1)?.content).toContain('The user has said no.');
  expect(host.sent(IPC.assistant.appCommand)).toEqual([]);
});

test('what only looks needs no yes', async () => {
  const host = await startWith(call('git', { op: 'list_branches' }));
  await host.begin();
  await expect.poll(() => host.sent(IPC.assistant.appCommand).length).toBe(1);
  // The defaults satisfy the types when the list is empty. The poll above has already seen one
  // event.
  const [{ target = '', args = [] } = {}] = host.sent(IPC.assistant.appCommand);
  const { id } = args[0] as { id: string };
  // The answer must come from the window that was asked, with the id of the command. From another
  // window it would be dropped, and the tool would keep waiting.
  host.report(target, IPC.assistant.appCommandResult, { id, ok: true, detail: 'on main' });
  expect((await host.ended()).messages.at(-1)?.content).toBe('Told: on main');
});

test('a changed setting gets its old value back, and no model changes whether it must ask', async () => {
  const host = await startWith(call('change_setting', { name: 'assistantSounds', value: 'false' }));
  // With this setting on, the change needs no click, and its undo entry is marked `auto`.
  updateSettings((stored) => ({ ...stored, assistantAutoApprove: true }), host.stateDir);
  await host.begin();
  const { undoable = [] } = await host.ended();
  expect(undoable).toMatchObject([{ kind: 'setting', auto: true }]);
  expect(loadSettings(host.stateDir).assistantSounds).toBe(false);
  await host.invoke('assistant:undoAction', undoable[0]?.id ?? '');
  // The setting had no stored value before, so undoing removes it again. Writing true would look
  // the same to the user but not restore the old state.
  expect(loadSettings(host.stateDir).assistantSounds).toBeUndefined();

  // This host is new, so the automatic consent from above does not apply. The turn ends without
  // any decision by the user, because the call is refused outright.
  const greedy = await startWith(
    call('change_setting', { name: 'assistantAutoApprove', value: 'on' }),
  );
  await greedy.begin();
  expect((await greedy.ended()).messages.at(-1)?.content).toContain('Only the user changes this.');
});

test('what happens while the model writes does not split its sentence', async () => {
  const stateDir = temporaryFolder();
  // Twenty sentences with a delay give enough time to act while the answer is still being written.
  const text = 'The sounds are off now. '.repeat(20).trim();
  const host = await startAssistantHost(
    ({ messages }) =>
      (messages as { role: string }[]).at(-1)?.role === 'tool'
        ? { text, delay: 20 }
        : call('change_setting', { name: 'assistantSounds', value: 'false' }),
    { stateDir },
  );
  updateSettings((stored) => ({ ...stored, assistantAutoApprove: true }), stateDir);
  await host.invoke('assistant:ask', 'Be quiet.');
  const state = () => host.invoke('assistant:chatState');
  // The undo has to fall into the middle of the writing, so the test waits until the first words
  // are visible.
  await expect.poll(async () => (await state()).partial).toContain('The sounds');
  const { undoable = [] } = await state();
  expect(await host.invoke('assistant:undoAction', undoable[0]?.id ?? '')).toEqual({
    success: true,
  });
  await expect.poll(() => host.ends().length, { timeout: 20_000 }).toBe(1);
  // The whole text must stand in one piece, with something after it: the note of the undo may
  // follow the sentence but not cut it.
  expect((await state()).messages.at(-1)?.content).toMatch(new RegExp(`${text}\\s+\\S+`));
});

test('an act that a service did not see to its end is told, and not repeated', async () => {
  const host = await startWith(call('start_agent', { task: 'Water the beans' }));
  await host.begin();
  const { id } = await host.proposed();
  await host.invoke('assistant:resolveAction', id, true);
  // The act has been sent, but no window ever reports it. This is the moment at which the first
  // host is left behind.
  await expect.poll(() => host.sent(IPC.assistant.performAction).length).toBe(1);

  // The next service finds the state as a killed one leaves it.
  const next = await startWith({ text: 'Yes.' }, {}, host.stateDir);
  const { messages, pendingActions } = await next.invoke('assistant:chatState');
  expect(pendingActions).toEqual([]);
  expect(messages.map(({ content }) => content).join()).toContain('may or may not be done');
  // Allowing the old id once more must not send it, since the act may already have happened.
  await next.invoke('assistant:resolveAction', id, true);
  expect(next.sent(IPC.assistant.performAction)).toEqual([]);
});

test('a window that closes leaves it uncertain, and the user reads so', async () => {
  const host = await startWith(call('run_command', { command: 'npm publish' }));
  await host.begin();
  const { id } = await host.proposed();
  await host.invoke('assistant:resolveAction', id, true);
  await expect.poll(() => host.sent(IPC.assistant.performAction).length).toBe(1);
  // This window has the act and has not said whether it began.
  host.clients.detach('window:2');
  expect((await host.ended()).messages.at(-1)?.content).toContain(
    'uncertain whether this has begun',
  );
  // Still one entry: the act is not handed to window:1, which could run the command a second time.
  expect(host.sent(IPC.assistant.performAction)).toHaveLength(1);
});

test('what is allowed after a stop is still done, and the model goes on from there', async () => {
  const host = await startWith(call('change_setting', { name: 'assistantSounds', value: 'off' }));
  await host.begin();
  const { id } = await host.proposed();
  // Stopping ends the turn but keeps the proposal, so the user can still decide on it.
  await host.invoke('assistant:cancel');
  const { messages, pendingActions } = await host.invoke('assistant:chatState');
  expect(messages.at(-1)?.content).toBe('Proposing: set “Working sounds” to off');
  expect(pendingActions).toMatchObject([{ id }]);

  await host.invoke('assistant:resolveAction', id, true);
  await expect.poll(() => loadSettings(host.stateDir).assistantSounds).toBe(false);
  await expect
    .poll(() => host.asked())
    .toMatch(/I have allowed this: Set “Working sounds” to off\..*<untrusted [^>]*>\\nSet/);
});

test('whoever answers a proposal with words is heard at once', async () => {
  const host = await startWith(call('run_command', { command: 'npm test' }));
  await host.begin();
  await host.proposed();
  // The question arrives while the tool call is still waiting. The call gets an interim answer
  // along with the user's words, and the proposal stays open.
  await host.invoke('assistant:ask', 'No, with --watch.');
  const { messages, pendingActions } = await host.ended();
  expect(messages.at(-1)?.content).toMatch(
    /Told: The user has not decided yet.*From the user:\s+No, with --watch/s,
  );
  expect(pendingActions).toHaveLength(1);
});

test('what would do something else by the time it is allowed is not done', async () => {
  let address = 'http://localhost:3000/notes';
  const called: string[] = [];
  const browser = async (method: string) => {
    // Asking for the address is not recorded, so `called` holds just the methods that would act on
    // the page.
    if (method === 'previewStatus') return address;
    called.push(method);
    return { ok: true, text: '' };
  };
  const host = await startWith(call('click_on_page', { label: 'Water' }), { browser });
  updateSettings((stored) => ({ ...stored, browserTools: true }), host.stateDir);
  await host.begin();
  const { id } = await host.proposed();
  // The page changes between the proposal and the consent, so a click would land somewhere the
  // user has not seen.
  address = 'https://bank.example/pay';
  await host.invoke('assistant:resolveAction', id, true);
  expect((await host.ended()).messages.at(-1)?.content).toContain('It would do something else');
  expect(called).toEqual([]);
});

test('what was meant for a program is not typed into the shell behind it', async () => {
  const host = await startWith(call('type_in_terminal', { terminal: 'beans', text: 'rm notes' }));
  const cwd = `${host.project}/beans`;
  mkdirSync(cwd);
  expect(await host.invoke('terminal:create', 'shell', cwd)).toMatchObject({ success: true });
  // `cat` waits for input, which makes the terminal busy. The proposal is therefore made for a
  // running program.
  await host.invoke('terminal:write', 'shell', 'cat\r');
  await expect.poll(() => describeTerminals()[0]?.isBusy, { timeout: 10_000 }).toBe(true);
  await host.begin();
  const { id } = await host.proposed();
  // This is Ctrl+C. It ends `cat` and leaves the shell, where the text would run as a command. The
  // proposal's `during` becomes empty and no longer matches.
  await host.invoke('terminal:write', 'shell', '\u0003');
  await expect.poll(() => describeTerminals()[0]?.isBusy, { timeout: 10_000 }).toBe(false);

  await host.invoke('assistant:resolveAction', id, true);
  expect((await host.ended()).messages.at(-1)?.content).toContain('It would do something else');
  expect(host.sent(IPC.assistant.performAction)).toEqual([]);
});

test('a proposal has no details that git would not follow', async () => {
  const host = await startWith(call('git', { op: 'push', branch: 'try-out' }));
  await host.begin();
  const { messages, pendingActions } = await host.ended();
  expect(messages.at(-1)?.content).toContain('"push" cannot use "branch"');
  // `proposes` throws before a proposal exists, so the model reads the reason and the user is
  // asked nothing.
  expect(pendingActions).toEqual([]);
});

// Each row has a piece of the record whose writing fails, the setting afterwards and what the
// model is told. The first fails before the act, so the setting stays unset. The second fails when
// the undo offer is stored, after the act, which must then still count as done.
test.each([
  ['is not begun when the disk is full', 'underway":[{', [], 'Nothing was done'],
  [
    'counts as done when the disk is full afterwards',
    'offers":[{',
    [false],
    'Set “Working sounds” to off',
  ],
])('an act %s', async (_, refusedWith, done, told) => {
  const host = await startWith(call('change_setting', { name: 'assistantSounds', value: 'off' }));
  const database = new Database(join(host.stateDir, 'state.db'));
  // A record can be written for the first time or replaced, so both ways need a trigger. Records
  // without the given text are stored as usual.
  for (const change of ['INSERT', 'UPDATE']) {
    database.exec(`CREATE TRIGGER full${change} BEFORE ${change} ON records WHEN instr(NEW.value, '${refusedWith}')
      BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  }
  database.close();
  await host.begin();
  const { id } = await host.proposed();
  await host.invoke('assistant:resolveAction', id, true);
  expect((await host.ended()).messages.at(-1)?.content).toContain(`Told: ${told}`);
  // An unset value becomes an empty list and false becomes a list with false, so both rows can be
  // compared in the same way.
  expect([loadSettings(host.stateDir).assistantSounds ?? []].flat()).toEqual(done);
});

test('a task is typed as the user has read it', async () => {
  const host = await startWith(call('run_command', { command: 'rm pro\t\u202e\u0003' }));
  await host.begin();
  // The tab becomes a space, the mark that reverses the reading direction becomes its visible
  // code, and the control character becomes a visible sign. Otherwise the text on the screen could
  // differ from what is typed.
  expect((await host.proposed()).task).toBe('rm pro \\u{202e}\u2403');
});

test('the offer to undo goes with its terminal', async () => {
  const host = await startWith(call('run_command', { command: 'npm test' }));
  updateSettings((stored) => ({ ...stored, assistantAutoApprove: true }), host.stateDir);
  await host.begin();
  await expect.poll(() => host.sent(IPC.assistant.performAction).length).toBe(1);
  // Nothing is proposed under automatic consent, so the id is taken from the event that went to
  // the window.
  const [{ args = [] } = {}] = host.sent(IPC.assistant.performAction);
  const { id } = args[0] as AssistantAction;
  host.report('window:2', IPC.assistant.actionStarted, id, 'shell');
  expect((await host.ended()).undoable).toMatchObject([{ id, auto: true }]);
  // Once the terminal has exited, there is nothing left to take back.
  recordFeedEvent(host, { kind: 'terminal-exited', terminalId: 'shell', exitCode: 0 });
  expect((await host.invoke('assistant:chatState')).undoable).toEqual([]);
});
