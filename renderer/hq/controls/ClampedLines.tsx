import { type ReactNode, useState } from 'react';

interface ClampedLinesProps {
  text: string;
  /** The number of lines shown until the rest is asked for. */
  lines: number;
  children: (lines: readonly string[]) => ReactNode;
}

export function ClampedLines({ text, lines: limit, children }: ClampedLinesProps) {
  const [isExpanded, setExpanded] = useState(false);
  // Most outputs end with a line break, and nothing follows it.
  const lines = text.replace(/\n$/, '').split('\n');
  const hidden = lines.length - limit;
  return (
    <>
      {children(isExpanded ? lines : lines.slice(0, limit))}
      {hidden > 0 && (
        <button
          type="button"
          className="clamped-lines"
          aria-expanded={isExpanded}
          onClick={() => setExpanded(!isExpanded)}
        >
          {isExpanded ? 'Show less' : `… +${hidden} lines`}
        </button>
      )}
    </>
  );
}
