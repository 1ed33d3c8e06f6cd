import { expect, test } from 'vitest';
import { startProviders } from '../providers/startProviders';
import { repository } from '../test/repository';
import { startScriptedModel } from '../test/scriptedModel.mjs';
import { startTestHost } from '../test/testHost';
import { startTexts } from './startTexts';

test('a model writes the message of a commit and merges a conflict, and its wrapping goes', async () => {
  const model = await startScriptedModel([
    { when: 'notes.md', text: '```\nWater the beans\n\nThey were dry.\n```' },
    { when: 'plan.ts', text: '```ts\nbeans and peas\n```' },
    { when: 'Hello', text: '"Dry beans."' },
  ]);
  const { invoke } = startTestHost({ services: [startProviders, startTexts] });
  const project = repository();
  expect(await invoke('ai:generateCommitMessage', project.path)).toMatchObject({ success: false });
  project.write({ 'notes.md': 'new notes\n' });
  expect(await invoke('ai:generateCommitMessage', project.path)).toMatchObject({
    error: 'No model is connected. Connect a provider in the settings.',
  });

  const connect = () => invoke('providers:connect', 'local', { url: model.url });
  await expect.poll(connect).toEqual({ success: true });
  expect(await invoke('ai:generateCommitMessage', project.path)).toEqual({
    success: true,
    message: 'Water the beans\n\nThey were dry.',
  });
  expect(JSON.stringify(model.requests.at(-1)?.body)).toContain('notes.md');
  const block = { ours: 'beans', theirs: 'peas', base: '' };
  expect(await invoke('ai:resolveConflictBlock', block, '', '', 'plan.ts')).toEqual({
    success: true,
    resolved: 'beans and peas',
  });
  const chat = { providerId: 'local', modelId: 'loopback', cwd: project.path, exchange: 'Hello' };
  expect(await invoke('providers:chatTitle', chat)).toEqual({ success: true, title: 'Dry beans' });
  model.close();
});
