/*
 * Exercises the spoken call from the window's side: the browser supplies the microphone, while a
 * fake bridge plays the host. A test scripts what the host answers or emits, presses the same
 * toggles as the user, then reads the store's snapshot and the calls that reached the bridge. The
 * store lives in the module, so its state passes from test to test; the hooks replace the bridge
 * before a test and end the call after it, and a test that mutes something has to unmute it again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PLAYBACK_SAMPLE_RATE, pcm16Base64 } from '../../app/sound/samples';
import { type FakeBridge, installFakeBridge } from '../../app/testing/fakeBridge';
import { toggleCall, toggleMicrophone, toggleSpeaker, voiceBands, voiceCall } from './voiceCall';

const LISTENING = { active: true, phase: 'listening' };
const OFF = { active: false, phase: 'idle' };
/** 8192 bytes in base64. */
const FRAME_LENGTH = 10_924;

let host: FakeBridge;
/**
 * Without a scripted result the spy lets the request through to the browser, and its recorded
 * results give the tests the very stream that the call uses.
 */
const ask = vi.spyOn(navigator.mediaDevices, 'getUserMedia');
const isOpen = async () => {
  const stream = await ask.mock.results.at(-1)?.value;
  return stream.getAudioTracks()[0].readyState === 'live';
};
const frames = () => host.callsOf('assistant.voiceAudioIn').length;
const call = voiceCall.snapshot;

beforeEach(() => {
  ask.mockClear();
  host = installFakeBridge({ 'assistant.voiceStart': LISTENING, 'assistant.voiceStop': OFF });
});
// This OFF also closes the microphone of a call that a test left running, so the next `toggleCall`
// begins a call instead of ending one.
afterEach(() => host.emit('assistant.onVoiceState', OFF));

async function beginCall() {
  await toggleCall('/garden');
  await vi.waitFor(() => expect(frames()).toBeGreaterThan(0));
}

test('the microphone opens when the host agrees, and speaks to it in frames of 256 ms', async () => {
  host.answer('assistant.voiceStart', { ...OFF, error: 'No key.' });
  await toggleCall('/garden');
  expect(call()).toMatchObject({ voice: { error: 'No key.' }, isHere: false });
  // A rejected start gives no state at all, so the problem lands in `micError`, whereas the
  // refusal above came as a state with its own error.
  host.answer('assistant.voiceStart', () => Promise.reject(new Error('lost')));
  await toggleCall('/garden');
  expect(call().micError).toMatch(/could not be reached/);
  expect(ask).not.toHaveBeenCalled();

  host.answer('assistant.voiceStart', LISTENING);
  await beginCall();
  expect(call()).toMatchObject({ voice: LISTENING, isHere: true, micError: '' });
  expect(host.callsOf('assistant.voiceAudioIn')[0]).toEqual([expect.any(String)]);
  // The call has a single argument, so turning its argument list into a string gives just the
  // base64 text: 8192 bytes make 2731 groups of three, the last one padded, with 4 characters
  // each, which is 10924.
  expect(String(host.callsOf('assistant.voiceAudioIn')[0]).length).toBe(FRAME_LENGTH);
  await vi.waitFor(() => expect(call().level).toBeGreaterThan(0));
});

test.each([
  ['the user ends the call', () => toggleCall('/garden')],
  ['the host ends the call', () => host.emit('assistant.onVoiceState', OFF)],
  ['the page goes away', () => dispatchEvent(new Event('pagehide'))],
  [
    'the microphone is unplugged',
    async () => {
      // A track fires no `ended` event when a script stops it, so the loss of the device is played
      // by sending the event by hand.
      const stream: MediaStream = await ask.mock.results[0]?.value;
      stream.getAudioTracks()[0]?.dispatchEvent(new Event('ended'));
    },
  ],
])('the microphone closes when %s', async (_name, end) => {
  await beginCall();
  await end();
  expect(await isOpen()).toBe(false);
  // `endCall` closes the sound at once but takes the new voice state from the host's answer, so
  // OFF may arrive a little later.
  await vi.waitFor(() =>
    expect(call()).toMatchObject({ voice: OFF, isHere: false, level: 0, speechLevel: 0 }),
  );
});

test('a microphone that the user allows after the end of the call stays closed', async () => {
  const begun = toggleCall('/garden');
  await vi.waitFor(() => expect(ask).toHaveBeenCalled());
  // The window counts the call as its own before it asks for the microphone, so this end aborts
  // the opening and leaves the message about another window.
  host.emit('assistant.onVoiceState', OFF);
  await begun;
  expect(await isOpen()).toBe(false);
  expect(call()).toMatchObject({ voice: OFF, micError: 'The call was ended from another window.' });
});

test('a second press while the host connects changes nothing, and a call that was ended by then does not begin', async () => {
  let connect = (_state: unknown) => {};
  const connected = new Promise((resolve) => {
    connect = resolve;
  });
  host.answer('assistant.voiceStart', () => connected);
  const begun = toggleCall('/garden');
  await toggleCall('/garden');
  expect(host.callsOf('assistant.voiceStart')).toHaveLength(1);
  expect(host.callsOf('assistant.voiceStop')).toEqual([]);
  // The state arrives before the answer to `voiceStart`, so the next press finds an active call
  // and ends it instead of being ignored.
  host.emit('assistant.onVoiceState', LISTENING);
  await toggleCall('/garden');
  connect(LISTENING);
  await begun;
  expect(ask).not.toHaveBeenCalled();
  // The first stop comes from that press, the second from `beginCall`, which finds its request
  // aborted when the host connects after all.
  expect(host.callsOf('assistant.voiceStop')).toHaveLength(2);
  expect(call().voice).toEqual(OFF);
});

test('a refused microphone is told, and ends the call', async () => {
  ask.mockRejectedValueOnce(new DOMException('Permission denied', 'NotAllowedError'));
  await toggleCall('/garden');
  // `toggleCall` does not wait for the end that follows a refusal, so OFF has to be awaited here.
  await vi.waitFor(() => expect(call().voice).toEqual(OFF));
  expect(call().micError).toMatch(/^Microphone access was refused — allow it in /);
});

test('a silent microphone is told until it is heard', async () => {
  const context = new AudioContext();
  const room = context.createMediaStreamDestination();
  // A destination node with nothing connected gives a live track of pure silence, and frames are
  // still sent from it, as `beginCall` needs.
  ask.mockResolvedValueOnce(room.stream);
  await beginCall();
  await vi.waitFor(() => expect(call().micError).toMatch(/pure silence/), 5000);
  const voice = new OscillatorNode(context);
  voice.connect(room);
  voice.start();
  await vi.waitFor(() => expect(call()).toMatchObject({ micError: '', isHere: true }), 3000);
  await context.close();
});

test('a muted microphone sends nothing, and the call goes on', async () => {
  await beginCall();
  toggleMicrophone();
  const before = frames();
  // 600 ms is longer than two frames of 256 ms, so an unmuted microphone would have raised the
  // count by now.
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(frames()).toBe(before);
  expect(call()).toMatchObject({ level: 0, isHere: true });
  toggleMicrophone();
  await vi.waitFor(() => expect(frames()).toBeGreaterThan(before));
});

test('the answer is heard until the host, the user or a mute silences it', async () => {
  // One second of a sine with a peak of 0.5, whose root mean square is about 0.35, so by either
  // measure it lies above the 0.3 that `isHeard` waits for.
  const tone = Float32Array.from(
    { length: PLAYBACK_SAMPLE_RATE },
    (_none, index) => 0.5 * Math.sin(index / 10),
  );
  const speak = () => host.emit('assistant.onVoiceAudioOut', pcm16Base64(tone));
  const isHeard = () => vi.waitFor(() => expect(call().speechLevel).toBeGreaterThan(0.3));
  // No call has a player yet, so this speech is dropped and must not be played once the call
  // begins.
  speak();
  await beginCall();
  expect(call().speechLevel).toBe(0);

  speak();
  await isHeard();
  await vi.waitFor(() => expect(Math.max(...voiceBands)).toBeGreaterThan(0.1));
  host.emit('assistant.onVoiceInterrupt');
  expect(call().speechLevel).toBe(0);

  speak();
  await isHeard();
  toggleSpeaker();
  // Speech that arrives during the mute is thrown away, not kept for later.
  speak();
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(call().speechLevel).toBe(0);
  toggleSpeaker();
});

test('a window without the microphone shows what is muted, and mutes it where it is open', () => {
  // No call is begun here, so a short subscription is what makes the store listen to the bridge.
  voiceCall.subscribe(() => {})();
  host.emit('assistant.onVoiceState', LISTENING);
  const levels = { level: 0.1, speechLevel: 0, bands: [] };
  host.emit('assistant.onVoiceMeter', { ...levels, micMuted: false, muted: false });
  toggleMicrophone();
  expect(host.callsOf('assistant.puckCommand')).toEqual([['mic']]);
  // The press only sends a command; the shown mute changes when the other window's meter reports
  // it.
  expect(call()).toMatchObject({ isHere: false, micMuted: false, level: 0.1 });
  host.emit('assistant.onVoiceMeter', { ...levels, micMuted: true, muted: false });
  expect(call().micMuted).toBe(true);
  // The end of the call brings back this window's own mutes, which were saved at the first meter
  // message.
  host.emit('assistant.onVoiceState', OFF);
  expect(call()).toMatchObject({ micMuted: false, level: 0 });
});
