/*
 * Plays the splash against a faked clock and reads its class names at chosen moments, so each rule
 * is checked just before and at its threshold.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { dismissBootSplash } from './dismissBootSplash';

let splash: HTMLElement;
let root: HTMLElement;

beforeEach(() => {
  // Only timers and `performance` are faked; promises and the mutation observer still run for
  // real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  splash = document.body.appendChild(document.createElement('div'));
  splash.id = 'boot';
  root = document.body.appendChild(document.createElement('div'));
  root.id = 'root';
});
afterEach(() => {
  vi.useRealTimers();
  splash.remove();
  root.remove();
});

/** What the splash shows at each of these moments, while the app draws at one of them. */
async function watch(drawsAt: number, moments: readonly number[]) {
  dismissBootSplash();
  const shown: string[] = [];
  let now = 0;
  // The drawing is one more stop on the same timeline, even when it falls between the moments to
  // be read or after them.
  for (const moment of [...moments, drawsAt].toSorted((one, other) => one - other)) {
    await vi.advanceTimersByTimeAsync(moment - now);
    now = moment;
    if (moment === drawsAt) root.append('drawn', document.createElement('main'));
    // The page hears of new elements a moment later.
    await Promise.resolve();
    if (moments.includes(moment)) shown.push(splash.isConnected ? splash.className : 'removed');
  }
  return shown;
}

// Drawn at 300, the splash still waits for 1250, then takes 520 to fly apart (1770) and 220 to
// fade (1990). Drawn at 3000, it leaves at once and is gone by 3740.
test.each([
  [
    'an app that is quick lets the mark finish',
    300,
    [1249, 1250, 1770, 1990],
    ['', 'boot--out', 'boot--out boot--gone', 'removed'],
  ],
  ['a slow one shows that it goes on', 3000, [1949, 1950, 3740], ['', 'boot--wait', 'removed']],
  [
    'nobody waits longer than ten seconds',
    60_000,
    [9999, 10_000, 10_740],
    ['boot--wait', 'boot--out', 'removed'],
  ],
])('%s', async (_rule, drawsAt, moments, shown) => {
  expect(await watch(drawsAt, moments)).toEqual(shown);
});
