import type { Measurement } from './measure';
import { median } from './support/median';
import { withPage } from './support/withPage';

/** Of the measured page. */
declare const measured: {
  show(tickets: number): Promise<number>;
  follow(eventsPerSecond: number, seconds: number): Promise<readonly number[]>;
};

const TICKETS = 2000;
const LONGEST_OPENING_MS = 150;
const EVENTS_PER_SECOND = 200;
const LONGEST_FRAME_MS = 50;
const ROUNDS = 9;
const STYLE = `html, body, main { height: 100%; margin: 0 } main { display: flex }`;

/** What the page itself needs for the board of a large company, and while much happens there. */
export const measure = () =>
  withPage(
    'hq/board/measuredPage.tsx',
    async (page): Promise<Measurement[]> => {
      const show = (tickets: number) => page.evaluate((count) => measured.show(count), tickets);
      await show(10);
      const times: number[] = [];
      for (let round = 0; round < ROUNDS; round += 1) times.push(await show(TICKETS));
      const ms = median(times);
      const frames = await page.evaluate(([events, seconds]) => measured.follow(events, seconds), [
        EVENTS_PER_SECOND,
        10,
      ] as const);
      // Three pictures of a screen with 60 a second take 50 ms, give or take a little.
      const longest = Math.round(Math.max(...frames));
      return [
        {
          name: `board of ${TICKETS} tickets, opened`,
          ratio: ms / LONGEST_OPENING_MS,
          limit: 1,
          detail: `${ms.toFixed(0)} ms of at most ${LONGEST_OPENING_MS}, at first ${times[0]?.toFixed(0)} ms`,
        },
        {
          name: `longest frame at ${EVENTS_PER_SECOND} events a second`,
          ratio: longest / LONGEST_FRAME_MS,
          limit: 1,
          detail: `${longest.toFixed(0)} ms of at most ${LONGEST_FRAME_MS}, half of them below ${median([...frames]).toFixed(0)} ms`,
        },
      ];
    },
    STYLE,
  );
