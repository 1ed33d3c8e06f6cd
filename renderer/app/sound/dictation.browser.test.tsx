/*
 * Drives dictation through the real microphone code, while a fake bridge answers in place of the
 * host. Each test records with `speak`, ends the recording, then waits on the store's phase,
 * because the words arrive asynchronously. The listening flag lives in the module and outlasts a
 * test, so each test has to end its own recordings.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { type FakeBridge, installFakeBridge } from '../testing/fakeBridge';
import { createDictation, isDictating } from './dictation';

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const ask = vi.spyOn(navigator.mediaDevices, 'getUserMedia');
/**
 * Looks up `host` when called, so it counts the calls of the current test's bridge.
 */
const sent = () => host.callsOf('terminal.dictate').length;

let host: FakeBridge;
let dictation: ReturnType<typeof createDictation>;
const typed = vi.fn();
const shown = () => dictation.state.snapshot();

beforeEach(() => {
  host = installFakeBridge({ 'terminal.dictate': { success: true, text: 'git status' } });
  typed.mockClear();
  dictation = createDictation();
  dictation.giveTo(typed);
});

/** The microphone takes a moment to open, and 0.3 s of sound are needed. */
async function speak(field = dictation) {
  field.start();
  // A level above 0 proves that a first frame of 256 ms came through. The 400 ms after it bring
  // the recording past both minimums, 300 ms of holding and 4800 samples.
  await vi.waitFor(() => expect(field.state.snapshot().level).toBeGreaterThan(0));
  await pause(400);
}

test('what was said is typed once, and the microphone closes before the words come', async () => {
  host.answer('terminal.dictate', () => pause(200).then(() => ({ success: true, text: 'ls' })));
  await speak();
  expect([shown().phase, isDictating()]).toEqual(['listening', true]);
  dictation.stop();
  // The spy still calls the browser, so its last result is the promise of the real stream.
  const stream: MediaStream = await ask.mock.results.at(-1)?.value;
  expect(stream.getAudioTracks()[0]?.readyState).toBe('ended');
  expect([shown().phase, isDictating()]).toEqual(['transcribing', false]);
  await vi.waitFor(() => expect(shown().phase).toBe('idle'));
  expect(typed.mock.calls).toEqual([['ls']]);
  expect(shown()).toEqual({ phase: 'idle', level: 0, note: undefined });
});

test('a button that was only tapped sends nothing, and a recording that was given up types nothing', async () => {
  // Both calls run before the microphone can open, so there are no samples and no piece to send.
  dictation.start();
  dictation.stop();
  expect(shown()).toMatchObject({ phase: 'idle', note: 'Hold the button while you speak.' });
  await speak();
  dictation.cancel();
  expect(shown()).toMatchObject({ phase: 'idle', note: undefined });
  await pause(100);
  expect([sent(), typed.mock.calls.length]).toEqual([0, 0]);
});

// A failed answer is asked for once more, hence 2. An empty text counts as success, hence 1.
test.each([
  [{ success: false, error: 'No key.' }, 2, 'Transcription failed — No key.'],
  [{ success: true, text: '' }, 1, 'Nothing heard.'],
])('the answer %j is asked for %i times, and told', async (answer, times, note) => {
  host.answer('terminal.dictate', answer);
  await speak();
  dictation.stop();
  await vi.waitFor(() => expect(shown()).toMatchObject({ phase: 'idle', note }));
  expect([sent(), typed.mock.calls.length]).toEqual([times, 0]);
});

test('words come in the order of speech, and an earlier recording does not end a newer one', async () => {
  const delays = [900, 0];
  const words = ['first', 'second'];
  host.answer('terminal.dictate', async () => {
    // Taken before the wait, so each text belongs to its request even if the second answer
    // overtakes the first.
    const text = words.shift();
    await pause(delays.shift() ?? 0);
    return { success: true, text };
  });
  await speak();
  dictation.stop();
  await speak();
  dictation.stop();
  await vi.waitFor(() => expect(shown().phase).toBe('idle'));
  expect(typed.mock.calls).toEqual([['first'], ['second']]);
});

test('one field listens at a time: the first one gets its words when the second one starts', async () => {
  await speak();
  const other = createDictation();
  // Starting calls the first field's `stop`, which runs as far as its first wait at once, so the
  // phases can be compared without waiting.
  other.start();
  expect([shown().phase, other.state.snapshot().phase]).toEqual(['transcribing', 'listening']);
  await vi.waitFor(() => expect(typed).toHaveBeenCalledWith('git status'));
  expect(isDictating()).toBe(true);
  other.cancel();
  expect(isDictating()).toBe(false);
});
