/*
 * Registers the channels through which pages turn remote access on and off, change its terms, read
 * its state and manage computers and devices. The handlers hold no state: they ask the remote
 * access module for the current one, and the background service for connected devices. Most
 * expected failures come back as a result with an error text, so the page gets an answer it can
 * show.
 */
import { normalizePortAccess } from '@brenvik/remote-tunnel/portAccess';
import { done, failure, fieldsOf, type RemoteSession } from '@brenvik/shared-types';
import { daemonManager } from '../daemon/daemonManager';
import { hostHandle } from '../host';
import { controlCloudHost, forgetHost, listAccountHosts, openWebApp } from './accountHosts';
import { serverName } from './addresses';
import { setKeepAwake } from './keepAwake';
import { changeTerms, followAccount, remoteState, shutDownRemote, turnOn } from './remoteAccess';
import { watchSleep } from './wakeNotice';

const DISCONNECT_MS = 5_000;
const NOT_RUNNING = failure('Remote control is not running');

/** The devices that are connected now, as the background service knows them. */
async function connectedDevices() {
  // The device list is only part of the status, so a service that doesn't answer counts as no
  // devices and the rest of the status still arrives. A count that is no number becomes 0.
  try {
    const answer = await daemonManager.fetch('/remote/status');
    if (!answer.ok) return { connectedClients: 0, sessions: [] };
    const { connectedClients, sessions } = fieldsOf(await answer.json());
    return {
      connectedClients: Number(connectedClients) || 0,
      sessions: Array.isArray(sessions) ? (sessions as RemoteSession[]) : [],
    };
  } catch {
    return { connectedClients: 0, sessions: [] };
  }
}

export function registerRemoteChannels(shell: Promise<unknown>): void {
  hostHandle('remote:enable', (_event, options) =>
    remoteState().isOn ? { ...done, alreadyEnabled: true as const } : turnOn(options),
  );
  hostHandle('remote:disable', async () => {
    // Turning off what is already idle counts as success, with a mark that nothing had to be done.
    if (remoteState().isIdle) return { ...done, alreadyDisabled: true as const };
    return shutDownRemote('turned off by the user').then(
      () => done,
      (error) => failure(String(error)),
    );
  });
  hostHandle('remote:setVisibility', async (_event, visibility) => {
    // Terms can be changed only while there is a tunnel that they apply to.
    if (!remoteState().tunnel) return NOT_RUNNING;
    return changeTerms({ visibility }).then(
      () => done,
      (error) => failure(String(error)),
    );
  });
  hostHandle('remote:setPortAccess', async (_event, asked) => {
    if (!remoteState().tunnel) return NOT_RUNNING;
    // The page gets the normalized policy back, because it can differ from what was asked.
    const policy = normalizePortAccess(asked);
    return changeTerms({ portAccess: policy }).then(
      () => ({ ...done, policy }),
      (error) => failure(String(error)),
    );
  });
  hostHandle('remote:getStatus', async () => {
    const devices = remoteState().isOn
      ? await connectedDevices()
      : { connectedClients: 0, sessions: [] };
    // The state is read again after the wait for the devices, since remote access may have changed
    // meanwhile. The first reading only decides whether to ask for devices.
    const { isOn, tunnel, terms, isForPreviews, problem } = remoteState();
    const status = { enabled: isOn, isForPreviews, problem, server: serverName() };
    return { ...status, ...terms, tunnelUrl: tunnel?.url() ?? null, ...devices };
  });
  hostHandle('remote:getPairingInfo', () => {
    const url = remoteState().tunnel?.url();
    if (!url) return null;
    // A tunnel address ending in "/join/Ab12Cd34Ef" gives the code "Ab12Cd34Ef". An address
    // without exactly ten letters or digits there gives an empty code, but the address is still
    // returned.
    const sessionCode = /\/join\/([A-Za-z0-9]{10})$/.exec(url)?.[1] ?? '';
    return { url, sessionCode, qrPayload: sessionCode };
  });
  hostHandle('remote:disconnectClient', async (_event, id) => {
    if (!(await daemonManager.isRunning())) return failure('Daemon not running');
    try {
      // The id is encoded so that a slash or question mark in it stays part of the id and can't
      // change the path.
      const { ok, status } = await daemonManager.fetch(`/api/sessions/${encodeURIComponent(id)}`, {
        method: 'DELETE',
        signal: AbortSignal.timeout(DISCONNECT_MS),
      });
      return ok ? done : failure(`Daemon returned ${status}`);
    } catch (error) {
      console.error('[remote] disconnectClient failed:', error);
      return failure(String(error));
    }
  });
  hostHandle('remote:setKeepAwake', (_event, on) => {
    // The value is checked before it is saved, because it goes into the settings file and on to
    // the windows.
    if (typeof on !== 'boolean') return { success: false };
    setKeepAwake(on);
    return done;
  });
  hostHandle('remote:listHosts', () => listAccountHosts());
  hostHandle('remote:cloudHost', (_event, action) => controlCloudHost(action));
  hostHandle('remote:forgetHost', (_event, hostId) => forgetHost(hostId));
  hostHandle('remote:openWebApp', () => openWebApp());
  followAccount(shell);
  watchSleep();
}
