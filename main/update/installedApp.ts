import { existsSync, readdirSync, readFileSync, renameSync, rmSync, symlinkSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { type Fields, fieldsOf } from '@brenvik/shared-types';
import { rootDir } from '../environment';

/**
 * An installed app lies in "<folder>/versions/<version>", and the link "<folder>/current" leads to the version that the
 * next start takes. A checkout has no such folder, and is never updated.
 */
export interface InstalledApp {
  readonly folder: string;
  /** The address of the feed. */
  readonly feed: string;
  /** The key that signs releases, in Base64. */
  readonly key: string;
}

const MARK = 'update.json';

export function installedApp(root = rootDir): InstalledApp | undefined {
  const versions = dirname(join(root, '.'));
  const folder = dirname(versions);
  if (basename(versions) !== 'versions' || !existsSync(join(folder, MARK))) return undefined;
  try {
    const { feed, key }: Fields = fieldsOf(JSON.parse(readFileSync(join(folder, MARK), 'utf8')));
    return typeof feed === 'string' && typeof key === 'string' ? { folder, feed, key } : undefined;
  } catch {
    return undefined;
  }
}

export const versionFolder = ({ folder }: InstalledApp, version: string) =>
  join(folder, 'versions', version);

/** The next start takes this version. The link changes at once, so there is always a version to start. */
export function useVersion(app: InstalledApp, version: string): void {
  const link = join(app.folder, 'current');
  const next = `${link}.next`;
  rmSync(next, { force: true });
  symlinkSync(join('versions', version), next);
  renameSync(next, link);
}

/** Keeps the running version and its successor. A background service may still run from the one before. */
export function removeOldVersions(app: InstalledApp, kept: readonly string[]): void {
  const versions = join(app.folder, 'versions');
  for (const name of readdirSync(versions)) {
    if (!kept.includes(name)) rmSync(join(versions, name), { recursive: true, force: true });
  }
}
