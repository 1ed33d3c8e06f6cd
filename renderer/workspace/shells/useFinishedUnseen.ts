import { useState } from 'react';

/** A shorter output is a prompt or a log line, not work. */
const WORK_MS = 3000;

interface Seen {
  /** The shells that print now, with the time when they began. */
  readonly since: ReadonlyMap<string, number>;
  readonly finished: ReadonlySet<string>;
}

/** The shells whose work has ended off screen. Each is kept until it is shown. */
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
