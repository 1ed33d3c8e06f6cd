import type { SearchAddon } from '@xterm/addon-search';
import { useEffect, useRef, useState } from 'react';
import { IconButton } from '../../app/controls/IconButton';

interface FindBarProps {
  readonly search: SearchAddon;
  /** Kept by the owner, so that the bar opens with the last query. */
  readonly query: string;
  readonly onQueryChange: (query: string) => void;
  readonly onClose: () => void;
  /** Grows each time the user asks for the bar, also while it is open. */
  readonly asked: number;
}

export function FindBar({ search, query, onQueryChange, onClose, asked }: FindBarProps) {
  const input = useRef<HTMLInputElement>(null);
  const [isMissing, setMissing] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each time, the old query is selected to be replaced
  useEffect(() => {
    input.current?.focus();
    const frame = requestAnimationFrame(() => input.current?.select());
    return () => cancelAnimationFrame(frame);
  }, [asked]);

  function find(text: string, backward = false): void {
    // While the user types, the search stays at the match that the first letters have found.
    const isTyping = text !== query;
    const found =
      !text ||
      (backward ? search.findPrevious(text) : search.findNext(text, { incremental: isTyping }));
    setMissing(!found);
  }

  return (
    <search className="float terminal-pane-find">
      <input
        ref={input}
        placeholder="Find"
        aria-label="Find in terminal"
        aria-invalid={isMissing}
        spellCheck={false}
        value={query}
        onChange={({ target }) => {
          find(target.value);
          onQueryChange(target.value);
        }}
        onKeyDown={(event) => {
          if (event.nativeEvent.isComposing) return;
          if (event.key === 'Enter') find(query, event.shiftKey);
          else if (event.key === 'Escape') onClose();
          else return;
          event.preventDefault();
          event.stopPropagation();
        }}
      />
      <IconButton
        icon="up"
        small
        label="Previous match"
        keys="⇧⏎"
        onClick={() => find(query, true)}
      />
      <IconButton icon="down" small label="Next match" keys="⏎" onClick={() => find(query)} />
      <IconButton icon="close" small label="Close find" tip="Close" keys="⎋" onClick={onClose} />
    </search>
  );
}
