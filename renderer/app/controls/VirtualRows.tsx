import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual';
import {
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { isFocusLost } from '../isFocusLost';
import { RowStop } from './rowStop';

interface VirtualRowsProps extends Omit<ComponentProps<'div'>, 'children'> {
  keys: readonly string[];
  /** The key of the chosen row: it is where Tab arrives, and it is scrolled into view when it changes. */
  selected?: string;
  /** Moves the focus to that row as soon as it is there, once for each object. A focus elsewhere stays. */
  focusOn?: { readonly key: string };
  /** Rows that the arrows pass over. */
  isHeading?: (index: number) => boolean;
  /** Further keys of the pattern; `go` moves the focus. */
  onRowKey?: (event: KeyboardEvent, index: number, go: (index: number) => void) => void;
  itemRole?: string;
  /** How high a row probably is, until it has been measured. */
  rowHeight?: number;
  /** How many rows are drawn beyond the visible ones, on both sides. */
  overscan?: number;
  children: (index: number) => ReactNode;
}

/** Holds the rows near the visible ones only, and moves the focus among all of them with the arrow keys. */
export function VirtualRows({
  keys,
  selected,
  focusOn,
  isHeading,
  onRowKey,
  itemRole,
  rowHeight = 28,
  overscan = 10,
  children,
  ...rest
}: VirtualRowsProps) {
  const frame = useRef<HTMLDivElement>(null);
  const isMoving = useRef(false);
  const hasFocus = useRef(false);
  // The focus stays with its row when others come and go, and follows a new choice.
  const [stop, setStop] = useState({ selected, key: selected, index: 0 });
  const isKept = stop.selected === selected;
  const stopKey = isKept ? stop.key : selected;
  const found = stopKey === undefined ? -1 : keys.indexOf(stopKey);
  const active = found < 0 ? nearestStop(isKept ? stop.index : 0) : found;

  // With another function, all rows would be measured anew.
  const getItemKey = useCallback((index: number) => keys[index] ?? index, [keys]);
  const rows = useVirtualizer({
    count: keys.length,
    getScrollElement: () => frame.current,
    getItemKey,
    estimateSize: () => rowHeight,
    overscan,
    // The row with the focus must not leave the page: the focus would fall to the document.
    rangeExtractor: (range) => {
      const near = defaultRangeExtractor(range);
      return near.includes(active) || active >= keys.length
        ? near
        : [...near, active].sort((one, other) => one - other);
    },
  });

  const stay = (index: number) => setStop({ selected, key: keys[index], index });
  function go(index: number) {
    isMoving.current = true;
    stay(index);
    rows.scrollToIndex(index);
  }

  useLayoutEffect(() => {
    // A row that goes, because it was staged or deleted, takes the focus with it: the next one gets it.
    const isLost = hasFocus.current && isFocusLost();
    if (!isMoving.current && !isLost) return;
    isMoving.current = false;
    const row = frame.current?.querySelector<HTMLElement>(
      `[data-index="${active}"] [tabindex="0"]`,
    );
    row?.focus({ preventScroll: true });
  });

  const answered = useRef(focusOn);
  useEffect(() => {
    const wanted = focusOn ? keys.indexOf(focusOn.key) : -1;
    if (answered.current === focusOn || wanted < 0) return;
    answered.current = focusOn;
    const { activeElement } = document;
    if (activeElement === document.body || frame.current?.contains(activeElement)) go(wanted);
  });

  const chosen = selected === undefined ? -1 : keys.indexOf(selected);
  useEffect(() => {
    if (chosen >= 0) rows.scrollToIndex(chosen);
  }, [chosen, rows]);

  function nextStop(from: number, step: number) {
    let index = from + step;
    while (isHeading?.(index) && index >= 0 && index < keys.length) index += step;
    return index;
  }
  /** Where the focus goes when its row is no longer there. */
  function nearestStop(index: number) {
    const next = nextStop(Math.min(index, keys.length) - 1, 1);
    return Math.max(next < keys.length ? next : nextStop(keys.length, -1), 0);
  }

  function onKeyDown(event: KeyboardEvent<HTMLDivElement>) {
    rest.onKeyDown?.(event);
    const isTyping =
      event.target instanceof Element && event.target.matches('input, textarea, select');
    if (isTyping || event.defaultPrevented || event.altKey || event.metaKey || event.ctrlKey)
      return;
    const page = Math.max(Math.floor((frame.current?.clientHeight ?? 0) / rowHeight) - 1, 1);
    const moves: Record<string, number | undefined> = {
      ArrowDown: nextStop(active, 1),
      ArrowUp: nextStop(active, -1),
      Home: nextStop(-1, 1),
      End: nextStop(keys.length, -1),
      PageDown: nextStop(Math.min(active + page, keys.length - 1) - 1, 1),
      PageUp: nextStop(Math.max(active - page, 0) + 1, -1),
    };
    const target = moves[event.key];
    if (target === undefined) return onRowKey?.(event, active, go);
    event.preventDefault();
    if (target >= 0 && target < keys.length) go(target);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the caller gives it the role of a list or a tree
    <div
      {...rest}
      ref={frame}
      onKeyDown={onKeyDown}
      onFocus={(event) => {
        hasFocus.current = true;
        const index = event.target.closest<HTMLElement>('[data-index]')?.dataset.index;
        if (index !== undefined && (!isKept || stop.key !== keys[Number(index)]))
          stay(Number(index));
      }}
      onBlur={({ currentTarget, relatedTarget }) => {
        hasFocus.current = currentTarget.contains(relatedTarget);
      }}
    >
      <div role="presentation" className="virtual" style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map((item) => (
          <div
            key={item.key}
            ref={rows.measureElement}
            data-index={item.index}
            {...(itemRole
              ? { role: itemRole, 'aria-posinset': item.index + 1, 'aria-setsize': keys.length }
              : { role: 'presentation' })}
            style={{ translate: `0 ${item.start}px` }}
          >
            <RowStop value={item.index === active ? 0 : -1}>{children(item.index)}</RowStop>
          </div>
        ))}
      </div>
    </div>
  );
}
