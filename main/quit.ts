import { spawn } from 'node:child_process';
import { endProcess } from '@brenvik/host-core';
import type { InstanceLock } from '@brenvik/shell/contract';
import { stopAuthTokenRetry } from './account/authToken';
import { stopTelemetry } from './account/telemetry';
import { currentShell } from './currentShell';
import { hostClient } from './daemon/hostClient';
import { inAppHost } from './inAppHost';
import { closePuckWindow } from './orb/puckWindow';
import { cleanupRemote } from './remote/remoteAccess';
import { getAllWindows, getFocusedOrFirstWindow } from './windowManager';
import { saveWindowBoundsSync } from './windows';

/** The longest that quitting waits for stopped chat turns to write down what they changed. */
const CHAT_QUIT_WAIT_MS = 20_000;
const CLEANUP_SEND_MS = 300;

let quitting: Promise<never> | undefined;
let startAgain = false;
let lock: InstanceLock | undefined;

export function quitReleases(held: InstanceLock): void {
  lock = held;
}

/** Quits the app. Further calls wait for the first one. */
export function requestQuit(): Promise<never> {
  quitting ??= quit();
  return quitting;
}

export const isQuitting = () => quitting !== undefined;

const lastActs: (() => void)[] = [];
/** Runs after everything else has ended, before the next start of the app. */
export const atTheEnd = (act: () => void) => lastActs.push(act);

/** Restarts the app, for settings that are read only at the start. */
export function relaunch(): void {
  startAgain = true;
  void requestQuit();
}

const settled = (work: Promise<unknown>) => work.catch(() => {});
const atMost = (ms: number, work: Promise<unknown>) =>
  Promise.race([settled(work), new Promise((resolve) => setTimeout(resolve, ms))]);

async function quit(): Promise<never> {
  lock?.holdLaunches();
  stopAuthTokenRetry();
  const host = inAppHost();
  host?.beginHostShutdown();
  closePuckWindow();
  const window = getFocusedOrFirstWindow();
  if (window) saveWindowBoundsSync(window);
  // The service keeps running and ends the terminals that are not in use.
  if (hostClient.isConnected()) await atMost(CLEANUP_SEND_MS, hostClient.invoke('cleanup.onQuit'));
  await settled(Promise.all(getAllWindows().map((open) => open.close())));
  if (host) await settled(host.drainChatTurns(CHAT_QUIT_WAIT_MS));
  await settled(stopTelemetry());
  host?.closeAllLiveSessions();
  cleanupRemote();
  host?.stopHost();
  await settled(currentShell().quit());
  for (const act of lastActs) act();
  if (lock) await settled(lock.release());
  if (startAgain) {
    const again = spawn(process.execPath, process.argv.slice(1), {
      detached: true,
      stdio: 'ignore',
    });
    again.unref();
  }
  return endProcess();
}
