import type { MemoryGraph } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { layOutGraph, nodeAt } from './graphLayout';

const SIZE = { width: 800, height: 500 };
const note = (slug: string, type = 'insight') =>
  ({ slug, type, title: slug, sourceAgent: 'claude', degree: 1, superseded: false }) as const;
const graphOf = (nodes: readonly ReturnType<typeof note>[], edges: MemoryGraph['edges'] = []) =>
  ({ nodes, edges }) as MemoryGraph;

test('notes hang on their kinds, those beyond the first 500 are left out with their links', () => {
  const notes = Array.from({ length: 600 }, (_, index) => note(`n${index}`));
  const edges = [
    { source: 'n0', target: 'n1' },
    { source: 'n0', target: 'n599' },
  ];
  const { nodes, links } = layOutGraph(graphOf(notes, edges), 'garden', SIZE);
  expect(nodes).toHaveLength(2 + 500);
  expect(links.filter(({ isStructure }) => !isStructure)).toHaveLength(1);
});

test('a new note leaves every other one in its place, and a click finds the nearest', () => {
  const before = layOutGraph(graphOf([note('a')]), 'garden', SIZE).nodes;
  const [, , placed] = before;
  Object.assign(placed ?? {}, { x: 100, y: 50 });
  const { nodes, simulation } = layOutGraph(
    ...([graphOf([note('a'), note('b')]), 'garden', SIZE, before] as const),
  );
  simulation.tick(160);
  expect(nodes.find(({ id }) => id === 'a')).toMatchObject({ x: 100, y: 50 });
  expect(nodeAt(nodes, 108, 52)?.id).toBe('a');
  expect(nodeAt(nodes, 100, 300)).toBeUndefined();
});
