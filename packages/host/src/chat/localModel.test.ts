/*
 * Connects a scripted model server as the local provider and lets one chat turn edit a file
 * through it. The state, provider and chat services share one test host, so the address saved
 * while connecting is the one that the turn uses. The script answers with an edit call first and
 * with the closing text after it.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startProviders } from '../providers/startProviders';
import { startState } from '../state/startState';
import { repository } from '../test/repository';
import { startScriptedModel } from '../test/scriptedModel.mjs';
import { startTestHost } from '../test/testHost';
import { startChatTurns } from './startChatTurns';

test('a model on this computer is connected by its address, and then works in a chat', async () => {
  const model = await startScriptedModel([
    { tools: [{ name: 'Edit', input: { path: 'notes.md', old: 'water', new: 'beans' } }] },
    { text: 'Changed.' },
  ]);
  const { invoke } = startTestHost({
    services: [startState, startProviders, (core) => startChatTurns(core)],
  });
  const project = repository();
  project.commit({ 'notes.md': 'water\n' });

  // A busy machine can take longer than the host waits for a server.
  const connect = () => invoke('providers:connect', 'local', { url: model.url });
  await expect.poll(connect).toEqual({ success: true });
  // Nobody answers a permission here: this mode lets edits through and sets only the running of
  // commands to ask.
  const answer = await invoke('providers:chat', {
    ...{ requestId: 'one', sessionId: 'chat', providerId: 'local', modelId: 'loopback' },
    ...{ cwd: project.path, projectPath: project.path, permissionMode: 'ask-before-change' },
    messages: [{ role: 'user', content: 'Change the notes.' }],
  });
  model.close();

  expect(answer).toMatchObject({ success: true, content: 'Changed.' });
  expect(readFileSync(join(project.path, 'notes.md'), 'utf8')).toBe('beans\n');
});
