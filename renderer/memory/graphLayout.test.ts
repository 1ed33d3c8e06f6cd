/*
 * Checks the layout without a canvas, on small made-up graphs: the cap on notes, places kept from
 * one layout to the next, finding a node under a point, and fitting the view.
 */
import type { MemoryGraph } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { fitView, layOutGraph, nodeAt } from './graphLayout';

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
  // The 2 are the project and the single kind that all these notes share.
  expect(nodes).toHaveLength(2 + 500);
  expect(links.filter(({ isStructure }) => !isStructure)).toHaveLength(1);
});

test('one more note leaves the others in their places, and a click finds the nearest', () => {
  const notes = ['a', 'b', 'c', 'd'].map((slug) => note(slug));
  const before = layOutGraph(graphOf(notes), 'garden', SIZE);
  // The layout comes back stopped, so the test has to advance it by hand.
  before.simulation.tick(160);
  const placeOf = (nodes: typeof before.nodes, id: string) => {
    const { x = 0, y = 0 } = nodes.find((node) => node.id === id) ?? {};
    return { x, y };
  };
  // Five notes just fit the room of 4 * 1.25 = 5, so the old nodes are pinned and the exact
  // comparison below holds.
  const { nodes, simulation } = layOutGraph(
    ...([graphOf([...notes, note('e')]), 'garden', SIZE, before] as const),
  );
  simulation.tick(160);
  const a = placeOf(nodes, 'a');
  expect(a).toEqual(placeOf(before.nodes, 'a'));
  expect(nodeAt(nodes, a.x + 4, a.y - 2)?.id).toBe('a');
  expect(nodeAt(nodes, a.x, a.y + 2000)).toBeUndefined();
});

test('a large graph is shown whole, a small one in its usual size', () => {
  const at = (x: number, y: number) => ({ x, y }) as Parameters<typeof fitView>[0][number];
  // With a margin of 60 on each side, the width is 4000, and 800 / 4000 = 0.2. Then x = 400 - 0.2
  // * 1940 = 12. The second graph would fit at about 2.27 but is capped at 1.
  expect(fitView([at(0, 0), at(3880, 100)], SIZE)).toEqual({ scale: 0.2, x: 12, y: 240 });
  expect(fitView([at(0, 0), at(100, 100)], SIZE)).toEqual({ scale: 1, x: 350, y: 200 });
});
