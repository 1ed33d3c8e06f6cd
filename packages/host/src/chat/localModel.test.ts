import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { repository } from '../test/repository';
import { startScriptedModel } from '../test/scriptedModel.mjs';
import { startTestHost } from '../test/testHost';

test('a model on this computer is connected by its address, and then works in a chat', async () => {
  const model = await startScriptedModel([
    { tools: [{ name: 'Edit', input: { path: 'notes.md', old: 'water', new: 'beans' } }] },
    { text: 'Changed.' },
  ]);
  const { invoke } = startTestHost();
  const project = repository();
  project.commit({ 'notes.md': 'water\n' });

  const connected = await invoke('providers:connect', 'local', { url: model.url });
  const answer = await invoke('providers:chat', {
    ...{ requestId: 'one', sessionId: 'chat', providerId: 'local', modelId: 'loopback' },
    ...{ cwd: project.path, projectPath: project.path, permissionMode: 'ask-before-change' },
    messages: [{ role: 'user', content: 'Change the notes.' }],
  });
  model.close();

  expect(connected).toEqual({ success: true });
  expect(answer).toMatchObject({ success: true, content: 'Changed.' });
  expect(readFileSync(join(project.path, 'notes.md'), 'utf8')).toBe('beans\n');
});
