/*
 * Plays the asking side against `PageDialogs` in a real page: each request goes out as a window
 * event, the test acts by keyboard or mouse, and the promise then holds the answer. The component
 * has to be rendered before `ask`, as it starts to listen only in an effect. A request is awaited
 * only after the user's part, because nothing settles it earlier.
 */
import type {
  FileListing,
  PageRequest,
  PageRequestDetail,
  PageRequests,
} from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../look/index.css';
import { askToConfirm } from './askToConfirm';
import { PageDialogs } from './PageDialogs';

/** As the bridge asks; answers what the user has chosen. */
function ask<K extends PageRequest>(kind: K, request: PageRequests[K]['request']) {
  // Settles only when the page calls `answer`. Unlike `askToConfirm`, it does not look at whether
  // anybody took the event, so without a listener it would wait forever.
  return new Promise<PageRequests[K]['answer'] | null>((answer) => {
    const detail: PageRequestDetail<K> = { request, answer };
    window.dispatchEvent(new CustomEvent(kind, { detail, cancelable: true }));
  });
}
const folder = page.getByRole('textbox', { name: 'Folder' });
const press = (keys: string) => userEvent.keyboard(keys);

const home: FileListing = {
  title: 'Select Project Folder',
  button: 'Open',
  kind: 'openFolder',
  many: false,
  folder: '/home/robin',
  folders: ['code', 'garden', 'tides'],
  files: [],
  name: '',
  problem: '',
};

test('the keyboard finds a folder, looks into it and opens it', async () => {
  await render(<PageDialogs />);
  const first = ask('brenvik:files', home);
  await expect.element(page.getByRole('treeitem', { name: 'code' })).toHaveFocus();
  // From "code" down to "garden" and "tides", up to "garden" again; Enter on a folder asks to look
  // into it.
  await press('{ArrowDown}{ArrowDown}{ArrowUp}{Enter}');
  expect(await first).toEqual({ go: 'garden' });

  const second = ask('brenvik:files', { ...home, folder: '/home/robin/garden', folders: ['beds'] });
  await expect.element(page.getByRole('treeitem', { name: 'beds' })).toHaveFocus();
  await press('{Backspace}');
  expect(await second).toEqual({ go: '..' });

  // The listing before was "/home/robin/garden", so the focus returns to "garden" and not to the
  // first row.
  const third = ask('brenvik:files', home);
  await expect.element(folder).toHaveValue('/home/robin');
  await expect.element(page.getByRole('treeitem', { name: 'garden' })).toHaveFocus();
  await page.getByRole('button', { name: 'Open robin' }).click();
  // The button names the folder on screen, and the answer for that folder is ".".
  expect(await third).toEqual({ names: ['.'] });
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('a new folder keeps its name while its place is looked for, and a wrong path stays to be mended', async () => {
  await render(<PageDialogs />);
  const create = { ...home, kind: 'newFolder', button: 'Create', name: 'my-project' } as const;
  const first = ask('brenvik:files', create);
  await expect.element(page.getByRole('textbox', { name: 'Name' })).toHaveFocus();
  // Replaces "my-project" as a whole, because the field selects its text when it gets the focus.
  await press('orchard');
  await folder.fill('/home/rubin');
  await press('{Enter}');
  // The typed path differs from the listing's folder, so Enter asks for that folder and the name
  // is not sent yet.
  expect(await first).toEqual({ go: '/home/rubin' });

  const second = ask('brenvik:files', { ...create, problem: 'There is no folder /home/rubin.' });
  await expect.element(page.getByRole('alert')).toHaveTextContent('There is no folder');
  await expect.element(folder).toHaveValue('/home/rubin');
  // Now the path equals the listing's folder again, which lets "Create" answer with the name kept
  // since the first listing.
  await folder.fill('/home/robin');
  await page.getByRole('button', { name: 'Create' }).click();
  expect(await second).toEqual({ names: ['orchard'] });
});

test('closing a question gives its safe answer', async () => {
  await render(<PageDialogs />);
  const question = {
    title: 'Create New Project',
    message: 'Open it?',
    buttons: ['Open', 'No'],
    cancel: 1,
  };
  const closed = ask('brenvik:question', question);
  await expect.element(page.getByRole('button', { name: 'Open' })).toHaveFocus();
  await press('{Escape}');
  // Escape closes the dialog, which answers with `cancel`, the index of "No".
  expect(await closed).toBe(1);
});

test('a question about a loss has the focus on its safe answer', async () => {
  const loss = { title: 'Remove Maya?', message: 'She leaves every team.', action: 'Remove' };
  // Has to come before the render: nobody takes the event yet, and the answer is false at once.
  expect(await askToConfirm(loss), 'without anybody to show it').toBe(false);

  await render(<PageDialogs />);
  const kept = askToConfirm(loss);
  await expect.element(page.getByRole('button', { name: 'Cancel' })).toHaveFocus();
  // Presses the focused "Cancel", whose index 1 is not the 0 that confirms.
  await press('{Enter}');
  expect(await kept).toBe(false);

  const removed = askToConfirm(loss);
  await page.getByRole('button', { name: 'Remove' }).click();
  expect(await removed).toBe(true);
});
