import { IPC, type Stop, stopAll, type WorkspacePlace } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { loadRecord, updateRecord } from '../state/storedRecords';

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
