/*
 * Measures two ways of sound through the running app: from the released dictation button to the
 * drawn words, and from the answer of the speech service to the start of its sound. Listeners
 * placed in the page note the times in one shared object, `noted`, which the benchmark polls and
 * sets back to zero between rounds. They need a drawn shell, so they are installed after the first
 * terminal shows its folder. Dictation is timed with the clock of the page alone, while speech
 * compares two processes and therefore uses the time of day.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { SpeechService } from '@brenvik/local-services/speech/speechService';
import type { Frame, Page } from 'playwright';
import { type Home, temporaryHome } from '../tests/support/runningApp';
import { startVoiceApp } from '../tests/support/speech';
import type { Measurement } from './measure';
import { median } from './support/median';
import { paneIn } from './typing';

const ROUNDS = 9;
const HOLD_MS = 1500;
const WORDS_MS = 50;
/** A piece of speech waits so long before it is played, so that the next one may come late. */
const LEAD_MS = 60;
const SPEECH_MS = 40;

/** What the measured page notes. */
interface Noted {
  releasedAt: number;
  shownAt: number;
  heardAt: number;
}
declare const noted: Noted;
declare const platform: { readonly assistant: { readonly voiceText: (text: string) => void } };

async function watchPage(app: Frame): Promise<void> {
  await app.evaluate(() => {
    const times: Noted = { releasedAt: 0, shownAt: 0, heardAt: 0 };
    // The listeners write to the same object that later calls read as `noted`, so both sides see
    // one state.
    Object.assign(window, { noted: times });
    // Listening in the capture phase notes the release before the handlers of the button run. The
    // time stamp of the event uses the same clock as `performance.now()`.
    addEventListener(
      'pointerup',
      ({ timeStamp }) => {
        times.releasedAt = timeStamp;
      },
      true,
    );
    const frames = new MessageChannel();
    frames.port1.onmessage = () => {
      // Zero means that nothing is noted yet. Only the first frame with the words counts, until
      // `dictate` sets the field back.
      times.shownAt ||= performance.now();
    };
    const { start } = AudioBufferSourceNode.prototype;
    AudioBufferSourceNode.prototype.start = function (when = 0, ...more) {
      // Audio is scheduled in seconds of its context, so the distance to its current time is added
      // to the time of day: a start at 5.06 s, asked for at 5.00 s, is heard 60 ms from now. Later
      // pieces of the same answer leave the first time alone.
      times.heardAt ||= Date.now() + (when - this.context.currentTime) * 1000;
      start.call(this, when, ...more);
    };
    const rows = document.querySelector('.xterm-rows');
    if (!rows) throw new Error('The shell is not drawn with page elements.');
    // The message arrives when the frame is finished.
    new MutationObserver(() => {
      if (rows.textContent?.includes('water')) frames.port2.postMessage('');
    }).observe(rows, { subtree: true, childList: true, characterData: true });
  });
}

/** What the speech service itself takes for the last clip: the same request without the app. */
async function ask({ address, requests }: SpeechService): Promise<number> {
  // Repeats the last request that the service has noted, so this must directly follow the
  // dictation it is compared with.
  const { path, headers, body } = requests.at(-1) ?? { path: '', headers: {}, body: {} };
  const key = String(headers['x-goog-api-key']);
  const text = JSON.stringify(body);
  const start = performance.now();
  const answer = await fetch(`${address}${path}`, {
    method: 'POST',
    headers: { 'x-goog-api-key': key, 'Content-Type': 'application/json' },
    body: text,
  });
  // Reading the body belongs to the measured time, as the words are only there once it has
  // arrived.
  await answer.json();
  return performance.now() - start;
}

/** From the released button to the drawn words. */
async function dictate(page: Page, app: Frame): Promise<number> {
  const pane = paneIn(app, 'Terminal 1');
  await pane.getByRole('button', { name: 'Hold to dictate' }).hover();
  await page.mouse.down();
  await page.waitForTimeout(HOLD_MS);
  await page.mouse.up();
  // Polling rarely does not blur the result, because both times are noted inside the page.
  await app.waitForFunction(() => noted.shownAt > 0, undefined, { polling: 50 });
  const time = await app.evaluate(() => noted.shownAt - noted.releasedAt);
  // Clears the typed words from the shell. The observer looks for the word in all rows, so it must
  // be gone before the next round. The reset comes last, after a short pause, because a late frame
  // message could otherwise fill the field again.
  await page.keyboard.press('Control+u');
  await pane.getByText('water').first().waitFor({ state: 'detached' });
  await page.waitForTimeout(100);
  await app.evaluate(() => {
    noted.shownAt = 0;
  });
  return time;
}

async function compare(home: Home): Promise<Measurement[]> {
  const project = join(home.folder, 'garden');
  mkdirSync(project);
  // Set in this process when the service is asked for an answer, and read after the page has noted
  // the sound.
  let sentAt = 0;
  const { page, app, speech, quit } = await startVoiceApp(home, project, {
    clips: Array(2 * ROUNDS + 1).fill('water the beans'),
    answers: () => {
      sentAt = Date.now();
      return { say: 'Yes.' };
    },
  });
  await app.getByRole('button', { name: 'New shell' }).last().click();
  await paneIn(app, 'Terminal 1').getByText('garden').first().waitFor();
  await watchPage(app);

  // Each round subtracts the time of a direct request, which leaves what the app adds. The service
  // needs 19 clips for this: one for the warm-up, nine for the dictations and nine for the direct
  // requests.
  const words: number[] = [];
  await dictate(page, app); // loads what only the first dictation loads
  for (let round = 0; round < ROUNDS; round += 1)
    words.push((await dictate(page, app)) - (await ask(speech)));

  await app.getByRole('button', { name: 'Assistant', exact: true }).click();
  await app.getByRole('button', { name: 'Start talking' }).click();
  await app.getByRole('button', { name: 'End' }).waitFor();
  await page.waitForTimeout(1000);
  const spoken: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    await app.evaluate(() => {
      // Must be zero before the question is sent, or the wait below would end at once with the
      // time of the round before.
      noted.heardAt = 0;
      platform.assistant.voiceText('Are the beans watered?');
    });
    await app.waitForFunction(() => noted.heardAt > 0, undefined, { polling: 50 });
    // An answer sent at 1000 ms and scheduled for 1085 ms counts as 25 ms, since the lead of 60 ms
    // is intended.
    spoken.push((await app.evaluate(() => noted.heardAt)) - sentAt - LEAD_MS);
    await page.waitForTimeout(700);
  }
  await quit();

  // The median decides, and the slowest time only appears in the text. A median of 30 ms with a
  // limit of 50 ms gives the ratio 0.6.
  const result = (name: string, times: readonly number[], limitMs: number): Measurement => ({
    name: `${name}, in parts of ${limitMs} ms`,
    ratio: median(times) / limitMs,
    limit: 1,
    detail: `${median(times).toFixed(1)} ms, at the latest ${Math.max(...times).toFixed(1)} ms`,
  });
  return [
    result('from the released button to the dictated words, without the service', words, WORDS_MS),
    result('from the speech service to the speaker, without the lead', spoken, SPEECH_MS),
  ];
}

/** The ways of sound through the running app. */
export async function measure(): Promise<Measurement[]> {
  const home = await temporaryHome();
  try {
    return await compare(home);
  } finally {
    await home.remove();
  }
}
