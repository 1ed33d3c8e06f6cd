import type { SearchAddon } from '@xterm/addon-search';
import { useEffect, useRef, useState } from 'react';
import { IconButton } from '../../app/controls/IconButton';

interface FindBarProps {
  readonly search: SearchAddon;
  /** Outlives the bar: whoever opens it again goes on with the same words. */
  readonly query: string;
  readonly onQueryChange: (query: string) => void;
  readonly onClose: () => void;
  /** Grows with each wish to find something. */
  readonly asked: number;
}

export function FindBar({ search, query, onQueryChange, onClose, asked }: FindBarProps) {
  const input = useRef<HTMLInputElement>(null);
  const [isMissing, setMissing] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: asked again, the old words are ready to be replaced
  useEffect(() => {
    input.current?.focus();
    const frame = requestAnimationFrame(() => input.current?.select());
    return () => cancelAnimationFrame(frame);
  }, [asked]);

  function find(text: string, backward = false): void {
    // While somebody types, the match under the first letters grows.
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
