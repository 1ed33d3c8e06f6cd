import { HostClients } from './clients';
import { HostEvents } from './events';
import { HostMessages } from './messages';
import { HostRouter } from './router';

/** Everything that connects the services of a host with its clients. */
export interface HostBus {
  readonly router: HostRouter;
  readonly events: HostEvents;
  readonly clients: HostClients;
  readonly messages: HostMessages;
}

export function createHostBus(): HostBus {
  const events = new HostEvents();
  const clients = new HostClients(events);
  return { router: new HostRouter(), events, clients, messages: new HostMessages() };
}
