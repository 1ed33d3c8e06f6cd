import { existsSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

/** An installed app lies in "<folder>/versions/<version>". The link "<folder>/current" leads to the one that starts next. */
interface Installation {
  readonly folder: string;
  readonly version: string;
}

/** The file that makes a folder an installation. It tells where updates come from. */
export const UPDATE_SETTINGS = 'update.json';

/** The installation that a file or folder belongs to. Undefined in a checkout. */
export function installationOf(path: string): Installation | undefined {
  for (let root = join(path, '.'); dirname(root) !== root; root = dirname(root)) {
    const versions = dirname(root);
    const folder = dirname(versions);
    if (basename(versions) === 'versions' && existsSync(join(folder, UPDATE_SETTINGS))) {
      return { folder, version: basename(root) };
    }
  }
  return undefined;
}
