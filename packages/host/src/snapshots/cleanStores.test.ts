/*
 * Checks which snapshots outlive a cleaning and that a moved project still reaches its own. `take`
 * writes a text to `a.txt` and returns the tree of the folder; `contentOf` leads from such a tree
 * to the name of the content, which `read` turns back into bytes. For a tree that is gone
 * `contentOf` gives the error message instead, so one helper serves for both outcomes.
 */
import { mkdirSync, readdirSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ChatSessionRecord } from '@brenvik/shared-types';
import { saveChatSessions } from '@brenvik/state';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { openCompanyLog } from '../hq/companyLog';
import { recordAs } from '../hq/records';
import { cleanStores } from './cleanStores';
import { createSnapshots } from './createSnapshots';

const EMPTY = '4b825dc642cb6eb9a060e54bf8d69288fbee4904';

function start() {
  const [stateDir, home] = [temporaryFolder(), temporaryFolder()];
  const folder = join(home, 'project');
  mkdirSync(folder);
  const snapshots = createSnapshots({ stateDir });
  async function take(text?: string) {
    if (text !== undefined) writeFileSync(join(folder, 'a.txt'), text);
    const taken = await snapshots.take(folder);
    if (!taken.success) throw new Error(taken.error);
    return taken.tree;
  }
  async function contentOf(tree: string, at = folder) {
    // Against the empty tree every file counts as new, so the first one is `a.txt`, the only file
    // these tests write into the folder.
    const changed = await snapshots.changes(at, EMPTY, tree);
    return changed.success ? (changed.files[0]?.after ?? '') : changed.error;
  }
  return { ...snapshots, stateDir, home, folder, take, contentOf };
}

test('an old snapshot stays as long as a chat, an unseen turn or a room names it', async () => {
  const { stateDir, folder, take, contentOf, read } = start();
  await take();
  // The calls in this list run one after the other, as they must: each overwrites the same `a.txt`
  // before its snapshot is taken.
  const [named, partly, forgotten] = [await take('one'), await take('two'), await take('three')];
  const ofRoom = await take('room');
  const log = openCompanyLog(stateDir);
  log.write([], recordAs('ticket:hq#T-1', { room: { first: ofRoom } }));
  log.close();
  const content = await contentOf(partly);
  const messages = [{ id: '1', checkpoint: named }];
  const chat = { id: 'chat', messages, worktreePath: folder } as never as ChatSessionRecord;
  saveChatSessions(folder, { upsert: [chat], remove: [] }, stateDir);
  mkdirSync(join(stateDir, 'chat-turns'));
  // A turn names a content, where the chat and the room name a whole tree. The cleaning has to
  // heed both kinds.
  writeFileSync(join(stateDir, 'chat-turns/1.json'), JSON.stringify({ blobs: { a: content } }));
  const [store = ''] = readdirSync(join(stateDir, 'snapshots'));
  const taken = join(stateDir, 'snapshots', store, 'refs/taken');
  // Sets every snapshot taken so far to the first second of 1970, so that age protects none of
  // them. The one taken after this loop keeps its fresh time and has to stay although nothing
  // names it.
  for (const tree of readdirSync(taken)) utimesSync(join(taken, tree), 1, 1);
  const young = await take('four');

  await cleanStores(stateDir);

  expect(await read(folder, await contentOf(named))).toMatchObject({ bytes: Buffer.from('one') });
  expect(await read(folder, content)).toMatchObject({ bytes: Buffer.from('two') });
  expect(await read(folder, await contentOf(young))).toMatchObject({ bytes: Buffer.from('four') });
  expect(await read(folder, await contentOf(ofRoom))).toMatchObject({ bytes: Buffer.from('room') });
  expect(await contentOf(forgotten)).toContain('no longer known');
  // The store still works after the cleaning, and the same text in the same folder gives the same
  // tree as before.
  expect(await take('one')).toBe(named);
});

test('a project that was moved finds its snapshots again', async () => {
  const { home, folder, take, contentOf, read } = start();
  const tree = await take('one');
  const moved = join(home, 'moved');
  renameSync(folder, moved);
  expect(await read(moved, await contentOf(tree, moved))).toMatchObject({ success: true });

  // Another folder in the old place has a history of its own.
  mkdirSync(folder);
  expect(await contentOf(tree)).toContain('no longer known');
  rmSync(folder, { recursive: true });
});
