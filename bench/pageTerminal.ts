/*
 * Drives a page that can show either kind of terminal and compares them at typing alone, typing
 * while others print, and reading a flood of output. A further test clicks a button during a
 * flood, in the pane alone. The page records the times; this side presses keys, clicks the mouse
 * and fetches the lists. The key watch starts once before the rounds, in which the kinds
 * alternate, and the clicks come last.
 */
import type { Page } from 'playwright';
import type { Measurement } from './measure';
import { withPage } from './support/withPage';

/** Of the measured page. */
declare const measured: {
  show(kind: Kind, count: number): Promise<void>;
  readonly keyTimes: number[];
  watchKeys(): void;
  printInto(ids: readonly string[]): () => void;
  flood(bursts: number): Promise<number>;
  readonly clickTimes: number[];
  addButton(): void;
};
type Kind = 'pane' | 'bare';
/** Ours first: the bare ones get its size. */
const KINDS = ['pane', 'bare'] as const;

const ROUNDS = 4;
const KEYS = 60;
const CLICKS = 60;
const CLICK_LIMIT_MS = 100;
const BURSTS = 8;
const STYLE = `html, body, main { height: 100%; margin: 0 }
main { display: grid; grid: 1fr 1fr / 1fr 1fr }
main > div { overflow: hidden; min-width: 0; min-height: 0 }`;

const sorted = (values: readonly number[]) => values.toSorted((one, other) => one - other);
/**
 * With 60 values and a part of 0.95 this is index 57, which leaves two longer ones. An empty list
 * gives NaN, which keeps no limit and so counts as a failure.
 */
const share = (values: readonly number[], part: number) =>
  sorted(values)[Math.floor(values.length * part)] ?? Number.NaN;

/** The mean, which needs fewer keys than the median does, without what other work on the machine disturbed. */
function typical(values: readonly number[]): number {
  // Drops the longest twentieth: of 240 key times the 228 shortest remain.
  const kept = sorted(values).slice(0, Math.ceil(values.length * 0.95));
  return kept.reduce((sum, value) => sum + value, 0) / kept.length;
}

/** From a key to its letter, while so many other terminals print. */
async function typeInto(page: Page, kind: Kind, printing: number): Promise<number[]> {
  await page.evaluate(
    async ([shown, others]) => {
      // Four terminals are shown even when none of the others prints, so the quiet and the busy
      // case differ only in the printing.
      await measured.show(shown, 4);
      // The watch goes on between rounds, so the times of earlier ones are removed here.
      measured.keyTimes.length = 0;
      const ids = ['t1', 't2', 't3'].slice(0, others);
      // A function cannot be handed back from the page, so the one that ends the printing waits on
      // `globalThis` for the last step.
      Object.assign(globalThis, { quiet: measured.printInto(ids) });
    },
    [kind, printing] as const,
  );
  for (let key = 0; key < KEYS; key += 1) {
    await page.keyboard.press('x');
    await page.waitForTimeout(25 + Math.random() * 16); // any moment between two frames
  }
  return page.evaluate(() => {
    (globalThis as unknown as { quiet(): void }).quiet();
    return measured.keyTimes;
  });
}

async function floodInto(page: Page, kind: Kind): Promise<number> {
  return page.evaluate(
    async ([shown, bursts]) => {
      await measured.show(shown, 1);
      // A first small flood whose time is dropped, so that the measured one does not pay for the
      // start.
      await measured.flood(1);
      return measured.flood(bursts);
    },
    [kind, BURSTS] as const,
  );
}

async function clickDuringFlood(page: Page): Promise<number[]> {
  await page.evaluate(async () => {
    await measured.show('pane', 4);
    measured.addButton();
    Object.assign(globalThis, { isFlooding: true });
    // Not awaited, so that `evaluate` returns and the clicks happen while the floods go on. The
    // flag is the loop's way out: once it is false, the flood in progress is the last.
    void (async () => {
      while ((globalThis as unknown as { isFlooding: boolean }).isFlooding) await measured.flood(1);
    })();
  });
  const box = await page.locator('body > button').boundingBox();
  // If the button has no box, there are no clicks.
  for (let click = 0; box && click < CLICKS; click += 1) {
    await page.mouse.click(box.x + 9, box.y + 9);
    await page.waitForTimeout(30 + Math.random() * 16);
  }
  return page.evaluate(() => {
    Object.assign(globalThis, { isFlooding: false });
    return measured.clickTimes;
  });
}

/** Our pane against a bare emulator in the same browser. They take turns, so that both meet the same machine. */
export const measure = () => withPage('workspace/terminal/measuredPage.tsx', compare, STYLE);

async function compare(page: Page): Promise<Measurement[]> {
  await page.evaluate(() => measured.watchKeys());

  const alone = { bare: [] as number[], pane: [] as number[] };
  const busy = { bare: [] as number[], pane: [] as number[] };
  const floods = { bare: [] as number[], pane: [] as number[] };
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const kind of KINDS) {
      alone[kind].push(...(await typeInto(page, kind, 0)));
      busy[kind].push(...(await typeInto(page, kind, 3)));
      floods[kind].push(await floodInto(page, kind));
    }
  }
  const clickMs = share(await clickDuringFlood(page), 0.95);

  const compareKeys = (name: string, { bare, pane }: typeof alone): Measurement => {
    const [bareMs, paneMs] = [typical(bare), typical(pane)];
    return {
      name,
      ratio: paneMs / bareMs,
      limit: 1.3,
      detail: `${paneMs.toFixed(1)} ms against ${bareMs.toFixed(1)} ms`,
    };
  };
  // Counts 2 MB for each burst: eight bursts in 400 ms are 40 MB/s, in 320 ms 50 MB/s. The
  // shortest flood counts.
  const speed = (kind: Kind) => (BURSTS * 2 * 1000) / Math.min(...floods[kind]);
  return [
    compareKeys('from a key to its letter in a terminal pane', alone),
    compareKeys('the same while three other panes print', busy),
    {
      name: 'reading output in a terminal pane',
      ratio: speed('bare') / speed('pane'),
      limit: 1 / 0.8,
      detail: `${speed('pane').toFixed(1)} MB/s against ${speed('bare').toFixed(1)} MB/s`,
    },
    {
      name: `a click during a flood, against ${CLICK_LIMIT_MS} ms`,
      ratio: clickMs / CLICK_LIMIT_MS,
      limit: 1,
      detail: `19 of 20 within ${clickMs.toFixed(0)} ms`,
    },
  ];
}
