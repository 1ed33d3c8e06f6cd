import { HOST_CREDENTIAL } from '@brenvik/remote-protocol/credentials';
import { fieldsOf } from '@brenvik/shared-types';
import { loadSecrets, updateSecrets } from '@brenvik/state';
import { getAuthToken } from '../account/authToken';
import { apiUrl } from '../account/serviceAddress';
import { tokenUserId } from '../account/tokenClaims';
import { STATE_DIR } from '../stateDir';

interface Identity {
  readonly id: string;
  readonly name: string;
}

const REQUEST_MS = 10_000;
const REVOKE_MS = 5_000;
const CLEARED = { gatewayHostToken: '', gatewayHostId: '', gatewayHostUserId: '' };

async function ask(path: string, token: string, timeoutMs: number, body?: object) {
  return fetch((await apiUrl()) + path, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${token}`,
      ...(body && { 'content-type': 'application/json' }),
    },
    ...(body && { body: JSON.stringify(body) }),
    redirect: 'error',
    signal: AbortSignal.timeout(timeoutMs),
  });
}

/**
 * This computer's own credential for the gateway. `fresh` asks for a new one, because the stored one was refused. A
 * service that has no such credentials gets the session token. Any other failure means that there is no tunnel now: the
 * session token opens the whole account, so it must not leave this process for a mere interruption.
 */
export async function hostCredential(
  identity: Identity,
  sessionToken: string,
  fresh = false,
): Promise<string> {
  const { gatewayHostToken = '', gatewayHostId, gatewayHostUserId } = loadSecrets(STATE_DIR);
  const account = tokenUserId(sessionToken);
  const isReusable =
    gatewayHostToken !== '' &&
    gatewayHostId === identity.id &&
    account !== undefined &&
    gatewayHostUserId === account;
  if (!fresh && isReusable) return gatewayHostToken;
  if (gatewayHostToken && !isReusable) await forgetHostCredential();
  if (!account) {
    throw new Error(
      'This sign-in does not name an account. Sign in again to enable remote control.',
    );
  }

  const { id: hostId, name } = identity;
  const answer = await ask('/hosts', sessionToken, REQUEST_MS, { hostId, name, kind: 'desktop' });
  if (answer.status === 404) return sessionToken;
  if (!answer.ok) throw new Error(`The account service answered ${answer.status}.`);
  const { token } = fieldsOf(await answer.json().catch(() => undefined));
  if (token === undefined) return sessionToken;
  if (typeof token !== 'string' || !HOST_CREDENTIAL.test(token)) {
    throw new Error('The account service gave no credential for this computer.');
  }
  if (tokenUserId(getAuthToken()) !== account) {
    await revokeHostToken(token);
    throw new Error('Another account signed in while remote control was starting.');
  }
  updateSecrets(
    (secrets) => ({
      ...secrets,
      gatewayHostToken: token,
      gatewayHostId: hostId,
      gatewayHostUserId: account,
    }),
    STATE_DIR,
  );
  return token;
}

/** Gives up the stored credential, or exactly this one: another account may have stored its own meanwhile. */
export async function forgetHostCredential(only?: { readonly token: string }): Promise<void> {
  const token = only?.token ?? loadSecrets(STATE_DIR).gatewayHostToken;
  if (!token) return;
  updateSecrets(
    (secrets) => (secrets.gatewayHostToken === token ? { ...secrets, ...CLEARED } : secrets),
    STATE_DIR,
  );
  await revokeHostToken(token);
}

async function revokeHostToken(token: string): Promise<void> {
  await ask('/hosts/revoke-self', token, REVOKE_MS).catch(() => {
    // It is forgotten here in any case.
  });
}
