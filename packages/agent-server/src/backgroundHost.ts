import { HostClients, HostEvents, HostMessages, HostRouter } from '@brenvik/host-core';
import type { AgentRecord, DesktopHostConfig, TerminalRecord } from '@brenvik/remote-protocol';
import { startClientLinks } from './clientLinks';
import { createLinkedDesktop } from './linkedDesktop';

/** The host as it runs in this service, with the door through which its clients come. */
export function createBackgroundHost(stateDir: string) {
  const router = new HostRouter();
  const events = new HostEvents();
  const clients = new HostClients(events);
  const messages = new HostMessages();
  const links = startClientLinks({ router, events, clients, messages }, (...said) =>
    desktop.take(...said),
  );
  const desktop = createLinkedDesktop(
    { clients, tell: links.tell, channels: () => router.channels() },
    stateDir,
  );
  let runtime: Promise<typeof import('@brenvik/host')> | undefined;

  /** The service answers its doors first; the host and its native modules load when an app asks for them. */
  async function start(config: Partial<DesktopHostConfig>): Promise<void> {
    desktop.configure(config);
    runtime ??= import('@brenvik/host').then((host) => {
      host.attachHost({ router, events, clients, messages, desktop: desktop.services, stateDir });
      return host;
    });
    (await runtime).startHost();
  }

  async function stop(): Promise<void> {
    (await runtime)?.stopHost();
  }

  const terminals = (): TerminalRecord[] => [];
  return {
    serve: links.serve,
    start,
    stop,
    terminals,
    pinTerminal: (_id: string, _isPinned: boolean) => false,
    agents: (): AgentRecord[] => [],
    work: () => ({ terminals: terminals().length, agents: 0, hqBusy: 0, hostTurns: 0 }),
    dropIdle: () => ({ terminals: 0, agents: 0 }),
    prepareRestart: async () => {},
  };
}
