/*
 * Drives the file editor in a browser against a `Map` that stands for the disk and a fake bridge
 * that stands for the host. `open` renders the editor and focuses its text box, `change` alters
 * the `Map` and then sends the watcher's event, and `shows` and `says` poll until the page has
 * caught up. Unsaved edits outlive an editor, so they are discarded for the whole project after
 * each test.
 */
import '../app/look/index.css';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { dispatchAppCommand } from '../app/commandBus';
import { type FakeBridge, installFakeBridge } from '../app/testing/fakeBridge';
import { discardEdits, moveOpenFiles } from './editor/openFiles';
import { requestEditorReveal } from './editor/revealRequests';
import { FileEditor } from './FileEditor';

const GARDEN = '/garden';
const PATH = `${GARDEN}/tides.txt`;

/**
 * The fake's handlers look this variable up when they are called, so a test may put a whole new
 * `Map` here.
 */
let disk: Map<string, string>;
let host: FakeBridge;

beforeEach(() => {
  disk = new Map([[PATH, 'low\nhigh\n']]);
  host = installFakeBridge({
    'fs.readFile': (path: string) => {
      // An empty file has the content '' and is read with success. Reading fails for a path that
      // has no entry.
      const content = disk.get(path);
      return content === undefined
        ? { success: false, error: `There is no such file or folder: "${path}".` }
        : { success: true, content };
    },
    'fs.writeFile': (path: string, content: string) => {
      disk.set(path, content);
      return { success: true };
    },
  });
});
// No test begins with what another one typed.
afterEach(() => discardEdits(GARDEN));

const editorOf = (path: string) => (
  <div style={{ display: 'flex', width: 800, height: 400 }}>
    <FileEditor path={path} projectPath={GARDEN} label={path} active onDirtyChange={() => {}} />
  </div>
);
/**
 * The order of the line elements in the page need not be their order on screen, so they are sorted
 * by their offset. The editor draws spaces as non-breaking ones, which are turned back to compare
 * with plain text.
 */
const lines = () =>
  [...document.querySelectorAll<HTMLElement>('.view-line')]
    .toSorted((one, other) => one.offsetTop - other.offsetTop)
    .map(({ textContent }) => textContent?.replaceAll('\u00a0', ' '));
/**
 * Compares the whole list of lines. A text that ends with a line end has an empty last line:
 * 'low\nhigh\n' shows as 'low', 'high', ''.
 */
const shows = (...texts: string[]) => expect.poll(lines).toEqual(texts);
const says = (state: string) =>
  expect.element(page.getByText(state, { exact: true })).toBeVisible();

async function open(path = PATH) {
  const screen = await render(editorOf(path));
  const box = page.getByRole('textbox', { name: path });
  await expect.element(box).toBeInTheDocument();
  // Focused by script, since a click would also move the caret. The tests count on typing at the
  // very start: 'my ' turns 'low' into 'my low'.
  (box.element() as HTMLElement).focus();
  return screen;
}
/** Somebody else writes into the project. */
function change(text: string | undefined, path = PATH) {
  // `undefined` removes the file, while '' would leave an empty one.
  if (text === undefined) disk.delete(path);
  else disk.set(path, text);
  // The event names the project and not the file, so the editor has to read again to learn what
  // changed.
  host.emit('watcher.onFilesChanged', GARDEN);
}

test('what others write appears in an untouched file, and Undo brings the old text back', async () => {
  await open();
  change('low\nrising\nhigh\n');
  await shows('low', 'rising', 'high', '');
  await says('No changes');

  // The disk still holds the three lines, so the old text now counts as an edit.
  await userEvent.keyboard('{Control>}z{/Control}');
  await shows('low', 'high', '');
  await says('Unsaved');
});

test('neither text is lost when others write into a file with unsaved edits', async () => {
  await open();
  await userEvent.keyboard('my ');
  change('theirs');
  await page.getByRole('button', { name: 'Keep mine' }).click();
  // Other files of the project change as well: nobody asks twice about the same text.
  change('theirs');
  // One read for opening and one for each change. Without this wait, the next line could pass
  // before the second change was even looked at.
  await expect.poll(() => host.callsOf('fs.readFile').length).toBe(3);
  await expect.element(page.getByRole('button', { name: 'Keep mine' })).not.toBeInTheDocument();

  // No event is sent here, so the save itself has to find the newer text and ask.
  disk.set(PATH, 'newer');
  await userEvent.keyboard('{Control>}s{/Control}');
  await page.getByRole('button', { name: 'Load the new version' }).click();
  await shows('newer');
  await userEvent.keyboard('{Control>}z{/Control}');
  await shows('my low', 'high', '');
  // Neither the save that led to the question nor the undo has written anything.
  expect(disk.get(PATH)).toBe('newer');
});

test('a save keeps the byte order mark and every line end, and writes a deleted file again', async () => {
  // Two line ends are CRLF and the last is a bare LF, so making them all alike would show.
  disk.set(PATH, '\uFEFFlow\r\nhigh\r\nebb\n');
  await open();
  await userEvent.keyboard('very{Enter}');
  change(undefined);
  dispatchAppCommand('editor.save');
  await says('Saved');
  // The typed line end became CRLF, the LF after 'ebb' stayed, and the mark is still in front of
  // the text.
  expect(disk.get(PATH)).toBe('\uFEFFvery\r\nlow\r\nhigh\r\nebb\n');
});

test('unsaved edits follow a renamed file and outlive their editor, until they are discarded', async () => {
  const first = await open();
  await userEvent.keyboard('my ');
  const renamed = `${GARDEN}/sea/tides.txt`;
  disk = new Map([[renamed, 'low\nhigh\n']]);
  // The edits move before the editor gets its new path, so that it finds them there.
  moveOpenFiles(PATH, renamed);
  await first.rerender(editorOf(renamed));
  await shows('my low', 'high', '');

  await first.unmount();
  const second = await open(renamed);
  // The disk holds 'low' all the while, so 'my low' can come from nothing but the kept edits.
  await shows('my low', 'high', '');

  discardEdits(GARDEN);
  await second.unmount();
  await open(renamed);
  await shows('low', 'high', '');
});

test('a search hit is selected, also in a file that is not open yet', async () => {
  // Asked for before an editor exists, so the request has to wait for the mount. Column 2 with
  // length 2 covers 'ig' in 'high', and typing 'ei' over it gives 'heih'.
  requestEditorReveal({ path: PATH, line: 2, column: 2, length: 2 });
  await open();
  await expect.poll(() => document.querySelector('.selected-text')).toBeTruthy();
  await userEvent.keyboard('ei');
  await shows('low', 'heih', '');
});

test('a script shows the problems that its server finds, and takes completions with their imports', async () => {
  const script = `${GARDEN}/tides.ts`;
  disk.set(script, 'now');
  // The language server protocol counts lines and characters from zero and leaves the end out:
  // after 'now.', `at(3, 4)` is the dot, and `at(0, 0)` is an insertion at the start.
  const at = (from: number, to: number) => ({
    start: { line: 0, character: from },
    end: { line: 0, character: to },
  });
  const [kind, sortText] = [6, '15'];
  // The edit replaces the dot too, so the typed text to match is '.Sy', and the filter text has to
  // begin with a dot as well.
  const bracketed = { label: 'Symbol', filterText: '.Symbol', kind, sortText };
  const imported = { newText: "import './sea';\n", range: at(0, 0) };
  // The import comes with the resolve answer and not with the list, so it appears in the text only
  // if the editor resolves the item it takes.
  host.answer('lsp.ts.request', ({ method, params }: { method: string; params: object }) => {
    if (method === 'completionItem/resolve') return { ...params, additionalTextEdits: [imported] };
    if (method !== 'textDocument/completion') return null;
    return [
      { ...bracketed, textEdit: { newText: '[Symbol]', range: at(3, 4) } },
      { label: 'charAt', kind, sortText: '11' },
    ];
  });
  await open(script);
  // The problems are sent after the editor has handed its text to the server.
  await expect.poll(() => host.callsOf('lsp.ts.changeDocument').length).toBe(1);
  const uri = `file://${script}`;
  host.emit('lsp.ts.onDiagnostics', { uri, diagnostics: [{ range: at(0, 3), message: 'No.' }] });
  await expect.poll(() => document.querySelector('.squiggly-error')).toBeTruthy();

  await userEvent.keyboard('{End}.');
  await expect.element(page.getByRole('option', { name: 'charAt' })).toHaveClass('focused');
  await userEvent.keyboard('Sy');
  // 'charAt' sorts first and had the focus. Enter has to wait until the filter has removed it, or
  // it could take the wrong item.
  await expect.element(page.getByRole('option', { name: 'charAt' })).not.toBeInTheDocument();
  await userEvent.keyboard('{Enter}');
  await shows("import './sea';", 'now[Symbol]');
});

test('a language server that was given up is started again from the editor', async () => {
  const script = `${GARDEN}/tides.ts`;
  disk.set(script, 'now');
  await open(script);
  const key = `typescript:${GARDEN}`;
  const server = { key, projectPath: GARDEN, languageId: 'typescript' };
  host.emit('lsp.onStatus', { ...server, state: 'failed', error: 'TypeScript ended (1).' });
  await page.getByRole('button', { name: 'Restart TypeScript' }).click();
  // One call with one argument: the key that came with the failed status.
  expect(host.callsOf('lsp.status.restart')).toEqual([[key]]);
  host.emit('lsp.onStatus', { ...server, state: 'running' });
  await expect.element(page.getByRole('button', { name: 'Restart' })).not.toBeInTheDocument();
});
