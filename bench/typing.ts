/*
 * Measures in the running app how long a key takes until its letter is drawn: in a plain text
 * field, in a quiet shell, and in a shell beside one that prints without pause. It also times how
 * long Control+C needs to bring back the prompt. Observers in the page collect the times in
 * `typing`, and the functions here press keys and empty those lists after each step. The observers
 * are bound to the two shells on the page, so both must be open before they are installed.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Frame, Page } from 'playwright';
import { type Home, startApp, temporaryHome } from '../tests/support/runningApp';
import type { Measurement } from './measure';
import { median } from './support/median';

const ROUNDS = 2;
const KEYS = 12;
const PROMPT = 'garden>';
const STOP_MS = 200;
/** What the other shell prints without pause: short lines, coloured ones, a big file. */
const FLOODS = [
  'yes',
  "yes $'\\e[32mpassed\\e[0m all tests of the garden'",
  // Not in a loop: bash goes on with it when Control+C meets the end of a program.
  'cat ~/build.log{,}{,}{,}{,}{,}{,}{,}',
];

/** Of the measured page. */
declare const typing: { readonly keys: number[]; readonly stops: number[] };

/**
 * The title is the accessible name of the pane without its last word, such as "Terminal 1".
 */
export const paneIn = (app: Frame, title: string) =>
  app.getByRole('group', { name: `${title} pane` });

/** Two shells side by side, in the folder "garden". */
export async function openShells(page: Page, app: Frame): Promise<void> {
  await app.getByRole('button', { name: 'Work on this computer' }).click();
  await app.getByRole('button', { name: 'New shell' }).last().click();
  await paneIn(app, 'Terminal 1').getByText('garden').first().waitFor();
  await page.keyboard.press('Control+Shift+D');
  await paneIn(app, 'Terminal 2').getByText('garden').first().waitFor();
  // Comes last, since it looks up the rows of both shells and throws when one is not there.
  await watchFrames(app);
}

/**
 * The page notes the time from each key to the frame that shows its letter, and from Control+C to the frame that shows
 * the prompt of the first shell.
 */
async function watchFrames(app: Frame): Promise<void> {
  await app.evaluate((prompt) => {
    // The handlers keep adding to these lists, so readers must empty them in place and not replace
    // them.
    const times = { keys: [] as number[], stops: [] as number[] };
    Object.assign(window, { typing: times });
    // A message posted while a frame is made is handled as a task of its own, so its handler can
    // take the time after the drawing work.
    const frames = new MessageChannel();
    frames.port1.onmessage = ({ data: [kind, pressedAt] }: MessageEvent<['keys', number]>) =>
      times[kind].push(performance.now() - pressedAt);
    // Holds the time of the key that still waits for its frame, or 0 when none does.
    const pressed = {
      keys: 0,
      stops: 0,
      /** Called while a frame is made: the message arrives when it is finished. */
      isShown(kind: 'keys' | 'stops') {
        // Changes without a waiting key, such as other redraws, are not counted. The reset below
        // lets each key count once, even if its letter causes several changes.
        if (pressed[kind]) frames.port2.postMessage([kind, pressed[kind]]);
        pressed[kind] = 0;
      },
    };
    window.addEventListener(
      'keydown',
      ({ key, ctrlKey, timeStamp }) => {
        // A plain key overwrites the one before it, so two keys within one frame give one time.
        // With Control held, only C is noted.
        if (!ctrlKey) pressed.keys = timeStamp;
        else if (key === 'c') pressed.stops = timeStamp;
      },
      true,
    );
    const changes = { subtree: true, childList: true, characterData: true };
    // The order in the document decides the roles: the first shell floods and the second one is
    // typed into. `compare` has to use them the same way.
    const [flooding, typed] = document.querySelectorAll('.xterm-rows');
    if (!flooding || !typed) throw new Error('The shells are not drawn with page elements.');
    new MutationObserver(() => pressed.isShown('keys')).observe(typed, changes);
    new MutationObserver(() => {
      // The waiting Control+C is checked first, which spares reading all the text during a flood.
      // Spaces at the end are cut off, because the prompt is followed by one.
      if (pressed.stops && flooding.textContent?.trimEnd().endsWith(prompt))
        pressed.isShown('stops');
    }).observe(flooding, changes);

    const field = document.createElement('input');
    field.id = 'plain-field';
    field.style.cssText = 'position: fixed; right: 0; bottom: 0; z-index: 1000';
    // The input event comes before the letter is drawn. Waiting for the next animation frame sends
    // the message from within a frame, as the observers do for the shells.
    field.addEventListener('input', () => requestAnimationFrame(() => pressed.isShown('keys')));
    document.body.append(field);
  }, PROMPT);
}

export async function typeKeys(page: Page, app: Frame, keys = 25): Promise<number[]> {
  // Throws away times left by keys that were pressed for other purposes, such as typing a command.
  await app.evaluate(() => typing.keys.splice(0));
  for (let key = 0; key < keys; key += 1) {
    await page.keyboard.press('x');
    await page.waitForTimeout(60 + Math.random() * 16); // any moment between two frames
  }
  // Gives the last letter time to be drawn before the list is read.
  await page.waitForTimeout(100);
  const times = await app.evaluate(() => typing.keys.splice(0));
  // Clears the line, so that the next row of keys in a shell starts at the bare prompt.
  await page.keyboard.press('Control+u');
  return times;
}

/**
 * Needs the focus in the flooding shell, since the key goes to whatever has it.
 */
async function stopFlood(page: Page, app: Frame): Promise<number> {
  await page.keyboard.press('Control+c');
  await app.waitForFunction(() => typing.stops.length > 0, undefined, { polling: 50 });
  // Takes the time out of the list, so that the wait for the next stop does not end at once.
  return app.evaluate(() => typing.stops.splice(0)[0] ?? Number.NaN);
}

async function compare(home: Home): Promise<Measurement[]> {
  const project = join(home.folder, 'garden');
  mkdirSync(project);
  // A fixed prompt lets the page recognise the end of a flood.
  writeFileSync(join(home.folder, '.bash_profile'), `PS1='${PROMPT} '\n`);
  const line = 'The quick brown fox jumps over the lazy dog, and the dog sleeps on.\n';
  // A line has 68 characters, so the file holds 20.4 MB. The seven pairs of braces in the `cat`
  // command double its name each time, to 128 copies or about 2.6 GB.
  writeFileSync(join(home.folder, 'build.log'), line.repeat(300_000));
  const running = await startApp(home, project);
  const { page, app } = await running.window();
  await openShells(page, app);
  const [flooding, typed] = [paneIn(app, 'Terminal 1'), paneIn(app, 'Terminal 2')];

  const times = { field: [] as number[], quiet: [] as number[], flood: [] as number[] };
  const stops: number[] = [];
  // Two rounds with three floods give six stops and up to 72 key times of each kind. Field and
  // quiet shell are measured again before each flood, so slow phases of the computer touch all
  // three.
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const flood of FLOODS) {
      await app.locator('#plain-field').focus();
      times.field.push(...(await typeKeys(page, app, KEYS)));
      await typed.click();
      times.quiet.push(...(await typeKeys(page, app, KEYS)));
      await flooding.click();
      await page.keyboard.type(`${flood}\n`);
      // The flood goes on while the other shell is typed into, until `stopFlood` ends it.
      await typed.click();
      times.flood.push(...(await typeKeys(page, app, KEYS)));
      await flooding.click();
      stops.push(await stopFlood(page, app));
    }
  }
  await running.quit();

  const [field, quiet, flood] = [median(times.field), median(times.quiet), median(times.flood)];
  // The slowest stop decides, not the median: 150 ms gives a ratio of 0.75.
  const slowestStop = Math.max(...stops);
  const ms = (time: number) => `${time.toFixed(1)} ms`;
  return [
    {
      name: 'from a key to its drawn letter in a shell, against a plain text field',
      ratio: quiet / field,
      limit: 1.6,
      detail: `${ms(quiet)}, the field ${ms(field)}`,
    },
    {
      name: 'the same beside a shell that prints without pause, against the quiet key',
      ratio: flood / quiet,
      limit: 1.2,
      detail: `${ms(flood)}, quiet ${ms(quiet)}`,
    },
    {
      name: `from Control+C in a flood to the drawn prompt, in parts of ${STOP_MS} ms`,
      ratio: slowestStop / STOP_MS,
      limit: 1,
      detail: `at the latest after ${ms(slowestStop)}, half of the times after ${ms(median(stops))}`,
    },
  ];
}

/** The whole way through the running app: page, desktop process, service, shell, and back to the screen. */
export async function measure(): Promise<Measurement[]> {
  const home = await temporaryHome();
  try {
    return await compare(home);
  } finally {
    await home.remove();
  }
}
