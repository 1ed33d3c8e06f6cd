import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { installationOf } from '@brenvik/state/installation';
import packageRecord from '../package.json' with { type: 'json' };
import { rootDir } from './environment';

export const appVersion = () => packageRecord.version;

export const serviceEntry = join(rootDir, 'packages/agent-server/dist/index.js');

/** An updated checkout keeps its version number, and the service that runs from before is still to give way. */
export function serviceVersion(entry = serviceEntry): string {
  if (isPackaged()) return appVersion();
  try {
    const build = createHash('sha256').update(readFileSync(entry)).digest('hex').slice(0, 8);
    return `${appVersion()}+${build}`;
  } catch {
    return appVersion(); // it is not built, and will not start
  }
}

/** The pages come from a page server that reloads them as they are written. */
export const isDev = () => process.env.NODE_ENV === 'development';

/** Installed from a package, not started from a checkout. */
export const isPackaged = () => installationOf(rootDir) !== undefined;
