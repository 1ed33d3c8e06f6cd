/*
 * Keeps all workspaces as one list in the record `workspaces`. Changes are functions from the old
 * list to the new one, which `updateRecord` applies to what is stored.
 */
import { failure, IPC, type Stop, stopAll, type WorkspaceSet } from '@brenvik/shared-types';
import { loadRecord, updateRecord } from '@brenvik/state';
import type { HostCore } from '../hostCore';

/** Named sets of projects that the user opens together. */
export function startWorkspaces({ router, stateDir }: HostCore): Stop {
  const list = () => loadRecord<readonly WorkspaceSet[]>(stateDir, 'workspaces') ?? [];
  function change(next: (sets: readonly WorkspaceSet[]) => readonly WorkspaceSet[]) {
    updateRecord<readonly WorkspaceSet[]>(stateDir, 'workspaces', (sets) => next(sets ?? []));
    return { success: true as const };
  }

  return stopAll([
    router.register(IPC.workspaces.list, list),
    router.register(IPC.workspaces.save, (_, workspace) => {
      if (!workspace.id || !workspace.name?.trim()) return failure('A workspace needs a name.');
      // Saving a known id replaces that set and puts it last, whereas an update leaves it in its
      // place.
      return change((sets) => [...sets.filter(({ id }) => id !== workspace.id), workspace]);
    }),
    router.register(IPC.workspaces.update, (_, id, patch) => {
      if (!list().some((set) => set.id === id)) return failure('This workspace is gone.');
      // The id comes after the patch, so a patch that carries another id cannot change it.
      return change((sets) => sets.map((set) => (set.id === id ? { ...set, ...patch, id } : set)));
    }),
    router.register(IPC.workspaces.delete, (_, id) =>
      change((sets) => sets.filter((set) => set.id !== id)),
    ),
  ]);
}
