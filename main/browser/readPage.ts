/*
 * Turns the open page, or the lines logged for it, into text for a model. `readPage` runs
 * `readPart` inside the page, then builds a position line, the page's words between marks and a
 * hint for the next call; `readNetwork` only formats stored log lines. Both work inside `reply`,
 * so a refusal or a script error becomes an answer with `ok: false` instead of a rejected promise.
 */
import { untrustedMarks } from '@brenvik/host/untrustedMarks';
import type { BrowserReply } from '@brenvik/shared-types';
import { scrub } from '@brenvik/shared-types/scrub';
import { readPart } from './pageScripts';
import { pageInView, reply, runInside, stayInside } from './runInPage';
import { siteLogs } from './sitePage';

const LIMITS = {
  charsPerPart: 3000,
  mostParts: 12,
  mostControls: 40,
  controlChars: 60,
  pauseMs: 250,
};

interface PageReading extends BrowserReply {
  /** How many parts the page has. */
  readonly parts: number;
  /** The text has marks around the page's words. */
  readonly fenced: boolean;
}

const fromPage = (text: string) => scrub(text).text;
/**
 * An empty list gives an empty string without the title, so that `filter(Boolean)` in the callers
 * drops the whole section.
 */
const section = (title: string, lines: readonly string[]) =>
  lines.length > 0 ? [title, ...lines.map(fromPage)].join('\n') : '';

/** One screen or so of the page, as text for a model. Everything that the page wrote stands between the marks. */
export async function readPage(part: unknown, fenceId?: string): Promise<PageReading> {
  // `Number.isFinite` does not convert: the string "3" gives part 1, while 2.7 gives 2 and -4
  // gives 1. There is no upper bound here, so the answer below goes by `read.part`, not by
  // `wanted`.
  const wanted = Number.isFinite(part) ? Math.max(1, Math.floor(Number(part))) : 1;
  // Set inside the callback, because `reply` hands back only `ok` and the text.
  let parts = 0;
  const answer = await reply(
    async () => {
      const read = await runInside(fenceId, pageInView(), readPart, wanted, LIMITS);
      parts = read.parts;
      const marks = untrustedMarks('page content');
      const isFirst = read.part === 1;
      const words = [
        [
          `URL: ${fromPage(read.address)}`,
          `Title: ${fromPage(read.title) || '(none)'}`,
          section('Controls:', read.controls),
        ]
          .filter(Boolean)
          .join('\n'),
        fromPage(read.text) || '(nothing rendered in this part)',
        isFirst ? section('Console:', siteLogs().console) : '',
      ];
      // Part 2 of 3 points to part 3, part 3 of 3 reports the end, and a page with a single part
      // gets no hint.
      const next =
        read.part < parts
          ? `There is more below. Call look_at_page with part ${read.part + 1} to keep reading.`
          : parts > 1
            ? 'That is the end of the page.'
            : '';
      const position = `scrolled to ${read.position}px of ${read.height}px`;
      return [
        `Part ${read.part} of ${parts} (${position})`,
        [marks.open, words.filter(Boolean).join('\n\n'), marks.close].join('\n'),
        next,
      ]
        .filter(Boolean)
        .join('\n\n');
    },
    (problem) => `Could not read the page: ${problem}.`,
  );
  // A failed read reports 0 parts and no marks, even if `parts` was set before the error.
  return { ...answer, parts: answer.ok ? parts : 0, fenced: answer.ok };
}

/** The host puts marks around it: the page has written these lines. */
export function readNetwork(fenceId?: string): Promise<BrowserReply> {
  return reply(
    async () => {
      // Called only for its refusal: it throws while no page is open.
      pageInView();
      stayInside(fenceId);
      const { network, console } = siteLogs();
      const told = [section('Failed requests:', network), section('Console:', console)];
      return (
        told.filter(Boolean).join('\n\n') ||
        'No failed requests and no console errors since the page loaded.'
      );
    },
    (problem) => `Could not read the page: ${problem}.`,
  );
}
