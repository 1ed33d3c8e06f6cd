/*
 * Lets pages look at the background service and control it. Status and inventory both start from
 * readStatus, which asks the service over HTTP, while the lists, the cleanup summary and pinning
 * go through hostClient and need its connection. Errors are turned into answers, so a page can
 * show them. Stopping and restarting are left to daemonManager and daemonUpgrade, and their
 * results are checked before success is reported.
 */
import {
  failure,
  messageOf,
  type ServiceInventory,
  type ServiceStatus,
} from '@brenvik/shared-types';
import { hostHandle } from '../host';
import { daemonManager } from './daemonManager';
import { daemonUpgrade } from './daemonUpgrade';
import { hostClient } from './hostClient';

const ANSWER_MS = 3_000;

/**
 * Throws if the service is not running or does not answer in time, so both callers catch. An HTTP
 * error is returned as an answer instead.
 */
async function readStatus() {
  const response = await daemonManager.fetch('/info', { signal: AbortSignal.timeout(ANSWER_MS) });
  if (!response.ok) return { ok: false as const, error: `HTTP ${response.status}` };
  const told = (await response.json()) as { readonly ok: true };
  const managedByLaunchAgent = await daemonManager.isManagedByLaunchAgent();
  return { ...told, port: daemonManager.getPort(), managedByLaunchAgent };
}
/** Pages get the failure as an answer, not as a failed request. */
const unreachable = (error: unknown) => ({ ok: false as const, error: messageOf(error) });

async function status(): Promise<ServiceStatus> {
  const told = await readStatus().catch(unreachable);
  if (!told.ok) return told;
  const stale = daemonManager.staleDaemon();
  // What the service is busy with is asked only if it is stale, since that work is what delays its
  // replacement.
  return { ...told, stale, ...(stale && { waitingFor: await daemonUpgrade.daemonWork() }) };
}

/**
 * A failed request or an answer that is no array becomes an empty list. Otherwise one failing list
 * would reject the Promise.all in inventory and lose the other two.
 */
async function list(channel: string): Promise<never[]> {
  const entries = await hostClient.invoke(channel).catch(() => []);
  return Array.isArray(entries) ? (entries as never[]) : [];
}

async function inventory(): Promise<ServiceInventory> {
  const nothing = { terminals: [], agents: [], watchers: [] };
  try {
    const told = await readStatus();
    if (!hostClient.isConnected()) return { ok: told.ok, status: told, ...nothing };
    const [terminals, agents, watchers] = await Promise.all([
      list('term.list'),
      list('agent.list'),
      list('watcher.list'),
    ]);
    return { ok: true, status: told, terminals, agents, watchers };
  } catch (error) {
    return { ...unreachable(error), status: unreachable(error), ...nothing };
  }
}

/** Succeeds only if the service is gone afterwards. */
async function stop() {
  try {
    // stopIfRunning touches the launch agent only if it finds a process, so the job is removed
    // here first in any case.
    await daemonManager.launchAgent.bootout();
    const isGone = await daemonManager.stopIfRunning();
    return isGone
      ? { success: true as const }
      : failure('The background service is still running.');
  } catch (error) {
    return failure(messageOf(error));
  }
}

async function restart() {
  const answer = await daemonUpgrade.restartKeepingTerminals();
  // A successful answer is not enough: the new service must also answer as ours.
  return answer.success ? { success: await daemonManager.isRunning() } : answer;
}

export function registerDaemonAdminHandlers(): void {
  hostHandle('daemon:status', status);
  hostHandle('daemon:lastCleanupSummary', async () => {
    // Without a connection there is simply no summary to show, which is not a failure. Pinning, in
    // contrast, reports one.
    if (!hostClient.isConnected()) return { success: true as const, summary: null };
    try {
      const summary = await hostClient.invoke('cleanup.lastSummary');
      return { success: true as const, summary };
    } catch (error) {
      return { ...failure(messageOf(error)), summary: null };
    }
  });
  hostHandle('daemon:pinTerminal', async (_event, sessionId, pinned) => {
    if (!hostClient.isConnected()) return failure('Daemon not connected');
    try {
      return { success: Boolean(await hostClient.invoke('term.pin', sessionId, pinned)) };
    } catch (error) {
      return failure(messageOf(error));
    }
  });
  hostHandle('daemon:inventory', inventory);
  hostHandle('daemon:stop', stop);
  hostHandle('daemon:restart', restart);
}
