import type { Stop } from '@brenvik/shared-types';

const notices = new Set<string>();
const listeners = new Set<(notice: string) => void>();

/** Something stored could not be read, and the user should know. Each sentence is told once. */
export function addStateNotice(notice: string): void {
  if (notices.has(notice)) return;
  notices.add(notice);
  console.warn(`[state] ${notice}`);
  for (const tell of listeners) tell(notice);
}

/** Also tells what came before: the state is read long before anybody can show a notice. */
export function onStateNotice(tell: (notice: string) => void): Stop {
  for (const notice of notices) tell(notice);
  listeners.add(tell);
  return () => listeners.delete(tell);
}
