import { type ComponentProps, memo, type ReactNode } from 'react';
import { IconButton } from '../../app/controls/IconButton';
import { keysOf } from '../../app/shortcuts';
import { setDragGhost } from './dragGhost';
import { PaneDividerLine, type ResizeHandler, toPercent } from './PaneDividerLine';
import type { PaneRect } from './paneLayout';
import type { SplitDrops } from './useSplitDrops';
import type { SplitView } from './useSplitView';
import './SplitPanes.css';

export interface SplitItem {
  readonly id: string;
  readonly title: string;
  /** The tooltip, when the title alone does not say enough. */
  readonly hint?: string;
}

export interface SplitPanesProps<Item extends SplitItem> {
  view: SplitView;
  drops: SplitDrops;
  items: readonly Item[];
  activeId: string | undefined;
  onSelect: (id: string) => void;
  onSplit: (id: string, direction: 'right' | 'down') => void;
  /** Removes only the pane. Its item stays in the owner's list. */
  onClosePane: (id: string) => void;
  closeHint: string;
  onResize: ResizeHandler;
  renderPane: (item: Item, state: { active: boolean; shown: boolean }) => ReactNode;
  /** Replaces the plain title. */
  renderTitle?: (item: Item) => ReactNode;
  /** Adds drags and drops that only this surface supports. */
  headerProps?: (item: Item) => ComponentProps<'header'>;
  /** Shown when there are no panes. */
  children?: ReactNode;
}

/** Panes side by side and stacked, each with its header, and the lines between them. */
export function SplitPanes<Item extends SplitItem>(props: SplitPanesProps<Item>) {
  const { view, drops, items, onResize, children } = props;
  const byId = new Map(items.map((item) => [item.id, item]));
  return (
    <div ref={drops.surface} className="split-surface" {...drops.surfaceProps}>
      {view.shown.length === 0 && children}
      {view.mountedIds.map((id) => {
        const item = byId.get(id);
        return item && <Pane key={id} {...props} item={item} rect={view.rectOf.get(id)} />;
      })}
      {view.dividers.map((divider) => (
        <PaneDividerLine
          key={[...divider.path, divider.index].join('.')}
          {...{ divider, onResize }}
        />
      ))}
      {drops.preview && <div className="split-preview" style={boxOf(drops.preview)} />}
    </div>
  );
}

const boxOf = ({ x, y, w, h }: Omit<PaneRect, 'id'>) => ({
  left: toPercent(x),
  top: toPercent(y),
  width: toPercent(w),
  height: toPercent(h),
});

function Pane<Item extends SplitItem>(
  props: SplitPanesProps<Item> & { item: Item; rect: PaneRect | undefined },
) {
  const { view, drops, item, rect, activeId, onSelect, renderPane } = props;
  const isActive = item.id === activeId;
  // In the capture phase, so that the pane is selected before its controls act.
  const select = () => {
    if (!isActive) onSelect(item.id);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a group of fields is something else
    <div
      role="group"
      className="split-pane"
      aria-label={`${item.title} pane`}
      data-active={isActive || undefined}
      data-moving={drops.draggedId === item.id || undefined}
      hidden={!rect}
      style={rect && boxOf(rect)}
      onFocusCapture={select}
      onPointerDownCapture={select}
    >
      {view.isSplit && <PaneHeader {...props} />}
      <div className="split-pane-body">
        {renderPane(item, { active: isActive, shown: rect !== undefined })}
      </div>
    </div>
  );
}

function PaneHeader<Item extends SplitItem>({
  view,
  drops,
  item,
  closeHint,
  onSplit,
  onClosePane,
  renderTitle,
  headerProps,
}: SplitPanesProps<Item> & { item: Item }) {
  const { id, title, hint } = item;
  const own = headerProps?.(item);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: buttons and keys do everything that a drag can do here
    <header
      draggable
      {...own}
      onDragStart={(event) => {
        drops.startPaneDrag(event, id);
        setDragGhost(event, title);
        own?.onDragStart?.(event);
      }}
      onDragEnd={drops.end}
    >
      {renderTitle?.(item) ?? (
        <span className="split-pane-title cut" title={hint ?? title} dir="auto">
          {title}
        </span>
      )}
      <PaneTools
        {...{ id, title, closeHint, onSplit, onClosePane }}
        isFilled={view.isFilled}
        onFill={view.toggleFill}
      />
    </header>
  );
}

interface PaneToolsProps
  extends Pick<SplitPanesProps<SplitItem>, 'onSplit' | 'onClosePane' | 'closeHint'> {
  id: string;
  title: string;
  isFilled: boolean;
  onFill: () => void;
}

/** Memoized: while a divider moves, every pane gets a new size with each frame, but the same tools. */
const PaneTools = memo(function PaneTools(props: PaneToolsProps) {
  const { id, title, isFilled, onFill, onSplit, onClosePane, closeHint } = props;
  const fill = isFilled ? 'Restore the split' : 'Fill the surface';
  return (
    <span className="split-pane-tools">
      <IconButton small icon="fill" label={fill} keys="⇧⌘↵" pressed={isFilled} onClick={onFill} />
      <IconButton
        small
        icon="split-right"
        label={`Split ${title} to the right`}
        tip="Split right"
        keys={keysOf('terminal.splitRight')}
        onClick={() => onSplit(id, 'right')}
      />
      <IconButton
        small
        icon="split-down"
        label={`Split ${title} downward`}
        tip="Split down"
        keys="⇧⌘D"
        onClick={() => onSplit(id, 'down')}
      />
      <IconButton
        small
        icon="close"
        label={`Close the ${title} pane`}
        tip={closeHint}
        keys="⇧⌘W"
        onClick={() => onClosePane(id)}
      />
    </span>
  );
});
