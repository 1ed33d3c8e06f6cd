/*
 * Runs the project workspace in a real browser against a fake bridge, and checks what is shown,
 * where the keyboard focus is and which bridge calls were made. A test first stores its shells in
 * localStorage, then renders the workspace, and goes on with clicks, keys, app commands and events
 * emitted from the bridge. The fake's answers and the tests share a list of started shells and a
 * set of busy ones, which are emptied before each test. Much of the outcome arrives later, so it
 * is polled rather than read once.
 */
import '../app/look/index.css';
import '../app/App.css';
// The test server prepares the emulator's packages before the first test, not in the middle of one.
import './terminal/terminalModule';
import { useState } from 'react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { AuthProvider } from '../account/AuthProvider';
import { dispatchAppCommand } from '../app/commandBus';
import { installFakeBridge } from '../app/testing/fakeBridge';
import { ThemeProvider } from '../app/theme';
import { ProjectStrip } from '../app/topbar/ProjectStrip';
import { TopBar } from '../app/topbar/TopBar';
import { raiseEvent } from '../app/windowEvents';
import { ProjectWorkspace } from './ProjectWorkspace';

const PROJECTS = ['/code/garden', '/code/harbour'];
const nothing = () => {};

/**
 * Holds the state that the workspace expects from around it: the active project and whether the
 * assistant is open. Selecting a tab really switches the project, while closing, reordering and
 * the launcher do nothing here.
 */
function Window() {
  const [activePath, setActivePath] = useState('/code/garden');
  const [assistantOpen, setAssistantOpen] = useState(false);
  // The name is what follows the six characters of /code/, so /code/garden becomes garden.
  const projects = {
    tabs: PROJECTS.map((path) => ({ path, name: path.slice(6) })),
    activePath,
    onSelectTab: setActivePath,
    onCloseTab: nothing,
    onOpenLauncher: nothing,
  };
  return (
    <ThemeProvider>
      <div className="app" style={{ height: '100vh' }}>
        <TopBar>
          <ProjectStrip {...projects} onReorderTabs={nothing} />
        </TopBar>
        <div className="app-body">
          <div className="app-screen">
            <ProjectWorkspace
              {...{ ...projects, assistantOpen }}
              onToggleAssistant={() => setAssistantOpen(!assistantOpen)}
            />
          </div>
        </div>
      </div>
    </ThemeProvider>
  );
}

/**
 * Call it after the shells are stored. It returns the fake's helpers together with the screen:
 * callsOf reads the recorded calls, emit raises a bridge event and answer changes what a method
 * returns.
 */
async function openWorkspace() {
  const fake = installFakeBridge({
    'terminal.list': [],
    'terminal.create': (id: string) => {
      started.push(id);
      return { success: true, cols: 80, rows: 24 };
    },
    'terminal.isBusy': (id: string) => busy.has(id),
  });
  const screen = await render(
    <AuthProvider>
      <Window />
    </AuthProvider>,
  );
  return { ...fake, screen };
}
/**
 * The ids of the created shells in the order of their start. Some are chosen by the workspace, and
 * a test can learn them only from here.
 */
const started: string[] = [];
/**
 * The fake looks into this set at each question, so a test can make a shell busy or idle halfway
 * through.
 */
const busy = new Set<string>();

/**
 * Reads only the rows that are in the document, which in a long list are not all of them.
 */
const rows = () =>
  [...document.querySelectorAll('[data-shell] .row-title')].map((row) => row.textContent);
/**
 * The labels of the panes that are not hidden, in document order.
 */
const panes = () =>
  [...document.querySelectorAll<HTMLElement>('.split-pane:not([hidden])')].map(
    (pane) => pane.ariaLabel,
  );
/**
 * Names the nearest group around the focused element, and is undefined when the focus is outside
 * of any.
 */
const keyboardIn = () => document.activeElement?.closest('[role="group"]')?.ariaLabel;

/**
 * The ids count from 1 in the order of the titles: 'tests' and 'server' become term-x-1 and
 * term-x-2, and the tests below rely on that.
 */
function store(projectPath: string, titles: readonly string[]) {
  const sessions = titles.map((title, place) => ({
    id: `term-x-${place + 1}`,
    title,
    cwd: projectPath,
    createdAt: 1,
  }));
  localStorage.setItem(`brenvik-terminals:${projectPath}`, JSON.stringify({ sessions }));
}

// The list and the set are emptied in place, because the fake's answers refer to these same
// objects.
beforeEach(async () => {
  localStorage.clear();
  started.length = 0;
  busy.clear();
  await page.viewport(1200, 700);
});
// The phone test sets this global, and without the reset the tests after it would run with it too.
afterEach(() => {
  globalThis.__brenvikWeb = undefined;
});

test('shells open side by side, and Control with a letter stays with the shell that has the focus', async () => {
  await openWorkspace();
  await page.getByRole('button', { name: 'New shell' }).last().click();
  await expect.poll(keyboardIn).toBe('Terminal 1 pane');
  // Control with D alone must not split. Only the next line, with Alt, may open a second pane, and
  // the exact list of two panes below proves it.
  await userEvent.keyboard('{Control>}d{/Control}');
  await userEvent.keyboard('{Control>}{Alt>}d{/Alt}{/Control}');
  await expect.poll(keyboardIn).toBe('Terminal 2 pane');
  expect(panes()).toEqual(['Terminal 1 pane', 'Terminal 2 pane']);
  await userEvent.keyboard('{Control>}{Alt>}{ArrowLeft}{/Alt}{/Control}');
  await expect.poll(keyboardIn).toBe('Terminal 1 pane');
  // The row of the shell in front leads back into it.
  await page.getByRole('button', { name: 'Terminal 1', exact: true }).click();
  await expect.poll(keyboardIn).toBe('Terminal 1 pane');
});

test('a close request ends an idle shell at once, and a busy one when it is repeated', async () => {
  store('/code/garden', ['tests', 'server']);
  busy.add('term-x-2');
  const { callsOf, emit } = await openWorkspace();
  // Of the stored shells, the last one is in front.
  await expect.poll(panes).toEqual(['server pane']);
  // Busy is told in two ways: the set answers the question whether the shell is busy, and this
  // event also carries the name of the command.
  emit('terminal.onBusy', { id: 'term-x-2', busy: true, command: 'npm run dev' });

  await expect.poll(() => raiseEvent('brenvik:close-request')).toBe(true);
  await expect.element(page.getByRole('status')).toHaveTextContent(/^server is running something/);
  expect(callsOf('terminal.kill')).toEqual([]);

  // The key that the hint names works in the shell as well. Requests that come in the same breath are one.
  await expect.poll(keyboardIn).toBe('server pane');
  // Each poll presses the keys once more, until a press counts as a request of its own. The exact
  // comparison also fails if the shell is ended twice.
  const closeAgain = async () => {
    await userEvent.keyboard('{Control>}w{/Control}');
    return callsOf('terminal.kill');
  };
  await expect.poll(closeAgain).toEqual([['term-x-2']]);
  expect(rows()).toEqual(['tests']);
});

test('the cross and the menu of a row end an idle shell at once, and ask where a program runs', async () => {
  store('/code/garden', ['tests', 'server']);
  busy.add('term-x-2');
  const { callsOf, emit } = await openWorkspace();
  emit('terminal.onBusy', { id: 'term-x-2', busy: true, command: 'vim notes.md' });
  // The name must match exactly, or 'server' would find the button 'End server' as well.
  const row = (title: string) => page.getByRole('button', { name: title, exact: true }).first();
  await row('server').hover();
  // The second click of a double click must not pass for an answer to the question that the first
  // one raised, so nothing may be ended yet.
  await userEvent.dblClick(page.getByRole('button', { name: 'End server' }));
  expect(callsOf('terminal.kill')).toEqual([]);
  await row('server').click({ button: 'right' });
  await userEvent.dblClick(page.getByRole('menuitem', { name: 'End Shell' }));
  expect(callsOf('terminal.kill')).toEqual([]);
  // The menu item now asks with the command that the event named, and this separate click is the
  // answer.
  await page.getByRole('menuitem', { name: 'vim notes.md is running. End it?' }).click();
  await row('tests').hover();
  await page.getByRole('button', { name: 'End tests' }).click();
  // The idle shell needed one click only. The list keeps the order of the calls, so server comes
  // before tests.
  expect(callsOf('terminal.kill')).toEqual([['term-x-2'], ['term-x-1']]);
});

test('a shell that asks lights its own project, whichever is in front', async () => {
  store('/code/garden', ['deploy']);
  const { emit } = await openWorkspace();
  emit('terminal.onWaiting', { id: 'term-x-1', waiting: true, question: 'Deploy now?' });
  // Leaves the terminals, so that the notice has to appear on the button that leads back to them.
  dispatchAppCommand('view.chat');
  const terminals = page.getByRole('button', { name: 'Terminal 1 shell waiting for you' });
  await expect.element(terminals).toBeVisible();

  await page.getByRole('tab', { name: 'harbour' }).click();
  dispatchAppCommand('view.chat');
  await expect
    .element(page.getByRole('tab', { name: 'garden A shell waits for you' }))
    .toBeVisible();
  // Harbour is in front now, and its own button must not carry the notice that belongs to garden.
  await expect.element(terminals).not.toBeInTheDocument();
});

test('a shell of the side panel goes on while another project is in front, and ends with its tab', async () => {
  const { callsOf } = await openWorkspace();
  dispatchAppCommand('panel.terminal');
  const tab = page.getByRole('tab', { name: 'Terminal', exact: true }).last();
  await expect.element(tab).toBeVisible();
  await expect.poll(() => started.length).toBe(1);

  await page.getByRole('tab', { name: 'harbour' }).click();
  await expect.element(tab).not.toBeInTheDocument();
  await page.getByRole('tab', { name: 'garden' }).click();
  await expect.element(tab).toBeVisible();
  // One start and no kill in all: coming back found the same shell and did not start a new one.
  expect([started.length, callsOf('terminal.kill')]).toEqual([1, []]);

  const cross = page.getByRole('button', { name: 'Close Terminal' });
  // Busy only from here on, so that the cross asks first and Cancel can keep the shell.
  busy.add(started[0] as string);
  await cross.click();
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect(callsOf('terminal.kill')).toEqual([]);
  // Idle again, so the same cross ends the shell without a question.
  busy.clear();
  await cross.click();
  await expect.poll(() => callsOf('terminal.kill')).toEqual([[started[0]]]);
});

test('three hundred shells of any name are a list that the keyboard walks', async () => {
  // A line break, quotes with markup, right-to-left text and an empty title. With the 300 plain
  // ones they make 304 rows.
  const odd = ['line\nfeed', 'say "hello" & <b>bold</b>', 'مرحبا', ''];
  store('/code/garden', [...odd, ...Array.from({ length: 300 }, (_, place) => `shell ${place}`)]);
  await openWorkspace();
  await expect.element(page.getByText('shell 299').first()).toBeVisible();
  // Only part of the 304 rows may be in the document; 60 is an upper bound, not the expected
  // number.
  expect(rows().length).toBeLessThan(60);
  // The chosen shell takes the keyboard once, when it is there.
  await expect.element(page.getByLabelText('Terminal input')).toHaveFocus();

  const list = page.getByRole('list', { name: 'Shells' });
  const current = list.getByRole('button', { name: 'shell 299', exact: true });
  // The shell takes the focus when it is there.
  await expect.poll(() => document.activeElement?.closest('.xterm')).toBeTruthy();
  // The focus is set directly, because a click on the row would lead into the shell.
  (current.element() as HTMLElement).focus();
  await userEvent.keyboard('{Home}');
  await expect.poll(() => document.activeElement?.textContent).toBe('line\nfeed');
  // One step down from the first row is the title with quotes and markup, and F2 opens its name
  // for editing.
  await userEvent.keyboard('{ArrowDown}{F2}');
  await expect
    .element(page.getByRole('textbox', { name: 'Rename say "hello" & <b>bold</b>' }))
    .toHaveFocus();
  await userEvent.keyboard('greeting{Enter}');
  // After Enter the focus is back on the renamed row, so the keyboard can go on from there.
  await expect.poll(() => document.activeElement?.textContent).toBe('greeting');
});

test('the search of the surface finds shells, and the files of the project', async () => {
  store('/code/garden', ['tests', 'server']);
  const { answer } = await openWorkspace();
  // Has to be in place before the search opens, as it supplies the one file that can be found.
  answer('fs.getAllFiles', [
    { path: '/code/garden/src/tests.ts', name: 'tests.ts', relativePath: 'src/tests.ts' },
  ]);
  await expect.poll(panes).toEqual(['server pane']);
  dispatchAppCommand('surface.search');
  await userEvent.keyboard('test');
  // 'test' is in the shell tests and in the file tests.ts, but not in server. Enter then takes the
  // shell.
  await expect.element(page.getByText('1 shell · 1 file')).toBeVisible();
  await userEvent.keyboard('{Enter}');
  await expect.poll(panes).toEqual(['tests pane']);

  dispatchAppCommand('surface.search');
  await userEvent.keyboard('tests.ts{Enter}');
  await expect.element(page.getByRole('tab', { name: 'tests.ts' })).toBeVisible();
});

test('on a phone one place is shown at a time, and the keys under the terminal reach its shell', async () => {
  // The global and the narrow viewport are both set before rendering, so the workspace starts in
  // its phone layout.
  globalThis.__brenvikWeb = true;
  await page.viewport(390, 844);
  store('/code/garden', ['tests']);
  const { callsOf } = await openWorkspace();
  await page.getByRole('button', { name: 'ctrl' }).click();
  await page.getByRole('button', { name: 'Control C' }).click();
  // Control with C is the character with code 3. Other writes may be recorded as well, so the list
  // only has to contain this one.
  expect(callsOf('terminal.write')).toContainEqual(['term-x-1', '\x03']);

  const places = page.getByRole('navigation', { name: 'Places' });
  await places.getByRole('button', { name: 'Changes' }).click();
  await expect
    .element(page.getByRole('toolbar', { name: 'Terminal keys' }))
    .not.toBeInTheDocument();
  await page.getByRole('button', { name: 'garden', exact: true }).click();
  await page
    .getByRole('dialog', { name: 'Projects' })
    .getByRole('button', { name: /^harbour/ })
    .click();
  await places.getByRole('button', { name: 'Terminal' }).click();
  await expect.element(page.getByText('No shells open in this project.')).toBeVisible();

  // The global is still set here; the greater width alone takes the places away.
  await page.viewport(1000, 700);
  await expect.element(places).not.toBeInTheDocument();
});

test('a split whose shell cannot start takes the keys away from its neighbour', async () => {
  store('/code/garden', ['tests']);
  const { answer } = await openWorkspace();
  await expect.poll(keyboardIn).toBe('tests pane');
  // The stored shell has started by now, so the failure meets only the one that the split creates.
  answer('terminal.create', { success: false, error: 'The folder does not exist.' });
  dispatchAppCommand('terminal.splitRight');
  await expect.poll(() => document.activeElement?.textContent).toBe('Try again');
  // The focus is in the new pane although it has no shell, so typing does not go on into tests.
  expect(keyboardIn()).toBe('Terminal 2 pane');
});

test('a shell that comes back in the side panel leaves the keys to the one on the surface', async () => {
  store('/code/garden', ['tests']);
  localStorage.setItem('brenvik-side-panel-open', '1');
  // The stored tab brings its own id, and the shell must be started again under that same id.
  const tab = { kind: 'terminal', id: 'term:1:1', label: 'Terminal' };
  localStorage.setItem('brenvik-panel-tabs:/code/garden', JSON.stringify({ tabs: [tab] }));
  await openWorkspace();
  await expect.poll(() => started).toContain('term:1:1');
  // Checked after the panel's shell has started, which is the moment when it could have taken the
  // focus.
  await expect.poll(keyboardIn).toBe('tests pane');

  await page.getByRole('tab', { name: 'Terminal', exact: true }).click();
  const panel = page.getByRole('tabpanel', { name: 'Terminal' });
  // A tab that the user chooses does take the keys, unlike one that comes back by itself.
  await expect.poll(() => panel.element().contains(document.activeElement)).toBe(true);
});

test('files over the whole workspace take the keys, and a chosen surface comes before them', async () => {
  store('/code/garden', ['tests']);
  await openWorkspace();
  await expect.poll(keyboardIn).toBe('tests pane');
  dispatchAppCommand('editor.fullscreen');
  const search = page.getByLabelText('Search files');
  await expect.element(search).toHaveFocus();
  // While the files cover the terminals, the split command gets false; the last line expects true
  // once the terminals are in front again.
  expect(dispatchAppCommand('terminal.splitRight')).toBe(false);

  dispatchAppCommand('view.terminal');
  await expect.poll(keyboardIn).toBe('tests pane');
  await expect.element(search).not.toBeVisible();
  expect(dispatchAppCommand('terminal.splitRight')).toBe(true);
});
