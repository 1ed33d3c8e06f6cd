/*
 * Runs `pickInPage` on a real temporary folder, with a scripted page in place of a user. The page
 * records each listing and question, so that the tests can check what was offered as well as what
 * was returned. All tests share one tree of files, which they only read.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { Choice, FileDialog, Listing, ShellWindow } from '../contract';
import { pickInPage } from './pageFileDialog';

const root = mkdtempSync(join(tmpdir(), 'files-'));
afterAll(() => rmSync(root, { recursive: true }));
mkdirSync(join(root, 'garden/beds'), { recursive: true });
// The link must be listed as a folder, which shows that its target counts.
symlinkSync(join(root, 'garden'), join(root, 'linked'));
for (const name of ['notes.md', 'plan.png', '.hidden'])
  writeFileSync(join(root, 'garden', name), '');

/** A page whose user makes these choices, one in each listing. */
async function pick(dialog: Omit<FileDialog, 'title'>, choices: Choice[], replaces = 0) {
  const listings: Listing[] = [];
  const questions: string[] = [];
  const page = {
    async choose(_window: ShellWindow, listing: Listing) {
      listings.push(listing);
      // When the choices run out, null closes the dialog, so a script that is too short cannot
      // loop forever.
      return choices.shift() ?? null;
    },
    async ask(_window: ShellWindow, { message }: { message: string }) {
      questions.push(message);
      // This is the index of the pressed button: 0 replaces the file, 1 cancels.
      return replaces;
    },
  };
  // `dialog` is spread last, so a test's own `startAt` wins over `root`.
  const paths = await pickInPage(page, {} as ShellWindow, {
    title: 'Open',
    startAt: root,
    ...dialog,
  });
  return { paths, listings, questions };
}

test('a folder is chosen by way of those above it, and a wrong path is told', async () => {
  // The wrong path leaves the dialog in `garden`, so `beds` still resolves from there. The name
  // "." then stands for the listed folder itself.
  const { paths, listings } = await pick({ kind: 'openFolder' }, [
    { go: 'garden' },
    { go: '/nowhere' },
    { go: 'beds' },
    { names: ['.'] },
  ]);
  expect(paths).toEqual([join(root, 'garden/beds')]);
  expect(listings[0]?.folders).toEqual(['garden', 'linked']);
  expect(listings[1]).toMatchObject({ folder: join(root, 'garden'), folders: ['beds'], files: [] });
  expect(listings[2]?.problem).toBe('There is no folder /nowhere.');
});

test('only files of the wanted kind are offered', async () => {
  const filters = [{ name: 'Images', extensions: ['png'] }];
  const { listings, paths } = await pick(
    { kind: 'openFile', filters, startAt: join(root, 'garden') },
    [{ names: ['plan.png'] }],
  );
  expect(listings[0]?.files).toEqual(['plan.png']);
  expect(paths).toEqual([join(root, 'garden/plan.png')]);
});

test('a file is replaced only after a question, and a folder never', async () => {
  const notes = join(root, 'garden/notes.md');
  // The answer 1 declines the replacement, which brings up the listing again. The null then closes
  // it, so no path is returned.
  const kept = await pick({ kind: 'save', startAt: notes }, [{ names: ['notes.md'] }, null], 1);
  expect([kept.paths, kept.questions]).toEqual([[], ['notes.md exists already. Replace it?']]);
  // `garden` becomes the suggested name and its parent is listed. It exists already, yet no
  // question may be asked.
  const folder = await pick({ kind: 'newFolder', startAt: join(root, 'garden') }, [
    { names: ['garden'] },
  ]);
  expect([folder.paths, folder.questions]).toEqual([[join(root, 'garden')], []]);
});
