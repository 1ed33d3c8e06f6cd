import { afterEach, expect, test } from 'vitest';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { reconcileProjectIds } from './reconcileProjectIds';

afterEach(() => {
  globalThis.bridge = undefined;
  globalThis.platform = undefined;
});

const project = (path: string, projectId?: string) => ({ path, name: path, projectId });

test('moved folders are followed, new ones get their id, and two on one folder become one', async () => {
  const places: Record<string, string> = { a: '/now/a', b: '/b', c: '/b' };
  installFakeBridge({
    'projects.pathFor': (id: string) => places[id] ?? null,
    'projects.resolve': (path: string) =>
      path === '/gone' ? Promise.reject(new Error('no such folder')) : `id of ${path}`,
  });
  const saved = [
    project('/old/a', 'a'),
    project('/b', 'b'),
    project('/copy', 'c'),
    project('/new'),
    project('/gone', 'lost'),
  ];

  expect(await reconcileProjectIds(saved)).toEqual({
    projects: [
      { ...project('/now/a', 'a'), name: '/old/a' },
      project('/b', 'b'),
      project('/new', 'id of /new'),
      project('/gone', 'lost'),
    ],
    moved: new Map([
      ['/old/a', '/now/a'],
      ['/copy', '/b'],
    ]),
    changed: true,
  });
});

test('a host that knows no ids leaves the list alone', async () => {
  installFakeBridge({ projects: null });
  const projects = [project('/a'), project('/a')];
  expect(await reconcileProjectIds(projects)).toMatchObject({ projects, changed: false });
});
