/*
 * Runs the whole App in a browser on a fake bridge. openApp installs the answers and renders;
 * after that, fake.emit plays the desktop process and the menu, while keys, pointer events and
 * dispatchAppCommand play the user. The tests then compare the tabs on the screen and the calls
 * that reached the bridge. Much of this happens later than the act that caused it, so most checks
 * poll.
 */
import type { MenuState } from '@brenvik/shared-types';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { AuthProvider } from '../account/AuthProvider';
import './look/index.css';
import { App } from './App';
import { dispatchAppCommand } from './commandBus';
import { type FakeAnswers, installFakeBridge } from './testing/fakeBridge';
import { ThemeProvider } from './theme';

const user = { id: '1', name: 'Robin', email: 'robin@tidebook.example' };
const project = (projectPath: string) => ({ projectPath });
/**
 * The active project is the second one, so a test that waits for harbour also proves that the
 * stored choice was used and not just the first tab.
 */
const stored = {
  openProjects: [project('/code/tidebook'), project('/code/harbour')],
  activeProjectPath: '/code/harbour',
  savedProjects: [],
};

/**
 * The answers of a test come last and replace the usual ones. The bridge must be in place before
 * the render, because the app asks it for the user and the projects as it starts.
 */
async function openApp(answers: FakeAnswers) {
  const fake = installFakeBridge({
    'auth.getUser': { isAuthenticated: true, user },
    'state.load': stored,
    ...answers,
  });
  const screen = await render(
    <ThemeProvider>
      <AuthProvider>
        <App />
      </AuthProvider>
    </ThemeProvider>,
  );
  return { fake, screen };
}
/** The workspace has tabs of its own. */
const found = (selector: string) =>
  [...document.querySelectorAll(`[data-path] ${selector}`)].map((tab) => tab.textContent);
const tabs = () => found('[role="tab"]');
/**
 * Compares with a list of one name, so a second selected tab would fail too.
 */
const isActive = (name: string) =>
  expect.poll(() => found('[aria-selected="true"]')).toEqual([name]);

// The mode and what a window keeps for its session outlive a render, and would change how the next
// test starts.
beforeEach(() => {
  sessionStorage.clear();
  localStorage.removeItem('brenvik-mode');
});

test('a window opens where it was left, saves each change at once and the shared place a second later', async () => {
  const { fake } = await openApp({});
  await isActive('harbour');
  dispatchAppCommand('project.nextTab');
  await isActive('tidebook');
  dispatchAppCommand('project.nextTab');
  await isActive('harbour');

  const paths = ['/code/tidebook', '/code/harbour'];
  // The second argument of each save is the active project, which is enough to tell the saves
  // apart.
  const saved = () => fake.callsOf('state.setOpenProjects').map(([, active]) => active);
  // Opening the window saves once, and each of the two switches saves again.
  await expect.poll(saved).toEqual(['/code/harbour', '/code/tidebook', '/code/harbour']);
  // Both switches fall within the delay, so the shared place is told once, with the last state
  // only.
  await expect
    .poll(() => fake.callsOf('place.set'))
    .toEqual([[{ openProjectPaths: paths, activeProjectPath: paths[1], by: 'desktop' }]]);
});

test('projects that could not be read are neither lost nor overwritten', async () => {
  const { fake } = await openApp({ 'state.load': () => Promise.reject(new Error('locked')) });
  await expect.element(page.getByText('could not read which projects were open')).toBeVisible();
  // A save at this point would write an empty list over the projects that are still stored.
  expect(fake.callsOf('state.setOpenProjects')).toEqual([]);
  fake.answer('state.load', stored);
  await page.getByRole('button', { name: 'Try again' }).first().click();
  await isActive('harbour');
});

test.each([
  ['a new window starts empty, and saves nothing', { 'app.isNewWindow': true }, [], undefined],
  [
    'a window for one project opens and saves only that',
    { 'app.getInitialProject': '/a/b' },
    ['b'],
    ['/a/b'],
  ],
  [
    'a folder named at the start comes to the others',
    { 'app.getCliPath': '/a/b' },
    ['tidebook', 'harbour', 'b'],
    ['/code/tidebook', '/code/harbour', '/a/b'],
  ],
] as const)('%s', async (_rule, answers, shown, saved) => {
  // The last column is the list of the latest save. It is undefined when no save was made, as for
  // the new window.
  const { fake } = await openApp(answers);
  // An app that has not been drawn yet has no tabs either, so without this wait the row that
  // expects none would pass at once.
  await expect.element(page.getByRole('banner')).toBeVisible();
  await expect.poll(tabs).toEqual(shown);
  await expect.poll(() => fake.callsOf('state.setOpenProjects').at(-1)?.[0]).toEqual(saved);
});

test('another window, another start and a paired phone open and close projects here', async () => {
  const { fake } = await openApp({});
  await isActive('harbour');
  fake.emit('app.onOpenFromCLI', '/code/garden');
  await isActive('garden');
  // Tidebook has been open from the start. Being named by another window must bring it to the
  // front.
  fake.emit('window.onProjectAdded', '/code/tidebook');
  await isActive('tidebook');
  // Harbour is closed from the phone and tidebook is taken away by another window, so garden alone
  // is left.
  fake.emit('remote.onCloseProjectRequested', '/code/harbour');
  fake.emit('window.onProjectRemoved', '/code/tidebook');
  await expect.poll(tabs).toEqual(['garden']);
});

test('a dragged tab takes its new place, and one dropped outside goes to another window', async () => {
  await page.viewport(1000, 600);
  const { fake } = await openApp({ 'window.transferProjectToWindow': { transferred: true } });
  await isActive('harbour');
  const tidebook = page.getByRole('tab', { name: 'tidebook' });
  await userEvent.dragAndDrop(tidebook, page.getByRole('tab', { name: 'harbour' }));
  await expect.poll(tabs).toEqual(['harbour', 'tidebook']);
  await isActive('harbour');

  // In a zoomed page the bar keeps its size, and the tab still goes with the pointer.
  document.documentElement.style.setProperty('--zoom', '1.5');
  const from = tidebook.element().getBoundingClientRect();
  // The place on the screen is fixed and unlike the place in the page, so the last check shows
  // which of the two is passed on.
  const at = (x: number, y: number) => ({
    bubbles: true,
    clientX: x,
    clientY: y,
    screenX: 900,
    screenY: 80,
  });
  // The tab is gripped 5 pixels inside its left edge and the pointer goes to 10 pixels left of
  // that edge. That is a way of 15, which the tab must follow whatever the zoom.
  tidebook.element().dispatchEvent(new PointerEvent('pointerdown', at(from.x + 5, from.y + 5)));
  window.dispatchEvent(new PointerEvent('pointermove', at(from.x - 10, from.y)));
  expect(tidebook.element().getBoundingClientRect().x).toBeCloseTo(from.x - 15, 0);
  // A height of -60 lies above the page, so the tab is let go outside the window.
  window.dispatchEvent(new PointerEvent('pointerup', at(from.x - 10, -60)));
  // The variable sits on the root element, which outlives this render, so it is taken away again.
  document.documentElement.style.removeProperty('--zoom');
  expect(fake.callsOf('window.transferProjectToWindow')).toEqual([[900, 80, '/code/tidebook']]);
});

test('the palette has the keyboard before the next key comes', async () => {
  await openApp({});
  await isActive('harbour');
  const press = { key: 'P', code: 'KeyP', ctrlKey: true, shiftKey: true, bubbles: true };
  // Dispatched by hand, because the listeners then run before this line returns. A key pressed
  // through userEvent is awaited and would give the palette time to take the focus late.
  document.body.dispatchEvent(new KeyboardEvent('keydown', press));
  // What is left of the turn that heard the key; no frame, no timer.
  await null;
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Run a command, go somewhere');
});

const press = (keys: string) => userEvent.keyboard(keys);

test('a covered workspace hears neither keys nor commands, and whatever is opened comes to the front', async () => {
  await page.viewport(1200, 700);
  const { fake } = await openApp({ 'terminal.create': { success: true, cols: 80, rows: 24 } });
  await isActive('harbour');
  // The workspace loads on first use. Until it is there nobody could hear the keys, and the checks
  // below would prove nothing.
  await expect.element(page.getByRole('button', { name: 'New shell' }).first()).toBeVisible();
  const settings = page.getByRole('navigation', { name: 'Settings' });

  await press('{Control>},{/Control}');
  await expect.element(settings).toBeVisible();
  // These keys are pressed while the settings lie in front. The list of created terminals, checked
  // further down, shows that none reached a shell.
  await press('{Control>}d{/Control}{Control>}{Shift>}t{/Shift}w{/Control}');
  // False means that no handler took the command.
  expect(dispatchAppCommand('terminal.new')).toBe(false);

  // Choosing the first project by key must also take the settings away.
  await press('{Control>}1{/Control}');
  await isActive('tidebook');
  await expect.element(settings).not.toBeInTheDocument();
  expect(fake.callsOf('terminal.create')).toEqual([]);
  // The same command is taken now that nothing covers the workspace.
  expect(dispatchAppCommand('terminal.new')).toBe(true);
});

test('nobody who is signed out reaches the projects by keys or by the menu', async () => {
  const { fake } = await openApp({ 'auth.getUser': { isAuthenticated: false, user: null } });
  await expect.element(page.getByText('Sign in to Brenvik')).toBeVisible();
  // The keys for the settings and for the palette.
  await press('{Control>},{/Control}{Control>}{Shift>}p{/Shift}{/Control}');
  expect(dispatchAppCommand('project.open')).toBe(false);

  fake.emit('auth.onStateChanged', { isAuthenticated: true, user });
  await isActive('harbour');
  // Anything that those keys had opened behind the sign-in screen would show up now, after the
  // sign-in.
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  await expect.element(page.getByRole('navigation', { name: 'Settings' })).not.toBeInTheDocument();
});

test('a recent project whose folder is gone is not opened, and not offered again', async () => {
  const savedProjects = [{ path: '/gone/garden', name: 'garden' }];
  const { fake } = await openApp({
    'state.load': { ...stored, savedProjects },
    'fs.readDirectory': null,
  });
  // The recent projects in the latest state sent to the menu, or undefined before the first.
  const offered = () =>
    (fake.callsOf('menu.setState') as [MenuState][]).map(([{ recent }]) => recent).at(-1);
  await isActive('harbour');
  // Tidebook is already open, so it comes to the front although the fake answers null for folders.
  fake.emit('menu.onAction', 'openRecent::/code/tidebook');
  await isActive('tidebook');
  // Projects that are open are not offered as recent, so only garden is listed.
  await expect.poll(offered).toEqual(['/gone/garden']);
  fake.emit('menu.onAction', 'openRecent::/gone/garden');
  await expect.poll(offered).toEqual([]);
  fake.emit('menu.onAction', 'openRecent::/code/harbour');
  await isActive('harbour');
  // The emptied list has shown that the request for garden was dealt with, so the tabs can be read
  // without polling.
  expect(tabs()).toEqual(['tidebook', 'harbour']);
});
