/*
 * Checks how often the office is drawn, when frames count as slow, which quality a machine starts
 * with and where the camera puts a framed room. Each case passes plain values to the function
 * under test, with times made up instead of measured.
 */
import { expect, test } from 'vitest';
import { createSlowFrames, frameIntervalMs } from './frameRate';
import { frameBox } from './officeCamera';
import { qualityFor } from './webgl';

const calm = { isActive: false, isAlive: false, hasFocus: true, isBare: false };
test.each([
  ['a calm office', calm, 500],
  ['a calm office in the background', { ...calm, hasFocus: false }, 1000],
  ['somebody at work', { ...calm, isAlive: true }, 1000 / 24],
  ['somebody who walks', { ...calm, isActive: true }, 0],
  ['the same on a weak machine', { ...calm, isActive: true, isBare: true }, 1000 / 30],
])('%s is drawn in time', (_, activity, interval) => {
  expect(frameIntervalMs(activity)).toBe(interval);
});

// An answer needs 30 counted gaps. The gap of 3000 ms is longer than a page may be away, so it is
// not counted and the last case stays at 29.
test.each([
  ['29 slow frames', Array(29).fill(50), false],
  ['30 slow frames', Array(30).fill(50), true],
  ['30 quick frames', Array(30).fill(16), false],
  ['29 slow frames and a page that was away', [...Array(29).fill(50), 3000], false],
])('%s: %o', (_, gaps: readonly number[], expected) => {
  const isSlow = createSlowFrames();
  // Not 0, which `createSlowFrames` takes to mean that no frame has come yet. The first call only
  // sets the starting point.
  let now = 1;
  isSlow(now);
  const answers = gaps.map((gap) => {
    now += gap;
    return isSlow(now);
  });
  expect(answers.includes(true)).toBe(expected);
});

test.each([
  [{ cores: 16, renderer: 'NVIDIA GeForce' }, 'full'],
  [{ cores: 16, memory: 8, renderer: 'Intel(R) UHD' }, 'lean'],
  [{ cores: 2, renderer: 'NVIDIA GeForce' }, 'bare'],
])('%o starts %s', (machine, quality) => expect(qualityFor(machine)).toBe(quality));

test('a framed room is in the middle, from each side', () => {
  // Its middle is x = (2 + 8) / 2 = 5 and z = (1 + 5) / 2 = 3.
  const box = { x0: 2, z0: 1, x1: 8, z1: 5, height: 0 };
  for (const turn of [0, 1, 2, 3]) {
    const { cx, cz, span } = frameBox(box, turn, { w: 1280, h: 800 }, 1);
    // The camera aims a little above the floor, so the point below it lies a little behind the middle.
    expect(Math.hypot(cx - 5, cz - 3)).toBeLessThan(0.6);
    expect(span).toBeGreaterThan(2);
  }
});
