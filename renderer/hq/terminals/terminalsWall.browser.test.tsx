/*
 * Checks how stored sizes and shells recover from odd values, when a run log counts as live, and
 * how tiles are laid out. The storage cases write a raw string under its key before they call the
 * loader, so they depend on the exact key names.
 */
import type { RunLogLine } from '@brenvik/shared-types';
import { beforeEach, expect, test } from 'vitest';
import { loadFeedSize } from '../feed/feedPanel';
import { isRunLive, loadHqShells, loadWallShare, terminalGridLayout } from './terminalsWall';

// The cases share one storage, so a key left by one would be read by the next.
beforeEach(() => localStorage.clear());

test.each([
  ['brenvik-hq-terminals-share', '0.9', loadWallShare, 0.5],
  ['brenvik-hq-terminals-share', 'abc', loadWallShare, 0.5],
  ['brenvik-hq-terminals-share', '0.08', loadWallShare, 0.08],
  ['brenvik-hq-feed-height', '0', () => loadFeedSize('height'), 260],
  ['brenvik-hq-feed-height', '100', () => loadFeedSize('height'), 140],
  ['brenvik-hq-feed-width', 'wide', () => loadFeedSize('width'), 380],
])('%s stored as "%s" is read as a possible size', (key, stored, load, expected) => {
  localStorage.setItem(key, stored);
  expect(load()).toBe(expected);
});

test('a damaged list of shells loses only what cannot be read', () => {
  const shell = { id: 'hq-shell-1', cwd: '/garden', label: 'garden' };
  localStorage.setItem('brenvik-hq-shells', JSON.stringify([null, { id: 3 }, shell]));
  expect(loadHqShells()).toEqual([shell]);
  localStorage.setItem('brenvik-hq-shells', '{');
  expect(loadHqShells()).toEqual([]);
});

test('a run is live from its start to its end', () => {
  const log = (...kinds: RunLogLine['k'][]) => ({
    lines: kinds.map((k, ts) => ({ k, ts, text: '' })),
  });
  expect(isRunLive(log('start', 'say', 'end', 'start', 'tool'))).toBe(true);
  // The last start or end decides, so output that comes after an end does not make the run live
  // again.
  expect(isRunLive(log('start', 'say', 'end', 'out'))).toBe(false);
  expect(isRunLive(undefined)).toBe(false);
});

// In the first case two columns score 296 with tiles of 496 by 296, ahead of 194.67 for one column
// and 205 for three.
test.each([
  [3, 1000, 600, 0, { columns: 2, tileHeight: 296 }],
  [5, 500, 1600, 0, { columns: 1, tileHeight: 313 }],
  [5, 500, 600, 0, { columns: 1, tileHeight: 190 }],
  [2, 1000, 600, 4, { columns: 2, tileHeight: 600 }],
  [0, 1000, 600, 3, { columns: 1, tileHeight: 190 }],
])(
  '%i terminals on %i x %i pixels, with %i columns wanted',
  (count, width, height, wanted, layout) =>
    expect(terminalGridLayout(count, { width, height }, wanted)).toEqual(layout),
);
