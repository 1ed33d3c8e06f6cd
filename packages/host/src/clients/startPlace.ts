import { IPC, type Stop, stopAll, type WorkspacePlace } from '@brenvik/shared-types';
import { loadRecord, updateRecord } from '@brenvik/state';
import type { HostCore } from '../hostCore';

/** Keeps what the user looked at last, so that another device can continue there. */
export function startPlace({ router, clients, stateDir }: HostCore): Stop {
  return stopAll([
    router.register(IPC.place.get, () => loadRecord<WorkspacePlace>(stateDir, 'place')),
    router.register(IPC.place.set, ({ clientId }, place) => {
      updateRecord(stateDir, 'place', () => place);
      clients.emitToOthers(clientId, IPC.place.changed, place);
    }),
  ]);
}
