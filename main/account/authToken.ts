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

/** The token that was opened last, with its sealed text, so that it is not opened at every read. */
let opened: { readonly sealed: string; readonly token: string } | undefined;
/** A sealed text that could not be opened. It stays on disk for a later try, and counts as no token until then. */
let unopenable: string | undefined;
let retry: NodeJS.Timeout | undefined;
const retried = new Set<string>();
/** A text that a sign-out could not delete. This run ignores it. */
const signedOutOf = new Set<string>();
let migrationTried = false;

const signedOut = createListeners<[]>();
const accountChanged = createListeners<[]>();
const tokenOpened = createListeners<[]>();

/** A token that could not be opened was given up. */
export const onSignedOut = signedOut.add;
/** Another user signed in while a token could not be opened. */
export const onAccountChanged = accountChanged.add;
/** A token could be opened after all. */
export const onTokenOpened = tokenOpened.add;

/** The token, or "" if nobody is signed in. */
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

/** At a sign-in, a token that could not be opened is tried again. */
export function forgetUnopenable(): void {
  stopAuthTokenRetry();
  unopenable = undefined;
}

export function stopAuthTokenRetry(): void {
  clearTimeout(retry);
}

/** There is a token that cannot be opened now. The user is not signed out for that. */
export function authTokenLocked(): boolean {
  const { authTokenSealed = '' } = loadSecrets(STATE_DIR);
  return authTokenSealed !== '' && !signedOutOf.has(authTokenSealed) && getAuthToken() === '';
}

function sealedOrPlain(token: string): { authToken: string; authTokenSealed: string } {
  try {
    return { authToken: '', authTokenSealed: token && seal(token) };
  } catch {
    // A token that cannot be sealed is stored as it is. Only the user can read the file.
    return { authToken: token, authTokenSealed: '' };
  }
}

/** False if the token could not be saved; the previous one stays. */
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

/** Stores the token of a sign-in. */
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

/** Writes the secrets twice, because their backup copy still has the old token. */
function forgetBackup(): void {
  try {
    renewSecretsBackup(STATE_DIR);
  } catch (error) {
    console.warn(`[auth] the copy of the secrets could not be renewed: ${messageOf(error)}`);
  }
}

/** Exchanges a token that expires soon. A refused token is dropped elsewhere, when the account is checked. */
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
    // The user may have signed out or in again meanwhile.
    if (typeof fresh !== 'string' || !fresh || getAuthToken() !== token) return 'failed';
    return writeAuthToken(fresh) ? 'refreshed' : 'failed';
  } catch {
    return 'failed';
  }
}

let refreshTimer: NodeJS.Timeout | undefined;

/** Checks the token at the start and then twice a day. */
export function startTokenRefresh(): void {
  if (refreshTimer) return;
  refreshTimer = setInterval(() => void refreshSessionToken(), REFRESH_EVERY_MS).unref();
  const stop = onWindowTracked(() => {
    stop();
    void refreshSessionToken();
  });
}
