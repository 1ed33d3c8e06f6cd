import {
  type AccountUser,
  type Announcement,
  type AuthState,
  type ClientNotices,
  type Fields,
  failure,
  fieldsOf,
  messageOf,
  type Result,
  textOf,
} from '@brenvik/shared-types';
import { ApiError, apiFetch } from './apiFetch';
import { clearAuthToken, getAuthToken, onTokenOpened } from './authToken';
import { signsInByEmail } from './clientIds';
import { createListeners } from './listeners';
import { staysOnComputer } from './serviceAddress';
import { requestService } from './serviceRequest';
import { flush, setServerTelemetry, track } from './telemetry';
import { tokenClaims, tokenExpiry, tokenUserId } from './tokenClaims';

const EMPTY_NOTICES: ClientNotices = {
  maintenance: null,
  minVersion: null,
  updateRequired: false,
  announcements: [],
};

/** A token does not say how its user signed in. */
const LIKELY_PROVIDER = staysOnComputer ? 'email' : 'google';

let currentUser: AccountUser | undefined;
let currentNotices = EMPTY_NOTICES;
let isConfirmed = false;

const noticesChanged = createListeners<[notices: ClientNotices]>();
const signedOutByServer = createListeners<[reason: string]>();
const userChanged = createListeners<[]>();
const accountConfirmed = createListeners<[isConfirmed: boolean]>();

export const onNoticesChanged = noticesChanged.add;
/** The service ended the session: revoked, suspended or deleted. */
export const onSignedOutByServer = signedOutByServer.add;
/** The service has another name or picture of the user than before. */
export const onAuthStateChanged = userChanged.add;
/** Whether the service has confirmed the account. */
export const onAccountConfirmed = accountConfirmed.add;

export const getClientNotices = () => currentNotices;

export const currentAuthState = (): AuthState => ({
  user: currentUser ?? null,
  isAuthenticated: currentUser !== undefined,
  staysOnComputer,
  ...(signsInByEmail() && { signsInByEmail: true }),
});

function setConfirmed(confirmed: boolean): void {
  if (confirmed === isConfirmed) return;
  isConfirmed = confirmed;
  accountConfirmed.tell(confirmed);
}

function setNotices(notices: ClientNotices): void {
  if (JSON.stringify(notices) === JSON.stringify(currentNotices)) return;
  currentNotices = notices;
  noticesChanged.tell(notices);
}

/** Reads a user record of the service. Undefined if it has no user. */
export function readUser(
  value: unknown,
  provider: AccountUser['provider'],
): AccountUser | undefined {
  const { id, email, name, avatar, role } = fieldsOf(value);
  if (typeof id !== 'string' || typeof email !== 'string') return undefined;
  return {
    id,
    email,
    name: textOf(name),
    avatar: textOf(avatar),
    provider,
    role: textOf(role) ?? 'user',
  };
}

export function setCurrentUser(user: AccountUser): void {
  currentUser = user;
}

/** Answers at once. After a start the answer comes from the token, while the service is asked in the background. */
export function getAuthState(): AuthState {
  if (currentUser) return currentAuthState();
  const token = getAuthToken();
  const expiry = tokenExpiry(token);
  if (expiry !== undefined && expiry * 1000 < Date.now()) {
    clearAuthToken();
    return currentAuthState();
  }
  const { userId, ...claims } = tokenClaims(token);
  currentUser = readUser({ ...claims, id: userId, avatar: null }, LIKELY_PROVIDER);
  if (currentUser) void refreshInBackground(currentUser);
  return currentAuthState();
}

async function refreshInBackground({ name, avatar }: AccountUser): Promise<void> {
  const answer = await refreshUser();
  if (!answer.success || !currentUser) return;
  if (currentUser.name !== name || currentUser.avatar !== avatar) userChanged.tell();
}

/** Compares the user, because the token may have been exchanged meanwhile. */
function isSameAccount(sent: string): boolean {
  const held = getAuthToken();
  const userId = tokenUserId(held);
  return held === sent || (userId !== undefined && userId === tokenUserId(sent));
}

export async function refreshUser(): Promise<Result<{ user: AccountUser }>> {
  const token = getAuthToken();
  if (!token) {
    currentUser = undefined;
    setConfirmed(false);
    return failure('No auth token');
  }
  try {
    const answer = await apiFetch('/user/me');
    if (!isSameAccount(token)) return failure('The account changed while it was being checked');
    const user = readUser(answer.user, currentUser?.provider ?? LIKELY_PROVIDER);
    if (!user) return failure('Failed to fetch user');
    currentUser = user;
    if (answer.client) readClientRecord(fieldsOf(answer.client));
    setConfirmed(true);
    return { success: true, user };
  } catch (error) {
    const isRefused = error instanceof ApiError && [401, 403].includes(error.status);
    // Another user may have signed in since the request was sent.
    if (isRefused && getAuthToken() === token) {
      forgetAccount();
      signedOutByServer.tell(error.message);
    }
    return failure(messageOf(error) || 'Failed to fetch user');
  }
}

function readClientRecord({ telemetry, ...client }: Fields): void {
  setServerTelemetry(fieldsOf(telemetry).enabled !== false);
  setNotices({
    maintenance: client.maintenance ? fieldsOf(client.maintenance) : null,
    minVersion: textOf(client.minVersion),
    updateRequired: Boolean(client.updateRequired),
    announcements: Array.isArray(client.announcements)
      ? client.announcements.filter(isAnnouncement)
      : [],
  });
}

function isAnnouncement(value: unknown): value is Announcement {
  return typeof fieldsOf(value).id === 'number';
}

function forgetAccount(): void {
  clearAuthToken();
  currentUser = undefined;
  setNotices(EMPTY_NOTICES);
  setConfirmed(false);
}

/** Signs out without telling the service, which has deleted the account. */
export const forgetDeletedAccount = forgetAccount;

/** Signs out at once. The service is told in the background. */
export function logout(): void {
  const token = getAuthToken();
  if (token) {
    track('auth.signout');
    // The last usage data belongs to the account, so it is sent before the session ends.
    void flush(3000, token)
      .then(() => requestService('/auth/logout', { method: 'POST', token, timeoutMs: 5000 }))
      .catch(() => {});
  }
  forgetAccount();
}

onTokenOpened(() => void refreshUser());
