import type { TerminalRecord } from '@brenvik/remote-protocol';
import { failure, messageOf, type Result, type ServiceWork } from '@brenvik/shared-types';
import { hostRunsInBackground } from '../host';
import { type DaemonManager, daemonManager } from './daemonManager';
import { type HostClient, hostClient } from './hostClient';

interface UpgradeParts {
  readonly client: Pick<HostClient, 'isConnected' | 'invoke' | 'once'>;
  readonly manager: Pick<
    DaemonManager,
    'appVersion' | 'staleDaemon' | 'work' | 'restart' | 'isRunning'
  >;
  readonly hostRunsInBackground: () => boolean;
}

const FIRST_CHECK_MS = 15_000;
const CHECK_MS = 120_000;
/** A terminal that printed this recently may be in use, even if no program runs in it: typed keys are printed too. */
const QUIET_MS = 120_000;
const COME_BACK_MS = 30_000;

/** Whether a restart would end a command or lose what is being typed. */
export function isTerminalBusy({ hasShellChildren, lastActivityAt }: TerminalRecord, now: number) {
  return hasShellChildren !== false || !lastActivityAt || lastActivityAt > now - QUIET_MS;
}

/** Restarts a service of another version as soon as nothing runs in it. Every terminal gets a new shell. */
export function createDaemonUpgrade({
  client,
  manager,
  hostRunsInBackground: hostIsThere,
}: UpgradeParts) {
  let isRestarting = false;

  async function listTerminals(): Promise<TerminalRecord[] | null> {
    if (!client.isConnected()) return null;
    const list = await client.invoke('term.list').catch(() => null);
    return Array.isArray(list) ? list : null;
  }

  /** Null if the service does not answer; callers treat that as busy. */
  async function daemonWork(): Promise<ServiceWork | null> {
    const [terminals, work] = await Promise.all([listTerminals(), manager.work()]);
    if (!terminals || !work) return null;
    const now = Date.now();
    return {
      terminals: terminals
        .filter((terminal) => isTerminalBusy(terminal, now))
        .map(({ sessionId: id, lastCommand: command }) => (command ? { id, command } : { id })),
      agents: work.agents,
      company: work.hqBusy + work.hostTurns,
    };
  }

  async function restartKeepingTerminals(): Promise<Result> {
    if (isRestarting) return failure('The background service is already restarting.');
    isRestarting = true;
    try {
      // A restart does not touch the terminals of a host in this process. A stopped service has already saved its own.
      if (hostIsThere() && (await manager.isRunning())) {
        await client.invoke('desktopHost.prepareRestart');
      }
      const isBack = cameBack();
      await manager.restart();
      return (await isBack)
        ? { success: true }
        : failure('The background service did not come back.');
    } catch (error) {
      return failure(messageOf(error));
    } finally {
      isRestarting = false;
    }
  }

  /** Called before the restart, so that only the connection to the new service counts. */
  function cameBack(): Promise<boolean> {
    return new Promise((answer) => {
      const late = setTimeout(() => {
        stop();
        answer(false);
      }, COME_BACK_MS);
      const stop = client.once('connect', () => {
        clearTimeout(late);
        answer(true);
      });
    });
  }

  async function check(): Promise<void> {
    const stale = manager.staleDaemon();
    if (isRestarting || !stale) return;
    const work = await daemonWork();
    if (!work || work.terminals.length + work.agents + work.company > 0) return;
    const old = stale.running ?? 'an older version';
    console.log(
      `[daemon] on ${old} with nothing running in it: restarting onto ${manager.appVersion}`,
    );
    const answer = await restartKeepingTerminals();
    if (!answer.success) {
      console.warn(`[daemon] restart onto the new version failed: ${answer.error}`);
    }
  }

  function keepDaemonCurrent(): void {
    setTimeout(() => void check(), FIRST_CHECK_MS).unref();
    setInterval(() => void check(), CHECK_MS).unref();
  }

  return { daemonWork, restartKeepingTerminals, keepDaemonCurrent };
}

export const daemonUpgrade = createDaemonUpgrade({
  client: hostClient,
  manager: daemonManager,
  hostRunsInBackground,
});
