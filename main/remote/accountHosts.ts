/*
 * Lists the computers of the signed-in account, controls its cloud host, removes a computer and
 * opens the web client. Requests to the account service share one helper that returns the status
 * and the parsed fields, and callers turn an unreachable service into an answer or a message
 * instead of an exception. The list joins two sources: the service knows which computers are
 * registered, and the gateway knows which are connected now.
 */
import { HANDOFF_CODE } from '@brenvik/remote-protocol/credentials';
import {
  type AccountHostRow,
  type AccountHostsView,
  done,
  type Fields,
  failure,
  fieldsOf,
  type Result,
  textOf,
} from '@brenvik/shared-types';
import { hostIdentity } from '@brenvik/state';
import { getAuthToken } from '../account/authToken';
import { apiUrl } from '../account/serviceAddress';
import { openExternal } from '../openExternal';
import { STATE_DIR } from '../stateDir';
import { gatewayHttp, webAppUrl } from './addresses';

const REQUEST_MS = 15_000;
const GATEWAY_MS = 10_000;
/**
 * One to 64 characters, starting with a letter or digit. No slash or dot can pass, so an id that
 * fits can be put into a request path as it is.
 */
const HOST_ID = /^[a-z0-9][a-z0-9-]{0,63}$/;
const SIGN_IN = failure('Sign in first.');

const CLOUD_ACTIONS: Readonly<Record<string, string>> = {
  create: '/cloud/host',
  wake: '/cloud/host/wake',
  sleep: '/cloud/host/sleep',
};

interface Answer {
  readonly status: number;
  readonly body: Fields;
}

/** Fails when the service cannot be reached. */
async function api(path: string, method = 'GET', body?: object): Promise<Answer> {
  // A redirect makes the request fail, so the token goes only to the address built here. The time
  // limit covers reading the body too.
  const answer = await fetch((await apiUrl()) + path, {
    method,
    headers: { authorization: `Bearer ${getAuthToken()}`, 'content-type': 'application/json' },
    ...(body && { body: JSON.stringify(body) }),
    redirect: 'error',
    signal: AbortSignal.timeout(REQUEST_MS),
  });
  // A body that isn't JSON does not fail the call: the status still reaches the caller, which
  // often needs nothing else.
  const parsed = await answer.json().catch(() => undefined);
  return { status: answer.status, body: fieldsOf(parsed) };
}
/**
 * Stands for a service that could not be reached. Status 0 equals no real HTTP status, so each
 * check for 200 fails without a case of its own.
 */
const UNREACHED: Answer = { status: 0, body: {} };
const listOf = (value: unknown): readonly Fields[] =>
  Array.isArray(value) ? value.map(fieldsOf) : [];

/**
 * The computers that the gateway sees now. It gets a pass that only names the account: whoever has the session token can
 * do everything.
 */
async function liveHosts(): Promise<readonly Fields[]> {
  // The list of live computers is an extra, so any failure gives an empty list and the registered
  // computers are still shown, as offline.
  try {
    if (!gatewayHttp()) return [];
    const { status, body } = await api('/auth/passes', 'POST', {});
    const bearer = status === 404 ? getAuthToken() : textOf(body.pass);
    const answer = await fetch(`${gatewayHttp()}/my-hosts`, {
      headers: { authorization: `Bearer ${bearer}` },
      redirect: 'error',
      signal: AbortSignal.timeout(GATEWAY_MS),
    });
    return answer.ok ? listOf(fieldsOf(await answer.json()).hosts) : [];
  } catch {
    return [];
  }
}

/** This computer first, then those that are online. */
export function mergeHosts(
  listed: readonly Fields[],
  live: readonly Fields[],
  ownId: string,
): AccountHostRow[] {
  const idOf = ({ hostId }: Fields) => String(hostId);
  // Of several live entries with the same id, the last one counts.
  const liveById = new Map(live.map((host) => [idOf(host), host]));
  const known = listed.filter(({ active }) => active !== false);
  const knownIds = new Set(known.map(idOf));
  // A row takes its facts from the registered computer and its online state from the live one. An
  // empty name is skipped like a missing one, down to the id, so a row has something to show and
  // to sort by.
  const row = (host: Fields, seen: Fields = {}): AccountHostRow => ({
    hostId: idOf(host),
    name: textOf(host.name) || textOf(seen.name) || idOf(host),
    kind: textOf(host.kind) ?? 'desktop',
    online: Boolean(seen.online),
    lastSeenAt: (host.lastSeenAt as string | number | undefined) ?? null,
    thisMachine: idOf(host) === ownId,
  });
  // With a and b registered, b and c live and online, and a as this computer, the first part gives
  // a offline and b online. The second part adds only c, because b is known already, and gives it
  // no last-seen time. The sort then puts a first although it is offline, and b and c follow by
  // name.
  const rows = [
    ...known.map((host) => row(host, liveById.get(idOf(host)))),
    ...[...liveById.values()]
      .filter((host) => !knownIds.has(idOf(host)))
      .map((host) => ({ ...row(host, host), lastSeenAt: null })),
  ];
  return rows.sort(
    (one, other) =>
      Number(other.thisMachine) - Number(one.thisMachine) ||
      Number(other.online) - Number(one.online) ||
      one.name.localeCompare(other.name),
  );
}

export async function listAccountHosts(): Promise<AccountHostsView> {
  if (!getAuthToken()) return { signedIn: false, hosts: [] };
  // The three requests run side by side, and each handles its own failure, so one that fails does
  // not discard the others. Only an unreachable list of registered computers becomes an error for
  // the user.
  const [listed, live, cloud] = await Promise.all([
    api('/hosts').catch(() => undefined),
    liveHosts(),
    api('/cloud/host').catch(() => UNREACHED),
  ]);
  if (!listed) return { signedIn: true, hosts: [], error: 'Could not reach Brenvik.' };
  const { host } = cloud.body;
  const { state, minutes } = fieldsOf(host);
  const cloudHost = host
    ? { state: String(state), ...(typeof minutes === 'number' && { minutes }) }
    : null;
  // The cloud field tells two cases apart: null means that the service answered and there is no
  // cloud host, while a missing field means that it gave no usable answer.
  return {
    signedIn: true,
    hosts: mergeHosts(listOf(listed.body.hosts), live, hostIdentity(STATE_DIR).id),
    ...(cloud.status === 200 && { cloud: cloudHost }),
  };
}

export async function controlCloudHost(action: unknown): Promise<Result> {
  if (!getAuthToken()) return SIGN_IN;
  // The action is an unchecked value from the caller. Looking only at own keys keeps a name such
  // as "constructor" from finding something inherited.
  const path =
    typeof action === 'string' && Object.hasOwn(CLOUD_ACTIONS, action) && CLOUD_ACTIONS[action];
  if (!path) return failure('Unknown action.');
  const { status } = await api(path, 'POST').catch(() => UNREACHED);
  return status === 200 ? done : failure('The cloud host did not answer — try again.');
}

export async function forgetHost(hostId: unknown): Promise<Result> {
  if (!getAuthToken()) return SIGN_IN;
  if (typeof hostId !== 'string' || !HOST_ID.test(hostId)) return failure('Not a host.');
  // The computer in use is refused before any request is sent.
  if (hostId === hostIdentity(STATE_DIR).id) {
    return failure('This is the computer you are on — turn remote access off instead.');
  }
  const { status } = await api(`/hosts/${hostId}`, 'DELETE').catch(() => UNREACHED);
  return status === 200 ? done : failure('Could not remove it — try again.');
}

/** Opens the web client in the browser, signed in and on this computer. */
export async function openWebApp(): Promise<Result> {
  const address = webAppUrl();
  if (!address) return failure('There is no web client yet: remote access needs a server.');
  // The code that signs the browser in is optional. Signed out, with the service out of reach or
  // with a code of the wrong form, the web client opens at its plain address.
  const { body } = getAuthToken()
    ? await api('/auth/handoff', 'POST').catch(() => UNREACHED)
    : UNREACHED;
  const isCode = typeof body.code === 'string' && HANDOFF_CODE.test(body.code);
  const { id: hostId } = hostIdentity(STATE_DIR);
  // A fragment is never sent to a server.
  const fragment = isCode ? `#${new URLSearchParams({ handoff: String(body.code), hostId })}` : '';
  await openExternal(address + fragment);
  return done;
}
