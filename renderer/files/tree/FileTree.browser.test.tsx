/*
 * Drives the file tree in a browser by keyboard, mouse and drag, with the bridge replaced by one
 * that answers from a set of paths. openTree fills that set, renders the tree and hands back the
 * set, the spies and a row finder. The fake file calls change the same set, so a later folder read
 * shows their effect. As the tree works asynchronously, the tests mostly poll the visible rows,
 * the spies or the set instead of checking once.
 */
import type { FileNode } from '@brenvik/shared-types';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { FileTree } from './FileTree';

const CWD = '/garden';

/** A tree over files that are kept here; folders end in "/". */
async function openTree(initial: readonly string[]) {
  const files = new Set(initial.map((path) => `${CWD}/${path}`));
  // The slash added on both sides lets a path match itself and what lies below it, but no sibling
  // with a longer name: "/garden/beds" takes "/garden/beds/a.md" and leaves "/garden/beds2/a.md".
  const within = (path: string) => [...files].filter((file) => `${file}/`.startsWith(`${path}/`));
  const host = installFakeBridge({
    'fs.readDirectory': (folder: string): FileNode[] => {
      const names = within(folder).map((path) => path.slice(folder.length + 1));
      // For "/garden", the name "beds/north/beans.md" yields "beds", while "notes.md" yields
      // nothing. Several files in one folder yield it several times, which the Set below evens
      // out.
      const folders = names.flatMap((name) => /^([^/]+)\//.exec(name)?.[1] ?? []);
      // A folder made empty is kept as a path ending in "/". Read from within, it gives an empty
      // name, which is dropped so that the folder lists as empty.
      const plain = names.filter((name) => name && !name.includes('/'));
      const node = (type: FileNode['type']) => (name: string) => ({
        ...{ name, type, path: `${folder}/${name}` },
      });
      return [
        ...[...new Set(folders)].sort().map(node('directory')),
        ...plain.sort().map(node('file')),
      ];
    },
    'fs.createFile': (path: string) => ({ success: files.add(path) !== undefined }),
    'fs.createDirectory': (path: string) => ({ success: files.add(`${path}/`) !== undefined }),
    'fs.delete': (path: string) => {
      for (const file of within(path)) files.delete(file);
      return { success: true };
    },
    'fs.rename': (from: string, to: string) => {
      // within returns an array of its own, so the set can change during the loop without a
      // renamed path being visited again.
      for (const file of within(from)) {
        files.delete(file);
        // Moving "/garden/shed" to "/garden/beds/shed" turns "/garden/shed/rake.md" into
        // "/garden/beds/shed/rake.md".
        files.add(to + file.slice(from.length));
      }
      return { success: true };
    },
    'fs.getAllFiles': () =>
      [...files].map((path) => ({
        path,
        name: path.slice(path.lastIndexOf('/') + 1),
        relativePath: path.slice(CWD.length + 1),
      })),
    'git.status': {
      success: true,
      status: {
        files: [
          { path: 'beds/north/beans.md', index: ' ', working_dir: '?' },
          { path: 'notes.md', index: 'M', working_dir: ' ' },
        ],
      },
    },
  });
  const events = {
    onOpenFile: vi.fn(),
    onPathChanged: vi.fn(),
    onPathDeleted: vi.fn(),
  };
  const screen = await render(
    <div style={{ height: 500, width: 300, display: 'flex' }}>
      <FileTree cwd={CWD} active openPath={undefined} onExpand={undefined} {...events} />
    </div>,
  );
  const row = (name: string) => screen.getByRole('treeitem', { name });
  await expect.element(screen.getByRole('tree')).toBeVisible();
  return { screen, row, host, files, ...events };
}
/** Without the letters in the pictures of the files. */
const textOf = (row: Element | null) =>
  [...(row?.querySelectorAll('.row-title, .row-note, .letter') ?? [])]
    .map((part) => part.textContent)
    .join(' ');
/**
 * Two spaces for each level below the first, so one list of strings checks order and nesting
 * together.
 */
const shownRows = () =>
  [...document.querySelectorAll('[role=treeitem]')].map(
    (row) => '  '.repeat(Number(row.ariaLevel) - 1) + textOf(row),
  );

test('the keyboard alone opens folders, makes files, renames and deletes', async () => {
  const { host, onOpenFile, onPathChanged, onPathDeleted, screen } = await openTree([
    'beds/north/beans.md',
    'notes.md',
  ]);
  const keys = (text: string) => userEvent.keyboard(text);
  await expect.poll(shownRows).toEqual(['beds', 'notes.md M']);
  await userEvent.click(screen.getByRole('treeitem', { name: 'beds' }));
  // The click has already opened beds, so ArrowRight steps down to north and Enter opens that.
  await keys('{ArrowRight}{Enter}');
  await expect.poll(shownRows).toEqual(['beds', '  north', '    beans.md U', 'notes.md M']);

  // The answer has to be in place before the right click, which asks for the menu's choice at
  // once. Chosen on a file, "new-file" makes the new one beside it.
  host.answer('menu.showContext', 'new-file');
  await userEvent.click(screen.getByRole('treeitem', { name: 'beans.md' }), { button: 'right' });
  await keys('peas "1".md{Enter}');
  await expect.poll(() => onOpenFile.mock.calls).toEqual([['/garden/beds/north/peas "1".md']]);
  await expect.poll(shownRows).toContain('    peas "1".md');

  await userEvent.click(screen.getByRole('treeitem', { name: 'notes.md' }));
  // The second F2 works only if Escape has put the focus back on the row.
  await keys('{F2}{Escape}{F2}plan.md{Enter}');
  await expect
    .poll(() => onPathChanged.mock.calls)
    .toEqual([['/garden/notes.md', '/garden/plan.md']]);
  await expect.poll(() => textOf(document.activeElement)).toBe('plan.md');

  await keys('{Home}{Delete}');
  await expect
    .element(screen.getByRole('alertdialog', { name: 'Delete "beds" and everything inside it?' }))
    .toBeVisible();
  await keys('{Tab}{Enter}');
  await expect.poll(() => onPathDeleted.mock.calls).toEqual([['/garden/beds']]);
  await expect.poll(shownRows).toEqual(['plan.md']);
  // The row after the deleted folder gets the focus, not one of the rows that vanished with it.
  await expect.poll(() => textOf(document.activeElement)).toBe('plan.md');
});

test('what is dragged goes into the folder under it, but never over a file of its name', async () => {
  const { row, screen, host, files } = await openTree(['beds/a.md', 'shed/rake.md', 'a.md']);
  await userEvent.dragAndDrop(row('shed'), row('beds'));
  await expect.poll(() => [...files]).toContain('/garden/beds/shed/rake.md');

  await userEvent.click(row('beds'));
  await expect.poll(shownRows).toEqual(['beds', '  shed', '  a.md', 'a.md']);
  // A drop on a file counts for the folder it lies in. The last "a.md" is the project's own, the
  // first the one in beds.
  await userEvent.dragAndDrop(row('a.md').last(), row('a.md').first());
  await expect
    .element(screen.getByRole('alert'))
    .toHaveTextContent('"a.md" already exists in that folder');
  // The one call is the move of shed; the clash was found in the listing, before the host was
  // asked.
  expect(host.callsOf('fs.rename')).toHaveLength(1);
});

test('files are found by their letters, with the keys of the field', async () => {
  const { screen, onOpenFile } = await openTree(['src/tides.ts', 'tests/tides.test.ts', 'a.md']);
  const field = screen.getByLabelText('Search files');
  await userEvent.fill(field, 'tds');
  await expect
    .poll(() => screen.getByRole('option').elements().map(textOf))
    .toEqual(['tides.ts src', 'tides.test.ts tests']);
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  expect(onOpenFile.mock.calls).toEqual([['/garden/tests/tides.test.ts']]);
  await userEvent.fill(field, 'xyz');
  await expect.element(screen.getByText('No file matches “xyz”.')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('tree')).toBeVisible();
});
