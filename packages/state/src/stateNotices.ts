import type { Stop } from '@brenvik/shared-types';

const notices = new Set<string>();
const listeners = new Set<(notice: string) => void>();

/** Tells the user about stored state that could not be read. Each notice is shown once. */
export function addStateNotice(notice: string): void {
  if (notices.has(notice)) return;
  notices.add(notice);
  console.warn(`[state] ${notice}`);
  for (const tell of listeners) tell(notice);
}

/** Also calls `tell` for earlier notices: the state is read before any window is open. */
export function onStateNotice(tell: (notice: string) => void): Stop {
  for (const notice of notices) tell(notice);
  listeners.add(tell);
  return () => listeners.delete(tell);
}
