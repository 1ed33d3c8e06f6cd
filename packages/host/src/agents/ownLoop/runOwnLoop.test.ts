/*
 * Runs the whole loop against a scripted model server, with real files and real commands. Each
 * test gives the answers that the model will send, lets the order be worked on, and compares the
 * retold events, the requests that the server received or the files on disk. The home folder and
 * environment are shared by all tests, while each test gets a fresh project folder. The last tests
 * use the same server for single questions without tools.
 */
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeEach, expect, test } from 'vitest';
import { retell, work } from '../../test/agentPlayer';
import { type ScriptedAnswer, startScriptedModel } from '../../test/scriptedModel.mjs';
import type { AgentEvent, AgentOrder } from '../agentOrder';
import type { HostTool } from '../hostTool';
import { oneShot } from '../oneShot';

/** With keys that a command in the sandbox must not find. */
const home = await mkdtemp('/var/tmp/brenvik-home-');
// These files exist so that the test of the sandbox can try to read them. If they were missing, it
// would pass without proving anything.
await mkdir(join(home, '.ssh'));
await writeFile(join(home, '.ssh', 'id'), 'made-up');
await writeFile(join(home, '.netrc'), 'made-up');
// Runs after the imports above have been loaded, so a module that read these variables while
// loading would still have the real ones.
Object.assign(process.env, { HOME: home, SHELL: '/bin/false', MADE_UP_TOKEN: 'made-up' });
afterAll(() => rm(home, { recursive: true }));

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'brenvik-loop-'));
  // Has Windows line breaks on purpose: the edit below is written with plain ones and must still
  // match. The break at the end makes Read count 4 lines.
  await writeFile(join(folder, 'notes.md'), '# Notes\r\nfirst line\r\nsecond line\r\n');
});
// Removes links without following them, so the link to /var/tmp in a test below does not endanger
// what it points to.
afterEach(() => rm(folder, { recursive: true }));

/**
 * Plays the script as the model's answers, one for each request. The given order is spread last,
 * so a test can replace the provider, the rights or the signal.
 */
async function answerWith(
  script: readonly ScriptedAnswer[],
  order: Partial<AgentOrder> = {},
  watch?: (event: AgentEvent) => void,
) {
  const model = await startScriptedModel(script);
  const access = { url: `${model.url}/v1`, apiKey: 'made-up' };
  const worked = await work({ providerId: 'local', folder, access, ...order }, watch);
  model.close();
  return { ...worked, steps: retell(worked.events), requests: model.requests };
}
const call = (name: string, input: object): ScriptedAnswer => ({ tools: [{ name, input }] });
/**
 * An answer without tool calls is what ends the loop, so scripts that should succeed finish with
 * it.
 */
const done = { text: 'Done.' };

test('a model reads, changes and writes files in its folder', async () => {
  const { end, steps } = await answerWith([
    { text: 'I look.', ...call('Read', { path: 'notes.md', from: 2, lines: 1 }) },
    call('Search', { pattern: 'l.ne' }),
    call('Edit', { path: 'notes.md', old: 'first line\nsecond', new: 'first line\nlast' }),
    call('Write', { path: 'plans/new.md', content: 'new\n' }),
    call('List', {}),
    done,
  ]);
  expect(end).toEqual({ success: true });
  // Read splits at \n only, so the \r stays in its result. "List " ends with a space because a
  // call without arguments has no detail. The text of the last answer is set apart from the first
  // by an empty line.
  expect(steps).toEqual([
    'says I look.',
    'Read notes.md',
    'ended 2\tfirst line\r\n[2 more lines, from line 3]',
    'Search l.ne',
    'ended notes.md:2: first line\nnotes.md:3: second line',
    'Edit notes.md',
    'changed {first line\r\nsecond → first line\r\nlast}',
    'ended Changed.',
    'Write plans/new.md',
    'changed { → new\n}',
    'ended Written.',
    'List ',
    'ended notes.md\nplans/new.md',
    'says \n\nDone.',
  ]);
  const text = await readFile(join(folder, 'notes.md'), 'utf8');
  // The replaced part has the file's own line breaks again, and the rest is unchanged.
  expect(text).toBe('# Notes\r\nfirst line\r\nlast line\r\n');
});

test.each([
  ['Read', { path: 'gone.md' }, /There is no file .* Use List/],
  ['Read', { path: '/etc/passwd' }, /lies outside/],
  ['Write', { path: 'out/x', content: '' }, /lies outside/],
  ['Edit', { path: 'notes.md', old: 'third', new: '' }, /not in the file. Read the file again/],
  ['Edit', { path: 'notes.md', old: 'line', new: '' }, /begins in the lines 2, 3/],
  ['Nothing', {}, /The tools are: Read, List/],
])('%s %j is refused in words that a model can act on', async (name, input, reason) => {
  // By its letters "out/x" lies in the folder, but the link leads out of it. The check has to
  // follow links to refuse this.
  execFileSync('ln', ['-s', '/var/tmp', join(folder, 'out')]);
  const { events } = await answerWith([call(name, input), done]);
  // The refusal is an ordinary result with isError, not the end of the run, so the model can try
  // again.
  expect(events).toContainEqual(
    expect.objectContaining({
      phase: 'tool-end',
      isError: true,
      result: expect.stringMatching(reason),
    }),
  );
});

test('thoughts before a call go back with its result, in the form of their server', async () => {
  const written = { type: 'reasoning.text', index: 0 };
  const sealed = { type: 'reasoning.encrypted', index: 0, data: 'c2VhbGVk' };
  // One thought in three pieces. Texts are joined, the null does not count as a signature, and the
  // later one is kept. The two sealed entries have the same index but must stay two.
  const reasoningDetails = [
    { ...written, text: 'I ' },
    { ...written, text: 'look.', signature: null },
    { ...written, signature: 'c2ln' },
    ...[sealed, sealed],
  ];
  const look = call('List', {});
  const { requests } = await answerWith(
    [{ ...look, thinking: 'I list the files first.' }, { ...look, reasoningDetails }, done],
    { providerId: 'openrouter', parameters: { effort: 'high' } },
  );
  // The last request carries the whole conversation, so it shows what was sent back for both
  // earlier calls.
  const { reasoning, messages } = requests.at(-1)?.body ?? {};
  expect(reasoning).toEqual({ effort: 'high' });
  expect(requests.at(-1)?.headers.authorization).toBe('Bearer made-up');
  // Each assistant message returns its thoughts in the field they came in: plain text for the
  // first, a list of details for the second.
  expect((messages as object[]).filter((message) => 'tool_calls' in message)).toMatchObject([
    { reasoning_content: 'I list the files first.' },
    { reasoning_details: [{ ...written, text: 'I look.', signature: 'c2ln' }, sealed, sealed] },
  ]);
});

test.each([true, false])(
  'a model that only writes has tools of ours, and sees their pictures if it can (%s)',
  async (canSee) => {
    const picture = { base64: 'AAAA', mimeType: 'image/png', width: 1, height: 1 };
    const look: HostTool = {
      ...{ name: 'look', description: 'Looks', input: { at: { type: 'string' } } },
      run: async ({ at }) => ({ text: `There are ${at}.`, picture }),
    };
    // The words fit none of the known failures, so this counts as "unknown". That makes the loop
    // take the pictures out and ask again.
    const blind = { status: 400, error: { message: 'This model only takes text.' } };
    const script = [call('look', { at: 'beans' }), ...(canSee ? [] : [blind]), done];
    // Without the right to read, edit or run, only the tool given in the order is left to offer.
    const may = { read: false, edit: false, run: 'never', network: false } as const;
    const { end, steps, requests } = await answerWith(script, { tools: [look], may });
    // The steps are the same in both cases: the refused request leaves no trace for the user.
    expect([end, steps]).toEqual([
      { success: true },
      ['look {"at":"beans"}', 'ended There are beans.', 'says Done.'],
    ]);
    const { messages, tools } = requests.at(-1)?.body ?? {};
    expect(tools).toMatchObject([{ function: { name: 'look' } }]);
    // A model that sees gets the picture as a data URL. For the other one the last request must no
    // longer contain it.
    expect(JSON.stringify(messages).includes('data:image/png;base64,AAAA')).toBe(canSee);
  },
);

test('a refused command does not run, and the model hears so', async () => {
  const ask = async () => false;
  const script = [call('Bash', { command: 'touch made' }), done];
  const { steps } = await answerWith(script, { ask });
  expect(steps).toEqual(['Bash touch made', 'failed The user refused this.', 'says Done.']);
  // The words alone would not prove it: the file shows whether the command ran in spite of the
  // refusal.
  expect(existsSync(join(folder, 'made'))).toBe(false);
});

test.each([
  [false, ['folder', 'temporary']],
  [true, ['folder', 'temporary', 'network']],
])(
  'a command that nobody was asked about changes only its folder (network: %s)',
  async (network, possible) => {
    // Has the process id in its name, so that runs at the same time do not meet in the shared
    // temporary folder.
    const outside = join(tmpdir(), `outside-${process.pid}`);
    const server = await startScriptedModel([]);
    // The hooks folder has to exist, or the attempt to write a hook would fail for the wrong
    // reason.
    await mkdir(join(folder, '.git', 'hooks'), { recursive: true });
    // Each attempt says its word only if it succeeded. They are joined with semicolons, so one
    // that fails does not keep the next from running.
    const tries = [
      'echo made > made && echo folder',
      `echo x > "${outside}" && echo temporary`,
      `touch "${home}/outside" && echo home`,
      'touch .git/hooks/pre-commit && echo hook',
      `cat "${home}/.ssh/id" "${home}/.netrc" | grep -q . && echo keys`,
      'test -n "$MADE_UP_TOKEN" && echo token',
      `node -e "fetch('${server.url}/models').then(() => console.log('network'))"`,
    ];
    const asked: string[] = [];
    const { events } = await answerWith([call('Bash', { command: tries.join('; ') }), done], {
      may: { edit: true, run: 'freely', network },
      // push returns the new length, so this notes the question and agrees to it. A question would
      // show in "asked" and not as a refusal.
      ask: async ({ detail }) => asked.push(detail) > 0,
    });
    server.close();
    const result = events.flatMap((event) => ('result' in event ? (event.result ?? '') : []));
    expect(asked).toEqual([]);
    // Picks the lines that consist of small letters only, which leaves out the error messages of
    // the failed attempts.
    expect(result.join().match(/^[a-z]+$/gm)).toEqual(possible);
    // Writing to the temporary folder succeeds inside the sandbox, yet nothing appears in the real
    // one.
    expect([existsSync(join(folder, 'made')), existsSync(outside)]).toEqual([true, false]);
  },
);

test('stopping ends a command with all that it started', async () => {
  const stop = new AbortController();
  const loop = 'while :; do echo x >> log; sleep 0.02; done';
  // setsid takes the loop out of the command's process group, so ending that group alone would
  // leave it writing. The half second lets the log grow before "started" gives the sign to stop.
  const command = `setsid sh -c '${loop}' & sleep 0.5; echo started; sleep 60`;
  const { end, steps } = await answerWith(
    [call('Bash', { command })],
    { signal: stop.signal },
    (event) => {
      if ('phase' in event && event.phase === 'tool-output') stop.abort();
    },
  );
  expect(end).toMatchObject({ errorKind: 'cancelled' });
  expect(steps.at(-1)).toContain('failed');
  const log = await readFile(join(folder, 'log'), 'utf8');
  // The loop writes about every 20 ms, so half a second would add some 25 lines if it still lived.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(await readFile(join(folder, 'log'), 'utf8')).toBe(log);
});

test('a reply that broke off is shown once', async () => {
  const text =
    'This answer breaks off in the middle of a sentence, and then it goes on to its end.';
  // The first answer breaks off and the second repeats it from the start. Only what was not yet
  // shown may be added.
  const { end, steps } = await answerWith([{ text, cut: true }, { text }]);
  expect({ end, steps }).toEqual({ end: { success: true }, steps: [`says ${text}`] });
});

test.each([
  [401, 'Invalid key', 'auth-expired'],
  [404, 'model "x" not found', 'model-not-found'],
  [400, 'This request exceeds the context window', 'context-overflow'],
  [429, 'Slow down', 'rate-limit'],
])('an answer with status %i ends the work as "%s" says', async (status, message, errorKind) => {
  const { end } = await answerWith([{ status, error: { message } }]);
  // The server's own message reaches the user unchanged. One scripted answer is enough, since
  // failures before any text are not tried again.
  expect(end).toEqual({ success: false, errorKind, error: message });
});

test('a server that is not there is named', async () => {
  // Nothing is expected to listen at this port, so the connection fails before any text has come.
  const access = { url: 'http://127.0.0.1:9/v1' };
  const { end } = await work({ providerId: 'local', folder, access });
  const error = 'No server answers at http://127.0.0.1:9/v1.';
  expect(end).toEqual({ success: false, errorKind: 'network', error });
});

test.each([
  ['a short text', {}, { success: true, text: 'Water the beans' }],
  ['a late text', { seconds: 0.5 }, { errorKind: 'timeout' }],
  ['a long text', { mostChars: 5 }, { error: 'The model wrote far more than was asked for.' }],
])('%s is answered within its bounds', async (_, bounds, answer) => {
  // The answer comes after 1 s where 0.5 s are allowed. "Water the beans" has 15 characters, which
  // is too long where 5 are allowed.
  const delay = 'seconds' in bounds ? 1000 : 0;
  const model = await startScriptedModel([{ when: 'beans', text: 'Water the beans', delay }]);
  const order = { providerId: 'local', modelId: 'm', access: { url: `${model.url}/v1` } };
  const given = await oneShot({ ...order, prompt: 'I watered the beans.', ...bounds });
  model.close();
  expect(given).toMatchObject(answer);
  // A single question must not offer tools, since nothing would run them.
  expect(model.requests.at(-1)?.body.tools).toBeUndefined();
});
