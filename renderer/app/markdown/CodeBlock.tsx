import { type ReactNode, useEffect, useId, useState } from 'react';
import { Button } from '../controls/Button';
import { useCopy } from '../useCopy';
import { openFileInEditor } from '../windowEvents';
import type { CodeRun } from './codeColors';
import { countCodeLines, isLongCode } from './codeText';
import { highlightCode, isHighlightable, knownColors } from './highlightCode';
import { resolveFileLink } from './links';

interface CodeBlockProps {
  code: string;
  /** Empty when the block names none. */
  language: string;
  /** The file that the code belongs to, when the block names one. */
  file: string | undefined;
  root: string | undefined;
  /** The code still arrives. It is shown whole and without colours. */
  isLive: boolean;
}

const LINES_ALWAYS_SHOWN = 10;

export function CodeBlock({ code, language, file, root, isLive }: CodeBlockProps) {
  const path = file && root !== undefined ? resolveFileLink(file, root) : undefined;
  const id = useId();
  const [isExpanded, setExpanded] = useState(false);
  const [copied, copy] = useCopy();
  // One endless line is no higher when all of it is shown.
  const isLong = isLongCode(code) && countCodeLines(code) > LINES_ALWAYS_SHOWN;
  const isCut = isLong && !isExpanded && !isLive;
  const runs = useColors(code, language, isLive);

  return (
    <figure className="code-block markdown-code" data-cut={isCut || undefined}>
      <figcaption>
        {path ? (
          <Button kind="quiet" small title={`Open ${path}`} onClick={() => openFileInEditor(path)}>
            {file}
          </Button>
        ) : (
          language || 'text'
        )}
        <Button
          kind="quiet"
          small
          aria-label={copied === 'copied' ? 'Code copied' : 'Copy code'}
          onClick={() => copy(code)}
        >
          {copied === 'copied' ? 'Copied' : 'Copy'}
        </Button>
      </figcaption>
      <pre id={id} dir="ltr">
        {runs ? <ColoredCode {...{ code, runs, isCut }} /> : <PlainCode code={code} />}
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

/** In pieces of whole lines. When the code grows, the browser lays out only the last one again. */
function PlainCode({ code }: { code: string }) {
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

/** Of a block that is shown in part, only that part has colours. */
function ColoredCode({ code, runs, isCut }: { code: string; runs: Runs; isCut: boolean }) {
  const end = isCut ? endOfLine(code, LINES_IN_SIGHT) : code.length;
  const shown: ReactNode[] = [];
  let start = 0;
  for (const [text, color] of runs) {
    if (start >= end) break;
    const part = text.slice(0, end - start);
    shown.push(
      color ? (
        <span key={start} className={color}>
          {part}
        </span>
      ) : (
        part
      ),
    );
    start += text.length;
  }
  return (
    <>
      <div>{shown}</div>
      {end < code.length && <PlainCode code={code.slice(end)} />}
    </>
  );
}

function endOfLine(code: string, line: number): number {
  let end = 0;
  for (let count = 0; count < line; count += 1) {
    const next = code.indexOf('\n', end);
    if (next < 0) return code.length;
    end = next + 1;
  }
  return end;
}

type Runs = readonly CodeRun[];

/** Nothing while the code still arrives, and for a language that is not known. */
function useColors(code: string, language: string, isLive: boolean): Runs | undefined {
  const [found, setFound] = useState<{ code: string; language: string; runs: Runs }>();
  const canHave = !isLive && isHighlightable(code, language);
  const atOnce = canHave ? knownColors(code, language) : undefined;
  const isAsked = canHave && !atOnce;

  useEffect(() => {
    if (!isAsked) return;
    const visit = new AbortController();
    void highlightCode(code, language).then((runs) => {
      if (!visit.signal.aborted && runs) setFound({ code, language, runs });
    });
    return () => visit.abort();
  }, [isAsked, code, language]);

  if (atOnce || !canHave) return atOnce;
  return found?.code === code && found.language === language ? found.runs : undefined;
}
