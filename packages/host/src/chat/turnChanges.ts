import type { ChangeProposal, ChatJournalEntry, ChatTurnMode } from '@brenvik/shared-types';
import type { SnapshotChange, Snapshots } from '../snapshots/snapshots';

export type TurnChanges = Pick<
  ChatJournalEntry,
  'proposal' | 'changed' | 'changedPatch' | 'checkpoint' | 'requestedAction'
>;

export const mayWrite = (mode: ChatTurnMode) =>
  mode === 'ask-before-change' || mode === 'allow-session';

/**
 * What became of the files since the checkpoint, also by commands. Where the user looks at changes afterwards, they are
 * a proposal that can be kept or put back; where everything is allowed, they are told, and undone by a rewind.
 */
export async function changesSince(
  snapshots: Snapshots,
  folder: string,
  checkpoint: string | undefined,
  mode: ChatTurnMode,
): Promise<TurnChanges> {
  if (!checkpoint || !mayWrite(mode)) return {};
  const after = await snapshots.take(folder);
  if (!after.success) return { checkpoint };
  const found = await snapshots.changes(folder, checkpoint, after.tree);
  if (!found.success || found.files.length === 0) return { checkpoint };
  const files = found.files.map(({ path, added, removed }) => ({ id: path, path, added, removed }));
  if (mode === 'allow-session') return { checkpoint, changed: files, changedPatch: found.patch };

  const byPath = (pick: (file: SnapshotChange) => string | null) =>
    Object.fromEntries(found.files.map((file) => [file.path, pick(file)]));
  const proposal: ChangeProposal = {
    files,
    patch: found.patch,
    live: {
      // The contents stay in the store, whatever their size.
      before: byPath(() => null),
      blobs: byPath(({ before }) => before),
      // A file that the turn deleted has no entry: it must still be missing.
      leftBy: Object.fromEntries(
        found.files.flatMap(({ path, after: left }) => (left ? [[path, left]] : [])),
      ),
    },
  };
  return { checkpoint, proposal };
}
