/*
 * Replays recorded runs of the program through `play` and compares what comes out: the events put
 * into short lines by `retell`, the end of the run, and in `told` the messages sent to the
 * program. Two tables cover plain runs and questions about rights. The tests after them cover
 * stopping, continued conversations and pictures. A new case of the first table needs a recording,
 * an end and its lines in order.
 */
import { afterAll, expect, test } from 'vitest';
import { installPlayers, play, retell, withPicture } from '../../test/agentPlayer';

// The players are installed while the module loads, before a test runs, and what the call resolves
// to is registered as the clean-up.
afterAll(await installPlayers());

const success = { success: true };
const failure = (errorKind: string, error: string) => ({ success: false, errorKind, error });

test.each([
  ['codex-reply', success, ['says Hello. What shall we build today?']],
  [
    'codex-thinking',
    success,
    ['thinks The user greets me. A short answer is best.', 'says Hello.'],
  ],
  [
    'codex-edit',
    success,
    [
      'Write added.txt { → new\n}',
      'Edit notes.md {@@ -2,3 +2,3 @@\n \n-first line\n+first line, changed\n second line\n}',
      'ended ',
      'ended ',
      'says Changed.',
    ],
  ],
  [
    'codex-task-list',
    success,
    ['tasks Read the notes: done, Answer: active', 'says One of two is done.'],
  ],
  [
    'codex-subagent',
    success,
    [
      'Task count_lines',
      '  Bash wc -l notes.md',
      'output 4 notes.md\n',
      'ended 4 notes.md\n',
      'ended ',
      'says The sub-agent counted four lines.',
    ],
  ],
  [
    'codex-cut-stream',
    failure('network', 'The connection to the model was lost.'),
    ['says This answer breaks off in the middle of a sentence, alas. It never comes'],
  ],
  [
    'codex-killed',
    failure('killed', 'Codex ended before it had finished.'),
    [expect.stringMatching(/^says (word )+/)],
  ],
  ['codex-auth-expired', failure('auth-expired', 'The sign-in of Codex is no longer valid.'), []],
  [
    'codex-rate-limit',
    failure('rate-limit', 'exceeded retry limit, last status: 429 Too Many Requests'),
    [],
  ],
  ['codex-usage-limit', failure('rate-limit', expect.stringContaining('hit your usage limit')), []],
  [
    'codex-unknown-model',
    failure('model-not-found', "The requested model 'gpt-nobody' does not exist."),
    [],
  ],
  [
    'codex-context-overflow',
    failure('context-overflow', expect.stringContaining("ran out of room in the model's context")),
    [],
  ],
])('%s is told in our events', async (recording, end, events) => {
  // End and events are compared as one object, so a mismatch shows both: a failed run with an
  // empty list differs from one that spoke first.
  const played = await play(recording);
  expect({ end: played.end, events: retell(played.events) }).toEqual({ end, events });
});

test.each([
  ['codex-command-allowed', true, 'accept', ['Bash: rm -f /home/dev/outside.txt']],
  ['codex-command-denied', false, 'decline', ['Bash: rm -f /home/dev/outside.txt']],
  // An edit inside the folder is no question for the user.
  ['codex-edit-asked', false, 'accept', []],
])('%s: the question is answered', async (recording, allow, decision, questions) => {
  const asked: string[] = [];
  // `ask` notes each question that gets as far as the user. In the third case it would refuse, yet
  // the decision is `accept`, which shows that it was not called.
  const { told } = await play(recording, {
    ask: async ({ tool, detail }) => {
      asked.push(`${tool}: ${detail}`);
      return allow;
    },
  });
  expect(asked).toEqual(questions);
  // The program numbered its request 0, and the answer must carry the same number, not the text
  // "0". A check for a truthy id in `runTurn` would lose this request.
  expect(told.at(-1)).toEqual({ id: 0, result: { decision } });
});

test.each(['codex-interrupt', 'codex-interrupt-command'])(
  '%s: stopping interrupts the turn, and every step is closed',
  async (recording) => {
    const stop = new AbortController();
    // Stops at the first text or activity, when the turn is under way and there is something to
    // interrupt. Later events abort again, which has no effect.
    const { end, events, told } = await play(recording, { signal: stop.signal }, ({ kind }) => {
      if (kind === 'text' || kind === 'activity') stop.abort();
    });
    expect(end).toEqual(failure('cancelled', 'Stopped.'));
    expect(told.at(-1)).toMatchObject({ method: 'turn/interrupt' });
    const count = (phase: string) =>
      events.filter((event) => 'phase' in event && event.phase === phase);
    // A step cut off by the stop must still get its end, or it would seem to run on.
    expect(count('tool-end')).toHaveLength(count('tool-start').length);
  },
);

test('what a continued conversation used before is not counted again', async () => {
  const { events, told } = await play('codex-resumed', { resume: 'earlier' });
  expect(told[3]).toMatchObject({ method: 'thread/resume', params: { threadId: 'earlier' } });
  expect(events.filter(({ kind }) => kind === 'usage')).toEqual([
    { kind: 'usage', promptTokens: 900, inputTokens: 900, outputTokens: 40 },
  ]);
});

test('a conversation that the program no longer knows starts again', async () => {
  // Names two recordings, as the program is started twice: the first start refuses the
  // conversation `gone`, the second replies in a new one. The refusal must leave no trace in the
  // events.
  const { end, events } = await play('codex-resume-unknown codex-reply', { resume: 'gone' });
  expect({ end, events: retell(events) }).toEqual({
    end: success,
    events: ['says Hello. What shall we build today?'],
  });
});

test('a picture is sent with its message', async () => {
  const { events, told } = await play('codex-picture', { messages: [withPicture] });
  expect(retell(events)).toEqual(['says A red dot.']);
  // The picture stands before the text, as `inputOf` orders them. The match is partial, so the
  // data URL is not compared.
  const input = [{ type: 'image' }, { type: 'text', text: 'What is this?' }];
  expect(told.at(-1)).toMatchObject({ method: 'turn/start', params: { input } });
});
