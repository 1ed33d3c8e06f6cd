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
 * A state directory has one service, also when two start at the same moment. The lock is one that the system holds for
 * an open database: it falls with the process, however that ends, so a crash leaves nothing to clear away.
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

/** How the app finds this service and proves itself to it. */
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
