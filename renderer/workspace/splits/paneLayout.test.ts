/*
 * Checks the pure functions on layout trees without a DOM. Small trees are built from strings,
 * changed, and written out as text, so that a whole result fits in one line of a table. Other
 * tests turn the tree into boxes in fractions of the surface and ask which pane lies at a point or
 * next to another. The same two trees serve many cases, which works because the functions build
 * new trees and leave their argument as it was.
 */
import { describe, expect, test } from 'vitest';
import {
  dropDirection,
  isPaneLayout,
  type PaneLayout,
  paneAt,
  paneDividers,
  paneInDirection,
  paneLeaf,
  paneRects,
  removePane,
  replacePane,
  resizeSplit,
  splitPane,
  swapPanes,
} from './paneLayout';

/**
 * A string becomes a leaf, and the shares are equal unless given. Nothing is checked, so it can
 * also build the split of one that `isPaneLayout` must refuse.
 */
const split = (dir: 'row' | 'col', children: (string | PaneLayout)[], sizes?: number[]) =>
  ({
    kind: 'split',
    dir,
    children: children.map((child) => (typeof child === 'string' ? paneLeaf(child) : child)),
    sizes: sizes ?? children.map(() => 1 / children.length),
  }) satisfies PaneLayout;

/** A tree as text: "A.5 | (B.5 / C.5).5". */
function drawn(layout: PaneLayout | undefined): string {
  if (!layout) return '-';
  if (layout.kind === 'pane') return layout.id;
  return layout.children
    .map((child, index) => {
      const text = child.kind === 'pane' ? child.id : `(${drawn(child)})`;
      // Shares are rounded to hundredths, which hides floating-point noise, and a final zero is
      // dropped: 0.5 becomes 50, then ".5", while 0.25 stays ".25".
      return `${text}.${String(Math.round((layout.sizes[index] ?? 0) * 100)).replace(/0$/, '')}`;
    })
    .join(layout.dir === 'row' ? ' | ' : ' / ');
}

const AB = split('row', ['A', 'B']);
const A_BC = split('row', ['A', split('col', ['B', 'C'])]);

describe('a layout changes', () => {
  // A pane that moves is removed first, and the rest closes up before it is put back. Taking A out
  // of `A_BC` leaves B / C in halves; A then shares the half of C, which gives 0.5, 0.25 and 0.25.
  test.each<[string, PaneLayout | undefined, string]>([
    [
      'a split along the row shares the place of its target',
      splitPane(AB, 'B', 'C', 'right'),
      'A.5 | B.25 | C.25',
    ],
    ['to the left the new pane comes first', splitPane(AB, 'B', 'C', 'left'), 'A.5 | C.25 | B.25'],
    ['a split across the row nests', splitPane(AB, 'B', 'C', 'down'), 'A.5 | (B.5 / C.5).5'],
    ['the first pane stands alone', splitPane(undefined, 'A', 'B', 'right'), 'B'],
    ['a pane that is already there moves', splitPane(A_BC, 'C', 'A', 'up'), 'B.5 / A.25 / C.25'],
    ['the last pane leaves nothing', removePane(paneLeaf('A'), 'A'), '-'],
    ['the sibling of a removed pane takes the place of both', removePane(A_BC, 'B'), 'A.5 | C.5'],
    [
      'what remains fills the room again',
      removePane(split('row', ['A', 'B', 'C'], [0.5, 0.3, 0.2]), 'A'),
      'B.6 | C.4',
    ],
    ['another pane takes the place of one', replacePane(A_BC, 'A', 'D'), 'D.5 | (B.5 / C.5).5'],
    [
      'a pane that replaces its neighbour leaves its old place',
      replacePane(A_BC, 'B', 'A'),
      'A.5 / C.5',
    ],
    ['two panes change places', swapPanes(A_BC, 'A', 'C'), 'C.5 | (B.5 / A.5).5'],
    ['a boundary moves', resizeSplit(A_BC, [1], 0, 0.2), 'A.5 | (B.7 / C.3).5'],
    ['no neighbour shrinks below a tenth', resizeSplit(AB, [], 0, -3), 'A.1 | B.9'],
  ])('%s', (_name, layout, text) => expect(drawn(layout)).toBe(text));

  // `toBe` compares identity: the very same object comes back, not an equal copy.
  test('an impossible change answers the same layout', () => {
    // The first two shares sum to 0.19, too little for a tenth each, so their boundary cannot
    // move.
    const narrow = split('row', ['A', 'B', 'C'], [0.09, 0.1, 0.81]);
    expect(splitPane(AB, 'A', 'A', 'left')).toBe(AB);
    expect(replacePane(AB, 'X', 'C')).toBe(AB);
    expect(swapPanes(AB, 'A', 'X')).toBe(AB);
    expect(resizeSplit(narrow, [], 0, 0.05)).toBe(narrow);
    // Child 1 is the last and has no boundary after it. In the next case the path ends at a pane,
    // not at a split.
    expect(resizeSplit(AB, [], 1, 0.1)).toBe(AB);
    expect(resizeSplit(AB, [0], 0, 0.1)).toBe(AB);
  });
});

test('panes and dividers lie where the tree says', () => {
  expect(paneRects(A_BC)).toEqual([
    { id: 'A', x: 0, y: 0, w: 0.5, h: 1 },
    { id: 'B', x: 0.5, y: 0, w: 0.5, h: 0.5 },
    { id: 'C', x: 0.5, y: 0.5, w: 0.5, h: 0.5 },
  ]);
  // A line has no thickness, and the last child of a split adds none. Exact comparison works here
  // because halves have no rounding error.
  expect(paneDividers(A_BC)).toEqual([
    { path: [], index: 0, dir: 'row', extent: 1, x: 0.5, y: 0, w: 0, h: 1 },
    { path: [1], index: 0, dir: 'col', extent: 1, x: 0.5, y: 0.5, w: 0.5, h: 0 },
  ]);
});

// B and C are equally good to the right of A, with no gap and an overlap of 0.5 each. The stable
// sort then keeps the order of the tree, so B wins.
test.each([
  ['A', 'right', 'B'],
  ['C', 'left', 'A'],
  ['B', 'down', 'C'],
  ['A', 'up', undefined],
  ['C', 'right', undefined],
  ['X', 'left', undefined],
] as const)('from %s to the %s lies %s', (from, direction, to) =>
  expect(paneInDirection(paneRects(A_BC), from, direction)).toBe(to),
);

test('of two neighbours at the same distance, the one that shares more of the edge is next', () => {
  const layout = split('row', ['A', split('col', ['B', 'C'], [0.3, 0.7])]);
  expect(paneInDirection(paneRects(layout), 'A', 'right')).toBe('C');
});

// A box includes its left and top edges but not its right and bottom ones, so x = 0.5 belongs to B
// alone.
test('the far edges of the surface lie under no pane', () => {
  const rects = paneRects(A_BC);
  expect([paneAt(rects, 0.5, 0)?.id, paneAt(rects, 1, 0), paneAt(rects, 0, 1)]).toEqual([
    'B',
    undefined,
    undefined,
  ]);
});

// 0.28 is the limit itself and still splits. At 0.2, 0.2 left and up are equally near, and left
// wins because a later side must be strictly nearer.
test.each([
  [0.1, 0.5, 'left'],
  [0.9, 0.5, 'right'],
  [0.5, 0.28, 'up'],
  [0.5, 0.9, 'down'],
  [0.2, 0.2, 'left'],
  [0.5, 0.5, undefined],
] as const)('a drop at %f, %f splits to the %s', (x, y, direction) =>
  expect(dropDirection({ x: 0, y: 0, w: 1, h: 1 }, x, y)).toBe(direction),
);

test.each<[string, unknown, boolean]>([
  ['a pane', { kind: 'pane', id: 'A' }, true],
  ['a split whose sizes do not sum to 1', { ...AB, sizes: [3, 4] }, true],
  ['a split of one', split('row', ['A']), false],
  ['a size missing', { ...AB, sizes: [1] }, false],
  ['a size of nothing', { ...AB, sizes: [1, 0] }, false],
  ['another direction', { ...AB, dir: 'diagonal' }, false],
  ['a broken pane inside', { ...AB, children: [paneLeaf('A'), { kind: 'pane' }] }, false],
  ['no record', 'pane', false],
])('%s is read back: %s', (_name, value, isGood) => expect(isPaneLayout(value)).toBe(isGood));
