/*
 * Runs the project launcher in a real browser against a fake bridge. `host` installs the answers
 * and hands back the stored list and the folders, which a test can change as another window or the
 * disk would. `open` then reads the list and renders, so `host` has to come first. The tests act
 * through keys and clicks and check the two callbacks, the stored list and the calls that reached
 * the bridge.
 */
import type { ProjectListChanges, SavedProject } from '@brenvik/shared-types';
import { applyProjectChanges } from '@brenvik/shared-types/project-list';
import axe from 'axe-core';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { AuthProvider } from '../../account/AuthProvider';
import '../../app/look/index.css';
import { readProjects } from '../../app/projectList';
import { type FakeAnswers, installFakeBridge } from '../../app/testing/fakeBridge';
import { ProjectLauncher } from './ProjectLauncher';

/**
 * The name is the last part of the path, so `/code/harbour` gives "harbour".
 */
const at = (path: string, more?: Partial<SavedProject>): SavedProject => ({
  path,
  name: path.split('/').at(-1) ?? '',
  ...more,
});
const TIDEBOOK = at('/code/tidebook');
const HARBOUR = at('/code/harbour');
const GARDEN = at('/work/garden');

/** A host with the stored list, which other windows can change, and with the existing folders. */
function host(savedProjects: readonly SavedProject[], answers: FakeAnswers = {}) {
  // Filled once from the first list. A test that empties it makes folders vanish while their
  // projects stay stored.
  const folders = new Set(savedProjects.map(({ path }) => path));
  const stored = { projects: savedProjects };
  // Earlier projects get later access times, 1e12 for the first and one less for each next. The
  // test's own answers come last and replace the defaults.
  const fake = installFakeBridge({
    'auth.getUser': { user: null, isAuthenticated: false },
    'state.load': () => ({
      savedProjects: stored.projects,
      openProjects: [],
      lastAccessed: Object.fromEntries(
        savedProjects.map(({ path }, index) => [path, 1e12 - index]),
      ),
    }),
    'state.changeProjects': (changes: ProjectListChanges) => {
      // Changes are applied to what is stored at that moment, not to the list the window has
      // loaded.
      const list = applyProjectChanges({ ...stored, activePath: null }, changes);
      stored.projects = list.projects;
      return list;
    },
    'fs.readDirectory': (path: string) => (folders.has(path) ? [] : null),
    'git.status': { success: false, error: 'not a repository' },
    ...answers,
  });
  return { ...fake, stored, folders };
}

const onOpenProject = vi.fn();
const onDismiss = vi.fn();
/**
 * A failed read is swallowed here, so that a test can look at what the launcher shows after it.
 */
async function open() {
  // The app reads the list when it starts.
  await readProjects().catch(() => undefined);
  return render(
    <AuthProvider>
      <div style={{ height: 500 }}>
        <ProjectLauncher onOpenProject={onOpenProject} onDismiss={onDismiss} />
      </div>
    </AuthProvider>,
  );
}
const search = () => page.getByRole('combobox', { name: 'Search projects' });
/**
 * Titles in the order of the page, only of the rows that are rendered.
 */
const rows = () =>
  page
    .getByRole('option')
    .elements()
    .map((row) => row.querySelector('.row-title')?.textContent);

beforeEach(async () => {
  // The two callbacks are shared by all tests, so their calls would otherwise carry over.
  vi.clearAllMocks();
  // The size is fixed because the number of visible rows depends on it.
  await page.viewport(1000, 600);
});

test('a project is found and opened with the keyboard alone', async () => {
  host([TIDEBOOK, HARBOUR, GARDEN]);
  await open();
  await expect.element(search()).toHaveFocus();

  // The first row is already selected, so one step down reaches the second project.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(onOpenProject).toHaveBeenLastCalledWith(HARBOUR);

  // The launcher is still there, because `onOpenProject` is a mock that closes nothing.
  await userEvent.keyboard('gar');
  expect(rows()).toEqual(['garden']);
  await userEvent.keyboard('{Enter}');
  expect(onOpenProject).toHaveBeenLastCalledWith(GARDEN);

  // The first Escape only empties the search; the second one, with nothing left to clear,
  // dismisses.
  await userEvent.keyboard('{Escape}');
  await expect.element(search()).toHaveValue('');
  expect(onDismiss).not.toHaveBeenCalled();
  await userEvent.keyboard('{Escape}');
  expect(onDismiss).toHaveBeenCalledOnce();
});

test('Enter on a button presses it, and opens nothing', async () => {
  const { stored } = host([TIDEBOOK, HARBOUR]);
  await open();
  // The focus moves from the search field to the button, where Enter must not reach the selected
  // row.
  page.getByRole('button', { name: 'Pin' }).element().focus();
  await userEvent.keyboard('{Enter}');

  // Polled, as the change travels through the asynchronous bridge.
  await expect.poll(() => stored.projects).toEqual([{ ...TIDEBOOK, pinned: true }, HARBOUR]);
  expect(onOpenProject).not.toHaveBeenCalled();
});

test('a project leaves the list by keys, but never while text is being edited', async () => {
  const { stored } = host([TIDEBOOK, HARBOUR]);
  await open();
  // With text in the field the same keys edit the text, and both projects must stay.
  await userEvent.keyboard('tide{Control>}{Backspace}{/Control}');
  await userEvent.clear(search());
  expect(stored.projects).toHaveLength(2);

  // Another window has added a project meanwhile.
  stored.projects = [...stored.projects, GARDEN];
  // Now the field is empty, so the keys remove the selected project, tidebook. Garden must survive
  // although this window never loaded it: the removal has to travel as a change and not as a whole
  // list.
  await userEvent.keyboard('{Control>}{Backspace}{/Control}');
  await expect.poll(() => stored.projects).toEqual([HARBOUR, GARDEN]);
});

test('a project whose folder is gone is not opened until the folder is back', async () => {
  const project = at('/disk/archive');
  const { folders } = host([project]);
  // Done before the launcher opens, so its first look at the folder already fails.
  folders.clear();
  await open();
  await expect.element(page.getByText('Not found')).toBeVisible();
  await page.getByRole('option').click();
  await expect.element(page.getByText(/This folder cannot be read/)).toBeVisible();
  expect(onOpenProject).not.toHaveBeenCalled();

  // The folder returns before the second attempt, which then opens the project without another
  // click on its row.
  folders.add(project.path);
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.poll(() => onOpenProject.mock.calls).toEqual([[project]]);
});

test('a refused clone asks for a name and a password, and uses the same folder again', async () => {
  const credentials = new Map<string, string>();
  // The folder ends in a slash, yet the project's path must come out as `/code/garden`, without a
  // double slash and without `.git`.
  const { stored, callsOf } = host([], {
    'dialog.openFolder': '/code/',
    'git.storeCredential': (site: string, username: string, token: string) => {
      // `git.clone` succeeds only with this entry, so the credential must be stored before the
      // second attempt.
      credentials.set(site, `${username}:${token}`);
      return { success: true };
    },
    'git.clone': (_url: string, path: string) =>
      credentials.get('git.example.com') === 'robin:secret'
        ? { success: true, path }
        : { success: false, error: 'Authentication failed.', errorCode: 'AUTH_FAILED' },
  });
  await open();
  await page.getByRole('button', { name: 'Clone' }).click();
  await userEvent.keyboard('https://git.example.com/team/garden.git{Enter}');
  await expect.element(page.getByText('Authentication failed.')).toBeVisible();

  // The focus is checked first because the keys below go to whichever field has it.
  await expect.element(page.getByLabelText('User name on git.example.com')).toHaveFocus();
  await userEvent.keyboard('robin{Tab}secret{Enter}');

  await expect.poll(() => onOpenProject.mock.calls).toEqual([[at('/code/garden')]]);
  expect(stored.projects).toEqual([at('/code/garden')]);
  // One call for two attempts: the second clone took the folder of the first.
  expect(callsOf('dialog.openFolder')).toHaveLength(1);
});

test('a list that cannot be read says so, and is read again', async () => {
  const { answer } = host([]);
  // One read succeeds first, so the failure meets a list that was read before and must still be
  // reported.
  await readProjects();
  answer('state.load', () => Promise.reject(new Error('locked')));
  await open();
  await expect.element(page.getByText('Brenvik could not read your projects.')).toBeVisible();

  // The bridge recovers before the button is pressed; the launcher has to ask again by itself.
  answer('state.load', { savedProjects: [GARDEN], openProjects: [] });
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.element(page.getByRole('option', { name: 'garden' })).toBeVisible();
});

test('of hundreds of projects only the visible ones are read, and all are accessible', async () => {
  const many = Array.from({ length: 400 }, (_, index) => at(`/code/project-${index}`));
  const { callsOf } = host(many);
  await open();
  await expect.element(page.getByText('project-3', { exact: true })).toBeVisible();
  // The lower bound shows that status is read at all, the upper one that it is not read for all
  // 400 rows.
  await expect.poll(() => callsOf('git.status').length).toBeGreaterThan(10);
  expect(callsOf('git.status').length).toBeLessThan(60);

  const { violations } = await axe.run(document.body, { resultTypes: ['violations'] });
  const serious = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical');
  // Compared as text, so that a failure names the rule and the first element that breaks it.
  expect(serious.map(({ id, nodes }) => `${id}: ${nodes[0]?.html}`)).toEqual([]);
});
