/*
 * Runs the detector step by step with chosen levels and times, first for the learned noise and
 * then for whole interruptions.
 */
import { expect, test } from 'vitest';
import { detectBargeIn, initialBargeState } from './bargeIn';

test('the noise of the room is learned only while nothing plays: it falls quickly and rises slowly', () => {
  const learn = (heard: number, floor: number, playingMs = 0) =>
    detectBargeIn({ heard, out: 0, playingMs, now: 0 }, { floor, overSince: 0 }).state.floor;
  // An unknown floor takes the first level as it is. After that 0.01 moves a quarter of the way
  // down to 0.002, but only 0.004 of the way up to 0.1.
  expect(learn(0.01, 0)).toBe(0.01);
  expect(learn(0.002, 0.01)).toBeCloseTo(0.008);
  expect(learn(0.1, 0.01)).toBeCloseTo(0.01036);
  expect(learn(0.1, 0.01, 1000)).toBe(0.01);
});

/** The moments at which a voice of that loudness interrupts an answer, read every 50 ms for a second. */
function interruptions(heard: number, out: number, floor: number): number[] {
  let state = { ...initialBargeState, floor };
  const moments: number[] = [];
  for (let now = 0; now < 1000; now += 50) {
    // One is added because a playing time of 0 would mean that nothing plays, and the step would
    // learn the floor instead.
    const step = detectBargeIn({ heard, out, playingMs: now + 1, now }, state);
    state = step.state;
    if (step.barge) moments.push(now);
  }
  return moments;
}

// The voice exceeds the echo limit of 0.35 × 0.1 = 0.035 from 350 on and interrupts at 550.
// Counting starts again at 600, hence 800. The others do not exceed their limits: 0.034 is below
// 0.035, 0.05 equals 2.5 × 0.02, and 0.022 equals the minimum.
test.each([
  ['a voice, after the first 350 ms and 200 ms of speech', 0.05, 0.1, 0.004, [550, 800]],
  ['nobody: the echo of a loud answer', 0.034, 0.1, 0.004, []],
  ['nobody: a noisy room', 0.05, 0, 0.02, []],
  ['nobody: a breath', 0.022, 0, 0.001, []],
])('the answer is interrupted by %s', (_name, heard, out, floor, expected) =>
  expect(interruptions(heard, out, floor)).toEqual(expected),
);
