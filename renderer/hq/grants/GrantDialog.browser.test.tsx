/*
 * Runs the grant dialog in a browser against an example company whose bridge calls are faked and
 * recorded. The tests open it through the store, work the page by role and label as a user would,
 * and then look at the page, the recorded calls or the last company saved. Saving and hiring are
 * asynchronous, so their results are polled; once a poll has passed, the plain checks after it
 * read state that is already settled.
 */
import { failure, type HqCompany } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { hqActions } from '../store/hqActions';
import { getHqState } from '../store/hqState';
import { useHqField } from '../store/useHq';
import { type ExampleCompany, startExampleCompany } from '../testing/exampleCompany';
import { HARBOUR, NOTES, TIDEBOOK } from '../testing/exampleLog';
import { GrantDialog } from './GrantDialog';

/**
 * Screen passes it as open in the window and openDialog also stores it among the saved projects,
 * so the choice of projects gets it from two sources.
 */
const GARDEN = { path: '/home/robin/code/garden', name: 'garden' };

/**
 * Shows the dialog as long as the store holds one and plain text otherwise, so "The office" on the
 * page means that the dialog has closed. Company and roster come from the store too, which lets a
 * test change them under an open dialog.
 */
function Screen() {
  const dialog = useHqField((hq) => hq.grantDialog);
  const company = useHqField((hq) => hq.company);
  const roster = useHqField((hq) => hq.roster);
  if (!dialog) return 'The office';
  return <GrantDialog {...{ company, roster, ...dialog }} projects={[GARDEN]} />;
}
/**
 * The company must be running before openGrant, and openGrant must come before render, because the
 * dialog fixes its first tab and whether it adds or edits on its first render. A test's own
 * answers are spread last and can replace the saved projects.
 */
async function openDialog(projectId?: string, answers = {}, focus?: string) {
  const company = await startExampleCompany({
    answers: { 'state.load': { savedProjects: [GARDEN, { path: TIDEBOOK }] }, ...answers },
  });
  hqActions.openGrant(projectId, focus);
  return { ...company, page: await render(<Screen />) };
}
/**
 * Reads only the latest save, whose first argument is the whole company. Before the first save it
 * yields undefined instead of throwing, so a poll can keep asking.
 */
const savedGrant = ({ fake }: Pick<ExampleCompany, 'fake'>, name: string) => {
  const [company] = (fake.callsOf('hq.saveCompany').at(-1) ?? []) as HqCompany[];
  return company?.grants.find((grant) => grant.name === name);
};

test('a project is added with what its README says, and the assistant builds its team', async () => {
  const { fake, page } = await openDialog(undefined, {
    'hq.describeProject': { success: true, text: 'Grows beans.' },
    'git.branches': {
      success: true,
      branches: { current: 'next', branches: [{ name: 'next' }, { name: 'trunk' }] },
    },
  });
  await expect.element(page.getByRole('searchbox', { name: 'Search projects' })).toHaveFocus();
  // Known and open at once, but listed once; the company's own projects are not listed.
  await expect.poll(() => page.getByRole('listitem').elements()).toHaveLength(1);
  const add = page.getByRole('button', { name: 'Add project' });
  // The title is the text that findProblem gives while nothing is selected.
  await expect.element(add).toHaveAttribute('title', 'Choose a project.');
  // The keys go to whatever has the focus, which is why the search field was checked for it first.
  await userEvent.keyboard('gard{Enter}');
  await expect
    .element(page.getByRole('textbox', { name: 'What it is' }))
    .toHaveValue('Grows beans.');
  await add.click();

  await expect.element(page.getByText('The office')).toBeVisible();
  // The empty list of people leaves the choice to the assistant. The dialog asks for staff only
  // after saveGrant has succeeded, so the grant can be read below without polling.
  await expect
    .poll(() => fake.callsOf('hq.staffNow'))
    .toEqual([[{ projectId: GARDEN.path, people: [] }]]);
  // The checkout is on next, yet trunk is expected: the branch that happens to be checked out does
  // not decide where agents start.
  expect(savedGrant({ fake }, 'garden')).toMatchObject({
    purpose: 'Grows beans.',
    scope: 'run',
    branches: ['trunk'],
  });
});

test('what was suggested for one project is not saved with another', async () => {
  const { page } = await openDialog(undefined, {
    'dialog.openFolder': '/code/bay',
    'hq.describeProject': (path: string) =>
      path === GARDEN.path ? { success: true, text: 'Grows beans.' } : failure('No README.'),
  });
  // The README answer exists for garden only. Its text equals the last suggestion and is dropped
  // on the way to the other folder, while "My own words" differs from it and outlives the next
  // change of project.
  const purpose = page.getByRole('textbox', { name: 'What it is' });
  await page.getByRole('button', { name: /garden/ }).click();
  await expect.element(purpose).toHaveValue('Grows beans.');
  await page.getByRole('button', { name: 'Open folder…' }).click();
  await expect.element(purpose).toHaveValue('');
  await userEvent.fill(purpose, 'My own words');
  await page.getByRole('button', { name: /garden/ }).click();
  await expect.element(purpose).toHaveValue('My own words');
});

test('a room that starts from a preset hires the people of the preset', async () => {
  const { fake, page } = await openDialog();
  await page.getByRole('radio', { name: /^Room/ }).click();
  // No name is typed here. The room takes the name of the preset, and by that name the dialog
  // finds the people to hire.
  await page.getByRole('radio', { name: /^Translation/ }).click();
  await page.getByRole('button', { name: 'Add room' }).click();
  await expect
    .poll(() => fake.callsOf('hq.staffNow'))
    .toMatchObject([
      [{ people: [{ role: 'specialist', skill: 'translation' }, { role: 'editor' }] }],
    ]);
  expect(savedGrant({ fake }, 'Translation')).toMatchObject({ kind: 'space', web: false });
});

test('for a room of another kind, the assistant finds out whom it needs', async () => {
  const { fake, page } = await openDialog();
  await page.getByRole('radio', { name: /^Room/ }).click();
  // No preset has this name, so the request for staff goes out with nobody in it.
  await page.getByRole('textbox', { name: 'Name' }).fill('Recipes');
  await page.getByRole('button', { name: 'Add room' }).click();
  await expect.poll(() => fake.callsOf('hq.staffNow')).toMatchObject([[{ people: [] }]]);
});

test('a team changes when it is saved, and who joined it meanwhile stays', async () => {
  const { fake, page } = await openDialog(TIDEBOOK);
  await page.getByRole('button', { name: 'Take Kai off the team' }).click();
  await page.getByRole('button', { name: /Taro/ }).click();
  // This goes to the store, past the dialog, while the moves of Kai and Taro are still unsaved.
  // The five on the team lose Kai and gain Taro and Noor, which makes six.
  hqActions.bindAgent('noor', TIDEBOOK);
  await expect.element(page.getByRole('tab', { name: 'Team · 6' })).toBeVisible();
  await expect.element(page.getByText('Missing: a second developer')).not.toBeInTheDocument();

  await page.getByRole('button', { name: 'Save' }).click();
  await expect
    .poll(() => savedGrant({ fake }, 'tidebook')?.team.toSorted())
    .toEqual(['arda', 'deniz', 'ines', 'maya', 'noor', 'taro']);
  // Saving a team also has to change where its people belong: Kai is left without a home project
  // and Taro gets this one.
  const homeOf = (id: string) => getHqState().roster.find((agent) => agent.id === id)?.homeProject;
  expect([homeOf('kai'), homeOf('taro')]).toEqual([undefined, TIDEBOOK]);
});

test('a room gets no folder that is refused or cannot be checked', async () => {
  // Every opened folder takes the next path from the front, so this order is the order of the
  // cases: refused with a reason, check failed, accepted.
  const folders = ['/home/robin/.ssh', '/home/robin/films', '/home/robin/photos'];
  const { page } = await openDialog(NOTES, {
    'dialog.openFolder': () => folders.shift(),
    'hq.checkFolder': (_room: string, path: string) => {
      // A check that rejects, unlike one that answers no, brings no reason. The folder must still
      // be kept out and named in the alert.
      if (path.endsWith('films')) return Promise.reject(new Error('The line is down.'));
      return path.endsWith('.ssh') ? { ok: false, reason: 'it holds keys' } : { ok: true, path };
    },
  });
  // A stored room opens on its team, so the rules have to be chosen first.
  await page.getByRole('tab', { name: 'Rules' }).click();
  const add = page.getByRole('button', { name: 'Add folder…' });
  await add.click();
  const alert = page.getByRole('alert');
  await expect.element(alert).toHaveTextContent(".ssh can't be given to a room: it holds keys.");
  await add.click();
  await expect.element(alert).toHaveTextContent("films can't be given to a room");
  await add.click();
  await expect.element(page.getByRole('button', { name: 'Remove photos' })).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Remove films' })).not.toBeInTheDocument();
});

test('the daily limit opens ready to type, and a slip leaves the old one', async () => {
  const { fake, page } = await openDialog(TIDEBOOK, {}, 'budget');
  const limit = page.getByRole('textbox', { name: 'Daily spending limit' });
  await expect.element(limit).toHaveFocus();
  // This cannot be read as a price, so leaving the field brings back the stored 5.
  await userEvent.fill(limit, '1.2.3');
  await userEvent.tab();
  await expect.element(limit).toHaveValue('5');
  // A decimal comma is accepted: the text 7,50 is saved as the number 7.5.
  await userEvent.fill(limit, '7,50');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => savedGrant({ fake }, 'tidebook')?.budgetUsdPerDay).toBe(7.5);
});

test('duties are suggested for the team and saved with the project', async () => {
  const { fake, page } = await openDialog(TIDEBOOK);
  await page.getByRole('tab', { name: 'Duties · 0' }).click();
  await page.getByRole('button', { name: 'Suggest a set' }).click();
  const tests = page.getByRole('group', { name: 'Run the tests, fix what breaks' });
  // The suggested duties start switched on, so this click turns the tests off. The tab counts only
  // duties that are on, hence 2 of 3, but all three are saved.
  await tests.getByRole('switch', { name: 'On' }).click();
  await expect.element(page.getByRole('tab', { name: 'Duties · 2' })).toBeVisible();
  await userEvent.selectOptions(tests.getByRole('combobox', { name: 'Who' }), 'Kai');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect
    .poll(() => savedGrant({ fake }, 'tidebook')?.duties)
    .toMatchObject([
      { kind: 'inspect', when: 'change', on: true },
      { kind: 'tests', when: 'change', on: false, who: ['kai'] },
      { kind: 'research', when: 'weekly', on: true },
    ]);
});

test('a project that another window removes takes its dialog away', async () => {
  const { page } = await openDialog(HARBOUR);
  await expect.element(page.getByRole('dialog', { name: 'Team & settings' })).toBeVisible();
  // Removes the grant from the store only. The dialog has to notice by itself that its project is
  // gone.
  hqActions.revokeGrant(HARBOUR);
  await expect.element(page.getByText('The office')).toBeVisible();
});
