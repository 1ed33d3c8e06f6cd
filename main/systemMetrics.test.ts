/*
 * Runs the clean-up on real folders with set ages and checks the processor share with plain
 * numbers.
 */
import { mkdir, readdir, symlink, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { busyPercent, freeOldFolders } from './systemMetrics';

test('the clean-up takes old folders of this app only, and follows no link', async () => {
  const shared = temporaryFolder();
  // Eleven minutes, one more than the limit passed below.
  const old = new Date(Date.now() - 11 * 60_000);
  for (const name of ['pipeline-old', 'pipeline-new', 'other-old', 'target']) {
    await mkdir(join(shared, name));
    await writeFile(join(shared, name, 'file'), 'x'.repeat(1000));
    // The age is set after the file is written, because adding a file renews the folder's
    // modification time.
    if (!name.endsWith('new')) await utimes(join(shared, name), old, old);
  }
  await symlink(join(shared, 'target'), join(shared, 'pipeline-link'));

  // The 1000 bytes are the single file in pipeline-old; the file behind the link is not counted.
  expect(freeOldFolders(shared, 'pipeline-', 10 * 60_000)).toBe(1000);
  expect((await readdir(shared)).sort()).toEqual([
    'other-old',
    'pipeline-link',
    'pipeline-new',
    'target',
  ]);
  expect(await readdir(join(shared, 'target'))).toEqual(['file']);
});

test('the share of a machine is told between two samples', () => {
  const before = { busy: 100, total: 200 };
  expect(busyPercent(undefined, before)).toBe(0);
  expect(busyPercent(before, before)).toBe(0);
  // 30 busy out of 100 passed: (130 - 100) / (300 - 200).
  expect(busyPercent(before, { busy: 130, total: 300 })).toBe(30);
});
