import { normalizePortAccess } from '@brenvik/remote-tunnel/portAccess';
import {
  createTurns,
  failure,
  type RemoteStartOptions,
  type Result,
  type TunnelStatusInfo,
} from '@brenvik/shared-types';
import { hostIdentity, loadSecrets } from '@brenvik/state';
import { onAccountConfirmed } from '../account/accountState';
import { authTokenLocked, getAuthToken, onAccountChanged, onSignedOut } from '../account/authToken';
import { tokenUserId } from '../account/tokenClaims';
import { daemonManager } from '../daemon/daemonManager';
import { hostClient } from '../daemon/hostClient';
import { STATE_DIR } from '../stateDir';
import { broadcastToRenderers } from '../windowManager';
import { gatewayUrl } from './addresses';
import { forgetHostCredential } from './hostCredential';
import { holdAwake, releaseAwake } from './keepAwake';
import { connectProvider, disconnectProvider } from './providerRelay';
import {
  forgetIntent,
  intentOfAnother,
  type RemoteIntent,
  readIntent,
  remoteWanted,
  writeIntent,
} from './remoteIntent';
import {
  followServiceTunnel,
  serviceTunnel,
  startTunnel,
  type TunnelHandle,
  type TunnelTerms,
} from './tunnelHandle';

type Started = Result<{ readonly tunnelUrl: string | null }>;

const NO_SERVER = failure(
  'Remote access needs a server that your phone can reach. “npm run server -- --help” tells how to run one of your own.',
);
const WAS_TURNED_OFF = failure('Remote control was turned off while it was starting.');
const UNREADABLE = 'the session held here cannot be read right now';
const SWITCH_OFF_WAIT_MS = 15_000;
/** A gateway that cannot be reached is tried again after this time. */
const RETRY_MS = 10_000;
const PRIVATE: TunnelTerms = { visibility: 'private', portAccess: normalizePortAccess(undefined) };

let isOn = false;
/** Missing while the gateway cannot be reached. */
let tunnel: TunnelHandle | undefined;
let terms = PRIVATE;
/** It was turned on to share a preview. That is no choice to be reachable later on. */
let isForPreviews = false;
let lastStatus: TunnelStatusInfo = { status: 'stopped', url: null, error: null };
/** Each switch-off raises it. A start that began before one is void. */
let epoch = 0;
let startsInFlight = 0;
/** The user wants remote access, but the session cannot be read now. */
let isStartOwed = false;
/** The background service has not heard of a switch-off yet. */
let isStopOwed = false;
let retry: NodeJS.Timeout | undefined;
const inTurn = createTurns();
const restoreInTurn = createTurns();
/** Credentials that are being given up. */
const givingUp = new Set<string>();

const warn = (text: string, error: unknown) => console.error(`[remote] ${text}:`, error);

export const remoteState = () => ({
  isOn,
  tunnel,
  terms,
  isForPreviews,
  problem: isOn ? lastStatus.error : null,
  isIdle: !isOn && !tunnel && !isStartOwed && startsInFlight === 0 && !remoteWanted(),
});

function reportTunnel(info: TunnelStatusInfo): void {
  lastStatus = info;
  const { status, url, error } = info;
  const details = `${url ? ` url=${url}` : ''}${error ? ` error=${error}` : ''}`;
  console.info(`[remote] tunnel status: ${status}${details}`);
  broadcastToRenderers('remote:tunnelStatus', info);
}

/** `resume` is set when it was on before: then it changes nothing about a tunnel that is there. */
export async function turnOn(options: RemoteStartOptions = {}, resume = false): Promise<Started> {
  const ticket = epoch;
  startsInFlight += 1;
  return inTurn(() => start(options, resume, ticket))
    .catch((error) => failure(String(error)))
    .finally(() => {
      startsInFlight -= 1;
    });
}

async function start(
  options: RemoteStartOptions,
  resume: boolean,
  ticket: number,
): Promise<Started> {
  if (epoch !== ticket) return WAS_TURNED_OFF;
  const isWaiting = isOn && !tunnel && resume;
  if (isOn && !isWaiting) {
    if (!resume) await changeTerms(options);
    return { success: true, tunnelUrl: tunnel?.url() ?? null };
  }
  const token = getAuthToken();
  const account = tokenUserId(token);
  const { useTunnel = true, visibility = 'private', portAccess } = options;
  if (useTunnel && !token) return failure('Sign in to Brenvik to enable remote control.');
  if (useTunnel && !account) return failure('Sign in to Brenvik again to enable remote control.');
  if (useTunnel && !gatewayUrl()) return NO_SERVER;
  if (!(await daemonManager.start()) || !(await daemonManager.isRunning())) {
    return failure('Could not start daemon');
  }

  const wanted = { visibility, portAccess: normalizePortAccess(portAccess) };
  let problem: Error | undefined;
  let started: TunnelHandle | undefined;
  if (useTunnel && epoch === ticket) {
    started = await startTunnel(hostIdentity(STATE_DIR), token, wanted, reportTunnel).catch(
      (error) => {
        problem = error;
        return undefined;
      },
    );
  }
  if (epoch !== ticket || tokenUserId(getAuthToken()) !== account) {
    if (started?.inProcess) await started.stop().catch(() => undefined);
    else if (started) await stopServiceTunnel();
    return WAS_TURNED_OFF;
  }
  if (problem) {
    warn('Gateway tunnel failed, using LAN-only mode', problem);
    reportTunnel({ status: 'error', url: null, error: problem.message });
    retryLater(options);
  }
  tunnel = started;
  terms = wanted;
  connectProvider();
  isOn = true;
  holdAwake();
  if (!resume) isForPreviews = wanted.portAccess.allowedPorts.length > 0;
  if (account && !isForPreviews) writeIntent({ account });
  return { success: true, tunnelUrl: tunnel?.url() ?? null };
}

function retryLater(options: RemoteStartOptions): void {
  clearTimeout(retry);
  retry = setTimeout(() => {
    if (isOn && !tunnel) void turnOn(options, true);
  }, RETRY_MS).unref();
}

/** For a tunnel that is there. Without one, there is nothing to share. */
export async function changeTerms({ visibility, portAccess }: RemoteStartOptions): Promise<void> {
  if (!tunnel) return;
  if (visibility !== undefined) {
    await tunnel.setVisibility(visibility);
    terms = { ...terms, visibility: visibility === 'public' ? 'public' : 'private' };
  }
  if (portAccess !== undefined) {
    const policy = normalizePortAccess(portAccess);
    await tunnel.setPortAccess(policy);
    terms = { ...terms, portAccess: policy };
  }
  // The pages show what is shared.
  broadcastToRenderers('remote:tunnelStatus', lastStatus);
}

/** Also for a tunnel that the background service has kept from an earlier run. */
export async function shutDownRemote(reason: string, keepsChoice = false): Promise<void> {
  epoch += 1;
  if (!keepsChoice) forgetIntent();
  isStartOwed = false;
  clearTimeout(retry);
  const wasOn = isOn || tunnel !== undefined;
  disconnectProvider();
  const held = tunnel;
  tunnel = undefined;
  isOn = false;
  isForPreviews = false;
  terms = PRIVATE;
  if (held?.inProcess) await held.stop().catch(() => undefined);
  await stopServiceTunnel();
  releaseAwake();
  if (!wasOn) return;
  console.info(`[remote] turned off: ${reason}`);
  reportTunnel({ status: 'stopped', url: null, error: null });
}

/** Without a connection, the service hears it at the next one. */
async function stopServiceTunnel(): Promise<void> {
  isStopOwed = true;
  if (!hostClient.isConnected()) return;
  await hostClient.invoke('tunnel.stop').then(
    () => {
      isStopOwed = false;
    },
    () => undefined,
  );
}

/** Ends remote access and gives up the credential that was stored at this moment, and no later one. */
async function endForAccount(reason: string): Promise<void> {
  const { gatewayHostToken: token = '' } = loadSecrets(STATE_DIR);
  const isOurs = token !== '' && !givingUp.has(token);
  if (isOurs) givingUp.add(token);
  const switchedOff = shutDownRemote(reason).catch((error) => warn('switch-off failed', error));
  const late = new Promise((resolve) => setTimeout(resolve, SWITCH_OFF_WAIT_MS, 'late').unref());
  if ((await Promise.race([switchedOff, late])) === 'late') {
    const seconds = SWITCH_OFF_WAIT_MS / 1000;
    console.info(
      `[remote] switch-off still running after ${seconds} s; giving up the credential anyway`,
    );
  }
  if (!isOurs) return;
  await forgetHostCredential({ token }).catch((error) =>
    warn('could not give up the host credential', error),
  );
  givingUp.delete(token);
}

/** Brings remote access back after a restart of the app or of the background service. */
function restoreRemote(): void {
  restoreInTurn(restore).catch((error) => warn('restore failed', error));
}

async function restore(): Promise<void> {
  if (!hostClient.isConnected()) return;
  const info = (await hostClient.invoke('tunnel.status').catch(() => undefined)) as
    | TunnelStatusInfo
    | undefined;
  if (!info) return;
  const isHeld = ['running', 'starting', 'reconnecting'].includes(info.status);
  await (isHeld ? adopt(info) : startKept());
}

/** The service holds no tunnel, as after its own restart. */
async function startKept(): Promise<void> {
  if (!remoteWanted()) {
    // The service has also ended the programs whose pages were shared.
    if (isOn && isForPreviews) await shutDownRemote('the background service was restarted');
    return;
  }
  if (isOn && tunnel && !tunnel.inProcess) {
    tunnel = undefined;
    isOn = false;
  }
  if (!getAuthToken() && authTokenLocked()) return waitForSession();
  if (isOn && tunnel) return;
  if (!getAuthToken()) {
    await shutDownRemote('signed out while the background service was away');
    return;
  }
  await startAgain();
}

/** The service has kept its tunnel while the app was closed. */
async function adopt(info: TunnelStatusInfo): Promise<void> {
  if (isOn) {
    // It stops sharing when no app is there for a while.
    if (tunnel && !tunnel.inProcess) await changeTerms(terms);
    return;
  }
  const intent = readIntent();
  const refusal = refusalOf(intent);
  if (refusal === UNREADABLE) return waitForSession();
  if (refusal) return shutDownRemote(refusal);
  if (startsInFlight > 0) return;
  followServiceTunnel(reportTunnel);
  tunnel = serviceTunnel(info);
  connectProvider();
  isOn = true;
  holdAwake();
  reportTunnel(info);
  // What was shared has ended with the app.
  await changeTerms(PRIVATE);
}

function refusalOf(intent: RemoteIntent | undefined): string | undefined {
  if (!intent) {
    return remoteWanted()
      ? "an older build's choice does not say which account the running tunnel is for"
      : 'it was switched off; the daemon had not heard yet';
  }
  if (!getAuthToken())
    return authTokenLocked() ? UNREADABLE : 'signed out while the app was closed';
  return intentOfAnother(intent) ? 'another account switched it on' : undefined;
}

/** The choice stays, and counts again when the account is confirmed. */
async function waitForSession(): Promise<void> {
  if (isOn || hostClient.isConnected()) await shutDownRemote(UNREADABLE, true);
  isStartOwed = true;
}

async function startAgain(): Promise<void> {
  const intent = readIntent({ adoptLegacy: true });
  if (!intent || isOn) return;
  if (authTokenLocked()) {
    isStartOwed = true;
    return;
  }
  if (intentOfAnother(intent)) return shutDownRemote('another account switched it on');
  const started = await turnOn({}, true);
  if (!started.success) warn('could not start remote control again', started.error);
}

async function accountTurned(isConfirmed: boolean): Promise<void> {
  if (isConfirmed) {
    if (!isStartOwed) return;
    isStartOwed = false;
    await startAgain();
  } else if (!getAuthToken()) {
    await (authTokenLocked() ? waitForSession() : endForAccount('signed out'));
  }
}

/** What needs the desktop waits for `shell`. */
export function followAccount(shell: Promise<unknown>): void {
  onSignedOut(() => void endForAccount('signed out'));
  onAccountChanged(() => void endForAccount('another account signed in'));
  onAccountConfirmed((isConfirmed) => {
    accountTurned(isConfirmed).catch((error) =>
      warn('could not follow the state of the account', error),
    );
  });
  hostClient.on('connect', () => {
    if (isStopOwed && !isOn) void stopServiceTunnel();
    // Without a desktop, the app ends.
    shell.then(restoreRemote, () => undefined);
  });
}

/** The host runs in this process from now on, so the service asks here. */
export function relayIfRemoteOn(): void {
  if (isOn) connectProvider();
}

/** When the app quits. The service keeps its tunnel, and the choice stays. */
export function cleanupRemote(): void {
  disconnectProvider();
  if (tunnel?.inProcess) void tunnel.stop().catch(() => undefined);
  tunnel = undefined;
  releaseAwake();
  isOn = false;
}
