/*
 * Tests the memory service through the channels that a window would call, with a test host that
 * runs only this service and a temporary folder as the project. The cases follow notes through
 * their life: written by hand or by an agent, moved between the two storage places, thrown away,
 * archived and restored. Each test builds its own host, so no notes pass from one to the next.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test, vi } from 'vitest';
import { startTestHost } from '../test/testHost';
import { startMemory } from './startMemory';

const note = (title: string, body: string) => ({ title, type: 'insight', body }) as const;

function startVault(desktop = {}) {
  const host = startTestHost({ services: [startMemory], desktop });
  const project = temporaryFolder();
  // Counts only what was told about this project, as a host can hold several.
  const changes = () =>
    host.heard.filter(({ channel, args }) => channel === 'memory:changed' && args[0] === project);
  return { ...host, project, changes };
}

test('a note that another program writes is found, and every window is told', async () => {
  const { invoke, project, changes } = startVault();
  const made = await invoke('memory:write', project, note('Beans', 'Sow.'));
  const { filePath = '' } = (await invoke('memory:read', project, 'beans')) ?? {};
  expect(made).toEqual({ success: true, slug: 'beans' });
  const before = changes().length;

  // The path goes up from the note's own file, so the new file lands beside it without the test
  // knowing where the vault lies. It is written past the service, which has to notice it by
  // itself.
  writeFileSync(join(filePath, '../snails.md'), 'They come at night.');
  await vi.waitFor(async () =>
    expect(await invoke('memory:search', project, 'night')).toHaveLength(1),
  );
  await vi.waitFor(() => expect(changes().length).toBeGreaterThan(before));
});

test('the notes of all projects move into the projects and back, or stay where they are', async () => {
  const { invoke, project, stateDir } = startVault();
  const inProject = join(project, '.brenvik/memory');
  await invoke('memory:write', project, note('Beans', 'Sow.'));
  mkdirSync(inProject, { recursive: true });
  writeFileSync(join(inProject, 'beans.md'), 'Water.');

  expect(await invoke('memory:migrate', true)).toEqual({ success: true });
  // Both places hold a "beans.md". Neither text may be lost: the one already in the project comes
  // first, the moved one follows after an empty line.
  expect(readFileSync(join(inProject, 'beans.md'), 'utf8')).toBe('Water.\n\nSow.\n');
  expect(await invoke('memory:list', project)).toMatchObject([{ slug: 'beans' }]);

  const second = temporaryFolder();
  await invoke('memory:write', second, note('Peas', 'Sow.'));
  const state = join(stateDir, 'memory');
  const [vault = ''] = readdirSync(state).filter((name) => existsSync(join(state, name, 'notes')));
  // Folders with the names of the notes stand where files would have to go, which makes the way
  // back fail. Afterwards both projects must still list their note.
  mkdirSync(join(state, vault, 'notes/beans.md'), { recursive: true });
  mkdirSync(join(state, vault, 'notes/peas.md'), { recursive: true });
  expect(await invoke('memory:migrate', false)).toMatchObject({ success: false });
  expect(await invoke('memory:list', project)).toMatchObject([{ slug: 'beans' }]);
  expect(await invoke('memory:list', second)).toMatchObject([{ slug: 'peas' }]);
});

test('a deleted note goes to the trash', async () => {
  const trashed: string[] = [];
  const { invoke, project } = startVault({
    // Reads the file at the moment it is handed over, which shows that it still exists then.
    // `push` returns the new length, so the answer is true.
    trashItem: async (path: string) => trashed.push(readFileSync(path, 'utf8')) > 0,
  });
  await invoke('memory:write', project, note('Beans', 'Sow.'));
  // The second slug tries to lead out of the vault. It is passed over without an error, and just
  // one file reaches the trash.
  expect(await invoke('memory:delete', project, ['beans', '../../settings'])).toEqual({
    success: true,
  });
  expect(trashed).toEqual([expect.stringMatching(/Sow\.\n$/)]);
});

test('what agents do with notes is shown as activity, and what the user reads is not', async () => {
  const { invoke, project } = startVault();
  await invoke('memory:write', project, note('Beans', 'Sow.'), { agent: 'claude' });
  await invoke('memory:read', project, 'beans');
  await invoke('memory:search', project, 'sow', { agent: 'codex' });
  // The newest comes first. The read in between names no agent and leaves no entry.
  expect(await invoke('memory:activity', project)).toMatchObject([
    { agent: 'codex', kind: 'searched', noteSlug: 'beans' },
    { agent: 'claude', kind: 'wrote', noteSlug: 'beans' },
  ]);
});

test('a note that the user brings back is not suggested for the archive again', async () => {
  const { invoke, project } = startVault();
  await invoke('memory:write', project, note('Beans', 'Sow.'));
  await invoke('memory:write', project, note('Peas', 'Sow.'));
  // A superseded note is what makes the rules suggest the archive here, so no model is needed.
  await invoke('memory:supersede', project, 'beans', 'peas');
  const [suggestion] = (await invoke('memory:maintenance', project)).suggestions;
  expect(suggestion).toMatchObject({ kind: 'archive', slugs: ['beans'] });
  await invoke('memory:maintenanceApply', project, suggestion?.id ?? '');
  expect(await invoke('memory:restore', project, 'beans')).toEqual({ success: true });
  expect(await invoke('memory:list', project)).toHaveLength(2);
  // "beans" is still superseded, so the rule would apply again. The list is empty because
  // restoring left the mark "archive beans".
  expect(await invoke('memory:maintenance', project)).toMatchObject({ suggestions: [] });
});
