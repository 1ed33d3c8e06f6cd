import type { Page } from 'playwright';
import type { Measurement } from './measure';
import { median } from './support/median';
import { withPage } from './support/withPage';

/** Of the measured page. */
interface Stream {
  readonly work: readonly number[];
  readonly frames: readonly number[];
}
declare const measured: { stream(kind: 'ours' | 'plain', charsPerSecond: number): Promise<Stream> };

/** Ten times as fast as the quickest model writes. */
const CHARS_PER_SECOND = 20_000;
const LONGEST_FRAME_MS = 50;
const STYLE = `html, body { height: 100%; margin: 0 }
main { height: 100%; overflow: auto; padding: 0 calc(50% - 380px) }`;

const stream = (page: Page, kind: 'ours' | 'plain') =>
  page.evaluate(([shown, speed]) => measured.stream(shown, speed), [
    kind,
    CHARS_PER_SECOND,
  ] as const);

/** A reply of 200 kB with 200 code blocks while it arrives, beside a page that shows the same text plainly. */
export const measure = () => withPage('chat/message/measuredPage.tsx', compare, STYLE);

async function compare(page: Page): Promise<Measurement[]> {
  await stream(page, 'ours');
  const plain = await stream(page, 'plain');
  const ours = await stream(page, 'ours');
  const [oursMs, plainMs] = [median(ours.work), median(plain.work)];
  const longest = Math.max(...ours.frames);
  return [
    {
      name: 'a frame while a long reply arrives',
      ratio: oursMs / plainMs,
      limit: 2,
      detail: `${oursMs.toFixed(1)} ms against ${plainMs.toFixed(1)} ms`,
    },
    {
      name: 'the longest frame of a long reply',
      ratio: longest / LONGEST_FRAME_MS,
      limit: 1,
      detail: `${longest.toFixed(0)} ms, and plainly ${Math.max(...plain.frames).toFixed(0)} ms`,
    },
  ];
}
