import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf, type UserSecrets } from '@brenvik/shared-types';
import { withFileLock } from './fileLock';
import { readRecordFile, updateRecordFile } from './recordFile';
import { PRIVATE_FILE, writeFileWholeSync } from './writeFileWhole';

/** Tokens and keys, which only this user can read. A field that was never set is an empty text. */
export interface Secrets extends UserSecrets {
  readonly authToken?: string;
  readonly authTokenSealed?: string;
  /** The credential with which this computer registers at the gateway. */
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

/** Replaces the backup by the current secrets. Until then it still contains what the last change removed. */
export function renewSecretsBackup(stateDir: string): void {
  const path = secretsPath(stateDir);
  withFileLock(path, () => writeFileWholeSync(`${path}.bak`, readFileSync(path), PRIVATE_FILE));
}

/** False when they could not be saved. The previous secrets are kept. */
export function saveSecrets(secrets: Secrets, stateDir: string): boolean {
  try {
    updateSecrets(() => secrets, stateDir);
    return true;
  } catch (error) {
    console.error(`[state] ${messageOf(error)}`);
    return false;
  }
}
