/*
 * Checks saveImage on a real folder: numbering, content and file modes.
 */
import { chmod, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { saveImage } from './clipboardImages';

test('pasted images get short names of their own, for this user alone', async () => {
  const folder = temporaryFolder();
  // The folder starts out readable for others, so the 0o700 expected below proves that saveImage
  // narrows a folder that already exists.
  await chmod(folder, 0o755);
  const paths = [
    await saveImage(folder, Buffer.from('one')),
    await saveImage(folder, Buffer.from('two')),
  ];

  expect(paths).toEqual([join(folder, 'Image-1.png'), join(folder, 'Image-2.png')]);
  expect(await readFile(paths[0] ?? '', 'utf8')).toBe('one');
  // The mask 0o777 keeps the permission bits and drops the file type that `mode` also contains.
  const modes = [folder, ...paths].map(async (path) => (await stat(path)).mode & 0o777);
  expect(await Promise.all(modes)).toEqual([0o700, 0o600, 0o600]);
});
