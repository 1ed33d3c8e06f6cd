import { type ComponentProps, type KeyboardEvent, type ReactNode, useId, useState } from 'react';
import { wrapIndex } from '../app/controls/arrows';
import { VirtualRows } from '../app/controls/VirtualRows';

interface ResultKeys<T> {
  rows: readonly T[];
  /** Another search begins at its first row. */
  search: unknown;
  /** Up from the first row leads to the last. */
  goesRound?: boolean;
  onPick: (row: T) => void;
}

/** Rows that a search field steers: the field keeps the focus, the arrows move a choice, Enter takes it. */
export function useResultKeys<T>({ rows, search, goesRound, onPick }: ResultKeys<T>) {
  const id = useId();
  const [choice, setChoice] = useState({ search, index: 0 });
  const last = Math.max(rows.length - 1, 0);
  const index = choice.search === search ? Math.min(choice.index, last) : 0;
  const choose = (next: number) => setChoice({ search, index: next });

  return {
    /** What the field says to those who do not see the rows. */
    field: {
      role: 'combobox',
      'aria-autocomplete': 'list',
      'aria-expanded': rows.length > 0,
      'aria-controls': id,
      'aria-activedescendant': rows.length > 0 ? `${id}-${index}` : undefined,
    } as const,
    list: { id, rows, index, onPoint: choose, onPick },
    onKeyDown(event: KeyboardEvent) {
      const row = rows[index];
      // While a word is being composed, Enter and the arrows belong to the input method.
      if (!row || event.nativeEvent.isComposing) return;
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
      if (step)
        choose(
          goesRound
            ? wrapIndex(index, step, rows.length)
            : Math.min(Math.max(index + step, 0), last),
        );
      else if (event.key === 'Enter') onPick(row);
      else return;
      event.preventDefault();
    },
  };
}

interface ResultRowsProps<T> {
  id: string;
  label: string;
  rows: readonly T[];
  index: number;
  keyOf: (row: T) => string;
  onPoint: (index: number) => void;
  onPick: (row: T) => void;
  /** What stands in the row, as the parts of a row. */
  children: (row: T) => ReactNode;
  /** What the row's element needs besides: a tooltip, a state. */
  rowProps?: (row: T) => ComponentProps<'div'>;
}

export function ResultRows<T>(props: ResultRowsProps<T>) {
  const { id, label, rows, index, keyOf, onPoint, onPick, children, rowProps } = props;
  const chosen = rows[index];
  return (
    <VirtualRows
      role="listbox"
      id={id}
      aria-label={label}
      className="list"
      keys={rows.map(keyOf)}
      selected={chosen && keyOf(chosen)}
      // Wherever it is pressed, the field goes on hearing the keys.
      onMouseDown={(event) => event.preventDefault()}
    >
      {(place) => {
        const row = rows[place];
        return (
          row && (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the field keeps the focus and hears the keys
            <div
              id={`${id}-${place}`}
              className="row"
              role="option"
              tabIndex={-1}
              aria-selected={place === index}
              {...rowProps?.(row)}
              // Not on entering: rows that scroll under a resting pointer would take the choice.
              onPointerMove={() => place !== index && onPoint(place)}
              onClick={() => onPick(row)}
            >
              {children(row)}
            </div>
          )
        );
      }}
    </VirtualRows>
  );
}
