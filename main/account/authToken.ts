import { fieldsOf, messageOf } from '@brenvik/shared-types';
import { loadSecrets, renewSecretsBackup, updateSecrets } from '@brenvik/state';
import { STATE_DIR } from '../stateDir';
import { onWindowTracked } from '../windowManager';
import { createListeners } from './listeners';
import { openSealed, seal } from './sealing';
import { requestService } from './serviceRequest';
import { track } from './telemetry';
import { tokenExpiry, tokenUserId } from './tokenClaims';

const RETRY_MS = 5 * 60 * 1000;
/** A token with less than this left is exchanged for a fresh one. */
const REFRESH_WITHIN_MS = 7 * 24 * 60 * 60 * 1000;
const REFRESH_EVERY_MS = 12 * 60 * 60 * 1000;

/** The sealed text that was opened last; it is opened once, not at every read. */
let opened: { readonly sealed: string; readonly token: string } | undefined;
/** A sealed text that would not open. It stays on disk for a later try and reads as no token meanwhile. */
let unopenable: string | undefined;
let retry: NodeJS.Timeout | undefined;
const retried = new Set<string>();
/** What a sign-out could not remove from the disk; this run does not read it again. */
const signedOutOf = new Set<string>();
let migrationTried = false;

const signedOut = createListeners<[]>();
const accountChanged = createListeners<[]>();
const tokenOpened = createListeners<[]>();

/** A held token was dropped, for whatever reason. */
export const onSignedOut = signedOut.add;
/** Another user signed in over a held token. */
export const onAccountChanged = accountChanged.add;
/** A token that would not open before did so now. */
export const onTokenOpened = tokenOpened.add;

/** The token, or an empty text while nobody is signed in. */
export function getAuthToken(): string {
  const { authToken = '', authTokenSealed = '' } = loadSecrets(STATE_DIR);
  if (authTokenSealed) return openToken(authTokenSealed);
  if (!authToken || signedOutOf.has(authToken)) return '';
  if (!migrationTried) {
    migrationTried = true;
    if (writeAuthToken(authToken)) forgetBackup();
  }
  return authToken;
}

function openToken(sealed: string): string {
  if (signedOutOf.has(sealed) || sealed === unopenable) return '';
  if (opened?.sealed === sealed) return opened.token;
  try {
    opened = { sealed, token: openSealed(sealed) };
    return opened.token;
  } catch {
    unopenable = sealed;
    if (!retried.has(sealed)) {
      retried.add(sealed);
      stopAuthTokenRetry();
      retry = setTimeout(() => retryOpening(sealed), RETRY_MS).unref();
    }
    return '';
  }
}

function retryOpening(sealed: string): void {
  if (unopenable !== sealed || loadSecrets(STATE_DIR).authTokenSealed !== sealed) return;
  unopenable = undefined;
  if (getAuthToken()) tokenOpened.tell();
}

/** Somebody is at the computer and signs in: what would not open before is tried again. */
export function forgetUnopenable(): void {
  stopAuthTokenRetry();
  unopenable = undefined;
}

export function stopAuthTokenRetry(): void {
  clearTimeout(retry);
}

/** A token is held that cannot be opened now, which is no sign-out. */
export function authTokenLocked(): boolean {
  const { authTokenSealed = '' } = loadSecrets(STATE_DIR);
  return authTokenSealed !== '' && !signedOutOf.has(authTokenSealed) && getAuthToken() === '';
}

function sealedOrPlain(token: string): { authToken: string; authTokenSealed: string } {
  try {
    return { authToken: '', authTokenSealed: token && seal(token) };
  } catch {
    // Better plain, in a file for its owner alone, than lost.
    return { authToken: token, authTokenSealed: '' };
  }
}

/** False: it could not be saved, and what was held before still is. */
export function writeAuthToken(token: string): boolean {
  const fields = sealedOrPlain(token);
  try {
    updateSecrets((secrets) => ({ ...secrets, ...fields }), STATE_DIR);
  } catch (error) {
    console.error(`[auth] the sign-in could not be saved: ${messageOf(error)}`);
    return false;
  }
  forgetUnopenable();
  opened = fields.authTokenSealed ? { sealed: fields.authTokenSealed, token } : undefined;
  return true;
}

/** Keeps the token of a sign-in. */
export function saveAuthToken(token: string): boolean {
  const before = tokenUserId(getAuthToken());
  if (!writeAuthToken(token)) return false;
  track('auth.signin');
  if (before !== undefined && before !== tokenUserId(token)) accountChanged.tell();
  return true;
}

export function clearAuthToken(): void {
  forgetUnopenable();
  const { authToken = '', authTokenSealed = '' } = loadSecrets(STATE_DIR);
  const held = [authToken, authTokenSealed].filter(Boolean);
  if (held.length === 0) return;
  opened = undefined;
  try {
    updateSecrets((secrets) => ({ ...secrets, authToken: '', authTokenSealed: '' }), STATE_DIR);
    forgetBackup();
  } catch {
    for (const value of held) signedOutOf.add(value);
    console.warn(
      '[auth] the sign-out could not be saved; this run will not read the session again',
    );
  }
  signedOut.tell();
}

/** An unreadable secrets file falls back to its copy, and an old token would come back with it. */
function forgetBackup(): void {
  try {
    renewSecretsBackup(STATE_DIR);
  } catch (error) {
    console.warn(`[auth] the copy of the secrets could not be renewed: ${messageOf(error)}`);
  }
}

/** Exchanges a token that runs out soon. Only the check of the account drops a refused one. */
export async function refreshSessionToken(
  now = Date.now(),
): Promise<'not-due' | 'failed' | 'refreshed'> {
  const token = getAuthToken();
  if (!token) return 'not-due';
  const expiry = tokenExpiry(token);
  if (expiry !== undefined && expiry * 1000 - now > REFRESH_WITHIN_MS) return 'not-due';
  try {
    const response = await requestService('/auth/refresh', { method: 'POST', token });
    const fresh = response.ok && fieldsOf(await response.json()).token;
    // A sign-out or another sign-in meanwhile is newer than this answer.
    if (typeof fresh !== 'string' || !fresh || getAuthToken() !== token) return 'failed';
    return writeAuthToken(fresh) ? 'refreshed' : 'failed';
  } catch {
    return 'failed';
  }
}

let refreshTimer: NodeJS.Timeout | undefined;

/** Looks at the token with the first window and twice a day from then on. */
export function startTokenRefresh(): void {
  if (refreshTimer) return;
  refreshTimer = setInterval(() => void refreshSessionToken(), REFRESH_EVERY_MS).unref();
  const stop = onWindowTracked(() => {
    stop();
    void refreshSessionToken();
  });
}
