/*
 * Runs the speech service on a free port and talks to it over a real WebSocket, as a client would.
 * One test follows a whole conversation: speech, a tool call, its result, and an answer broken off
 * by more speech. The others check with which code and reason a call is closed. `call` gathers
 * what the client hears as a flat list of names, on which the first test waits.
 */
import { fieldsOf } from '@brenvik/shared-types';
import { afterEach, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import type { SpeechScript } from './speechScript';
import { startSpeechService } from './speechService';
import { speechSound } from './speechSound';

const PATH = '/ws/google.ai.generativelanguage.v1beta.GenerativeService.BidiGenerateContent';
const SETUP = { setup: { model: 'models/gemini-3.8-live', outputAudioTranscription: {} } };
const stops: (() => unknown)[] = [];
// `splice(0)` empties the list, so a service is stopped once, after the test that started it.
afterEach(() => Promise.all(stops.splice(0).map((stop) => stop())));

async function call(script: SpeechScript) {
  const service = await startSpeechService({ hurry: true, ...script });
  stops.push(service.stop);
  const headers = { 'x-goog-api-key': 'made-up' };
  const socket = new WebSocket(service.address.replace('http', 'ws') + PATH, { headers });
  const heard: string[] = [];
  socket.on('message', (data) => {
    const message = fieldsOf(JSON.parse(String(data)));
    // Server content is noted by its inner names, such as `modelTurn` or `turnComplete`, and other
    // messages by their outer one.
    heard.push(...Object.keys(message.serverContent ? fieldsOf(message.serverContent) : message));
  });
  socket.on('close', (code, reason) => heard.push(`${code} ${reason}`));
  await new Promise((resolve) => socket.once('open', resolve));
  const send = (message: object) => socket.send(JSON.stringify(message));
  send(SETUP);
  await vi.waitFor(() => expect(heard).toContain('setupComplete'));
  return { service, heard, send };
}

const spoken = (text: string) => ({
  realtimeInput: {
    audio: {
      data: speechSound(text, { rate: 16_000 }).toString('base64'),
      mimeType: 'audio/pcm;rate=16000',
    },
  },
});

test('speech is heard, answered with a tool and its result, and broken off by more speech', async () => {
  const tools = [{ name: 'read_log' }];
  const { heard, send, service } = await call({
    answers: [{ say: 'Yes.', tools }, { say: 'No errors.' }],
  });

  send(spoken('Open the log.'));
  // Ends the turn at once. Otherwise the service would wait for 500 ms of silence after the
  // speech.
  send({ realtimeInput: { audioStreamEnd: true } });
  await vi.waitFor(() => expect(heard).toContain('toolCall'));
  const id = service.log
    .flatMap((entry) => ('out' in entry ? [fieldsOf(entry.out.toolCall).functionCalls] : []))
    .flatMap((calls) => (Array.isArray(calls) ? [fieldsOf(calls[0]).id] : []))[0];
  // Has to come before the results, as an answer reads `hurry` when it starts. At the normal pace
  // it lasts long enough to be interrupted.
  service.steer({ hurry: false });
  send({ toolResponse: { functionResponses: [{ id, response: { output: '' } }] } });
  await vi.waitFor(() =>
    expect(heard.filter((name) => name === 'modelTurn').length).toBeGreaterThan(10),
  );
  // No `audioStreamEnd` follows: the start of speech is enough to break off the answer.
  send(spoken('Stop there.'));

  await vi.waitFor(() => expect(heard.slice(-2)).toEqual(['interrupted', 'turnComplete']));
});

test.each([
  [{ key: 'another' }, {}, '1007 API key not valid. Please pass a valid API key.'],
  [{}, { realtimeInput: { mediaChunks: [] } }, /^1007 .*Unknown name "mediaChunks"/],
  [
    { answers: [{ say: 'Good-bye.', close: [1011, 'Over.'] }] },
    { realtimeInput: { text: 'Hello' } },
    '1011 Over.',
  ],
] as const)('%j with %j closes the call', async (script, message, reason) => {
  const service = await startSpeechService(script as SpeechScript);
  stops.push(service.stop);
  const headers = { 'x-goog-api-key': 'made-up' };
  const socket = new WebSocket(service.address.replace('http', 'ws') + PATH, { headers });
  socket.on('open', () => socket.send(JSON.stringify(SETUP)));
  // The first message is `setupComplete`. With a wrong key none comes, and the call closes before
  // anything more is sent.
  socket.once('message', () => socket.send(JSON.stringify(message)));
  const [end] = await new Promise<string[]>((resolve) =>
    socket.on('close', (code, text) => resolve([`${code} ${text}`])),
  );
  expect(end).toEqual(typeof reason === 'string' ? reason : expect.stringMatching(reason));
});
