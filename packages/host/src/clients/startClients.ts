/*
 * Answers who is connected, each client described from the view of the one that asks, and takes in
 * presence both by request and by message. The three registrations end together through the one
 * Stop that is returned.
 */
import type { HostClient } from '@brenvik/host-core';
import { type ConnectedClient, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';

function describe({ clientId: id, kind }: HostClient, asking: string): ConnectedClient {
  const you = id === asking;
  if (kind === 'window' || kind === 'desktop')
    return { id, you, kind: 'window', device: 'desktop' };
  // A kind other than web or phone gets no device key at all, since spreading false adds nothing.
  return { id, you, kind: 'remote', ...((kind === 'web' || kind === 'phone') && { device: kind }) };
}

/** Tells clients who else is connected, and what each of them looks at. */
export function startClients({ router, clients, messages }: HostCore): Stop {
  return stopAll([
    router.register(IPC.clients.list, ({ clientId }) =>
      clients.list().map((client) => describe(client, clientId)),
    ),
    router.register(IPC.clients.setPresence, ({ clientId }, presence) =>
      clients.setPresence(clientId, presence),
    ),
    messages.listen(IPC.chatRuntime.visible, (clientId, viewing) =>
      clients.setPresence(clientId, { viewing }),
    ),
  ]);
}
