import { HostClients } from './clients';
import { HostEvents } from './events';
import { HostMessages } from './messages';
import { HostRouter } from './router';

/** All roads between the services of one host and its clients. */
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
