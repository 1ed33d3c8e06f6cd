import { useState } from 'react';

/** A shorter burst of output is a prompt, a clock, a log line. */
const WORK_MS = 3000;

interface Seen {
  /** When the shells that print now began. */
  readonly since: ReadonlyMap<string, number>;
  readonly finished: ReadonlySet<string>;
}

/** Shells whose work has ended off screen, until they are looked at. */
function nextFinished(
  { since, finished }: Seen,
  printing: ReadonlySet<string>,
  onScreen: readonly string[],
  now: number,
): Seen {
  const ended = [...since].filter(([id, start]) => !printing.has(id) && now - start >= WORK_MS);
  return {
    since: new Map([...printing].map((id) => [id, since.get(id) ?? now])),
    finished: new Set(
      [...finished, ...ended.map(([id]) => id)].filter((id) => !onScreen.includes(id)),
    ),
  };
}

export function useFinishedUnseen(
  printing: ReadonlySet<string>,
  onScreen: readonly string[],
): ReadonlySet<string> {
  const key = JSON.stringify([[...printing], onScreen]);
  const [state, setState] = useState<Seen & { key: string }>({
    key: '',
    since: new Map(),
    finished: new Set(),
  });
  if (state.key === key) return state.finished;
  const next = { key, ...nextFinished(state, printing, onScreen, Date.now()) };
  setState(next);
  return next.finished;
}
