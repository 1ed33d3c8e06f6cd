import { renameSync } from 'node:fs';

/** Renames an unreadable file, so that the user can still repair it. */
export function setAside(path: string): string {
  const kept = `${path}.unreadable-${new Date().toISOString().replace(/\D/g, '').slice(0, 17)}`;
  renameSync(path, kept);
  return kept;
}
