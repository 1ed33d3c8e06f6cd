/*
 * Plays named recordings of agent programs through `play` and checks three things that come back:
 * the events, the end of the run and the messages that we sent to the program (`told`). `retell`
 * turns events into short lines, so that a whole turn can be compared as a list of strings. The
 * first table covers whole turns. The tests after it change the order that `play` gets, with
 * another `ask`, `signal`, `resume`, `messages` or `may`, and look at what was sent because of it.
 */
import { afterAll, expect, test } from 'vitest';
import { installPlayers, play, retell, withPicture } from '../../test/agentPlayer';
import type { AgentRights } from '../agentOrder';

// The top-level `await` finishes the installation before a test is registered. What it resolves to
// is the clean-up that runs after the last test.
afterAll(await installPlayers());

const success = { success: true };
/**
 * `error` may also be a matcher such as `expect.stringMatching(...)`, which vitest types loosely
 * enough to pass for a string.
 */
const failure = (errorKind: string, error: string) => ({ success: false, errorKind, error });
const tasks = 'tasks Read the notes: done, Write the summary: active';
const hello = 'says Hello from the scripted model, all is well.';
/**
 * An edit as told by programs that report only the changed line. `fileEdit` below is the same
 * change from programs that report the whole file before and after.
 */
const edit = '{First line. → Changed line.}';
/** These programs tell whole files. */
const file = (line: string) => `# Notes\n\n${line}\nSecond line.\n`;
const fileEdit = `{${file('First line.')} → ${file('Changed line.')}}`;

/**
 * `end` is a plain object and not an `AgentEnd`, because its error text can be a matcher.
 */
type Told = [recording: string, end: object, events: string[]];

test.each<Told>([
  ['acp-copilot-reply', success, ['thinks The user greets me. I greet back.', hello]],
  ['acp-gemini-reply', success, ['thinks The user greets me. I greet back.', hello]],
  [
    'acp-copilot-edit',
    success,
    [
      'Read notes.md',
      `ended ${file('First line.')}`,
      `Edit notes.md ${edit}`,
      expect.stringContaining('ended File '),
      'says Changed.',
    ],
  ],
  [
    'acp-gemini-edit',
    success,
    ['Read notes.md', 'ended ', `Edit notes.md ${fileEdit}`, 'ended ', 'says Changed.'],
  ],
  [
    'acp-grok-edit',
    success,
    [
      'Read notes.md',
      `ended 1→${file('First line.')}`,
      `Edit notes.md ${edit}`,
      'ended ',
      'says Changed.',
    ],
  ],
  [
    'acp-kimi-edit',
    success,
    [
      'Read ',
      'changed to notes.md',
      'ended 1\t# Notes\n2\t\n3\tFirst line.\n4\tSecond line.',
      'Edit ',
      'changed to notes.md',
      `changed to notes.md ${edit}`,
      expect.stringContaining('ended Replaced 1 occurrence'),
      'says Changed.',
    ],
  ],
  [
    'acp-qwen-edit',
    success,
    [
      'Read ',
      'changed to notes.md',
      `ended ${file('First line.')}`,
      'Edit ',
      `changed to notes.md ${fileEdit}`,
      'ended ',
      'says Changed.',
    ],
  ],
  ['acp-copilot-plan', success, ['thinks Write the summary', 'says The list is kept.']],
  [
    'acp-grok-plan',
    success,
    [tasks, 'says The list is kept.', 'tasks Read the notes: done, Write the summary: done'],
  ],
  ['acp-kimi-plan', success, [tasks, 'says The list is kept.']],
  ['acp-qwen-plan', success, [tasks, 'says The list is kept.']],
  ['acp-copilot-signed-out', failure('auth-missing', 'Copilot is not signed in.'), []],
  ['acp-qwen-signed-out', failure('auth-missing', 'Qwen Code is not signed in.'), []],
  // Both end such a turn as if it were a good one.
  [
    'acp-copilot-rate-limit',
    failure('rate-limit', expect.stringMatching(/^Failed .*429 Rate limit reached$/)),
    [],
  ],
  [
    'acp-kimi-rate-limit',
    failure('unknown', 'Kimi Code ended without an answer. The model may be busy or unknown.'),
    [],
  ],
  ['acp-grok-rate-limit', failure('rate-limit', expect.stringMatching(/Rate limit reached$/)), []],
  ...['copilot', 'gemini', 'grok', 'qwen'].map(
    (program): Told => [
      `acp-${program}-unknown-model`,
      failure('model-not-found', expect.stringMatching(/does not exist$|not found on/)),
      [],
    ],
  ),
])('%s is told in our events', async (recording, end, events) => {
  // Without further options, `play` uses its own order, so a row differs from the others only by
  // its recording.
  const played = await play(recording);
  expect({ end: played.end, events: retell(played.events) }).toEqual({ end, events });
});

/** What we chose for a program's question, and what we said to it then. */
const choices = (told: readonly Record<string, unknown>[]) =>
  told.flatMap(({ result }) => {
    // Only answers to a permission question have an `outcome`. Our requests and other replies fall
    // out here. An outcome without an option stays in the list as undefined, so a withdrawn
    // question would not pass for a choice.
    const { outcome } = (result ?? {}) as { outcome?: { optionId?: string } };
    return outcome ? [outcome.optionId] : [];
  });

// Each program has its own ids for "once" and "no". The last column says whether the program ends
// its turn at a refusal: then we must send a second prompt, else the model answers the refusal
// within the same turn.
test.each([
  ['copilot', 'allow_once', 'reject_once', true],
  ['gemini', 'proceed_once', 'cancel', false],
  ['grok', 'allow-once', 'reject-once', true],
  ['kimi', 'approve_once', 'reject', false],
  ['qwen', 'proceed_once', 'cancel', true],
])(
  '%s asks for a command, and the model goes on after a refusal',
  async (program, allowed, refused, endsTurn) => {
    // Both runs below write into this list, so two equal entries mean one question in each run.
    const asked: string[] = [];
    const answer = (isAllowed: boolean) => async (question: { tool: string; detail: string }) => {
      asked.push(`${question.tool}: ${question.detail}`);
      return isAllowed;
    };
    const yes = await play(`acp-${program}-command-allowed`, { ask: answer(true) });
    const no = await play(`acp-${program}-command-denied`, { ask: answer(false) });
    expect(asked).toEqual(Array(2).fill('Bash: rm notes.md && echo done'));
    expect([choices(yes.told), choices(no.told)]).toEqual([[allowed], [refused]]);
    expect(retell(yes.events).slice(-2)).toEqual([
      expect.stringContaining('ended done'),
      'says \n\nIt is deleted.',
    ]);
    const last = endsTurn ? 'I go on.' : 'You refused, so I stop.';
    expect([no.end, retell(no.events).at(-1)]).toEqual([success, `says \n\n${last}`]);
    if (endsTurn) {
      const text =
        '"rm notes.md && echo done" was not done: The user refused this. Go on without it.';
      // The prompt is the refusal kept by the requests, with "Go on without it." added by
      // `runTurn`. Being the last message also shows that no third prompt followed.
      expect(no.told.at(-1)).toMatchObject({ params: { prompt: [{ text }] } });
    }
  },
);

test.each(['grok', 'kimi', 'qwen'])(
  '%s: a question to the user is never answered by rule',
  async (program) => {
    // It would allow everything. A question that was wrongly treated as a permission would
    // therefore be accepted, and the test would fail.
    const ask = async () => true;
    const { told, end } = await play(`acp-${program}-question`, { ask });
    expect(end).toEqual(success);
    // The program's question has the id 0. Our own requests may have that id too, but they carry a
    // `method`, and an answer does not.
    const answers = told.filter(({ id, method }) => id === 0 && !method);
    // The programs ask in different ways, so one of three forms of refusal is enough. With no
    // answer at all the text is "[]", which does not match.
    expect(JSON.stringify(answers)).toMatch(/decline|cancel|Questions cannot be asked here/);
  },
);

test.each(
  ['copilot', 'gemini', 'grok', 'kimi', 'qwen'].flatMap((program) => [
    `acp-${program}-cancel`,
    `acp-${program}-cancel-command`,
  ]),
)('%s: stopping cancels the turn, and every step is closed', async (recording) => {
  // The abort waits for text or activity, not for the session event, so the turn is under way and
  // there is a session id to cancel with. Later timers abort again, which changes nothing.
  const stop = new AbortController();
  const { end, events, told } = await play(recording, { signal: stop.signal }, (event) => {
    // The command has begun when its question was answered.
    if (event.kind === 'text' || event.kind === 'activity') setTimeout(() => stop.abort(), 200);
  });
  expect(end).toEqual(failure('cancelled', 'Stopped.'));
  // The cancel has to be the last message. Another prompt or a late answer after it would fail
  // here.
  expect(told.at(-1)).toMatchObject({ method: 'session/cancel' });
  // Only activity events have a `phase`, so the others are filtered out before the comparison.
  const count = (phase: string) =>
    events.filter((event) => 'phase' in event && event.phase === phase);
  expect(count('tool-end')).toHaveLength(count('tool-start').length);
});

test.each(['copilot', 'gemini', 'grok', 'kimi', 'qwen'])(
  '%s: what was said before a continued conversation is not told again',
  async (program) => {
    // The program repeats the old messages while it loads the conversation. They must not reach
    // the chat a second time.
    const { events, told } = await play(`acp-${program}-resumed`, {
      resume: 'earlier',
      messages: [
        { role: 'user', content: 'The number is 42' },
        { role: 'assistant', content: 'I will remember the number.' },
        { role: 'user', content: 'Which number?' },
      ],
    });
    expect(retell(events)).toEqual(['says It was 42.']);
    // The program knows the first two messages already, so only the newest one is sent.
    expect(told.at(-1)).toMatchObject({ params: { prompt: [{ text: 'Which number?' }] } });
  },
);

test('a picture is sent where the program can see it', async () => {
  // The last message sent in these recordings is the prompt itself.
  const prompts = async (recording: string) =>
    (await play(recording, { messages: [withPicture] })).told.at(-1);
  const text = { type: 'text', text: 'What is this?' };
  const picture = expect.objectContaining({ type: 'image', mimeType: 'image/png' });
  expect(await prompts('acp-copilot-picture')).toMatchObject({
    params: { prompt: [picture, text] },
  });
  // `toMatchObject` compares arrays by length too, so a picture sent to a program that does not
  // announce images would fail here.
  expect(await prompts('acp-grok-reply')).toMatchObject({ params: { prompt: [text] } });
});

// The last column is undefined for a program that lists no modes: it is then asked for "plan" all
// the same, but for no mode when it may edit.
test.each([
  ['copilot', /#plan$/, /#agent$/],
  ['grok', /^plan$/, undefined],
  ['qwen', /^plan$/, /^default$/],
])('%s is told to plan where it may only read, and else to ask', async (program, plan, ask) => {
  const modeFor = async (may: AgentRights) => {
    const { told } = await play(`acp-${program}-reply`, { may });
    // Without a `session/set_mode` message the result is undefined, which is what the last check
    // expects for Grok.
    const { params } = told.find(({ method }) => method === 'session/set_mode') ?? {};
    return (params as { modeId: string } | undefined)?.modeId;
  };
  // `read` is left out, which counts as allowed to read. Only an explicit false would keep these
  // rights from meaning "plan".
  expect(await modeFor({ edit: false, run: 'never', network: false })).toMatch(plan);
  const mode = await modeFor({ edit: true, run: 'ask', network: false });
  if (ask) expect(mode).toMatch(ask);
  else expect(mode).toBeUndefined();
});
