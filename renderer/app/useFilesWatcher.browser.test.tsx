/*
 * Mounts readers of a folder and of one below it on a fake bridge, then checks who hears a change
 * and which watch calls go out.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { installFakeBridge } from './testing/fakeBridge';
import { useFilesWatcher } from './useFilesWatcher';

function Reader({ folder, onChange }: { folder: string; onChange: () => void }) {
  useFilesWatcher(folder, onChange);
  return null;
}

test('a folder is watched once for all who read it, until the last has gone', async () => {
  const { calls, emit } = installFakeBridge();
  const heard: string[] = [];
  const reader = (name: string, folder = '/garden') => (
    <Reader key={name} folder={folder} onChange={() => heard.push(name)} />
  );
  const screen = await render([reader('tree'), reader('review'), reader('other', '/garden/src')]);
  emit('watcher.onFilesChanged', '/garden');
  // `review` still uses `/garden`, so only the watch on `/garden/src` stops here.
  await screen.rerender([reader('review')]);
  emit('watcher.onFilesChanged', '/garden');
  await screen.rerender(null);

  // `other` is missing because a reader reacts only to an event that names exactly its own folder.
  expect(heard).toEqual(['tree', 'review', 'review']);
  expect(calls).toEqual([
    ['watcher.start', '/garden'],
    ['watcher.start', '/garden/src'],
    ['watcher.stop', '/garden/src'],
    ['watcher.stop', '/garden'],
  ]);
});
