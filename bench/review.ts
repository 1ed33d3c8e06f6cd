/*
 * Measures how long the review page takes to show 10,000 changed files, first as a side panel and
 * then as a full screen. The page times itself and returns milliseconds; the median of nine rounds
 * is held against a fixed limit.
 */
import type { Measurement } from './measure';
import { median } from './support/median';
import { withPage } from './support/withPage';

/** Of the measured page. */
declare const measured: { show(kind: 'panel' | 'screen', count: number): Promise<number> };

const FILES = 10_000;
const LONGEST_MS = 100;
const ROUNDS = 9;
/**
 * The panel is held at 440 px, while the full screen view takes the width it needs.
 */
const STYLE = `html, body, main { height: 100%; margin: 0 }
main { position: relative; display: flex; width: 440px } main:has(.review-view) { width: auto }`;

/** What the page itself needs for the first rows of the review, after git has answered. */
export const measure = () =>
  withPage(
    'files/review/measuredPage.tsx',
    async (page): Promise<Measurement[]> => {
      const results: Measurement[] = [];
      for (const kind of ['panel', 'screen'] as const) {
        const show = (count: number) =>
          page.evaluate(([what, files]) => measured.show(what, files), [kind, count] as const);
        // A small list first, so that one-time loading does not weigh on the first counted round.
        await show(10);
        const times: number[] = [];
        for (let round = 0; round < ROUNDS; round += 1) times.push(await show(FILES));
        const ms = median(times);
        results.push({
          name: `first of ${FILES} changed files, ${kind === 'panel' ? 'side panel' : 'full screen'}`,
          ratio: ms / LONGEST_MS,
          limit: 1,
          detail: `${ms.toFixed(0)} ms of at most ${LONGEST_MS}, at first ${times[0]?.toFixed(0)} ms, 10 files ${(await show(10)).toFixed(0)} ms`,
        });
      }
      return results;
    },
    STYLE,
  );
