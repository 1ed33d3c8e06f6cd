import { appendFile, appendFileSync } from 'node:fs';
import { join } from 'node:path';
import { userDataDir } from './environment';

export type ErrorTag =
  | 'uncaughtException'
  | 'unhandledRejection'
  | 'renderer:warn'
  | 'renderer:error'
  | 'did-fail-load'
  | 'loadFile-error';

export const errorLogFile = () => join(userDataDir(), 'error.log');
const lineOf = (tag: ErrorTag, text: string) => `[${new Date().toISOString()}] ${tag}: ${text}\n`;

/** The text of a thrown value for the log. */
export function describeThrown(thrown: unknown): string {
  return thrown instanceof Error ? thrown.stack || thrown.message : String(thrown);
}

export function logError(tag: ErrorTag, text: string): void {
  try {
    appendFileSync(errorLogFile(), lineOf(tag, text), { mode: 0o600 });
  } catch {
    // The app goes on without the log.
  }
}

/** Writes without waiting, for failures of this process. */
export function logErrorSoon(tag: ErrorTag, thrown: unknown): void {
  appendFile(errorLogFile(), lineOf(tag, describeThrown(thrown)), { mode: 0o600 }, () => {});
}
