import { Dialog as Base } from '@base-ui/react/dialog';
import { type KeyboardEvent, useEffect, useEffectEvent, useId, useRef, useState } from 'react';
import { openPicker } from './activePicker';
import { wrapIndex } from './arrows';
import { Icon } from './Icon';
import { Keys } from './Keys';

interface QuickPickRow {
  id: string;
  title: string;
  /** Beside the title: a folder, a place in the settings. */
  hint?: string;
  /** At the right: a shortcut, an age. */
  meta?: string;
  /** A heading stands where it differs from the row before. */
  group?: string;
}

interface QuickPickProps {
  label: string;
  /** Already ranked, the best first. */
  rows: readonly QuickPickRow[];
  query: string;
  onQueryChange: (query: string) => void;
  emptyLabel: string;
  countLabel: string;
  onSelect: (id: string) => void;
  onClose: () => void;
}

/** The frame of every keyboard picker. What the rows are and how they are ranked is the caller's. */
export function QuickPick({
  label,
  rows,
  query,
  onQueryChange,
  emptyLabel,
  countLabel,
  onSelect,
  onClose,
}: QuickPickProps) {
  const id = useId();
  const field = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);
  // Another query starts at its first row.
  const [move, setMove] = useState({ query, index: 0 });
  const active = move.query === query ? Math.min(move.index, Math.max(rows.length - 1, 0)) : 0;

  /** At once, not a frame later: who opens it by a key types on, and those letters are not for the shell below. */
  function takeFocus() {
    field.current?.focus();
    return false;
  }

  const closeForNext = useEffectEvent(onClose);
  useEffect(() => openPicker(() => closeForNext()), []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another query also shows its first row again
  useEffect(() => {
    const row = list.current?.querySelector(`[data-index="${active}"]`);
    // The heading of the first row is worth seeing too.
    if (active === 0) list.current?.scrollTo({ top: 0 });
    else row?.scrollIntoView({ block: 'nearest' });
  }, [active, query, rows.length]);

  function choose(row: QuickPickRow | undefined) {
    if (!row) return;
    onSelect(row.id);
    onClose();
  }
  function onKeyDown(event: KeyboardEvent) {
    // While a word is being composed, Enter and the arrows belong to the input method.
    if (event.nativeEvent.isComposing) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) setMove({ query, index: wrapIndex(active, step, rows.length) });
    else if (event.key === 'Enter') choose(rows[active]);
    else return;
    event.preventDefault();
  }

  return (
    <Base.Root open modal="trap-focus" onOpenChange={(isOpen) => !isOpen && onClose()}>
      <Base.Portal>
        <Base.Backdrop className="dialog-scrim palette-scrim" />
        <Base.Popup
          className="float palette palette-modal"
          aria-label={label}
          initialFocus={takeFocus}
          // Wherever it is pressed, the field goes on hearing the keys.
          onMouseDown={(event) => event.target !== field.current && event.preventDefault()}
        >
          <div className="palette-field">
            <Icon name="search" />
            <input
              ref={field}
              role="combobox"
              aria-label={label}
              aria-expanded={rows.length > 0}
              aria-controls={`${id}-rows`}
              aria-activedescendant={rows[active] && `${id}-${active}`}
              aria-autocomplete="list"
              placeholder={label}
              spellCheck={false}
              autoComplete="off"
              value={query}
              onChange={(event) => onQueryChange(event.target.value)}
              onKeyDown={onKeyDown}
            />
            <Keys>esc</Keys>
          </div>
          <div
            ref={list}
            className="palette-rows"
            role="listbox"
            id={`${id}-rows`}
            aria-label={label}
          >
            {rows.map((row, index) => [
              row.group && row.group !== rows[index - 1]?.group && (
                <div key={`heading ${row.group} ${row.id}`} className="group" role="presentation">
                  {row.group}
                </div>
              ),
              // biome-ignore lint/a11y/useKeyWithClickEvents: the field keeps the focus and hears the keys
              <div
                key={row.id}
                id={`${id}-${index}`}
                data-index={index}
                className="row"
                role="option"
                tabIndex={-1}
                aria-selected={index === active}
                // Not on entering: rows that scroll under a resting pointer would take the choice.
                onPointerMove={() => index !== active && setMove({ query, index })}
                onClick={() => choose(row)}
              >
                <span className="row-title" title={row.title}>
                  {row.title}
                </span>
                {row.hint && (
                  <span className="row-note" title={row.hint}>
                    {row.hint}
                  </span>
                )}
                {row.meta && (
                  <span className="row-end" title={row.meta}>
                    {row.meta}
                  </span>
                )}
              </div>,
            ])}
          </div>
          {rows.length === 0 && (
            <p className="palette-empty" role="status">
              {emptyLabel}
            </p>
          )}
          <div className="palette-foot">
            <span>↑↓ move</span>
            <span>↵ open</span>
            <span>{countLabel}</span>
          </div>
        </Base.Popup>
      </Base.Portal>
    </Base.Root>
  );
}
