/*
 * Copies text through `copyText` and holds the outcome as state, which goes back to `idle` after
 * 1600 ms.
 */
import { useEffect, useState } from 'react';
import { copyText } from './copyText';

const SHOWN_MS = 1600;

type CopyState = 'idle' | 'copied' | 'failed';

/** Copies a text, and says for a moment whether that worked. */
export function useCopy(): [state: CopyState, copy: (text: string) => void] {
  // Wrapped in an object so that a second copy with the same outcome is still a new value and
  // restarts the timer.
  const [latest, setLatest] = useState<{ readonly state: CopyState }>({ state: 'idle' });

  useEffect(() => {
    if (latest.state === 'idle') return;
    const timer = setTimeout(() => setLatest({ state: 'idle' }), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [latest]);

  async function copy(text: string) {
    setLatest({ state: (await copyText(text)) ? 'copied' : 'failed' });
  }
  return [latest.state, (text) => void copy(text)];
}
