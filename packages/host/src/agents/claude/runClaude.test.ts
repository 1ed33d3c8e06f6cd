/*
 * Plays recorded sessions of the program through the real runner and checks three things: how the
 * turn ends, which events come out, and what the program was sent. `play` takes a recording and,
 * where needed, parts of the order, such as a signal or earlier messages. `retell` shortens the
 * events to lines that are easy to compare, while `told` keeps the start of the program first and
 * then the messages sent to it, in their order.
 */
import { afterAll, expect, test } from 'vitest';
import { installPlayers, play, retell, withPicture } from '../../test/agentPlayer';

// The players must be in place before the first test starts, hence the `await`. What it resolves
// to is handed to `afterAll` and so runs once the last test is over.
afterAll(await installPlayers());

const success = { success: true };
const failure = (errorKind: string, error: string) => ({ success: false, errorKind, error });
const notes = '1\t# Notes\n2\t\n3\tfirst line\n4\tsecond line\n5\t';
/**
 * A killed program breaks off somewhere in its text, so one or more "word " after "says " is
 * enough to match.
 */
const words = expect.stringMatching(/^says (word )+/);

// A row holds the name of a recording, the expected end and the retold events in their order. An
// empty list means that a failure came without any event that is retold.
test.each([
  ['claude-reply', success, ['says Hello. What shall we build today?']],
  [
    'claude-thinking',
    success,
    [
      'thinks The user greets me. A short and friendly answer is best.',
      'says Hello there. What shall we build today?',
    ],
  ],
  [
    'claude-command-allowed',
    success,
    [
      'says I write the version down.',
      'Bash echo 1.2.3 > version.txt && cat version.txt',
      'ended 1.2.3',
      'says \n\nDone.',
    ],
  ],
  [
    'claude-edit',
    success,
    [
      'Read notes.md',
      `ended ${notes}`,
      'Edit notes.md {second line → second line, changed}',
      'Write new.txt { → new\n}',
      'changed {@@ -1,4 +1,4 @@\n # Notes\n \n first line\n-second line\n+second line, changed\n}',
      expect.stringContaining('ended The file'),
      expect.stringContaining('ended File created'),
      'says Changed.',
    ],
  ],
  [
    'claude-task-list',
    success,
    [
      'tasks Read the notes: pending',
      'tasks Read the notes: pending, Answer: pending',
      'tasks Read the notes: active, Answer: pending',
      'tasks Read the notes: done, Answer: pending',
      'says One of two is done.',
    ],
  ],
  [
    'claude-subagent',
    success,
    [
      'Task Count the lines',
      '  Read notes.md',
      `ended ${notes}`,
      expect.stringContaining('ended'),
      'says The sub-agent counted four lines.',
    ],
  ],
  [
    'claude-subagent-background',
    success,
    [
      'Task Count the lines',
      expect.stringContaining('ended Async agent launched'),
      // The second turn of the program tells what the sub-agent found.
      'says It runs in the background.\n\nThe sub-agent counted four lines.',
    ],
  ],
  [
    'claude-steer',
    success,
    ['Bash sleep 3', 'ended (Bash completed with no output)', 'says Seen.'],
  ],
  [
    'claude-cut-stream',
    failure('network', 'The connection to the model was lost.'),
    ['says This answer breaks off in the middle of a sentence, alas.'],
  ],
  ['claude-killed', failure('killed', 'Claude Code ended before it had finished.'), [words]],
  ['claude-auth-missing', failure('auth-missing', 'Claude Code is not signed in.'), []],
  [
    'claude-auth-expired',
    failure('auth-expired', 'The sign-in of Claude Code is no longer valid.'),
    [],
  ],
  [
    'claude-rate-limit',
    failure(
      'rate-limit',
      "Request rejected (429) · This request would exceed your organization's rate limit of 50 requests per minute.",
    ),
    [],
  ],
  [
    'claude-subscription-limit',
    failure('rate-limit', "You've hit your 5-hour limit · resets 8:46pm (UTC)"),
    [],
  ],
  [
    'claude-unknown-model',
    failure(
      'model-not-found',
      "There's an issue with the selected model (claude-nobody-9). It may not exist or you may not have access to it.",
    ),
    [],
  ],
  [
    'claude-context-overflow',
    failure('context-overflow', expect.stringContaining('Prompt is too long')),
    [],
  ],
])('%s is told in our events', async (recording, end, events) => {
  const played = await play(recording);
  // End and events are compared as one object, so a mismatch shows both sides of the story at
  // once.
  expect({ end: played.end, events: retell(played.events) }).toEqual({ end, events });
});

test('a refused command is told to the program with the reason', async () => {
  // Notes what the user would be asked, while `ask` refuses by answering false.
  const asked: string[] = [];
  const { told } = await play('claude-command-denied', {
    ask: async ({ tool, detail }) => {
      asked.push(`${tool}: ${detail}`);
      return false;
    },
  });
  // The whole list is compared, so a second question for the same command would fail here too.
  expect(asked).toEqual(['Bash: rm notes.md']);
  // The `request_id` has to be the one from the recording, as the program matches an answer to its
  // request by it.
  expect(told.at(-1)).toEqual({
    type: 'control_response',
    response: {
      subtype: 'success',
      request_id: 'f4bce966-3a7e-4c27-a3a0-06ed7ffbb610',
      response: { behavior: 'deny', message: 'The user refused this.' },
    },
  });
});

test.each(['claude-interrupt', 'claude-interrupt-command'])(
  '%s: stopping interrupts the turn, and every step is closed',
  async (recording) => {
    const stop = new AbortController();
    // The callback sees the events as they come, and the first text or step stops the turn.
    // Further calls of `abort` change nothing, because a signal aborts only once.
    const { end, events, told } = await play(recording, { signal: stop.signal }, ({ kind }) => {
      if (kind === 'text' || kind === 'activity') stop.abort();
    });
    expect(end).toEqual(failure('cancelled', 'Stopped.'));
    // The interrupt must be the last thing sent, so nothing may follow it, not even a late answer
    // to a question.
    expect(told.at(-1)).toMatchObject({ request: { subtype: 'interrupt' } });
    const count = (phase: string) =>
      events.filter((event) => 'phase' in event && event.phase === phase);
    // As many ends as starts: a step that was running at the interrupt still needs its `tool-end`.
    expect(count('tool-end')).toHaveLength(count('tool-start').length);
  },
);

test('a conversation that the program no longer knows starts again with all messages', async () => {
  // Two recordings in one string, one for each start of the program: the first does not find the
  // session, the second answers the fresh start.
  const { end, events, told } = await play('claude-resume-unknown claude-reply', {
    resume: '11111111-2222-4333-8444-555555555555',
    messages: [
      { role: 'user', content: 'Remember 7' },
      { role: 'assistant', content: 'I will.' },
      { role: 'user', content: 'Which number?' },
    ],
  });
  expect(end).toEqual(success);
  expect(retell(events)).toEqual(['says Hello. What shall we build today?']);
  // Entries without a message, such as the start with its arguments, give an empty list and vanish
  // in `flatMap`.
  const prompts = told.flatMap(({ message }) => (message as { content: string })?.content ?? []);
  // The first try relies on the session and sends the newest message alone. The second has no
  // session, so its prompt must carry all three messages in order; `[\s\S]*` also spans the line
  // breaks between them.
  expect(prompts).toEqual([
    'Which number?',
    expect.stringMatching(/Remember 7[\s\S]*I will\.[\s\S]*Which number\?$/),
  ]);
});

test('a picture is sent with its message', async () => {
  const { told } = await play('claude-picture', { messages: [withPicture] });
  // The picture stands before the text, and the list must have exactly these two parts. Other
  // fields of the parts may differ.
  expect(told.at(-1)).toMatchObject({
    message: {
      content: [{ type: 'image', source: { media_type: 'image/png' } }, { text: 'What is this?' }],
    },
  });
});

test.each(['claude-question', 'claude-plan'])(
  '%s: what would need a form of its own is refused, and belongs into the reply',
  async (recording) => {
    // No `ask` is given here: the refusal comes from the list of unused tools, without a question
    // to the user. The turn still ends in success, since the model can go on after a refusal.
    const { end, told } = await play(recording);
    expect(end).toEqual(success);
    expect(told.at(-1)).toMatchObject({
      response: { response: { behavior: 'deny', message: expect.stringContaining('your reply') } },
    });
  },
);

test('a known conversation is continued with the newest message alone', async () => {
  const { events, told } = await play('claude-resumed', {
    resume: 'earlier',
    messages: [
      { role: 'user', content: 'Remember 7' },
      { role: 'assistant', content: 'I will.' },
      { role: 'user', content: 'Which number?' },
    ],
  });
  expect(retell(events)).toEqual(['says It was 7.']);
  // With a session that is found, the earlier messages are not sent again.
  expect(told.at(-1)).toMatchObject({ message: { content: 'Which number?' } });
  // The first entry is the start of the program. `arrayContaining` leaves the other arguments and
  // their order open.
  expect(told[0]?.args).toEqual(expect.arrayContaining(['--resume', 'earlier']));
});
