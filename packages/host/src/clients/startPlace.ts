import { IPC, type Stop, stopAll, type WorkspacePlace } from '@brenvik/shared-types';
import { loadRecord, updateRecord } from '@brenvik/state';
import type { HostCore } from '../hostCore';

/** Where the user left off, so that the next device goes on from there. */
export function startPlace({ router, clients, stateDir }: HostCore): Stop {
  return stopAll([
    router.register(IPC.place.get, () => loadRecord<WorkspacePlace>(stateDir, 'place')),
    router.register(IPC.place.set, ({ clientId }, place) => {
      updateRecord(stateDir, 'place', () => place);
      clients.emitToOthers(clientId, IPC.place.changed, place);
    }),
  ]);
}
