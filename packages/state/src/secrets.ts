import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf, type UserSecrets } from '@brenvik/shared-types';
import { withFileLock } from './fileLock';
import { readRecordFile, updateRecordFile } from './recordFile';
import { PRIVATE_FILE, writeFileWholeSync } from './writeFileWhole';

/** Everything that only this user may read. A field that was never set reads as an empty text. */
export interface Secrets extends UserSecrets {
  readonly authToken?: string;
  readonly authTokenSealed?: string;
  /** The credential of this computer at the gateway. */
  readonly gatewayHostToken?: string;
  readonly gatewayHostId?: string;
  readonly gatewayHostUserId?: string;
  readonly [name: string]: unknown;
}

export const DEFAULT_SECRETS = {
  geminiApiKey: '',
  jiraSite: '',
  jiraEmail: '',
  jiraApiToken: '',
  authToken: '',
  authTokenSealed: '',
  gatewayHostToken: '',
  gatewayHostId: '',
  gatewayHostUserId: '',
} as const satisfies Secrets;

const secretsPath = (stateDir: string) => join(stateDir, 'secrets.json');

export function loadSecrets(stateDir: string): Secrets {
  return { ...DEFAULT_SECRETS, ...readRecordFile(secretsPath(stateDir)) };
}

export function updateSecrets(change: (stored: Secrets) => Secrets, stateDir: string): void {
  updateRecordFile(
    stateDir,
    secretsPath(stateDir),
    (stored) => {
      const changed = Object.entries(change({ ...DEFAULT_SECRETS, ...stored }));
      return Object.fromEntries(changed.filter(([, value]) => value !== ''));
    },
    PRIVATE_FILE,
  );
}

/** The copy before the last change still holds what was just removed; after this it holds the present secrets. */
export function renewSecretsBackup(stateDir: string): void {
  const path = secretsPath(stateDir);
  withFileLock(path, () => writeFileWholeSync(`${path}.bak`, readFileSync(path), PRIVATE_FILE));
}

/** False: the old secrets still stand. */
export function saveSecrets(secrets: Secrets, stateDir: string): boolean {
  try {
    updateSecrets(() => secrets, stateDir);
    return true;
  } catch (error) {
    console.error(`[state] ${messageOf(error)}`);
    return false;
  }
}
