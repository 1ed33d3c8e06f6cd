/*
 * Saves twice into a temporary state folder and reads the result back, to show that the second
 * save merges with the first.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';

// The folder of the stored state is read from the environment when the module loads.
process.env.BRENVIK_STATE_DIR = mkdtempSync(join(tmpdir(), 'brenvik-save-'));
/**
 * Static imports would be hoisted above the assignment to the environment, so these modules are
 * imported dynamically.
 */
const { loadFullState } = await import('@brenvik/state');
const { STATE_DIR } = await import('./stateDir');
const { saveFullState } = await import('./saveFullState');

afterAll(() => rmSync(process.env.BRENVIK_STATE_DIR ?? '', { recursive: true }));

test('a page that saves its known projects leaves the tabs and measures of others as they are', () => {
  saveFullState({ openProjects: [{ projectPath: '/a' }], sidebarWidth: 300 }, undefined);

  const savedProjects = [{ path: '/b', name: 'b' }];
  expect(saveFullState({ savedProjects, activeProjectPath: '/b' }, undefined)).toBe(true);

  // The second save sent neither openProjects nor sidebarWidth, so both must come from the first.
  expect(loadFullState(STATE_DIR)).toMatchObject({
    openProjects: [{ projectPath: '/a' }],
    sidebarWidth: 300,
    savedProjects,
    activeProjectPath: '/b',
    lastAccessed: { '/a': expect.any(Number) },
  });
});
