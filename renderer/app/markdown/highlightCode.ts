import type { CodeRun } from './codeColors';
import type { HighlightAnswer, HighlightRequest } from './highlight.worker';
import HighlightWorker from './highlight.worker?worker';

const LONGEST_CODE = 60_000;
const KNOWN_CHARS = 500_000;

type Runs = readonly CodeRun[] | undefined;

/** The colours of code that was shown before. It may come back into view many times. */
const known = new Map<string, Runs>();
let knownChars = 0;
const waiting = new Map<number, (runs: Runs) => void>();
let worker: Worker | undefined;
let lastId = 0;

const keyOf = (code: string, language: string) => `${language}\n${code}`;

export const isHighlightable = (code: string, language: string) =>
  language !== '' && code.length <= LONGEST_CODE;

/** What is known at once, so that a block which returns does not change its colours under the user's eyes. */
export const knownColors = (code: string, language: string): Runs =>
  known.get(keyOf(code, language));

/** Works beside the page. Without an answer, or for an unknown language, the code stays plain. */
export async function highlightCode(code: string, language: string): Promise<Runs> {
  const key = keyOf(code, language);
  if (known.has(key)) return known.get(key);
  const runs = await new Promise<Runs>((answer) => {
    lastId += 1;
    waiting.set(lastId, answer);
    const request: HighlightRequest = { id: lastId, code, language };
    worker ??= startWorker();
    worker.postMessage(request);
  });
  if (!known.has(key)) knownChars += key.length;
  known.set(key, runs);
  for (const [oldest] of known) {
    if (knownChars <= KNOWN_CHARS) break;
    known.delete(oldest);
    knownChars -= oldest.length;
  }
  return runs;
}

function startWorker(): Worker {
  const started = new HighlightWorker();
  started.onmessage = ({ data: { id, runs } }: MessageEvent<HighlightAnswer>) => {
    waiting.get(id)?.(runs);
    waiting.delete(id);
  };
  // It could not be loaded, or failed at this code. Code that waits for it stays plain.
  started.onerror = () => {
    for (const answer of waiting.values()) answer(undefined);
    waiting.clear();
  };
  return started;
}
