/*
 * Renders FeatureModels in a browser against a fake bridge and plays one visit: a chosen model
 * that is gone, the way back to 'Automatic', and a choice that the host refuses to save.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { invalidateModelCache } from '../../app/connectedModels';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { FeatureModels } from './FeatureModels';

/**
 * The id is the label in lower case, so picking 'Haiku' below has to send 'haiku'.
 */
const models = ['Opus', 'Haiku'].map((label) => ({
  ...{ providerId: 'anthropic', providerLabel: 'Claude' },
  model: { id: label.toLowerCase(), label },
}));

test('a user chooses the model for a task, sees what is gone, and goes back to the usual one', async () => {
  const fake = installFakeBridge({
    'providers.listConnectedModels': models,
    'aiFeatures.getAllModels': { conflicts: { providerId: 'zai', modelId: 'glm-4' } },
    'aiFeatures.setModel': () => Promise.reject(new Error('The disk is full.')),
    'aiFeatures.clearModel': undefined,
  });
  // The cache outlives a single render. Dropping it makes the component read the models of this
  // fake bridge.
  invalidateModelCache();
  await render(<FeatureModels />);
  const picker = (name: string) => page.getByRole('combobox', { name: `Model for ${name}` });
  // The stored choice belongs to 'zai', which the connected models lack, so only its bare id can
  // be shown.
  await expect.element(picker('merge conflicts')).toHaveTextContent('glm-4');
  await picker('merge conflicts').click();
  await page.getByRole('option', { name: 'Automatic' }).click();
  await expect.element(picker('merge conflicts')).toHaveTextContent('Automatic');

  await picker('commit messages').click();
  await page.getByRole('option', { name: 'Haiku' }).click();
  // It could not be saved.
  await expect.element(page.getByText('The model could not be saved.')).toBeVisible();
  // The refused choice must not stay on screen as if it were saved.
  await expect.element(picker('commit messages')).toHaveTextContent('Automatic');
  expect(fake.callsOf('aiFeatures.setModel')).toEqual([['commitMessage', 'anthropic', 'haiku']]);
  expect(fake.callsOf('aiFeatures.clearModel')).toEqual([['conflicts']]);
});
