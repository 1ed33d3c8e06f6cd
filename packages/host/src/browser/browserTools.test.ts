/*
 * Tests the browser tools of chats and of the assistant against a stub of the desktop. The stub
 * notes calls in `asked` and replies from `answers`, so a test can compare the order of calls and
 * replace a single answer to set up its case. A chat works on the app that its project runs, which
 * is why the host starts a command that prints a local address. The assistant's tools are tested
 * by what they propose beforehand.
 */
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { beforeEach, expect, test, vi } from 'vitest';
import { startPlugins } from '../plugins/startPlugins';
import { startProjectRunner } from '../runner/startProjectRunner';
import { startTestHost } from '../test/testHost';
import { assistantBrowserTools } from './assistantBrowserTools';
import { chatBrowserTools } from './chatBrowserTools';

const APP = 'http://localhost:5199/';
/**
 * Nobody aborts this one. It is for calls that are to run to their end.
 */
const QUIET = new AbortController().signal;

/** Answers in place of the desktop, and notes what it was asked. */
let answers: Record<string, unknown>;
let asked: (readonly [method: string, ...args: unknown[]])[];
// The defaults describe a call that goes well. They are made anew for each test, so a replaced
// answer does not reach the next one.
beforeEach(() => {
  asked = [];
  answers = {
    fence: { blocked: [], lapsed: false },
    readPage: { ok: true, text: 'Beds', parts: 1, fenced: true },
    clickText: { ok: true, text: 'Clicked water.' },
    openPage: { ok: true, text: 'Opened it.' },
  };
});
async function browser(method: string, args: readonly unknown[]) {
  asked.push([method, ...args]);
  const answer = answers[method];
  // A function can answer by the arguments of the call. A method without an entry, such as
  // `settle`, gets undefined.
  return typeof answer === 'function' ? answer(...args) : answer;
}

/** A host with a project whose app runs. */
async function startHost() {
  const project = temporaryFolder();
  const host = startTestHost({
    desktop: { browser },
    services: [startPlugins, startProjectRunner],
  });
  // Without this permission the lists of tools would be empty.
  await host.invoke('assistant:setBrowserAccess', true);
  // The `sleep` keeps the command alive after it has printed the address, so the project still
  // counts as running.
  await host.invoke('projectRunner:run', {
    ...{ projectPath: project, command: `echo "Local: ${APP} "; sleep 98` },
  });
  // The address is read from the output, which comes some time after the start. A tool used before
  // that would find no app.
  await vi.waitFor(async () =>
    expect((await host.invoke('projectRunner:status', project)).url).toBe(APP),
  );
  const tools = chatBrowserTools(host, { folders: [project], mayAct: true });
  const use = (name: string, input = {}, signal = QUIET) =>
    tools.find((tool) => tool.name === name)?.run(input, signal);
  return { host, project, use };
}

test("a chat's call stays inside its own app, and hears what was stopped there", async () => {
  const { use } = await startHost();
  // A call with addresses puts the fence up. A call with null takes it down and learns what was
  // stopped meanwhile.
  answers.fence = (_id: string, addresses: unknown) =>
    addresses ? {} : { blocked: ['https://example.com/?token=abcdef'], lapsed: false };
  const answer = await use('click_on_page', { label: 'Water' });

  // The id of the fence is not known beforehand, so it is taken from the first call. The later
  // calls must carry the same one.
  const [[, fence] = []] = asked;
  expect(asked).toEqual([
    ['fence', fence, [APP], 60_000],
    ['clickText', 'Water', fence],
    ['settle', 5000, fence],
    ['fence', fence, null],
  ]);
  // The answer and the stopped address are marked as untrusted separately, and the token in the
  // address is replaced.
  expect(answer?.text).toMatch(
    /^<untrusted .*>\nClicked water\.\n<.*>\n\nThe page wanted to leave your app, and was stopped:\n<.*>\nhttps:\/\/example\.com\/\?token=<secret>\n<.*>$/,
  );
});

test('a chat opens pages of its app by their path, and is refused while the page loads something else', async () => {
  const { use } = await startHost();
  // Without an address the app's own is opened. The path `/beds` is resolved against it and keeps
  // its host and port.
  await use('open_page');
  await use('open_page', { address: '/beds' });
  expect(asked.filter(([method]) => method === 'openPage').map(([, address]) => address)).toEqual([
    APP,
    `${APP}beds`,
  ]);
  // `busy` holds the address of another local port, which is not this app.
  answers.fence = { blocked: [], lapsed: false, busy: 'http://localhost:4000/' };
  asked = [];
  expect(await use('look_at_page')).toMatchObject({ isError: true });
  // The refusal comes right after the fence has answered, so the page itself is not read.
  expect(asked).toHaveLength(1);
});

test('a chat uses the page once at a time, and a stopped call lets go of it', async () => {
  const { use } = await startHost();
  // This read does not settle, so nothing but the abort can end the first call.
  answers.readPage = () => new Promise(() => {});
  const stopping = new AbortController();
  const first = use('look_at_page', {}, stopping.signal);
  const second = use('click_on_page', { label: 'Water' });
  // These two are the fence and the read of the first call. The second call has asked for nothing
  // yet, because it waits for its turn.
  await vi.waitFor(() => expect(asked).toHaveLength(2));
  stopping.abort();
  await expect(first).rejects.toThrow('Stopped.');
  await second;
  // The stopped call still takes its fence down, and it does so before the second one puts up its
  // own.
  expect(asked.map(([method]) => method)).toEqual([
    ...['fence', 'readPage', 'fence'],
    ...['fence', 'clickText', 'settle', 'fence'],
  ]);
});

test('models get the tools that the user has allowed, and plans only read', async () => {
  const { host, project } = await startHost();
  const names = (mayAct: boolean) =>
    chatBrowserTools(host, { folders: [project], mayAct }).map(({ name }) => name);
  expect(names(false)).toEqual([
    'look_at_page',
    'picture_of_page',
    'page_problems',
    'page_cookies',
  ]);
  expect(names(true)).toContain('click_on_page');

  // Switching the plugin off is a decision as well: `decided` stays true while `enabled` becomes
  // false, and both lists of tools are empty.
  const [plugin] = await host.invoke('plugins:setEnabled', 'browser-use', false);
  expect(plugin?.enabled).toBe(false);
  expect(await host.invoke('assistant:browserAccess')).toEqual({ decided: true, enabled: false });
  expect([...names(true), ...assistantBrowserTools(host)]).toEqual([]);
});

test('a project whose app does not run has no page to use', async () => {
  const { host } = await startHost();
  // Some app is running, but it belongs to another folder, so it does not count for this chat.
  const [look] = chatBrowserTools(host, { folders: [temporaryFolder()], mayAct: true });
  expect(await look?.run({}, QUIET)).toMatchObject({ isError: true });
  // The refusal comes before the desktop is asked for anything.
  expect(asked).toEqual([]);
});

// An undefined task means that nothing is proposed. In the third row `localhost:1` stands before
// the @ and is thus a user name and password. The host is what follows, so the user is asked.
test.each([
  ['open_page', { address: 'localhost:5173/beds' }, undefined],
  ['open_page', { address: 'https://example.com/?q=all' }, 'https://example.com/?q=all'],
  ['open_page', { address: 'http://localhost:1@example.com' }, 'http://localhost:1@example.com'],
  ['click_on_page', { label: 'Buy' }, `Buy\n\nOn ${APP}`],
  ['type_into_page', { text: 'beans', field: 'Search' }, `beans\n\nOn ${APP}`],
  ['look_at_page', {}, undefined],
])('the assistant asks before %s %o', async (name, input, task) => {
  const { host } = await startHost();
  answers.previewStatus = APP;
  const tool = assistantBrowserTools(host).find((each) => each.name === name);
  expect((await tool?.proposes?.(input))?.task).toBe(task);
});

test('the plugin tells whether the browser answers', async () => {
  const { host } = await startHost();
  // No open page is still a good answer. The test fails when the call itself is rejected, and then
  // the error's message becomes the detail.
  answers.previewStatus = null;
  expect(await host.invoke('plugins:test', 'browser-use')).toMatchObject({
    ...{ ok: true, detail: 'The browser answers. No page is open.' },
  });
  answers.previewStatus = () => Promise.reject(new Error('No window of Brenvik is open.'));
  expect(await host.invoke('plugins:test', 'browser-use')).toEqual({
    ...{ ok: false, detail: 'No window of Brenvik is open.' },
  });
});
