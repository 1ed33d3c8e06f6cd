/*
 * Calls the text channels on a test host and lets a scripted model answer, so that a test covers
 * the way from the request through the prompt to the tidied result. The model gives one fixed
 * answer, which each test picks to bring out a certain treatment, and `asked` shows what it was
 * last sent. Changes come from git repositories made for the test.
 */
import type { Requests } from '@brenvik/shared-types';
import { updateSettings } from '@brenvik/state';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startGit } from '../git/startGit';
import { startAiFeatures } from '../providers/startAiFeatures';
import { startProviders } from '../providers/startProviders';
import { repository } from '../test/repository';
import { type ScriptedAnswer, startScriptedModel } from '../test/scriptedModel.mjs';
import { startTestHost } from '../test/testHost';
import { startInlineEdits } from './startInlineEdits';
import { startTexts } from './startTexts';

/** A host with one model, on this computer. It answers every question in the same way. */
async function startWith(answer: ScriptedAnswer) {
  const model = await startScriptedModel(() => answer);
  onTestFinished(model.close);
  const stateDir = temporaryFolder();
  const host = startTestHost({
    stateDir,
    services: [startProviders, startAiFeatures, startGit, startTexts, startInlineEdits],
  });
  const connect = () => host.invoke('providers:connect', 'local', { url: model.url });
  // Polling calls `connect` anew each time, so a first attempt that fails does not end the test.
  await expect.poll(connect).toEqual({ success: true });
  const asked = () => JSON.stringify(model.requests.at(-1)?.body ?? {});
  return { ...host, stateDir, model, asked };
}
/**
 * The content is built around the selection, so `withSelection` finds it there and marks it in
 * place.
 */
const edit = (selected: string): Parameters<Requests['ai:inlineEdit']> => [
  ...([selected, 'Add peas.', `# Plan\n${selected}end\n`, 'markdown', 'plan.md'] as const),
];

test('without a model, nobody is asked, and the user reads what to do', async () => {
  const { invoke } = startTestHost({ services: [startProviders, startTexts] });
  const project = repository();
  // The changes are read before a model is looked for, so an unchanged project gives this error
  // even though no model is connected.
  expect(await invoke('ai:generateCommitMessage', project.path)).toMatchObject({
    error: 'Nothing has changed.',
  });
  project.write({ 'notes.md': 'new notes\n' });
  expect(await invoke('ai:generateCommitMessage', project.path)).toMatchObject({
    error: 'No model is connected. Connect a provider in the settings.',
  });
});

test('the message of a commit is written from all files, also new ones, but not from keys', async () => {
  const { invoke, asked } = await startWith({
    text: '```\nWater the beans\n\nThey were dry.\n```',
  });
  const project = repository();
  project.commit({ 'plan.md': 'peas\n' });
  // Two of these files are new to git and have no diff, so their own text is sent. That would
  // include the token if it were not scrubbed.
  project.write({ 'notes.md': 'new notes\n', 'plan.md': 'beans\n', key: 'token=made-up-key\n' });
  expect(await invoke('ai:generateCommitMessage', project.path)).toEqual({
    success: true,
    message: 'Water the beans\n\nThey were dry.',
  });
  // The request is searched as JSON, where a line break is written as an escape, so `.*` can reach
  // across the lines of the prompt.
  expect(asked()).toMatch(/-peas.*\+beans.*new notes/);
  expect(asked()).not.toContain('made-up-key');
});

test('changes are divided into commits, and each commit takes its files alone', async () => {
  // The numbers stand for 1 `a plan.md`, 2 `notes.md` and 3 `plans.md`, as a renamed file counts
  // as two. The name `gone.md` is not among the changes and is dropped. The second group loses 3
  // to the first, and 99 names no file, so the group disappears. That leaves `notes.md` for "Other
  // changes".
  const groups = [
    { files: [1, 3, 'gone.md'], message: 'Move the plan' },
    { files: [3, 99], message: 'Nothing is left for this one' },
  ];
  const { invoke } = await startWith({
    text: `Here:\n\`\`\`json\n${JSON.stringify(groups)}\n\`\`\``,
  });
  const project = repository();
  project.commit({ 'a plan.md': 'peas\n', 'notes.md': 'dry\n' });
  project.git('mv', 'a plan.md', 'plans.md');
  project.write({ 'notes.md': 'wet\n', 'left out.md': 'later\n' });

  const answer = await invoke('ai:analyzeChanges', project.path, ['left out.md']);
  expect(answer).toEqual({
    success: true,
    groups: [
      { files: ['a plan.md', 'plans.md'], message: 'Move the plan' },
      { files: ['notes.md'], message: 'Other changes' },
    ],
  });
  // The groups are committed one after the other, while the changes of the later ones are still in
  // the working tree.
  for (const { files, message, body } of answer.success ? answer.groups : [])
    expect(await invoke('ai:commitGroup', project.path, files, message, body)).toEqual({
      success: true,
    });
  // git lists the newest commit first, so the groups appear here in reverse.
  expect(project.git('log', '--format=%s', '--name-status', '--no-renames', '-2')).toBe(
    'Other changes\n\nM\tnotes.md\nMove the plan\n\nD\ta plan.md\nA\tplans.md',
  );
  // The excluded file is still untracked, so neither commit took it along.
  expect(project.git('status', '--porcelain')).toBe('?? "left out.md"');
  // Refused are an empty list, a path outside the project, a file of git's own folder and a file
  // that does not exist.
  for (const files of [[], ['../x'], ['.git/config'], ['no.md']])
    expect(await invoke('ai:commitGroup', project.path, files, 'No')).toMatchObject({
      success: false,
    });
});

// The first answer has no brackets at all. The second is cut after its last `]` and is then no
// valid JSON. The third can be parsed, but with a single changed file the number 7 names nothing,
// and the other entries are no records.
test.each([
  ['no list', 'I would make two commits.'],
  ['half a list', '[{"files": [1], "message": "Wa'],
  ['a list of nothing', '[{"files": [7], "message": "Water"}, null, 3]'],
  ['far too much', `[${'{"files": [1]},'.repeat(8000)}`],
])('%s divides nothing', async (_, text) => {
  const { invoke } = await startWith({ text });
  const project = repository();
  project.write({ 'notes.md': 'new\n' });
  expect(await invoke('ai:analyzeChanges', project.path)).toMatchObject({ success: false });
});

// Here undefined means that the request failed. The empty fence gives an empty string instead,
// which says that nothing of the piece stays.
test.each([
  ['  beans and peas', '  beans and peas'],
  ['```ts\n  beans and peas\n```', '  beans and peas'],
  ['```\n```', ''],
  ['<<<<<<< ours\nbeans\n=======\npeas\n>>>>>>> theirs', undefined],
])('of the merged piece %j, the file gets %j', async (text, resolved) => {
  const { invoke } = await startWith({ text });
  const block = { ours: '  beans', theirs: '  peas', base: '' };
  const answer = await invoke('ai:resolveConflictBlock', block, '', '', 'plan.ts');
  expect(answer.success ? answer.resolved : undefined).toBe(resolved);
});

test('a selected piece is edited in its own form', async () => {
  const { invoke, asked } = await startWith({ text: '  beans\n  peas' });
  // The model answers with plain line breaks and none at the end; the selection's own kind comes
  // back in both places.
  expect(await invoke('ai:inlineEdit', ...edit('  beans\r\n'))).toEqual({
    success: true,
    code: '  beans\r\n  peas\r\n',
  });
  expect(asked()).toContain('<selected>  beans');
});

test('an edit that hangs is stopped by its own window, or by the next edit there', async () => {
  // The delay holds the answer back, so that the edit is still open when it is cancelled.
  const { invoke, as, model } = await startWith({ text: 'beans '.repeat(100), delay: 2000 });
  // Waiting until the model has been asked makes sure that an edit is stopped while it runs, not
  // before it began. Requests to other paths do not count.
  const isAsked = (times: number) =>
    vi.waitFor(() =>
      expect(model.requests.filter(({ path }) => path.endsWith('completions'))).toHaveLength(times),
    );
  const first = invoke('ai:inlineEdit', ...edit('beans'));
  await isAsked(1);
  // A cancel from another window must not touch the first edit. It is the second edit, from the
  // same window, that stops it.
  await as('window:2')('ai:cancelInlineEdit');
  const second = invoke('ai:inlineEdit', ...edit('beans'));
  expect(await first).toEqual({ success: false, error: 'Stopped.' });
  await isAsked(2);
  await invoke('ai:cancelInlineEdit');
  expect(await second).toEqual({ success: false, error: 'Stopped.' });
});

test('a chat is named, a branch too, and a task is written out for its project', async () => {
  // One answer serves all three requests. The title keeps the first line without its quotes and
  // full stop, and the branch name is also put in lower case and closed up around the slash.
  const { invoke, asked } = await startWith({ text: '"Dry / beans."\nIs that fine?' });
  const project = repository();
  project.write({ 'README.md': 'A garden.\n' });
  const chat = { providerId: 'local', modelId: 'loopback', cwd: project.path, exchange: 'Hello' };
  expect(await invoke('providers:chatTitle', chat)).toEqual({
    success: true,
    title: 'Dry / beans',
  });
  expect(await invoke('ai:generateBranchName', 'Water')).toEqual({
    success: true,
    name: 'dry/beans',
  });
  expect(await invoke('ai:enhanceTaskDescription', 'Water them', project.path)).toMatchObject({
    success: true,
  });
  expect(asked()).toContain('A garden.');
});

test('a feature uses its own model, else that of the settings, else a fast one, if it is there', async () => {
  const { invoke, stateDir, model, router } = await startWith({ text: 'beans' });
  // The fast model stands second, so that choosing it cannot come from simply taking the first.
  const connected = ['slow', 'quick', 'own', 'general'].map((id) => ({
    ...{ providerId: 'local', providerLabel: 'Local models' },
    model: { id, label: id, ...(id === 'quick' && { tier: 'fast' as const }) },
  }));
  // From here on the host lists these four models instead of the one it connected to.
  router.register('providers:listConnectedModels', () => connected);
  async function asked() {
    await invoke('ai:generateBranchName', 'Water');
    return model.requests.at(-1)?.body.model;
  }
  const choose = (id: string) => invoke('aiFeatures:setModel', 'branchName', 'local', id);

  expect(await asked()).toBe('quick');
  const ai = { provider: 'local', model: 'general' };
  updateSettings((settings) => ({ ...settings, ai }), stateDir);
  expect(await asked()).toBe('general');
  await choose('own');
  expect(await asked()).toBe('own');
  // The choice for the feature is not in the list, so the general one from the settings is used,
  // ahead of the fast model.
  await choose('gone');
  expect(await asked()).toBe('general');
});
