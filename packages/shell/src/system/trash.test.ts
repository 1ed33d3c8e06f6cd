/*
 * Moves two files of the same path to a trash inside a temporary folder and checks that neither
 * replaces the other. Each kept file must have an info file named after it.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { moveToTrash } from './trash';

const root = mkdtempSync(join(tmpdir(), 'trash-'));
afterAll(() => rmSync(root, { recursive: true }));

test('two files of one name both stay in the trash, each with the place it came from', async () => {
  // Has to come before the first move, so that the trash lies under `root`.
  vi.stubEnv('XDG_DATA_HOME', root);
  const file = join(root, 'plan – 1.md');
  for (const text of ['first', 'second']) {
    writeFileSync(file, text);
    await moveToTrash(file);
    expect(existsSync(file)).toBe(false);
  }
  const kept = readdirSync(join(root, 'Trash/files'));
  // Sorted by content, because the names in the trash are not fixed here.
  expect(kept.map((name) => readFileSync(join(root, 'Trash/files', name), 'utf8')).sort()).toEqual([
    'first',
    'second',
  ]);
  for (const name of kept) {
    const info = readFileSync(join(root, 'Trash/info', `${name}.trashinfo`), 'utf8');
    // The path is percent-encoded as UTF-8: the space becomes %20 and the dash %E2%80%93.
    expect(info).toMatch(
      /^\[Trash Info\]\nPath=.*\/plan%20%E2%80%93%201\.md\nDeletionDate=[\d-]{10}T[\d:]{8}\n$/,
    );
  }
});
