/*
 * Tests the memory of a project through a whole host, with a scripted model in place of a real
 * one. One test follows an agent that explores a project, one follows chats that read and leave
 * notes, and one follows the suggestions for tidying up. The script tells an agent's request from
 * other requests by whether it carries tools. Much happens after a call has returned, so the tests
 * wait for a visible result before they go on.
 */
import { updateSettings } from '@brenvik/state';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startChatTurns } from '../chat/startChatTurns';
import { startProviders } from '../providers/startProviders';
import { startState } from '../state/startState';
import { repository } from '../test/repository';
import { type ScriptedAnswer, startScriptedModel } from '../test/scriptedModel.mjs';
import { startTestHost } from '../test/testHost';
import { startMemory } from './startMemory';

type Body = Readonly<Record<string, unknown>>;
/**
 * The form in which the model writes a note in its text, whereas the helper below makes the object
 * that is passed to memory:write directly.
 */
const blockOf = (title: string, body: string) =>
  `<note title="${title}" type="gotcha" tags="garden">\n${body}\n</note>\n`;
const note = (title: string, body: string) => ({ title, type: 'insight', body }) as const;

/** A host with one model, on this computer. */
async function startWith(answer: (body: Body) => ScriptedAnswer) {
  const model = await startScriptedModel(answer);
  onTestFinished(model.close);
  const stateDir = temporaryFolder();
  const host = startTestHost({
    stateDir,
    services: [startState, startProviders, (core) => startChatTurns(core), startMemory],
  });
  const connect = () => host.invoke('providers:connect', 'local', { url: model.url });
  // Connecting is tried again until it succeeds, so the tests begin with a provider that can be
  // used.
  await expect.poll(connect).toEqual({ success: true });
  const project = repository();
  project.commit({ 'notes.md': 'water\n' });
  const turn = (requestId: string, sessionId: string, content: string) =>
    host.invoke('providers:chat', {
      ...{ requestId, sessionId, providerId: 'local', modelId: 'loopback' },
      ...{ cwd: project.path, projectPath: project.path, permissionMode: 'ask-before-change' },
      messages: [{ role: 'user', content }],
    });
  /** What the agents of the chats were told first. */
  const systems = () =>
    model.requests.flatMap(({ body: { tools, messages } }) =>
      tools ? [JSON.stringify((messages as object[])[0])] : [],
    );
  return { ...host, stateDir, path: project.path, turn, systems };
}
const titles = (notes: readonly { readonly title: string }[]) => notes.map(({ title }) => title);

test('an agent explores the project once, and its notes are there as soon as it has written them', async () => {
  // The first answer calls a tool, so the agent comes back with a second request. The second
  // answer calls none, which ends the run. Both carry a note, so saving during the run is tested
  // as well as saving at its end.
  const steps = [
    { text: blockOf('Beans climb', 'Give them a pole.'), tools: [{ name: 'List', input: {} }] },
    { text: blockOf('Snails', 'See [[beans-climb]].') },
  ];
  const { invoke, heard, path } = await startWith((body) =>
    'tools' in body ? (steps.shift() ?? { text: '' }) : { text: 'ok' },
  );
  // Both calls go out before either is answered. The second must fail although the first is still
  // looking for its model.
  const both = [invoke('memory:learn', path), invoke('memory:learn', path)];
  expect(await Promise.all(both)).toMatchObject([{ success: true }, { success: false }]);
  // The call has long returned when the run ends, so the status is asked until it says that
  // nothing is running.
  await vi.waitFor(async () =>
    expect(await invoke('memory:learnStatus', path)).toEqual({ running: false }),
  );
  const states = heard.filter(({ channel }) => channel === 'memory:learnState');
  // The order matters: the first note is saved before the tool of the same answer starts, and so
  // before the run is over.
  expect(states.map(({ args: [state] }) => state)).toMatchObject([
    { state: 'running' },
    { state: 'activity', detail: 'Saved “Beans climb”' },
    { state: 'activity', detail: 'List' },
    { state: 'activity', detail: 'Saved “Snails”' },
    { state: 'done' },
  ]);
  expect(titles(await invoke('memory:list', path)).sort()).toEqual(['Beans climb', 'Snails']);
  // The one link is the [[beans-climb]] in the second note, which names the first by its slug.
  expect((await invoke('memory:graph', path)).edges).toHaveLength(1);
});

test('a chat starts from the notes, keeps that beginning, and leaves what it taught', async () => {
  // Requests with tools are the chat's own and get plain talk. The one without tools gets a note
  // block, which is how the chat comes to leave a note.
  const { invoke, path, turn, systems, stateDir } = await startWith((body) =>
    'tools' in body
      ? { text: `We use poles of hazel. ${'They last. '.repeat(60)}` }
      : { text: blockOf('Poles are of hazel', 'Others rot.') },
  );
  await invoke('memory:write', path, note('Beans climb', 'Give them a pole.'));
  await turn('one', 'chat', 'Plant the beans.');
  // The new note has to be there before the second turn. Otherwise an unchanged beginning would
  // prove nothing.
  await vi.waitFor(async () =>
    expect(titles(await invoke('memory:list', path))).toContain('Poles are of hazel'),
  );
  await turn('two', 'chat', 'And the peas.');
  expect(systems()[0]).toContain('Give them a pole.');
  // Same session, so the beginning must be the same to the letter, although the project has one
  // more note by now.
  expect(systems()[1]).toBe(systems()[0]);
  expect(await invoke('memory:activity', path)).toContainEqual(
    expect.objectContaining({ agent: 'local', kind: 'injected', noteSlug: 'beans-climb' }),
  );

  updateSettings((settings) => ({ ...settings, memory: { enabled: false } }), stateDir);
  // A new session, because the old one keeps the beginning that it already has. Exactly one more
  // agent request is expected, and without the note.
  await turn('three', 'other', 'Plant the beans.');
  expect(systems().slice(2)).toEqual([expect.not.stringContaining('Give them a pole.')]);
});

test('a review suggests, and only the user tidies up', async () => {
  // Three suggestions, of which one is good as it stands. The second also names a note that does
  // not exist, and the third is of a kind that does not exist.
  const review =
    '<suggest kind="merge" slugs="beans, poles" reason="Both are about poles." title="Beans need poles">\nOf hazel.\n</suggest>\n<suggest kind="delete" slugs="weather, nothing" reason="Not about the project."></suggest>\n<suggest kind="burn" slugs="beans" reason="No."></suggest>';
  const { invoke, path } = await startWith(() => ({ text: review }));
  // "Same" is written twice on purpose: the two notes give the suggestion that comes from a rule,
  // without a model.
  for (const title of ['Beans', 'Poles', 'Weather', 'Same', 'Same']) {
    await invoke('memory:write', path, note(title, `About ${title}.`));
  }
  const kinds = async () =>
    (await invoke('memory:maintenance', path)).suggestions.map(({ kind, source, slugs }) =>
      [kind, source, ...slugs].join(' '),
    );
  const rule = expect.stringMatching(/^merge rule same/);
  expect(await kinds()).toEqual([rule]);
  expect(await invoke('memory:maintenanceRun', path)).toEqual({ success: true });
  // From "weather, nothing" only the existing slug is left, and "burn" is gone altogether. The
  // model's suggestions stand before the rule's, and the destructuring below relies on that order.
  expect(await kinds()).toEqual(['merge model beans poles', 'delete model weather', rule]);

  const [merge, remove, same] = (await invoke('memory:maintenance', path)).suggestions;
  expect(await invoke('memory:maintenanceApply', path, merge?.id ?? '')).toEqual({ success: true });
  await invoke('memory:maintenanceDismiss', path, remove?.id ?? '');
  await invoke('memory:maintenanceDismiss', path, same?.id ?? '');
  expect(await kinds()).toEqual([]);
  // The merged note lives on under the first slug with the new title and text, while both old
  // notes are found in the archive.
  expect(await invoke('memory:read', path, 'beans')).toMatchObject({
    body: 'Of hazel.',
    frontmatter: { title: 'Beans need poles' },
  });
  expect(await invoke('memory:archived', path)).toMatchObject([
    { slug: 'beans' },
    { slug: 'poles' },
  ]);
  // The model gives the same answer again. Neither the dismissed suggestions nor the merge already
  // carried out may come back.
  expect(await invoke('memory:maintenanceRun', path)).toEqual({ success: true });
  expect(await kinds()).toEqual([]);
});
