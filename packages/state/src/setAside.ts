import { renameSync } from 'node:fs';

/** Keeps what cannot be read under a name of its own, so that a person can still mend it. */
export function setAside(path: string): string {
  const kept = `${path}.unreadable-${new Date().toISOString().replace(/\D/g, '').slice(0, 17)}`;
  renameSync(path, kept);
  return kept;
}
