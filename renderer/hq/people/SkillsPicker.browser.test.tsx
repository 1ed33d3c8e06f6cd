/*
 * Walks one skill through its life in the picker: a failed preview, a good one, adding, a failed
 * removal and a real one. The fake bridge answers each call with a set reply, and the test swaps
 * replies before the click that needs them. `Picker` plays the parent and copies its list into
 * `skills`.
 */
import { failure } from '@brenvik/shared-types';
import { useState } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { SkillsPicker } from './SkillsPicker';

/**
 * Carries no `license`, and the preview card is expected to say so.
 */
const CHARTS = {
  id: 'charts',
  name: 'Sea charts',
  when: 'Reading sea charts.',
  source: { repo: 'harbour/skills', sha: '0123456789' },
};
const PREVIEW = {
  ...CHARTS,
  token: 'token-1',
  flags: ['It asks to run "make charts".'],
  entry: '---\nname: charts\n---\nRead the legend first.',
  files: [{ path: 'SKILL.md', bytes: 40 }],
};

let skills: readonly string[] = [];
function Picker() {
  const [value, setValue] = useState<readonly string[]>(['ffmpeg']);
  skills = value;
  // Names `charts` only, so `ffmpeg`, which is on, gets the note that no project uses it.
  const usage = [{ name: 'Tides', used: ['charts'] }];
  return <SkillsPicker value={value} onChange={setValue} defaults={['ffmpeg']} usage={usage} />;
}

test('a skill is looked at, added and taken away again', async () => {
  const fake = installFakeBridge({
    'hq.customSkills': [],
    'hq.previewSkill': failure('No skill is there.'),
    'hq.addSkill': { success: true, skill: CHARTS },
    'hq.removeSkill': failure('The disk is full.'),
  });
  const page = await render(<Picker />);
  await expect.element(page.getByText('Their projects do not use this yet')).toBeVisible();

  await userEvent.fill(page.getByRole('textbox', { name: 'Where the skill is' }), ' a link ');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('No skill is there.');
  fake.answer('hq.previewSkill', { success: true, preview: PREVIEW });
  await page.getByRole('button', { name: 'Preview' }).click();
  const card = page.getByRole('article', { name: 'Sea charts' });
  await expect.element(card).toHaveTextContent('No licence stated');
  await expect.element(card).toHaveTextContent('It asks to run "make charts".');
  await expect.element(card).not.toHaveTextContent('name: charts');

  // Set first, because a finished add makes the picker load the list again.
  fake.answer('hq.customSkills', [CHARTS]);
  await page.getByRole('button', { name: 'Add skill' }).click();
  await expect.element(page.getByRole('switch', { name: 'Sea charts: on' })).toBeVisible();
  await expect.element(page.getByText('Used in Tides')).toBeVisible();
  // The skill is added by the token of its preview, not by the typed link.
  expect(fake.callsOf('hq.addSkill')).toEqual([['token-1']]);
  expect(skills).toEqual(['ffmpeg', 'charts']);

  // The company still has it, so the agent keeps it.
  const remove = page.getByRole('button', { name: 'Remove Sea charts from the company' });
  await remove.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The disk is full.');
  expect(skills).toEqual(['ffmpeg', 'charts']);

  fake.answer('hq.removeSkill', { success: true });
  // The row goes with the reloaded list, the id through `onChange`; both replies must be in place
  // before the click.
  fake.answer('hq.customSkills', []);
  await remove.click();
  await expect.element(remove).not.toBeInTheDocument();
  expect(skills).toEqual(['ffmpeg']);
});
