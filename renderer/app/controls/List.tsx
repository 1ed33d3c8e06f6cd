import { type ReactNode, useMemo } from 'react';
import { classes } from './classes';
import { VirtualRows } from './VirtualRows';

interface ListProps<T> {
  label: string;
  items: readonly T[];
  keyOf: (item: T) => string;
  /** Draws one item, as a `Row` with an `onClick` or as a `Group`. */
  row: (item: T) => ReactNode;
  isHeading?: (item: T) => boolean;
  selected?: string;
  className?: string;
}

/** One stop for Tab, the arrows move inside, Enter opens. It scrolls in the height that it is given. */
export function List<T>({
  label,
  items,
  keyOf,
  row,
  isHeading,
  selected,
  className,
}: ListProps<T>) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: an item keeps its key, but the function is a new one each time
  const keys = useMemo(() => items.map(keyOf), [items]);
  return (
    <VirtualRows
      role="list"
      itemRole="listitem"
      aria-label={label}
      className={classes('list', className)}
      keys={keys}
      selected={selected}
      isHeading={(index) => {
        const item = items[index];
        return item !== undefined && Boolean(isHeading?.(item));
      }}
    >
      {(index) => {
        const item = items[index];
        return item === undefined ? null : row(item);
      }}
    </VirtualRows>
  );
}
