/*
 * Draws the completions for chat commands or files and reports a chosen row through `onChoose`.
 * The focus stays in the message field, so the active row is an index in `completions`, which the
 * pointer changes here through `setActive`. `aria-selected` marks that row, and an effect reads
 * the mark back from the DOM to scroll the row into view.
 */
import { useEffect, useRef } from 'react';
import { FileIcon } from '../../app/controls/FileIcon';
import { Icon } from '../../app/controls/Icon';
import { basename } from '../../app/format';
import { COMPLETION_ICONS, type CompletionRow } from './completions';
import { scrollIntoViewDelta } from './composerText';
import type { Completions } from './useCompletions';

/**
 * Rows get the ids `id-0`, `id-1` and so on, so whoever knows `id` and the active index can name
 * the active option.
 */
interface CompletionMenuProps {
  id: string;
  completions: Completions;
  cwd: string;
  onChoose: (row: CompletionRow) => void;
}

export function CompletionMenu({ id, completions, cwd, onChoose }: CompletionMenuProps) {
  const { kind, source, rows, active, isLoading, error, setActive } = completions;
  const list = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another list also shows its active row
  useEffect(() => {
    // Finds the row by its mark, so `aria-selected` matters for scrolling as well as for screen
    // readers. An empty list has no such row, and nothing scrolls.
    const row = list.current?.querySelector('[aria-selected="true"]')?.getBoundingClientRect();
    const view = list.current?.getBoundingClientRect();
    // Both rectangles are measured from the viewport, so they compare directly. `scrollBy` moves
    // this list alone, while the browser's `scrollIntoView` could move the page around it too.
    if (row && view)
      list.current?.scrollBy(0, scrollIntoViewDelta(view.top, view.bottom, row.top, row.bottom));
  }, [active, rows.length]);

  const files = source === 'diff' ? 'Changed files' : 'Project files';
  const loading = source === 'diff' ? 'Loading Git changes…' : 'Loading project files…';
  const nothing = source === 'diff' ? 'No changed files match' : 'No matches';
  // Loading hides an error, and an error hides the line for no matches. The rows are drawn
  // whichever of these shows. The pointer sets the active row just when it differs, which spares
  // an update for each small movement. A row with a path gets the icon of its file name, and
  // others get that of their kind, or `file` if the kind has none.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press here leaves the focus in the message
    <div className="float composer-menu" onMouseDown={(event) => event.preventDefault()}>
      <div className="group">
        <span className="cut">
          {kind === 'command' ? 'Chat commands' : `${files} · ${basename(cwd)}`}
        </span>
        <span className="group-end">↑↓ navigate · ↵ select · esc close</span>
      </div>
      {isLoading ? (
        <p role="status">{loading}</p>
      ) : error ? (
        <p role="alert">{error}</p>
      ) : (
        rows.length === 0 && <p role="status">{nothing}</p>
      )}
      <div
        ref={list}
        id={id}
        className="composer-menu-rows"
        role="listbox"
        aria-label={kind === 'command' ? 'Chat commands' : 'Project files'}
      >
        {rows.map((row, position) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the message keeps the focus and hears the keys
          <div
            key={row.id}
            id={`${id}-${position}`}
            className="row"
            role="option"
            tabIndex={-1}
            aria-selected={position === active}
            // Not on entering: rows that scroll under a resting pointer would take the choice.
            onPointerMove={() => position !== active && setActive(position)}
            onClick={() => onChoose(row)}
          >
            {row.path ? (
              <FileIcon name={row.label} />
            ) : (
              <Icon name={COMPLETION_ICONS[row.kind] ?? 'file'} />
            )}
            <span className="row-title">{row.label}</span>
            <span className="row-note" title={row.description}>
              {row.description}
            </span>
          </div>
        ))}
      </div>
    </div>
  );
}
