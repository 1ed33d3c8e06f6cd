/*
 * Renders the link on a fake bridge, steers it through the voice store and emitted bridge events,
 * and judges it by the calls that reach the bridge and by the buttons on the page. The voice store
 * belongs to the module and outlives a test, so it is put back after each one.
 */
import '../app/look/index.css';
import { afterEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { publishSettings } from '../app/settings';
import { type FakeAnswers, installFakeBridge } from '../app/testing/fakeBridge';
import { TopBar } from '../app/topbar/TopBar';
import { AssistantLink } from './AssistantLink';
import { voiceCall } from './voice/voiceCall';

/**
 * Taken before a test has touched the store; the tests also build their calls on it.
 */
const silence = voiceCall.snapshot();
afterEach(() => voiceCall.set(silence));

/**
 * By default the browser question is already decided, so its dialog stays shut. The top bar is
 * drawn too, because "End call" appears in its slot.
 */
async function openLink(answers: FakeAnswers = {}, isCovered = false) {
  const fake = installFakeBridge({
    'assistant.browserAccess': { decided: true, enabled: false },
    ...answers,
  });
  // With sounds on, `useCues` would play the done tone as soon as nothing is being worked on.
  publishSettings({ assistantSounds: false });
  const onOpenPanel = vi.fn();
  const page = await render(
    <>
      <TopBar />
      <AssistantLink {...{ isCovered, onOpenPanel }} />
    </>,
  );
  return { ...fake, page, onOpenPanel };
}
const call = { active: true, phase: 'listening' } as const;

test('only the window with the microphone shows the orb, moves it and obeys it', async () => {
  const { callsOf, emit, onOpenPanel } = await openLink();
  // A call is active, but without `isHere` it belongs to another window.
  voiceCall.set({ ...silence, voice: call });
  emit('assistant.onPuckCommand', 'panel');
  // That nothing happens cannot be polled for, so the meter clock gets time in which it could have
  // sent something.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(callsOf('assistant.puckShow')).toEqual([]);
  expect(callsOf('assistant.voiceMeter')).toEqual([]);
  expect(onOpenPanel).not.toHaveBeenCalled();

  voiceCall.set({ ...silence, voice: call, isHere: true, level: 0.1 });
  // Several calls show that the clock repeats, not just that it started.
  await expect.poll(() => callsOf('assistant.voiceMeter').length).toBeGreaterThan(3);
  expect(callsOf('assistant.voiceMeter')[0]).toEqual([
    { level: 0.1, speechLevel: 0, bands: [0, 0, 0, 0], micMuted: false, muted: false },
  ]);
  emit('assistant.onPuckCommand', 'panel');
  expect(onOpenPanel).toHaveBeenCalledOnce();
  emit('assistant.onPuckCommand', 'mic');
  expect(voiceCall.snapshot().micMuted).toBe(true);

  voiceCall.set(silence);
  // The whole log is compared: one show and one hide, with no further call when the microphone was
  // muted in between.
  await expect.poll(() => callsOf('assistant.puckShow')).toEqual([[true], [false]]);
});

test('a call can be seen and ended where settings or projects cover the workspace', async () => {
  const { page, callsOf } = await openLink({ 'assistant.voiceStop': silence.voice }, true);
  const end = page.getByRole('button', { name: 'End call' });
  // Being covered is not enough; the button needs a call in this window.
  expect(end.elements()).toEqual([]);
  voiceCall.set({ ...silence, voice: call, isHere: true });
  await end.click();
  expect(callsOf('assistant.voiceStop')).toHaveLength(1);
  await expect.element(end).not.toBeInTheDocument();
});

test('the question about the browser stays until its answer is stored', async () => {
  const { page, answer, callsOf } = await openLink({
    'assistant.browserAccess': { decided: false, enabled: false },
    'assistant.setBrowserAccess': () => Promise.reject(new Error('lost')),
  });
  const allow = page.getByRole('button', { name: 'Allow browser tools' });
  await allow.click();
  await expect.poll(() => callsOf('assistant.setBrowserAccess')).toHaveLength(1);
  // The first answer was a failure, which left the dialog open with its buttons usable. From here
  // on storing succeeds.
  answer('assistant.setBrowserAccess', undefined);
  await page.getByRole('button', { name: 'Keep it off' }).click();
  // The failed attempt is still in the log, so only the last call counts.
  expect(callsOf('assistant.setBrowserAccess').at(-1)).toEqual([false]);
  await expect.element(allow).not.toBeInTheDocument();
});
