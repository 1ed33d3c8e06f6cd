import { IS_DEV_PROFILE } from '../environment';
import { hostRunsInBackground } from '../host';
import { isQuitting } from '../quit';
import { daemonManager } from './daemonManager';
import { daemonUpgrade } from './daemonUpgrade';
import { hostClient } from './hostClient';
import { fallBack, stopHostInDaemon } from './hostLink';

/** At sign-out the service and the app end together. This pause keeps the app from starting a new service then. */
const REVIVE_MIN_MS = 300;
const REVIVE_MAX_MS = 5_000;
const SHORT_LIFE_MS = 30_000;

/** Does not wait for the service, which may take seconds to start: the first window comes first. */
export function startBackgroundService(isWanted: boolean): void {
  if (isWanted) {
    void start();
    return;
  }
  console.log('[daemon] disabled via settings; terminals will run in-process and die with Brenvik');
  if (!IS_DEV_PROFILE()) setImmediate(() => void turnOff());
}

async function start(): Promise<void> {
  try {
    if (!(await daemonManager.start())) await fallBack();
  } catch (error) {
    console.error('[daemon] startup failed:', error);
    await fallBack();
    return;
  }
  try {
    hostClient.on('connect', () => {
      if (!hostRunsInBackground()) stopHostInDaemon();
    });
    hostClient.start();
    void keepRunning();
    daemonUpgrade.keepDaemonCurrent();
  } catch (error) {
    console.warn('[daemon] host client failed to start:', error);
  }
}

/**
 * Starts the service again whenever it has ended, also if the app had not connected yet. Its shells end with it; the
 * next service opens new ones in the same folders.
 */
async function keepRunning(): Promise<void> {
  let patienceMs = REVIVE_MIN_MS;
  while (hostRunsInBackground() && !isQuitting()) {
    if (await hostClient.waitForConnect(patienceMs)) {
      const connectedAt = Date.now();
      await new Promise<unknown>((resolve) => hostClient.once('disconnect', resolve));
      if (Date.now() - connectedAt > SHORT_LIFE_MS) patienceMs = REVIVE_MIN_MS;
      continue;
    }
    // The pauses grow, in case the service ends right after every start.
    patienceMs = Math.min(patienceMs * 2, REVIVE_MAX_MS);
    if (daemonManager.isStopWanted() || isQuitting()) continue;
    const isThere = await daemonManager.start().catch(() => false);
    if (isThere) hostClient.connectNow();
    else await fallBack();
  }
}

/** A service from an earlier session would run a second host beside the one in this process. */
async function turnOff(): Promise<void> {
  try {
    await daemonManager.launchAgent.bootout();
    await daemonManager.windowsTask.remove();
    await daemonManager.stopIfRunning();
  } catch (error) {
    console.warn('[daemon] the unwanted service could not be turned off:', error);
  }
}
