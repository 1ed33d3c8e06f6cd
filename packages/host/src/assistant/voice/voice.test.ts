/*
 * Drives the spoken conversation from end to end, with real sockets but without a real speech
 * service or microphone. A scripted service on this computer plays the other side, and a test host
 * runs createVoice as it would for a page. The tests send sound and commands as one window. They
 * then check what came out on three sides: events to the windows, notes in the conversation, and
 * messages that reached the service. Most of this happens after the sending call has returned, so
 * the tests poll for it.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import type { SpeechScript } from '@brenvik/local-services/speech/speechScript';
import { startSpeechService } from '@brenvik/local-services/speech/speechService';
import { speechSound } from '@brenvik/local-services/speech/speechSound';
import { type AssistantMessage, fieldsOf, type VoiceState } from '@brenvik/shared-types';
import { saveSecrets } from '@brenvik/state';
import { expect, onTestFinished, test, vi } from 'vitest';
import { WebSocketServer } from 'ws';
import { startTestHost } from '../../test/testHost';
import type { ConversationTool } from '../conversation';
import { createVoice } from './createVoice';

const KEY = 'made-up';
/**
 * 8192 bytes are 4096 samples of 16 bits, which is 256 ms at 16 kHz. In base64 that makes 10,924
 * letters, well below the 64 KiB above which createVoice drops a chunk.
 */
const CHUNK_BYTES = 8192;

/**
 * Starts a service, a host and two windows, but no call. An address given here replaces that of
 * the scripted service, so that a test can bring its own.
 */
async function startCalls(
  script: SpeechScript,
  tools: readonly ConversationTool[] = [],
  instructions = async () => 'Be brief.',
  address?: string,
) {
  const speech = await startSpeechService({ key: KEY, ...script });
  onTestFinished(speech.stop);
  const notes: string[] = [];
  const note = (role: AssistantMessage['role'], content: string) =>
    void notes.push(`${role}: ${content}`);
  const conversation = { instructions, tools: () => tools, note };
  const models = { liveModel: 'gemini-3.8-live', sampleModel: 'gemini-3.8-flash-lite-tts' };
  // A null from microphoneAccess means there is no refusal. A text would end the call with that
  // text as its reason.
  const host = startTestHost({
    desktop: { microphoneAccess: async () => null },
    services: [
      (core) =>
        createVoice(core, conversation, { address: address ?? speech.address, ...models }).stop,
    ],
  });
  // The host already runs by now. This works because createVoice reads the key from the secrets
  // whenever it needs it, and so a test can still replace the key before it starts a call.
  saveSecrets({ geminiApiKey: KEY }, host.stateDir);
  for (const id of ['window:1', 'window:2']) host.clients.attach(id, 'window', ['voice']);

  const window = { clientId: 'window:1', kind: 'window', userId: null } as const;
  const send = (channel: string, ...args: unknown[]) =>
    host.messages.deliver(window, channel, args);
  const eventsOf = (name: string) => host.heard.filter(({ channel }) => channel === name);
  const states = () => eventsOf('assistant:voiceState').map(({ args }) => args[0] as VoiceState);
  return {
    ...{ ...host, speech, notes, send, eventsOf, states },
    phases: () => states().map(({ phase }) => phase),
    start: () => host.invoke('assistant:voiceStart', ''),
    /** Speaks into the microphone of the first window, faster than a person. */
    say(text: string) {
      // The zeros are one second of silence: 32,000 bytes at 16,000 samples of two bytes a second.
      const sound = Buffer.concat([speechSound(text, { rate: 16_000 }), Buffer.alloc(32_000)]);
      for (let at = 0; at < sound.length; at += CHUNK_BYTES) {
        const chunk = sound.subarray(at, at + CHUNK_BYTES);
        send('assistant:voiceAudioIn', chunk.toString('base64'));
      }
    },
    // The values of one top-level field in what the service has received, in the order of its log.
    // Messages without that field are left out, so index 1 of 'setup' belongs to the second
    // connection.
    sent: (field: string) =>
      speech.log.flatMap((entry) => ('in' in entry && entry.in[field] ? [entry.in[field]] : [])),
  };
}
const LISTENING = { active: true, phase: 'listening' };

test('a spoken question uses a tool, is answered aloud, and becomes part of the conversation', async () => {
  const readLog: ConversationTool = {
    ...{ name: 'read_log', description: 'Reads a log.', required: ['lines'] },
    input: { lines: { type: 'number' } },
    run: async ({ lines }) => ({ text: `${lines} lines without an error` }),
  };
  const calls = await startCalls(
    {
      hurry: true,
      answers: [
        {
          heard: 'Is the log fine?',
          say: 'Let me look.',
          tools: [{ name: 'read_log', args: { lines: 9 } }],
        },
        { say: 'Yes, it is.' },
      ],
    },
    [readLog],
  );
  expect(await calls.start()).toEqual(LISTENING);

  calls.say('Is the log fine?');

  await vi.waitFor(() =>
    expect(calls.notes).toEqual([
      'user: Is the log fine?',
      'assistant: Let me look.',
      'assistant: Yes, it is.',
    ]),
  );
  expect(calls.sent('toolResponse')).toMatchObject([
    { functionResponses: [{ response: { output: '9 lines without an error' } }] },
  ]);
  // A set keeps the order of first appearance. This checks when each phase is first reached and
  // ignores later returns to it.
  expect([...new Set(calls.phases())]).toEqual([
    'listening',
    'transcribing',
    'speaking',
    'working',
    'thinking',
  ]);
  // The second window is attached too, but must not get any sound.
  expect(new Set(calls.eventsOf('assistant:voiceAudioOut').map(({ target }) => target))).toEqual(
    new Set(['window:1']),
  );
});

test('speaking over an answer drops the rest, and the conversation holds what was heard of it', async () => {
  const say = 'One two three. '.repeat(20);
  const calls = await startCalls({
    answers: [
      { heard: 'Count.', say },
      { heard: 'Stop.', say: 'Fine.' },
    ],
  });
  await calls.start();
  calls.say('Count.');
  // Enough pieces must have gone out that the answer is under way, while much of its text is still
  // to come.
  await vi.waitFor(() =>
    expect(calls.eventsOf('assistant:voiceAudioOut').length).toBeGreaterThan(40),
  );

  calls.send('assistant:voiceBargeIn');
  const played = calls.eventsOf('assistant:voiceAudioOut').length;
  calls.say('Stop.');

  await vi.waitFor(() => expect(calls.notes).toContain('assistant: Fine.'));
  expect(calls.eventsOf('assistant:voiceInterrupt')).toHaveLength(1);
  // The dots come from SpokenAnswer.played, which adds them when some words have not been played
  // yet. The whole text has 300 characters. A note below 120, with 11 of them for the role, proves
  // that most of it was left out.
  expect(calls.notes[1]).toMatch(/^assistant: One two three\..* …$/);
  expect(calls.notes[1]?.length).toBeLessThan(120);
  // The answer "Fine." sends pieces of its own, so the count may grow a little after the barge-in.
  expect(calls.eventsOf('assistant:voiceAudioOut').length).toBeLessThan(played + 12);
});

test.each([
  ['breaks in mid-answer', { cut: true }, 'The user said: Tell me.'],
  ['is closed by the service', { goAway: '0.1s' }, 'The user said: Tell me.'],
])('the page notices nothing when the connection %s', async (_, incident, told) => {
  const answers = [
    { heard: 'Tell me.', say: 'It began in the early morning.', ...incident },
    { say: 'So it was early.' },
  ];
  const calls = await startCalls({ answers });
  await calls.start();

  calls.say('Tell me.');

  await vi.waitFor(() => expect(calls.notes.at(-1)).toBe('assistant: So it was early.'));
  expect(calls.states().every(({ active }) => active)).toBe(true);
  expect(calls.sent('setup')[1]).toMatchObject({
    sessionResumption: { handle: expect.any(String) },
  });
  // The handle restores the talk only up to the last finished answer. The question whose answer
  // broke off has to be told again.
  expect(JSON.stringify(calls.sent('clientContent'))).toContain(told);
});

test('a muted microphone ends what the user has said', async () => {
  const calls = await startCalls({ answers: [{ say: 'Yes?' }] });
  await calls.start();
  // A single chunk with no silence after it, unlike what say sends. The end of the speech can then
  // only come from LiveLine, which sends audioStreamEnd after a second without sound.
  const sound = speechSound('Hello there', { rate: 16_000 }).subarray(0, CHUNK_BYTES);
  calls.send('assistant:voiceAudioIn', sound.toString('base64'));
  await vi.waitFor(() => expect(calls.notes).toEqual(['assistant: Yes?']));
  expect(calls.sent('realtimeInput').at(-1)).toEqual({ audioStreamEnd: true });
});

test.each([
  ['no key', {}, '', /Add one in Settings › Voice/],
  ['a wrong key', {}, 'another', /did not accept your key/],
  ['a used up limit', { setup: { status: 429 } }, KEY, /limit/],
  [
    'a limit that is told later',
    { setup: { close: [1011, 'You exceeded your current quota.'] } },
    KEY,
    /limit/,
  ],
  [
    'a model that is gone',
    { setup: { close: [1008, 'models/x is not found for API version v1beta'] } },
    KEY,
    /no longer offers/,
  ],
] as const)(
  '%s is told in words, and the microphone stays closed',
  async (_, script, key, words) => {
    const calls = await startCalls(script as SpeechScript);
    saveSecrets({ geminiApiKey: key }, calls.stateDir);
    const state = await calls.start();
    expect(state).toEqual({ active: false, phase: 'idle', error: expect.stringMatching(words) });
  },
);

test('a service that does not come back ends the call with a reason', async () => {
  const calls = await startCalls({});
  await calls.start();
  await calls.speech.stop();
  // Connecting to a stopped service gives the text about the internet, and the last failed try
  // supplies the reason the user sees.
  await vi.waitFor(() =>
    expect(calls.states().at(-1)).toMatchObject({ active: false, error: /internet/ }),
  );
});

/**
 * 240 seconds of 24 kHz sound. In base64 it has 15,360,000 letters, just under the 16 MiB allowed
 * for one message, so the size of a message is not what ends the call.
 */
const sound = { inlineData: { data: Buffer.alloc(240 * 48_000).toString('base64') } };
test.each([
  ['wants a new connection each time', { goAway: { timeLeft: '0s' } }, /has ended the call/],
  ['sends speech for hours', { serverContent: { modelTurn: { parts: [sound] } } }, /too much/],
  ['uses a thousand tools at once', { toolCall: { functionCalls: Array(1000) } }, /too much/],
])('a speech service that %s loses the call', async (_, message, reason) => {
  const service = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  onTestFinished(() => service.close());
  service.on('connection', (socket) =>
    socket.once('message', () => {
      socket.send('{"setupComplete":{}}');
      // Four copies of the sound make 16 minutes of speech in one answer.
      for (let sent = 0; sent < 4; sent++) socket.send(JSON.stringify(message));
    }),
  );
  await once(service, 'listening');
  const { port } = service.address() as AddressInfo;
  const calls = await startCalls({}, [], undefined, `http://127.0.0.1:${port}`);
  await calls.start();
  await vi.waitFor(
    () =>
      expect(calls.states().at(-1)).toMatchObject({
        active: false,
        error: expect.stringMatching(reason),
      }),
    8000,
  );
});

test('a call that cannot be prepared is refused, and the next one can begin', async () => {
  const instructions = vi.fn(async () => 'Be brief.').mockRejectedValueOnce(new Error('No notes.'));
  const calls = await startCalls({}, [], instructions);
  expect(await calls.start()).toMatchObject({ active: false, error: 'No notes.' });
  // createVoice forgets a call once it is told as inactive. If it kept the failed one, this start
  // would get the first answer again.
  expect(await calls.start()).toEqual(LISTENING);
});

test('the call belongs to the window that began it, and ends with it', async () => {
  const calls = await startCalls({});
  // The call is registered before start gives way to other work, so the second window already
  // finds it while the first is still connecting.
  const [mine, theirs] = await Promise.all([
    calls.start(),
    calls.as('window:2')('assistant:voiceStart', ''),
  ]);
  expect([mine.active, theirs.active]).toEqual([true, false]);
  expect(theirs.error).toMatch(/another window/);

  calls.clients.detach('window:1');

  expect(calls.states().at(-1)).toEqual({ active: false, phase: 'idle' });
  // The state is told at once, but the socket closes a little later.
  await vi.waitFor(() => expect(calls.speech.log.at(-1)).toHaveProperty('close'));
});

test('a sample of a voice is bare sound, and is paid for once', async () => {
  const calls = await startCalls({});
  const sample = () => calls.invoke('assistant:previewVoice', 'Kore');
  // The second request comes before the first is answered, so the two must share one that is still
  // running.
  const [first] = await Promise.all([sample(), sample()]);
  const audio = Buffer.from(String(fieldsOf(first).audio), 'base64');
  // Equal byte for byte, so a file header before the samples would fail here.
  expect(audio).toEqual(speechSound('Hello, this is how I sound.', { voice: 'Kore' }));
  expect(calls.speech.requests).toHaveLength(1);
});
