import { type ReactNode, useEffect, useId, useState } from 'react';
import { Button } from '../controls/Button';
import { useCopy } from '../useCopy';
import type { CodeRun } from './codeColors';
import { countCodeLines, isLongCode } from './codeText';
import { highlightCode, isHighlightable, knownColors } from './highlightCode';

interface CodeBlockProps {
  code: string;
  /** Empty when the block names none. */
  language: string;
  /** The code still arrives. It is shown whole and without colours. */
  isLive: boolean;
}

const LINES_ALWAYS_SHOWN = 10;

export function CodeBlock({ code, language, isLive }: CodeBlockProps) {
  const id = useId();
  const [isExpanded, setExpanded] = useState(false);
  const [copied, copy] = useCopy();
  // One endless line is no higher when all of it is shown.
  const isLong = isLongCode(code) && countCodeLines(code) > LINES_ALWAYS_SHOWN;
  const isCut = isLong && !isExpanded && !isLive;

  return (
    <figure className="code-block markdown-code" data-cut={isCut || undefined}>
      <figcaption>
        {language || 'text'}
        <Button
          kind="quiet"
          small
          aria-label={copied === 'copied' ? 'Code copied' : 'Copy code'}
          onClick={() => copy(code)}
        >
          {copied === 'copied' ? 'Copied' : 'Copy'}
        </Button>
      </figcaption>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: long lines scroll with the arrow keys */}
      <pre id={id} tabIndex={0} dir="ltr">
        {isLive ? <LiveCode code={code} /> : <ColoredCode {...{ code, language, isCut }} />}
      </pre>
      {isLong && (
        <Button
          kind="quiet"
          small
          aria-expanded={isExpanded}
          aria-controls={id}
          onClick={() => setExpanded(!isExpanded)}
        >
          {isExpanded ? 'Show less' : `Show all ${countCodeLines(code)} lines`}
        </Button>
      )}
    </figure>
  );
}

const PIECE_CHARS = 4000;

/** In pieces that stay as they are. The browser lays out only the last one again when the code grows. */
function LiveCode({ code }: { code: string }) {
  const pieces: string[] = [];
  let start = 0;
  for (let end = 0; end >= 0; start = end + 1) {
    end = code.indexOf('\n', start + PIECE_CHARS);
    pieces.push(code.slice(start, end < 0 ? undefined : end + 1));
  }
  // biome-ignore lint/suspicious/noArrayIndexKey: code only grows at its end
  return pieces.map((piece, index) => <div key={index}>{piece}</div>);
}

const LINES_IN_SIGHT = 24;

function ColoredCode({
  code,
  language,
  isCut,
}: Omit<CodeBlockProps, 'isLive'> & { isCut: boolean }) {
  const runs = useColors(code, language);
  if (!runs) return code;
  const shown: ReactNode[] = [];
  let [length, lines] = [0, 0];
  for (const [text, color] of runs) {
    // What nobody sees takes no time.
    if (isCut && lines > LINES_IN_SIGHT) break;
    shown.push(
      color ? (
        <span key={length} className={color}>
          {text}
        </span>
      ) : (
        text
      ),
    );
    length += text.length;
    lines += text.split('\n').length - 1;
  }
  return [...shown, code.slice(length)];
}

function useColors(code: string, language: string): readonly CodeRun[] | undefined {
  const [found, setFound] = useState<{
    code: string;
    language: string;
    runs: readonly CodeRun[];
  }>();
  const atOnce = knownColors(code, language);

  useEffect(() => {
    if (atOnce || !isHighlightable(code, language)) return;
    const visit = new AbortController();
    void highlightCode(code, language).then((runs) => {
      if (!visit.signal.aborted && runs) setFound({ code, language, runs });
    });
    return () => visit.abort();
  }, [atOnce, code, language]);

  return atOnce ?? (found?.code === code && found.language === language ? found.runs : undefined);
}
