import { renameSync, statSync } from 'node:fs';

const LONGEST = 5 * 1024 * 1024;

/** Logs are only appended to. One that has grown long moves aside, in the place of the one before it. */
export function startLogAnew(path: string): void {
  try {
    if (statSync(path).size > LONGEST) renameSync(path, `${path}.old`);
  } catch {
    // It is not there yet, or stays where it is.
  }
}
