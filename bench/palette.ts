/*
 * Measures how long the command palette takes to show the effect of a key, and compares it with an
 * empty page that gets the same keys. The page collects the times itself in timesMs; timesOf
 * empties that list, presses the keys and reads it back, so one call must end before the next
 * starts.
 */
import type { Page } from 'playwright';
import type { Measurement } from './measure';
import { median } from './support/median';
import { withPage } from './support/withPage';

/** Of the measured page. */
declare const timesMs: number[];
declare function show(what: 'nothing' | 'palette', entries: number): void;

const ENTRIES = 5000;
const OPENINGS = 40;
const TYPED = 'tide har note ';

async function timesOf(page: Page, keys: readonly string[]): Promise<number[]> {
  await page.evaluate(() => {
    // Emptied in place, because the page holds the list in a constant.
    timesMs.length = 0;
  });
  for (const key of keys) {
    await page.keyboard.press(key);
    await page.waitForTimeout(20 + Math.random() * 16); // any moment between two frames
  }
  return page.evaluate(() => timesMs);
}

async function measurePage(page: Page, what: 'nothing' | 'palette', entries: number) {
  await page.evaluate(([shown, count]) => show(shown, count), [what, entries] as const);
  const openings: number[] = [];
  for (let count = 0; count < OPENINGS; count++) {
    openings.push(...(await timesOf(page, ['F2'])));
    // Closing is timed too, but its times are dropped, and the next call starts with an empty
    // list.
    await timesOf(page, ['Escape']);
  }
  await timesOf(page, ['F2']);
  // 14 characters three times over make 42 key presses.
  const typing = await timesOf(page, [...TYPED.repeat(3)]);
  await timesOf(page, ['Escape', 'Escape']);
  return { openMs: median(openings), typeMs: median(typing) };
}

const FRAME_MS = 1000 / 60;

/** What an empty page needs to show what a key did, and one frame more, is all the time that the palette has. */
export const measure = () =>
  withPage('app/palette/measuredPage.tsx', async (page): Promise<Measurement[]> => {
    const bare = await measurePage(page, 'nothing', 0);
    const palette = await measurePage(page, 'palette', 12);
    const full = await measurePage(page, 'palette', ENTRIES);
    // With 10 ms on the empty page the palette has 26.7 ms, so 20 ms gives a ratio of 0.75.
    const compare = (name: string, ms: number, bareMs: number): Measurement => ({
      name,
      ratio: ms / (bareMs + FRAME_MS),
      limit: 1,
      detail: `${ms.toFixed(1)} ms from the key to the picture, an empty page ${bareMs.toFixed(1)} ms`,
    });
    return [
      compare('command palette opens', palette.openMs, bare.openMs),
      compare(`command palette ranks ${ENTRIES} entries`, full.typeMs, bare.typeMs),
    ];
  });
