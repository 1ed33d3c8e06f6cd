/*
 * Runs reconcileProjectIds against a fake host and checks the changes it proposes, including when
 * the host fails or has no project ids.
 */
import { afterEach, expect, test } from 'vitest';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { reconcileProjectIds } from './reconcileProjectIds';

// The bridge is global, so each test must leave it empty for the next.
afterEach(() => {
  globalThis.bridge = undefined;
  globalThis.platform = undefined;
});

const project = (path: string, projectId?: string) => ({ path, name: path, projectId });

test('moved folders get their new path, new ones their id, and the others do not change', async () => {
  const folders: Record<string, string> = { a: '/now/a', b: '/b' };
  installFakeBridge({
    'projects.pathFor': (id: string) => folders[id] ?? null,
    'projects.resolve': (path: string) =>
      path === '/gone' ? Promise.reject(new Error('no such folder')) : `id of ${path}`,
  });

  // One project per outcome: moved, unchanged, without an id, and unknown to the host. The
  // rejected request for /gone must not spoil the other results.
  const saved = [project('/a', 'a'), project('/b', 'b'), project('/new'), project('/gone', 'lost')];
  expect(await reconcileProjectIds(saved)).toEqual({
    '/a': { path: '/now/a' },
    '/new': { projectId: 'id of /new' },
  });
  // No changes means undefined, not an empty object.
  expect(await reconcileProjectIds([project('/b', 'b')])).toBeUndefined();
});

test('without ids from the host, the list does not change', async () => {
  installFakeBridge({ projects: null });
  expect(await reconcileProjectIds([project('/a'), project('/a')])).toBeUndefined();
});
