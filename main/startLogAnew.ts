import { renameSync, statSync } from 'node:fs';

const LONGEST = 5 * 1024 * 1024;

/** Renames a log that has grown too long to ".old" and replaces the previous one. */
export function startLogAnew(path: string): void {
  try {
    if (statSync(path).size > LONGEST) renameSync(path, `${path}.old`);
  } catch {
    // There is no log yet, or it cannot be renamed and goes on growing.
  }
}
