import { useState } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { publishSettings } from '../../app/settings';
import type { Dictation } from '../../app/useDictation';
import { DictationControls } from './DictationControls';

/**
 * Shared by all tests here and never reset by a hook, so a test that compares the whole list must
 * start with it empty.
 */
const did: string[] = [];

function Microphone() {
  const [phase, setPhase] = useState<Dictation['phase']>('idle');
  // Moves to the next phase at once. Nothing goes from "transcribing" back to "idle" by itself, so
  // that status stays up to be checked.
  const act = (name: string, next: Dictation['phase']) => () => {
    did.push(name);
    setPhase(next);
  };
  const dictation = {
    ...{ phase, level: 0.5, available: true },
    start: act('start', 'listening'),
    stop: act('stop', 'transcribing'),
    toggle: act('toggle', 'listening'),
    cancel: act('cancel', 'idle'),
  };
  return (
    <>
      <DictationControls dictation={dictation} />
      <button type="button" onClick={dictation.toggle}>
        Shortcut
      </button>
    </>
  );
}

test('the microphone records as long as it is held, and Escape drops the recording', async () => {
  publishSettings({ dictationMode: 'hold' });
  const page = await render(<Microphone />);
  await userEvent.keyboard('{Tab}{Enter>}');
  await expect.element(page.getByRole('status')).toHaveTextContent('Listening — release to type');
  await userEvent.keyboard('{/Enter}');
  await expect.element(page.getByRole('status')).toHaveTextContent('Transcribing…');
  // Tab moves the focus away while Enter is still down. That alone has to stop the recording,
  // which gives the second "start", "stop" pair below.
  await userEvent.keyboard('{Enter>}{Tab}');
  await expect.element(page.getByRole('status')).toHaveTextContent('Transcribing…');
  await userEvent.keyboard('{/Enter}{Shift>}{Tab}{/Shift}');

  publishSettings({ dictationMode: 'toggle' });
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('status')).toHaveTextContent('Listening — press again');
  await userEvent.keyboard('{Escape}');
  expect(did).toEqual(['start', 'stop', 'start', 'stop', 'toggle', 'cancel']);
});

test.each([
  ['is covered by another screen', (pane: HTMLElement) => pane.setAttribute('inert', '')],
  ['is hidden', (pane: HTMLElement) => pane.style.setProperty('visibility', 'hidden')],
])('the microphone closes when its field %s', async (_, leave) => {
  did.length = 0;
  publishSettings({ dictationMode: 'toggle' });
  const page = await render(<Microphone />);
  await page.getByRole('button', { name: 'Dictate' }).click();
  leave(page.container);
  // Losing the field ends in "stop", not "cancel", so what was said is still transcribed.
  await expect.poll(() => did).toEqual(['toggle', 'stop']);
});

// The setting is "hold", but no button is held here, so the text must name a second press as the
// way to stop.
test('a recording that the shortcut has begun does not ask to release a button', async () => {
  publishSettings({ dictationMode: 'hold' });
  const page = await render(<Microphone />);
  await page.getByRole('button', { name: 'Shortcut' }).click();
  await expect.element(page.getByRole('status')).toHaveTextContent('Listening — press again');
});
