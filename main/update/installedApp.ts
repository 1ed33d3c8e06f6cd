import {
  existsSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { type Fields, fieldsOf } from '@brenvik/shared-types';
import {
  installationOf,
  removeUnusedVersion,
  storageError,
  UPDATE_SETTINGS,
  withFileLock,
} from '@brenvik/state';
import { rootDir } from '../environment';
import { isNewer } from './isNewer';

/** A checkout is never updated. */
export interface InstalledApp {
  readonly folder: string;
  /** The address of the feed. */
  readonly feed: string;
  /** The key that signs releases, in Base64. */
  readonly key: string;
}

/** The folder in "versions" in which the next version is put together. */
export const UNFINISHED = '.new';
export const ENTRY = join('dist', 'main', 'index.js');

export function installedApp(root = rootDir): InstalledApp | undefined {
  const folder = installationOf(root)?.folder;
  if (!folder) return undefined;
  try {
    const { feed, key }: Fields = fieldsOf(
      JSON.parse(readFileSync(join(folder, UPDATE_SETTINGS), 'utf8')),
    );
    return typeof feed === 'string' && typeof key === 'string' ? { folder, feed, key } : undefined;
  } catch {
    return undefined;
  }
}

export const versionFolder = ({ folder }: InstalledApp, version: string) =>
  join(folder, 'versions', version);

const currentLink = ({ folder }: InstalledApp) => join(folder, 'current');

/** The version that the next start takes. */
const nextVersion = (app: InstalledApp) => basename(readlinkSync(currentLink(app)));

/**
 * The next start takes this version. The link changes at once, so there is always a version to start. Several apps can
 * share an installation, and one that quits late does not bring an older version back.
 */
export function useVersion(app: InstalledApp, version: string): void {
  const link = currentLink(app);
  try {
    withFileLock(link, () => {
      if (!isNewer(version, nextVersion(app))) return;
      if (!existsSync(join(versionFolder(app, version), ENTRY))) {
        throw new Error(`Version ${version} is not there any more.`);
      }
      const next = `${link}.next`;
      rmSync(next, { force: true });
      symlinkSync(join('versions', version), next);
      renameSync(next, link);
    });
  } catch (error) {
    throw storageError(error, link);
  }
}

/**
 * Removes what is older than the next start's version. What still runs stays: a background service with work, or the app
 * of another state folder. Newer versions wait for an app to quit.
 */
export function removeOldVersions(app: InstalledApp): void {
  const next = nextVersion(app);
  for (const name of readdirSync(join(app.folder, 'versions'))) {
    if (name === UNFINISHED || isNewer(next, name)) removeUnusedVersion(app.folder, name);
  }
}
