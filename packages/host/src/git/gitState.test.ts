/*
 * Runs real git commands in temporary repositories and checks which changes the host reports and
 * how long it holds a state. The git and watcher services run together in one test host, whose
 * events gather in the shared array `heard`. A folder has to be watched, and its watch proven
 * awake, before a change in it can be measured. Between steps the array is emptied, and a pause
 * lets late events arrive, so that each step is judged by its own events.
 */
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test, vi } from 'vitest';
import { startWatcher } from '../files/startWatcher';
import { repository } from '../test/repository';
import { startTestHost } from '../test/testHost';
import { startGit } from './startGit';

function startHost() {
  const host = startTestHost({ services: [startGit, startWatcher] });
  /** The kinds that were told of a folder, once each. */
  function told(path: string) {
    // One event carries its folder and a list of kinds. Several events for the same folder are
    // merged and sorted, so expected lists must be in alphabetical order.
    const changes = host.heard.flatMap(({ channel, args }) =>
      channel === 'git:stateChanged' ? (args as { projectPath: string; kinds: string[] }[]) : [],
    );
    const kinds = changes.flatMap(({ projectPath, kinds }) => (projectPath === path ? kinds : []));
    return [...new Set(kinds)].sort();
  }
  // Silence cannot be polled for, so tests that expect no event wait this long first.
  const quiet = () => new Promise((resolve) => setTimeout(resolve, 400));
  /** A watch needs a moment to begin, so something is changed until it is heard. */
  async function watch({ path, git }: Pick<ReturnType<typeof repository>, 'path' | 'git'>) {
    await host.invoke('watcher:start', path);
    const touch = () => git('config', 'test.value', String(Math.random()));
    // The git call is expected to print nothing, and joining it to the list turns ['refs'] into
    // "refs". A second kind would give "index,refs" and keep the poll going.
    await expect.poll(() => touch() + told(path), { interval: 200 }).toBe('refs');
    await quiet();
  }
  return { ...host, told, quiet, watch };
}

test('what a terminal does to a repository is told by its kind, in each of its working trees', async () => {
  const { heard, told, quiet, watch } = startHost();
  const { path, git, commit, write } = repository();
  commit({ 'a.txt': '' });
  const tree = join(temporaryFolder(), 'tree');
  git('worktree', 'add', '--quiet', '-b', 'side', tree);
  await watch({ path, git });
  await watch({ path: tree, git });

  // Each row holds an action, the kinds told of the main folder, and those told of the linked
  // tree. Branches and the stash are shared, so both hear of them; head and index belong to one
  // tree. Rows build on each other and cannot be reordered freely.
  for (const [act, here, there] of [
    [() => git('branch', 'topic/one'), ['refs'], ['refs']],
    [() => git('checkout', '--quiet', 'topic/one'), ['head', 'index'], []],
    [() => git('-C', tree, 'checkout', '--quiet', '--detach'), [], ['head', 'index']],
    [() => write({ 'a.txt': 'changed' }), [], []],
    [() => git('add', 'a.txt'), ['index'], []],
    [() => git('stash', '--quiet'), ['head', 'index', 'stash'], ['stash']],
    [() => commit({ 'b.txt': '' }), ['head', 'index', 'refs'], ['refs']],
  ] as const) {
    // Emptied in place, because `told` reads this same array.
    heard.length = 0;
    act();
    await quiet();
    // Lists of changes are read again after each of them, and once will do.
    const reports = heard.filter(
      ({ channel, args }) => channel === 'watcher:files-changed' && args[0] === path,
    );
    // A plain write tells no git kind but still changes files, so its row is recognised by the
    // source text of its action and expects one report too.
    expect(reports).toHaveLength(here.length > 0 || String(act).includes('write') ? 1 : 0);
    // The action's text stands on both sides only so that a failure names its row.
    await expect
      .poll(() => [String(act), told(path), told(tree)])
      .toEqual([String(act), here, there]);
  }
});

test('a merge that stops, and a repository that is only now made, are told as well', async () => {
  const { told, watch, invoke, quiet, heard } = startHost();
  const { path, git, commit } = repository();
  commit({ 'a.txt': 'first' });
  git('checkout', '--quiet', '-b', 'topic');
  commit({ 'a.txt': 'topic' });
  git('checkout', '--quiet', 'main');
  commit({ 'a.txt': 'main' });
  const empty = temporaryFolder();
  await watch({ path, git });
  await invoke('watcher:start', empty);
  await quiet();

  // Both branches changed a.txt, so the merge stops with a conflict and git exits with an error.
  expect(() => git('merge', 'topic')).toThrow();
  // The folder was already watched while it held no repository.
  repository(empty);
  await expect.poll(() => told(path)).toContain('merge');
  await expect.poll(() => told(empty)).toContain('head');

  await invoke('watcher:stop', path);
  heard.length = 0;
  // Aborting changes the repository again, but after the stop nobody may hear of it.
  git('merge', '--abort');
  await quiet();
  expect(told(path)).toEqual([]);
});

test('the state of a repository is held until it changes, and its version rises', async () => {
  const { invoke, watch } = startHost();
  const { path, git, commit, write } = repository();
  commit({ 'a.txt': '' });
  await watch({ path, git });
  // Both looks are needed: a state is held only when status and branches have each been seen.
  async function look() {
    const status = await invoke('git:status', path);
    const branches = await invoke('git:branches', path);
    return { ...status, ...branches };
  }
  const state = () => invoke('git:getState', path);
  /** A change may be told after the look that saw it already. */
  const lookUntilHeld = () =>
    vi.waitFor(async () => {
      const seen = await look();
      const held = await state();
      if (!held) throw new Error('Nothing is held.');
      return { seen, held };
    });

  expect(await state()).toBeNull();
  const { seen, held: first } = await lookUntilHeld();
  const { status, branches } = seen as Record<string, unknown>;
  expect(first).toEqual({ version: expect.any(Number), projectPath: path, status, branches });

  // One change touches only a file and the other only a ref; either has to drop the whole state.
  for (const change of [() => write({ 'b.txt': '' }), () => git('branch', 'topic')]) {
    await look();
    change();
    await expect.poll(state).toBeNull();
  }
  await look();
  await invoke('git:stageAll', path);
  // Asked once without polling, so the state must be gone by the time the staging has answered.
  expect(await state()).toBeNull();
  const { held: last } = await lookUntilHeld();
  expect(last.status.files).toEqual([{ path: 'b.txt', index: 'A', working_dir: ' ' }]);
  expect(last.version).toBeGreaterThan(first.version);
});
