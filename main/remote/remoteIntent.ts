import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fieldsOf } from '@brenvik/shared-types';
import { loadSecrets, PRIVATE_FILE, writeFileWholeSync } from '@brenvik/state';
import { getAuthToken } from '../account/authToken';
import { tokenUserId } from '../account/tokenClaims';
import { STATE_DIR } from '../stateDir';

/**
 * The user's choice to have remote access. It lasts until the user takes it back or signs out. What is shared with others
 * is no part of it, because nothing is shared any more after a restart.
 */
export interface RemoteIntent {
  readonly account: string;
}

const FILE = join(STATE_DIR, 'remote-wanted');
const OFF = 'off';
/** An older version wrote only that remote access was on. */
const LEGACY = '1';

/** The file could neither be replaced nor removed. Until a choice can be written, there is none. */
let isUnreliable = false;

const log = (error: unknown) =>
  console.error('[remote] could not record the remote-control switch:', error);

function content(): string | undefined {
  try {
    return readFileSync(FILE, 'utf8').trim();
  } catch {
    return undefined;
  }
}

export function readIntent({ adoptLegacy = false } = {}): RemoteIntent | undefined {
  const text = isUnreliable ? undefined : content();
  if (text === undefined || text === OFF) return undefined;
  if (text === LEGACY) return adoptLegacy ? legacyIntent() : undefined;
  try {
    const { account } = fieldsOf(JSON.parse(text));
    return typeof account === 'string' && account ? { account } : undefined;
  } catch {
    return undefined;
  }
}

/** It counts for the account that is signed in, unless the computer's credential belongs to another one. */
function legacyIntent(): RemoteIntent | undefined {
  const account = tokenUserId(getAuthToken());
  const { gatewayHostUserId } = loadSecrets(STATE_DIR);
  if (!account || (gatewayHostUserId && gatewayHostUserId !== account)) return undefined;
  return { account };
}

export const remoteWanted = () => readIntent({ adoptLegacy: true }) !== undefined;

/** Another account has made the choice, or nobody is signed in. */
export const intentOfAnother = ({ account }: RemoteIntent) =>
  account !== tokenUserId(getAuthToken());

export function writeIntent({ account }: RemoteIntent): void {
  if (!account) return;
  isUnreliable = false;
  const text = JSON.stringify({ account, visibility: 'private' });
  try {
    try {
      writeFileWholeSync(FILE, text, PRIVATE_FILE);
    } catch {
      // On Windows, a file that another program has open cannot be replaced, but removed.
      rmSync(FILE, { force: true });
      writeFileWholeSync(FILE, text, PRIVATE_FILE);
    }
  } catch (error) {
    log(error);
    // The older choice must not stand in for this one.
    forgetIntent();
    isUnreliable = existsSync(FILE);
  }
}

export function forgetIntent(): void {
  if (!existsSync(FILE)) return;
  try {
    // If the file cannot be removed, it at least says so.
    writeFileSync(FILE, OFF, { mode: PRIVATE_FILE });
  } catch {
    // Removing it may still work.
  }
  try {
    rmSync(FILE, { force: true });
  } catch (error) {
    log(error);
  }
  if (existsSync(FILE) && content() !== OFF) isUnreliable = true;
}
