import { createHostBus } from '@brenvik/host-core';
import type { AgentRecord, TerminalRecord } from '@brenvik/remote-protocol';
import { createTurns, type DesktopHostConfig } from '@brenvik/shared-types';
import { startClientLinks } from './clientLinks';
import { startDeviceState } from './deviceState';
import { createLinkedDesktop } from './linkedDesktop';

type LoadedHost = typeof import('./loadedHost');

/** The app kills a service that takes longer than 8 s to stop. */
const TURNS_STOP_MS = 5_000;

/** The host as it runs in this service, and the endpoint for its clients. */
export function createBackgroundHost(stateDir: string) {
  const bus = createHostBus();
  const links = startClientLinks(bus, (...said) => desktop.take(...said));
  const desktop = createLinkedDesktop(bus, links.tell, stateDir);
  // These handlers stay as long as the service runs.
  startDeviceState(bus.router, stateDir);
  let running: LoadedHost | undefined;
  /** Several apps may start and stop the host at the same time. */
  const inTurn = createTurns();

  const start = (config: Partial<DesktopHostConfig>) =>
    inTurn(async () => {
      desktop.configure(config);
      if (running) return;
      const host = await import('./loadedHost');
      host.startHost({ ...bus, desktop: desktop.services, stateDir });
      await host.reopenTerminals();
      running = host;
    });

  const stop = () =>
    inTurn(async () => {
      const host = running;
      if (!host) return;
      running = undefined;
      host.beginHostShutdown();
      await Promise.all([host.drainChatTurns(TURNS_STOP_MS), host.prepareTerminalRestart()]);
      host.closeAllLiveSessions();
      links.closeAll();
      host.stopHost();
    });

  const terminals = (): readonly TerminalRecord[] => running?.listTerminals() ?? [];
  const agents = (): readonly AgentRecord[] => running?.listAgentRuns() ?? [];

  return {
    serve: links.serve,
    serveWindow: links.serveWindow,
    /** Clients are accepted only then: before that, nothing would answer them. */
    isRunning: () => running !== undefined,
    start,
    stop,
    terminals,
    agents,
    runningProjects: () => running?.listRunningProjects() ?? [],
    pinTerminal: (id: string, isPinned: boolean) => running?.pinTerminal(id, isPinned) ?? false,
    work: () => ({
      terminals: running?.getTerminalIds().length ?? 0,
      agents: agents().length,
      hqBusy: running?.countCompanyWork() ?? 0,
      hostTurns: running?.countChatTurns() ?? 0,
    }),
    dropIdle: () => ({ terminals: running?.dropIdleTerminals() ?? 0, agents: 0 }),
    prepareRestart: async () => running?.prepareTerminalRestart(true),
  };
}
