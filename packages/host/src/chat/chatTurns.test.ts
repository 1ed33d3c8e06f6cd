/*
 * Tests the life of a chat turn from request to journal, with scripted generators in place of a
 * real agent. startChat builds a host and a small repository. A test then invokes the host's
 * channels as a page would, and compares the answer, the events heard, the files on disk and what
 * the journal still holds. Scripts that have to be caught in the middle of their work wait on a
 * question, a gate or a promise that never settles, and the tests wait for a visible sign of that
 * state before they go on.
 */
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type {
  ChatSessionChanges,
  ChatStreamEvent,
  ChatTurnRequest,
  Presence,
} from '@brenvik/shared-types';
import { updateSettings } from '@brenvik/state';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test, vi } from 'vitest';
import type { AgentEnd, AgentEvent, AgentOrder } from '../agents/agentOrder';
import { startClients } from '../clients/startClients';
import type { DesktopServices, Notice } from '../desktopServices';
import { setModelParameter } from '../providers/modelParameters';
import { storeProviderKey } from '../providers/providerKeys';
import { startState } from '../state/startState';
import { repository } from '../test/repository';
import { startTestHost } from '../test/testHost';
import { saveChats } from './saveChats';
import { startChatFiles } from './startChatFiles';
import { startChatTurns } from './startChatTurns';

/**
 * Plays the agent: what it yields is told during the turn, and what it returns says how the turn
 * ended.
 */
type Script = (order: AgentOrder) => AsyncGenerator<AgentEvent, AgentEnd, void>;

/**
 * Starts a host whose agent is the script, beside a new repository with two committed files.
 * Passing the state folder of an earlier host gives the new one the same journal, which is how a
 * restart is played.
 */
function startChat(
  script: Script,
  stateDir = temporaryFolder(),
  desktop: Partial<DesktopServices> = {},
) {
  const host = startTestHost({
    ...{ stateDir, desktop },
    services: [startState, startClients, (core) => startChatTurns(core, script), startChatFiles],
  });
  const project = repository();
  project.commit({ 'notes.md': 'water\n', 'old.md': 'old\n' });
  // Two requests in one test need different requestIds, because events() tells turns apart by
  // them. Fields in "more" win over the defaults.
  const request = (more: Partial<ChatTurnRequest> = {}): ChatTurnRequest => ({
    ...{ requestId: 'one', sessionId: 'chat', providerId: 'anthropic', modelId: 'opus' },
    ...{ cwd: project.path, projectPath: project.path, permissionMode: 'ask-before-change' },
    messages: [{ role: 'user', content: 'Water the beans.' }],
    ...more,
  });
  const events = (requestId = 'one') =>
    host.heard
      .filter(({ channel }) => channel === 'providers:chatEvent')
      .map(({ args: [event] }) => event as ChatStreamEvent)
      .filter((event) => event.requestId === requestId);
  return { ...host, stateDir, project, request, events };
}
const read = (folder: string, name: string) => readFileSync(join(folder, name), 'utf8');
/**
 * The id is the sessionId that request() uses, so saving this session concerns the turns of that
 * chat. Tests add the messages.
 */
const SESSION = {
  ...{ id: 'chat', title: 'Beans', providerId: 'anthropic', modelId: 'opus', worktreePath: '' },
  ...{ permissionMode: 'ask-before-change', createdAt: 1, updatedAt: 2 },
} as const;
const DONE: AgentEnd = { success: true };

/** Changes one file, makes one and deletes one. */
const garden: Script = async function* ({ folder }) {
  // The text comes before the changes, and the three changes cover a file that is modified, one
  // that is added and one that is deleted.
  yield { kind: 'text', text: 'Watering.' };
  writeFileSync(join(folder, 'notes.md'), 'beans\n');
  writeFileSync(join(folder, 'new.md'), 'peas\n');
  rmSync(join(folder, 'old.md'));
  return DONE;
};

test('a turn tells all it does in numbered events, and its journal holds the end before anybody hears of it', async () => {
  const chat = startChat(garden);
  const answer = await chat.invoke('providers:chat', chat.request());
  expect(answer).toMatchObject({ success: true, content: 'Watering.' });
  // The script yields one text, so the host adds a status on either side: 1 for the start, 2 for
  // the text, 3 for the end. The file changes have no event of their own here.
  expect(chat.events().map(({ kind, seq }) => [seq, kind])).toEqual([
    ...[
      [1, 'status'],
      [2, 'text'],
      [3, 'status'],
    ],
  ]);
  expect(await chat.invoke('providers:chatJournal', 'chat')).toMatchObject([
    { requestId: 'one', content: 'Watering.' },
  ]);

  // Half of the reply releases nothing.
  const save = (content: string) =>
    chat.invoke('chat:saveSessions', chat.project.path, {
      upsert: [{ ...SESSION, messages: [{ requestId: 'one', content, proposal: {} }] }],
      remove: [],
    });
  // The proposal is in both saves, so the content alone decides: "Water" falls short of
  // "Watering." and the chat stays pending, while the full text releases it.
  await save('Water');
  expect(await chat.invoke('providers:chatPending')).toEqual(['chat']);
  await save('Watering.');
  expect(await chat.invoke('providers:chatPending')).toEqual([]);
});

test('the desktop process, too, releases what a closing window has saved', async () => {
  const { invoke, request, stateDir, project } = startChat(garden);
  await invoke('providers:chat', request());
  // Writes straight to the state folder instead of invoking chat:saveSessions, so the host is not
  // told and has to find the saved message when it is next asked.
  const save = (message: object) => {
    const messages = [{ requestId: 'one', content: 'Watering.', ...message }];
    saveChats(project.path, { upsert: [{ ...SESSION, messages }] }, stateDir);
    return Promise.all([invoke('providers:chatPending'), invoke('providers:chatSnapshot', 'chat')]);
  };
  // The words are complete, but the turn also changed files. Without a proposal in the saved
  // message the turn is kept, and with one it is released.
  expect(await save({})).toMatchObject([['chat'], [{ requestId: 'one', stage: 'done' }]]);
  expect(await save({ proposal: {} })).toEqual([[], []]);
});

test('the changes of a turn are put back file by file, but not over what the user wrote since', async () => {
  const { invoke, request, project } = startChat(garden);
  const { proposal } = await invoke('providers:chat', request());
  expect(proposal?.files.map(({ path }) => path).sort()).toEqual(['new.md', 'notes.md', 'old.md']);
  if (!proposal?.live) throw new Error('The turn wrote files.');

  // The turn left "beans" in this file. Now that it holds something else, the restore must skip it
  // and still put back the other two.
  project.write({ 'notes.md': 'my own\n' });
  expect(await invoke('providers:restoreChatBaseline', project.path, proposal.live)).toMatchObject({
    skipped: [{ path: 'notes.md' }],
  });
  expect(read(project.path, 'notes.md')).toBe('my own\n');
  expect(read(project.path, 'old.md')).toBe('old\n');
  expect(existsSync(join(project.path, 'new.md'))).toBe(false);
});

test('where all is allowed, a rewind brings the files back, and can be rewound itself', async () => {
  const { invoke, request, project } = startChat(garden);
  const turn = await invoke('providers:chat', request({ permissionMode: 'allow-session' }));
  expect(turn.changed).toHaveLength(3);
  const back = await invoke('providers:restoreChatCheckpoint', project.path, turn.checkpoint ?? '');
  // An empty status means that the folder equals the commit again: notes.md has its old text,
  // old.md is back and new.md is gone.
  expect(project.git('status', '--porcelain')).toBe('');
  if (!back.success || !back.undoCheckpoint) throw new Error('It was rewound.');
  // The rewind returned a checkpoint of the files as they were just before it, so restoring that
  // one brings the agent's "beans" back.
  await invoke('providers:restoreChatCheckpoint', project.path, back.undoCheckpoint);
  expect(read(project.path, 'notes.md')).toBe('beans\n');
});

test('a question waits for the user, and a stop takes it back', async () => {
  const answers: boolean[] = [];
  const asking: Script = async function* ({ ask, signal }) {
    // This signal never fires, so the second question can end only through the user's answer or
    // the stop of the turn itself.
    const question = { signal: new AbortController().signal, tool: 'Bash', detail: 'rm notes.md' };
    // Arguments are evaluated in order, so the second question is asked once the first is
    // answered. Nothing is pushed until both have an answer.
    answers.push(await ask(question), await ask(question));
    yield { kind: 'text', text: 'Asked.' };
    return signal.aborted ? { success: false, errorKind: 'cancelled', error: '' } : DONE;
  };
  const { invoke, request, events } = startChat(asking);
  const turn = invoke('providers:chat', request());
  const questions = () => events().flatMap((event) => (event.kind === 'permission' ? [event] : []));
  await vi.waitFor(() => expect(questions()).toHaveLength(1));
  const [first] = questions();
  await invoke('providers:answerChatPermission', 'one', first?.questionId ?? '', true);
  await vi.waitFor(() => expect(questions()).toHaveLength(2));
  // The list holds one permission although two were asked, because the answered one has been taken
  // out.
  expect(await invoke('providers:chatSnapshot', 'chat')).toMatchObject([
    { stage: 'streaming', permissions: [{ tool: 'Bash', detail: 'rm notes.md' }] },
  ]);
  await invoke('providers:cancelChat', 'one');
  expect(await turn).toMatchObject({ success: false, errorKind: 'cancelled' });
  // True is the user's answer to the first question. The stop settles the second as false, so the
  // script is not left waiting.
  expect(answers).toEqual([true, false]);
  expect(events().at(-1)).toMatchObject({ kind: 'status', stage: 'cancelled' });
});

test('a chat that is deleted while it works stops, and leaves nothing behind', async () => {
  const asking: Script = async function* ({ ask, signal }) {
    yield { kind: 'text', text: 'May I?' };
    await ask({ signal, tool: 'Bash', detail: 'rm notes.md' });
    return { success: false, errorKind: 'cancelled', error: '' };
  };
  const { invoke, request, events, project } = startChat(asking);
  const turn = invoke('providers:chat', request());
  // The turn must be waiting at its question before the chat is deleted, or the test would not
  // show that a deletion ends a working turn.
  await vi.waitFor(() => expect(events().at(-1)).toMatchObject({ kind: 'permission' }));
  const save = (changes: Partial<ChatSessionChanges>) =>
    invoke('chat:saveSessions', project.path, { upsert: [], remove: [], ...changes });
  // The chat is saved first, so that the removal concerns a session that exists.
  await save({ upsert: [{ ...SESSION, messages: [] }] });
  await save({ remove: ['chat'] });
  expect(await turn).toMatchObject({ errorKind: 'cancelled' });
  expect(await invoke('providers:activeChats')).toEqual([]);
  expect(await invoke('providers:chatPending')).toEqual([]);
});

test('of two turns that write in one folder the second waits, and no rewind disturbs them; a reading one does not', async () => {
  // Each run of the script adds one gate when it starts, so the number of gates tells how many
  // turns have really begun.
  const gates: (() => void)[] = [];
  const slow: Script = async function* () {
    await new Promise<void>((open) => gates.push(open));
    yield { kind: 'text', text: 'Done.' };
    return DONE;
  };
  const { invoke, request, events, project } = startChat(slow);
  const first = invoke('providers:chat', request());
  await vi.waitFor(() => expect(gates).toHaveLength(1));
  const tree = '0'.repeat(40);
  expect(await invoke('providers:restoreChatCheckpoint', project.path, tree)).toMatchObject({
    error: 'An agent is working in this folder. Stop it first.',
  });
  const second = invoke('providers:chat', request({ requestId: 'two', sessionId: 'other' }));
  const reading = { requestId: 'three', permissionMode: 'suggestion-only' } as const;
  const third = invoke('providers:chat', request(reading));
  // These are the gates of the first and the third turn. The second writes in the same folder as
  // the first and has told nothing but that it waits.
  await vi.waitFor(() => expect(gates).toHaveLength(2));
  expect(events('two')).toMatchObject([{ kind: 'status', stage: 'waiting' }]);
  // The second turn has no gate yet. It adds the third one after the first turn has ended and left
  // the folder free, and that gate is opened separately.
  for (const open of gates) open();
  await Promise.all([first, third]);
  await vi.waitFor(() => expect(gates).toHaveLength(3));
  gates[2]?.();
  expect(await second).toMatchObject({ success: true });
});

test('a service that is killed in the middle of a turn comes back with its words and its changes', async () => {
  const stateDir = temporaryFolder();
  const endless: Script = async function* ({ folder }) {
    yield { kind: 'text', text: 'Watering.' };
    writeFileSync(join(folder, 'notes.md'), 'beans\n');
    await new Promise(() => {});
    return DONE;
  };
  const killed = startChat(endless, stateDir);
  // The script never returns, so this promise is not awaited.
  void killed.invoke('providers:chat', killed.request());
  // What nobody has been told yet may be lost.
  await vi.waitFor(() => expect(killed.events()).toHaveLength(2));
  // The file is written after the text is yielded, so hearing the text does not prove that the
  // change is on disk.
  await vi.waitFor(() => expect(read(killed.project.path, 'notes.md')).toBe('beans\n'));

  // A second host on the same state folder plays the restarted service. No turn is asked of it, so
  // its script does not matter.
  const next = startChat(garden, stateDir);
  expect(await next.invoke('providers:chatJournal', 'chat')).toMatchObject([
    { content: 'Watering.', errorKind: 'killed', proposal: { files: [{ path: 'notes.md' }] } },
  ]);
});

test('a turn works with the key and the values that the user chose for the model', async () => {
  // Keeps the order that the host hands to the agent, to be compared after the turn.
  let given: AgentOrder | undefined;
  const chat = startChat(async function* (order) {
    given = order;
    yield { kind: 'text', text: 'Yes.' };
    return DONE;
  });
  const effort = {
    key: 'effort',
    kind: 'select',
    label: '',
    options: [{ value: 'low', label: '' }],
  } as const;
  const model = { id: 'opus', label: 'Opus', parameters: [effort] };
  setModelParameter(chat.stateDir, 'anthropic', model, 'effort', 'low');
  storeProviderKey(chat.stateDir, 'anthropic', 'made-up-key');

  await chat.invoke('providers:chat', chat.request());

  expect(given).toMatchObject({ parameters: { effort: 'low' }, access: { apiKey: 'made-up-key' } });
  // The key belongs in the agent's order alone. What the host told its clients must not contain
  // it.
  expect(JSON.stringify(chat.heard)).not.toContain('made-up-key');
});

test('a turn whose agent breaks ends with a reason, and what it wrote is told', async () => {
  const chat = startChat(async function* ({ folder }) {
    yield { kind: 'text', text: 'Watering.' };
    writeFileSync(join(folder, 'notes.md'), 'beans\n');
    throw new Error('The hose burst.');
  });
  // The error thrown by the script becomes the reason in an ordinary answer, so the invocation
  // does not reject. The text and the file from before the error are kept.
  expect(await chat.invoke('providers:chat', chat.request())).toMatchObject({
    ...{ success: false, errorKind: 'unknown', error: 'The hose burst.', content: 'Watering.' },
    proposal: { files: [{ path: 'notes.md' }] },
  });
  expect(await chat.invoke('providers:activeChats')).toEqual([]);
});

test('the user is told of an ended turn, unless the chat is on a screen or the app is in front', async () => {
  const told: Notice[] = [];
  const water: Script = async function* () {
    yield { kind: 'text', text: 'Watering.' };
    return DONE;
  };
  const chat = startChat(water, undefined, { notify: async (notice) => void told.push(notice) });
  // Gives each turn its own requestId, and is also the number of finished turns to wait for.
  let turns = 0;
  // Runs one turn while a single window has the given presence and shows the given chat, and
  // returns the notices of that turn alone. By default the window is visible but not in front.
  async function noticesWhen(presence: Partial<Presence>, viewing: string | null) {
    chat.clients.attach('window:1', 'window', ['ui']);
    chat.clients.setPresence('window:1', { focused: false, visible: true, ...presence });
    const window = { clientId: 'window:1', kind: 'window', userId: null } as const;
    chat.messages.deliver(window, 'providers:chatVisible', [viewing]);
    turns += 1;
    const before = told.length;
    await chat.invoke('providers:chat', chat.request({ requestId: `turn-${turns}` }));
    // It comes after the answer, like the event.
    const ends = () => chat.heard.filter(({ channel }) => channel === 'providers:chatFinished');
    await vi.waitFor(() => expect(ends()).toHaveLength(turns));
    return told.slice(before).map(({ body }) => body);
  }
  // No notice comes if a visible window shows the chat, or if the app is in front with another
  // view. A hidden window does not count as showing its chat, so the third case gives a notice.
  expect(await noticesWhen({}, 'chat')).toEqual([]);
  expect(await noticesWhen({ focused: true }, null)).toEqual([]);
  expect(await noticesWhen({ visible: false }, 'chat')).toEqual(['Watering.']);
  expect(await noticesWhen({}, null)).toEqual(['Watering.']);
  // The situation is the same as in the case before, so the setting alone makes the difference.
  updateSettings((settings) => ({ ...settings, chatNotifications: false }), chat.stateDir);
  expect(await noticesWhen({}, null)).toEqual([]);
});
