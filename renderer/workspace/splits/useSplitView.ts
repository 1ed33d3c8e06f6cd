import { useCallback, useMemo, useState } from 'react';
import { wrapIndex } from '../../app/controls/arrows';
import {
  type PaneDirection,
  type PaneLayout,
  type PaneRect,
  paneDividers,
  paneInDirection,
  paneRects,
} from './paneLayout';

interface SplitViewOptions {
  readonly layout: PaneLayout | undefined;
  readonly activeId: string | undefined;
  /** Everything that a pane can show, in the order of the owner's list. */
  readonly itemIds: readonly string[];
  readonly onSelect: (id: string) => void;
  /** What left the screen is not kept in the page. */
  readonly forgets?: boolean;
}

/** What a split surface shows now: all panes of the layout, or one of them over the whole surface. */
export function useSplitView(options: SplitViewOptions) {
  const { layout, activeId, itemIds, onSelect, forgets = false } = options;
  const rects = useMemo(() => paneRects(layout), [layout]);
  const dividers = useMemo(() => paneDividers(layout), [layout]);
  const isSplit = rects.length > 1;

  const [isFillWanted, setFillWanted] = useState(false);
  if (isFillWanted && !isSplit) setFillWanted(false);
  const toggleFill = useCallback(() => setFillWanted((wanted) => !wanted), []);
  const filledId = isFillWanted && rects.some(({ id }) => id === activeId) ? activeId : undefined;

  const shown = useMemo<readonly PaneRect[]>(
    () => (filledId === undefined ? rects : [{ id: filledId, x: 0, y: 0, w: 1, h: 1 }]),
    [rects, filledId],
  );
  const rectOf = useMemo(() => new Map(shown.map((rect) => [rect.id, rect])), [shown]);

  return {
    shown,
    rectOf,
    isSplit,
    isFilled: filledId !== undefined,
    dividers: filledId === undefined ? dividers : [],
    mountedIds: useMounted(itemIds, rectOf, forgets),
    toggleFill,
    /** Selects the neighbour in this direction. A single pane has none, and shows the next item instead. */
    move(direction: PaneDirection) {
      if (activeId === undefined) return;
      const neighbour = paneInDirection(shown, activeId, direction);
      if (neighbour !== undefined) return onSelect(neighbour);
      const index = itemIds.indexOf(activeId);
      if (shown.length > 1 || index < 0 || itemIds.length < 2) return;
      const step = direction === 'right' || direction === 'down' ? 1 : -1;
      const next = itemIds[wrapIndex(index, step, itemIds.length)];
      if (next !== undefined) onSelect(next);
    },
  };
}
export type SplitView = ReturnType<typeof useSplitView>;

/**
 * What was on screen once stays in the page, hidden, until its item is removed. So a terminal that is shown again needs
 * no loading.
 */
function useMounted(
  itemIds: readonly string[],
  rectOf: ReadonlyMap<string, PaneRect>,
  forgets: boolean,
): readonly string[] {
  const [mounted, setMounted] = useState<readonly string[]>([]);
  const next = itemIds.filter((id) => rectOf.has(id) || (!forgets && mounted.includes(id)));
  const isSame = next.length === mounted.length && next.every((id, at) => id === mounted[at]);
  if (!isSame) setMounted(next);
  return isSame ? mounted : next;
}
