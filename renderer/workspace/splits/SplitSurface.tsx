import type { ReactNode } from 'react';
import type { PaneLayout } from './paneLayout';
import { type SplitItem, SplitPanes, type SplitPanesProps } from './SplitPanes';
import { type DropHandler, useSplitDrops } from './useSplitDrops';
import { useSplitKeys } from './useSplitKeys';
import { useSplitView } from './useSplitView';

type FromPanes = Pick<
  SplitPanesProps<SplitItem>,
  'items' | 'activeId' | 'onSelect' | 'onSplit' | 'onClosePane' | 'onResize'
>;
interface SplitSurfaceProps extends FromPanes {
  layout: PaneLayout | undefined;
  /** The data type of drags that can be dropped here. */
  dragType: string;
  /** The keys work only while it is on screen. */
  visible?: boolean;
  /** What left the screen is not kept in the page. */
  forgets?: boolean;
  emptyHint: ReactNode;
  onDrop: DropHandler;
  renderPane: (id: string, state: { active: boolean; shown: boolean }) => ReactNode;
}

/** Tiles any items. It reports every change to its owner, which passes the new layout back. */
export function SplitSurface({
  layout,
  dragType,
  visible = true,
  forgets,
  emptyHint,
  onDrop,
  renderPane,
  ...rest
}: SplitSurfaceProps) {
  const { items, activeId, onSelect } = rest;
  const itemIds = items.map(({ id }) => id);
  const view = useSplitView({ layout, activeId, itemIds, onSelect, ...(forgets && { forgets }) });
  const drops = useSplitDrops({ shown: view.shown, dragType, onDrop });
  useSplitKeys({ ...rest, view, visible });
  return (
    <SplitPanes
      {...{ ...rest, view, drops }}
      closeHint="Take out of the split — it stays in the list"
      renderPane={({ id }, state) => renderPane(id, state)}
    >
      {emptyHint}
    </SplitPanes>
  );
}
