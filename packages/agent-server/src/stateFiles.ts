import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Stop } from '@brenvik/shared-types';
import {
  errorCodeOf,
  holdLock,
  PRIVATE_FILE,
  PRIVATE_FOLDER,
  writeFileWholeSync,
} from '@brenvik/state';

/**
 * Each state directory has one service, even when two start at the same moment. SQLite holds the lock through the
 * operating system, which releases it when the process ends for any reason.
 */
export function lockStateDir(stateDir: string): Stop | undefined {
  mkdirSync(stateDir, { recursive: true, mode: PRIVATE_FOLDER });
  try {
    const lock = holdLock(join(stateDir, 'daemon.lock'), 0);
    return () => lock.close();
  } catch (error) {
    if (errorCodeOf(error) === 'SQLITE_BUSY') return undefined;
    throw error;
  }
}

/** Writes the files by which the app finds this service and authenticates itself. */
export function announce(stateDir: string, facts: { token: string; port: number }): Stop {
  const files = {
    'daemon.token': facts.token,
    'daemon.pid': String(process.pid),
    'daemon.port': String(facts.port),
  };
  for (const [name, text] of Object.entries(files)) {
    writeFileWholeSync(join(stateDir, name), text, PRIVATE_FILE);
  }
  return () => {
    for (const name of Object.keys(files)) rmSync(join(stateDir, name), { force: true });
  };
}
