/*
 * Runs the hiring dialog in a browser against an example company whose host gives prepared
 * answers. The helper sets up the store and renders; the tests then go through the steps as a user
 * would, one by keyboard alone and one with clicks, and check what reaches hq.saveAgent or what is
 * left on screen when it fails.
 */
import { failure } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { hqActions } from '../store/hqActions';
import { useHqField } from '../store/useHq';
import { startExampleCompany } from '../testing/exampleCompany';
import { TIDEBOOK } from '../testing/exampleLog';
import { HireDialog } from './HireDialog';

const model = (id: string, tier: string, tools = true) => ({
  providerId: 'north',
  providerLabel: 'North',
  model: { id, label: id, tier, contextWindow: 200_000, capabilities: { tools } },
});
/**
 * One model for each of three tiers. The team lead below is expected to get fjord, the one at
 * 'max'; words alone is without tools.
 */
const MODELS = [model('fjord', 'max'), model('bay', 'balanced'), model('words', 'fast', false)];

/**
 * The plain text appears once wizardOpen is false, which is how the tests see that the dialog has
 * closed.
 */
function Screen() {
  const isOpen = useHqField((hq) => hq.wizardOpen);
  return isOpen ? <HireDialog /> : 'The office';
}
async function openDialog(answers = {}) {
  const company = await startExampleCompany({
    answers: { 'providers.listConnectedModels': MODELS, ...answers },
  });
  // Must come before the render: the dialog reads the selected project once, for its first form,
  // and the saved homeProject depends on it.
  hqActions.selectProject(TIDEBOOK);
  hqActions.openWizard(true);
  return { ...company, page: await render(<Screen />) };
}

test('someone is hired with the keyboard alone', async () => {
  const { fake, page } = await openDialog();
  // The focus is on the chosen role from the start, so the keys work without a click.
  await expect.element(page.getByRole('button', { name: /^Developer/ })).toHaveFocus();
  // Home goes to the first role, the team lead; Enter chooses it and moves on to the details.
  await userEvent.keyboard('{Home}{Enter}');
  const name = page.getByRole('textbox', { name: 'Name' });
  await expect.element(name).toHaveFocus();
  await userEvent.fill(name, 'Maya Tide');
  await expect.element(page.getByText(/Someone called Maya already works here/)).toBeVisible();
  // Neither Enter nor Alt with the right arrow may leave the step while the name is taken.
  await userEvent.keyboard('{Enter}{Alt>}{ArrowRight}{/Alt}');
  await expect.element(name).toBeVisible();

  await userEvent.fill(name, 'Åse');
  await userEvent.keyboard('{Enter}');
  // The best of the models that can do the work.
  await expect.element(page.getByRole('button', { name: /^fjord Main/ })).toHaveFocus();
  // Escape leaves the innermost thing first.
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('combobox')).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('button', { name: /^fjord Main/ })).toHaveFocus();
  // Moves on from the models and each later step, and on the last one hires.
  const next = '{Control>}{Enter}{/Control}';
  await userEvent.keyboard(next);
  await expect.element(page.getByText('For this role')).not.toBeInTheDocument();
  await userEvent.keyboard(next);
  // This mode came with the role; nothing in the test has set it.
  await expect.element(page.getByRole('radio', { name: 'Read only' })).toBeChecked();
  await userEvent.keyboard(next);
  await expect.element(page.getByRole('button', { name: 'Hire Åse' })).toBeVisible();
  await userEvent.keyboard(next);

  await expect.element(page.getByText('The office')).toBeVisible();
  // Other fields of the agent are ignored, but the lengths of the lists must match: exactly one
  // call with one argument.
  expect(fake.callsOf('hq.saveAgent')).toMatchObject([
    [
      {
        name: 'Åse',
        role: 'Team lead',
        model: { provider: 'north', model: 'fjord' },
        homeProject: TIDEBOOK,
      },
    ],
  ]);
});

test('a hire that the company refuses keeps all that was entered, and says why', async () => {
  const { page } = await openDialog({ 'hq.saveAgent': failure('The disk is full.') });
  // Takes the developer, who already has the focus.
  await userEvent.keyboard('{Enter}');
  await userEvent.fill(page.getByRole('textbox', { name: 'Name' }), 'Åse');
  // Waiting for aria-current before the next click makes sure that each click leaves the step it
  // is meant for.
  for (const step of ['Models', 'Skills', 'Instructions', 'Look']) {
    await page.getByRole('button', { name: 'Next' }).click();
    await expect.element(page.getByRole('button', { name: step })).toHaveAttribute('aria-current');
  }
  await page.getByRole('button', { name: 'Hire Åse' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The disk is full.');
  await page.getByRole('button', { name: 'Details' }).click();
  await expect.element(page.getByRole('textbox', { name: 'Name' })).toHaveValue('Åse');

  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByText('The office')).toBeVisible();
});
