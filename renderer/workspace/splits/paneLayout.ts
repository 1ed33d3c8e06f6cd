/**
 * How a surface divides its area among panes: a tree of splits with panes at the leaves. An empty surface has no
 * layout. The functions answer a new layout, or their argument when nothing changes.
 */
export type PaneLayout = PaneLeaf | PaneSplit;
interface PaneLeaf {
  readonly kind: 'pane';
  /** The id of what the pane shows. It occurs once in a tree. */
  readonly id: string;
}
interface PaneSplit {
  readonly kind: 'split';
  /** "row": side by side. "col": stacked. */
  readonly dir: 'row' | 'col';
  /** At least two. */
  readonly children: readonly PaneLayout[];
  /** Each child's share; together 1. */
  readonly sizes: readonly number[];
}
export type PaneDirection = 'left' | 'right' | 'up' | 'down';

export interface Box {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}
/** In fractions of the surface, from its top left corner. */
export type PaneRect = Box & { readonly id: string };
/** The boundary between child `index` and the next one of the split at `path`. */
export type PaneDivider = Box & {
  readonly path: readonly number[];
  readonly index: number;
  readonly dir: PaneSplit['dir'];
  /** The size of the whole split along its direction. */
  readonly extent: number;
};

/** Marks a drag that began at a pane, not in a list. */
export const PANE_MIME = 'application/x-brenvik-pane';
export const MIN_PANE_SHARE = 0.1;
/** A drop this close to an edge of a pane splits the pane there. */
export const DROP_EDGE_SHARE = 0.28;
const EPSILON = 1e-6;

type Layout = PaneLayout | undefined;

export const paneLeaf = (id: string): PaneLeaf => ({ kind: 'pane', id });

export function isPaneLayout(value: unknown): value is PaneLayout {
  if (typeof value !== 'object' || value === null) return false;
  const { kind, id, dir, children, sizes } = value as Record<string, unknown>;
  if (kind === 'pane') return typeof id === 'string';
  return (
    kind === 'split' &&
    (dir === 'row' || dir === 'col') &&
    Array.isArray(children) &&
    children.length >= 2 &&
    Array.isArray(sizes) &&
    sizes.length === children.length &&
    sizes.every((size) => typeof size === 'number' && size > 0) &&
    children.every(isPaneLayout)
  );
}

export function paneIds(layout: Layout): string[] {
  if (!layout) return [];
  return layout.kind === 'pane' ? [layout.id] : layout.children.flatMap(paneIds);
}
export const hasPane = (layout: Layout, id: string) => paneIds(layout).includes(id);

export const equalSizes = (count: number): number[] => Array(count).fill(1 / count);

export function normalizeSizes(sizes: readonly number[]): number[] {
  const sum = sizes.reduce((total, size) => total + size, 0);
  return sum > 0 ? sizes.map((size) => size / sum) : equalSizes(sizes.length);
}

export function removePane(layout: Layout, id: string): Layout {
  if (!layout || layout.kind === 'pane') return layout?.id === id ? undefined : layout;
  const kept = layout.children.flatMap((child, index) => {
    const rest = removePane(child, id);
    return rest ? [{ rest, size: layout.sizes[index] ?? 0 }] : [];
  });
  // A split with one child left is replaced by it.
  if (kept.length < 2) return kept[0]?.rest;
  const sizes = normalizeSizes(kept.map(({ size }) => size));
  return { ...layout, children: kept.map(({ rest }) => rest), sizes };
}

export const prunePanes = (layout: Layout, keep: (id: string) => boolean): Layout =>
  paneIds(layout)
    .filter((id) => !keep(id))
    .reduce(removePane, layout);

const axisOf = (direction: PaneDirection) =>
  direction === 'left' || direction === 'right' ? 'row' : 'col';
const isBefore = (direction: PaneDirection) => direction === 'left' || direction === 'up';

/** Puts a pane beside another one. A pane that is already in the tree moves. */
export function splitPane(
  layout: Layout,
  target: string,
  id: string,
  direction: PaneDirection,
): Layout {
  if (target === id) return layout;
  const base = hasPane(layout, id) ? removePane(layout, id) : layout;
  if (!base || !hasPane(base, target)) return paneLeaf(id);
  return splitBeside(base, target, id, direction);
}

function splitBeside(
  node: PaneLayout,
  target: string,
  id: string,
  direction: PaneDirection,
): PaneLayout {
  const pair = isBefore(direction) ? [id, target] : [target, id];
  if (node.kind === 'pane') {
    if (node.id !== target) return node;
    const dir = axisOf(direction);
    return { kind: 'split', dir, children: pair.map(paneLeaf), sizes: equalSizes(2) };
  }
  const index = node.children.findIndex((child) => child.kind === 'pane' && child.id === target);
  if (index < 0 || node.dir !== axisOf(direction)) {
    const children = node.children.map((child) => splitBeside(child, target, id, direction));
    return { ...node, children };
  }
  // Along the split's own direction the target shares its area, and no split is nested.
  const half = (node.sizes[index] ?? 0) / 2;
  return {
    ...node,
    children: node.children.toSpliced(index, 1, ...pair.map(paneLeaf)),
    sizes: normalizeSizes(node.sizes.toSpliced(index, 1, half, half)),
  };
}

function renamePanes(node: PaneLayout, rename: (id: string) => string): PaneLayout {
  if (node.kind === 'pane') return paneLeaf(rename(node.id));
  return { ...node, children: node.children.map((child) => renamePanes(child, rename)) };
}

export function replacePane(layout: Layout, target: string, id: string): Layout {
  if (!layout || target === id || !hasPane(layout, target)) return layout;
  const base = hasPane(layout, id) ? removePane(layout, id) : layout;
  return base && renamePanes(base, (held) => (held === target ? id : held));
}

export function swapPanes(layout: Layout, one: string, other: string): Layout {
  if (!layout || one === other || !hasPane(layout, one) || !hasPane(layout, other)) return layout;
  const swapped = new Map([
    [one, other],
    [other, one],
  ]);
  return renamePanes(layout, (id) => swapped.get(id) ?? id);
}

export function nodeAtPath(layout: PaneLayout, path: readonly number[]): Layout {
  let node: Layout = layout;
  for (const index of path) node = node?.kind === 'split' ? node.children[index] : undefined;
  return node;
}

/** `delta` is a share of the split, not of the surface. */
export function resizeSplit(
  layout: Layout,
  path: readonly number[],
  index: number,
  delta: number,
): Layout {
  const split = layout && nodeAtPath(layout, path);
  if (!layout || split?.kind !== 'split') return layout;
  const [one, other] = [split.sizes[index], split.sizes[index + 1]];
  if (one === undefined || other === undefined) return layout;
  const total = one + other;
  if (total < 2 * MIN_PANE_SHARE) return layout;
  const next = Math.min(Math.max(one + delta, MIN_PANE_SHARE), total - MIN_PANE_SHARE);
  const sizes = split.sizes.toSpliced(index, 2, next, total - next);
  return replaceNode(layout, path, { ...split, sizes });
}

function replaceNode(node: PaneLayout, path: readonly number[], next: PaneLayout): PaneLayout {
  const [index, ...rest] = path;
  if (index === undefined || node.kind === 'pane') return next;
  const children = node.children.map((child, at) =>
    at === index ? replaceNode(child, rest, next) : child,
  );
  return { ...node, children };
}

const WHOLE: Box = { x: 0, y: 0, w: 1, h: 1 };

/** The children of a split with their boxes, in order. */
function slices({ dir, children, sizes }: PaneSplit, { x, y, w, h }: Box) {
  let offset = 0;
  return children.map((child, index) => {
    const size = sizes[index] ?? 1 / children.length;
    const box =
      dir === 'row'
        ? { x: x + offset * w, y, w: size * w, h }
        : { x, y: y + offset * h, w, h: size * h };
    offset += size;
    return { child, box };
  });
}

export function paneRects(layout: Layout, box: Box = WHOLE): PaneRect[] {
  if (!layout) return [];
  if (layout.kind === 'pane') return [{ id: layout.id, ...box }];
  return slices(layout, box).flatMap((slice) => paneRects(slice.child, slice.box));
}

export function paneDividers(
  layout: Layout,
  box: Box = WHOLE,
  path: readonly number[] = [],
): PaneDivider[] {
  if (layout?.kind !== 'split') return [];
  const { dir } = layout;
  const extent = dir === 'row' ? box.w : box.h;
  return slices(layout, box).flatMap(({ child, box: own }, index, all) => {
    const line =
      dir === 'row'
        ? { x: own.x + own.w, y: box.y, w: 0, h: box.h }
        : { x: box.x, y: own.y + own.h, w: box.w, h: 0 };
    const inside = paneDividers(child, own, [...path, index]);
    return index === all.length - 1 ? inside : [...inside, { path, index, dir, extent, ...line }];
  });
}

/** The nearest pane on that side. Of two at the same distance, the one that shares more of the edge. */
export function paneInDirection(
  rects: readonly PaneRect[],
  id: string,
  direction: PaneDirection,
): string | undefined {
  const from = rects.find((rect) => rect.id === id);
  if (!from) return undefined;
  const common = (start: 'x' | 'y', size: 'w' | 'h', to: PaneRect) =>
    Math.min(to[start] + to[size], from[start] + from[size]) - Math.max(to[start], from[start]);
  const gapTo = (to: PaneRect) =>
    ({
      right: to.x - (from.x + from.w),
      left: from.x - (to.x + to.w),
      down: to.y - (from.y + from.h),
      up: from.y - (to.y + to.h),
    })[direction];
  const candidates = rects
    .filter((rect) => rect.id !== id)
    .map((rect) => ({
      id: rect.id,
      gap: gapTo(rect),
      overlap: axisOf(direction) === 'row' ? common('y', 'h', rect) : common('x', 'w', rect),
    }))
    .filter(({ gap, overlap }) => gap >= -EPSILON && overlap > EPSILON)
    .sort((one, other) =>
      Math.abs(one.gap - other.gap) > EPSILON ? one.gap - other.gap : other.overlap - one.overlap,
    );
  return candidates[0]?.id;
}

export const paneAt = (rects: readonly PaneRect[], x: number, y: number): PaneRect | undefined =>
  rects.find((rect) => rect.x <= x && x < rect.x + rect.w && rect.y <= y && y < rect.y + rect.h);

/** The side on which a drop splits the pane; nothing in its middle. */
export function dropDirection(rect: Box, x: number, y: number): PaneDirection | undefined {
  const across = (x - rect.x) / rect.w;
  const down = (y - rect.y) / rect.h;
  const distances: readonly (readonly [PaneDirection, number])[] = [
    ['left', across],
    ['right', 1 - across],
    ['up', down],
    ['down', 1 - down],
  ];
  const [direction, distance] = distances.reduce((nearest, next) =>
    next[1] < nearest[1] ? next : nearest,
  );
  return distance <= DROP_EDGE_SHARE ? direction : undefined;
}

export function dropPreviewRect({ x, y, w, h }: Box, direction: PaneDirection | undefined): Box {
  switch (direction) {
    case 'left':
      return { x, y, w: w / 2, h };
    case 'right':
      return { x: x + w / 2, y, w: w / 2, h };
    case 'up':
      return { x, y, w, h: h / 2 };
    case 'down':
      return { x, y: y + h / 2, w, h: h / 2 };
    default:
      return { x, y, w, h };
  }
}
