/*
 * Compares the two kinds of editor in one page on two tasks: typing into a small text and opening
 * a large one. The page does the timing itself; this side shows an editor, presses keys and
 * collects the numbers. `compare` starts the key watch once, opens each kind once without keeping
 * the time, and then lets the kinds alternate. Each pair of medians becomes one ratio.
 */
import type { Page } from 'playwright';
import type { Measurement } from './measure';
import { median } from './support/median';
import { withPage } from './support/withPage';

/** Of the measured page. */
declare const measured: {
  show(kind: Kind, bytes: number): Promise<number>;
  readonly keyTimes: number[];
  watchKeys(): void;
};
type Kind = 'ours' | 'bare';
const KINDS = ['ours', 'bare'] as const;

const ROUNDS = 5;
const KEYS = 60;
const SMALL = 100_000;
const LARGE = 5_000_000;
const STYLE = `html, body, main { height: 100%; margin: 0 }
main { display: flex; flex-direction: column }`;

/**
 * Returns the key times of this round alone. The watch runs on through all rounds, so the list is
 * emptied after the editor is shown and before the first key.
 */
async function typeInto(page: Page, kind: Kind): Promise<number[]> {
  await page.evaluate(
    async ([shown, bytes]) => {
      await measured.show(shown, bytes);
      measured.keyTimes.length = 0;
    },
    [kind, SMALL] as const,
  );
  await page.waitForTimeout(500);
  for (let key = 0; key < KEYS; key += 1) {
    await page.keyboard.press('x');
    await page.waitForTimeout(40 + Math.random() * 16); // any moment between two frames
  }
  return page.evaluate(() => [...measured.keyTimes]);
}

const open = (page: Page, kind: Kind) =>
  page.evaluate(([shown, bytes]) => measured.show(shown, bytes), [kind, LARGE] as const);

/** Our file editor against the bare component in the same browser. They take turns, so that both meet the same machine. */
export const measure = () => withPage('files/editor/measuredPage.tsx', compare, STYLE);

async function compare(page: Page): Promise<Measurement[]> {
  await page.evaluate(() => measured.watchKeys());
  const keys = { ours: [] as number[], bare: [] as number[] };
  const openings = { ours: [] as number[], bare: [] as number[] };
  // The first opening of each kind also pays for what happens just once, so its time is dropped.
  for (const kind of KINDS) await open(page, kind);
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const kind of KINDS) {
      keys[kind].push(...(await typeInto(page, kind)));
      openings[kind].push(await open(page, kind));
    }
  }
  // Medians of 12 ms and 10 ms give a ratio of 1.2, which still keeps a limit of 1.2.
  const compared = (name: string, limit: number, { ours, bare }: typeof keys): Measurement => {
    const [oursMs, bareMs] = [median(ours), median(bare)];
    const detail = `${oursMs.toFixed(1)} ms against ${bareMs.toFixed(1)} ms`;
    return { name, limit, ratio: oursMs / bareMs, detail };
  };
  return [
    compared('from a key to its letter in the file editor', 1.2, keys),
    compared('opening a file of 5 MB', 2, openings),
  ];
}
