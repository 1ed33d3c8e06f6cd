/*
 * Answers four requests from pages that change files in a folder: applying part of a patch,
 * undoing that, putting back what a turn changed, and rewinding to an earlier tree. The ways back
 * share one snapshot store and hand `restore` two maps by path: what each file should become, and
 * what it is expected to be now. Applying and rewinding take a snapshot before they write, and
 * return what a later undo needs.
 */
import { dirname } from 'node:path';
import {
  done,
  failure,
  type GitResult,
  IPC,
  type LiveChange,
  type PatchReceipt,
  type ProposalFile,
  type Result,
  type Stop,
  splitPatchByFile,
  stopAll,
} from '@brenvik/shared-types';
import { changeGit } from '../git/runGit';
import type { HostCore } from '../hostCore';
import { createSnapshots } from '../snapshots/createSnapshots';
import type { SnapshotChange, Snapshots } from '../snapshots/snapshots';
import { isFolderInUse } from './startChatTurns';

/**
 * Keyed by path. In the maps of blobs, null means that the file did not exist on that side; in
 * `preImages` each value is null, as the contents stay in the store.
 */
type Contents = Readonly<Record<string, string | null>>;
const contents = (
  files: readonly SnapshotChange[],
  pick: (file: SnapshotChange) => string | null,
): Contents => Object.fromEntries(files.map((file) => [file.path, pick(file)]));

/** What became of the files, so that it can be taken back later. */
const receiptOf = (files: readonly SnapshotChange[]): PatchReceipt => ({
  preImages: contents(files, () => null),
  preImageBlobs: contents(files, ({ before }) => before),
  postHashes: contents(files, ({ after }) => after),
});

/** Writes the chosen files of a patch, or none of them. */
async function applyPatch(
  snapshots: Snapshots,
  folder: string,
  patch: string,
  chosen: readonly ProposalFile[],
): Promise<Result<PatchReceipt & { readonly appliedOperationIds: readonly string[] }>> {
  const sections = splitPatchByFile(patch);
  // One unknown path refuses the whole choice before anything is written.
  const missing = chosen.find(({ path }) => !sections.has(path));
  if (chosen.length === 0 || missing)
    return failure(
      missing ? `The change of "${missing.path}" is not there.` : 'Nothing is chosen.',
    );
  const before = await snapshots.take(folder);
  if (!before.success) return before;
  const input = chosen.map(({ path }) => sections.get(path)).join('');
  // `git apply` writes nothing if one hunk does not fit, so a failure leaves no file half done. It
  // takes a last line without a newline for a corrupt patch.
  const applied = await changeGit(folder, ['apply', '--whitespace=nowarn', '-'], {
    input: input.endsWith('\n') ? input : `${input}\n`,
    // A repository above the folder would give the paths another beginning.
    env: { GIT_CEILING_DIRECTORIES: dirname(folder) },
  });
  if (!applied.success) return failure(`The files have changed since. ${applied.error}`);
  const after = await snapshots.take(folder);
  if (!after.success) return after;
  const found = await snapshots.changes(folder, before.tree, after.tree);
  if (!found.success) return found;
  // Something else may write between the two snapshots. If `a.ts` was chosen and `b.ts` changed
  // meanwhile, the receipt names only `a.ts`, and an undo leaves `b.ts` alone.
  const paths = new Set(chosen.map(({ path }) => path));
  const appliedOperationIds = chosen.map(({ id }) => id);
  const files = found.files.filter(({ path }) => paths.has(path));
  return { success: true, appliedOperationIds, ...receiptOf(files) };
}

/** Keeping, putting back and rewinding what turns did to the files. */
export function startChatFiles(core: HostCore): Stop {
  const { router } = core;
  const snapshots = createSnapshots(core);

  async function undo(
    folder: string,
    { preImageBlobs = {}, postHashes }: PatchReceipt,
  ): Promise<GitResult> {
    // With `allOrNone`, a single file edited since blocks the undo of them all, and `skipped`
    // names the files to blame.
    const answer = await snapshots.restore(folder, preImageBlobs, postHashes, { allOrNone: true });
    if (!answer.success) return answer;
    const changed = answer.skipped.map(({ path }) => path).join(', ');
    return changed ? failure(`Undo was blocked. Changed since: ${changed}`) : done;
  }

  /** The whole tree as it was, with the way back to how it is now. */
  async function rewind(folder: string, tree: string) {
    // It would take back what the agent has just written, and the agent would go on.
    if (isFolderInUse(folder)) return failure('An agent is working in this folder. Stop it first.');
    const now = await snapshots.take(folder);
    if (!now.success) return now;
    // Compared from the old tree to the present one, so `before` is the goal and `after` the
    // expected state. A file created since has null as `before`.
    const found = await snapshots.changes(folder, tree, now.tree);
    if (!found.success) return found;
    if (found.files.length === 0) return { success: true as const, restored: [], skipped: [] };
    const answer = await snapshots.restore(
      folder,
      contents(found.files, ({ before }) => before),
      contents(found.files, ({ after }) => after),
    );
    // Rewinding to `undoCheckpoint` brings back the state from just before this rewind.
    return answer.success ? { ...answer, undoCheckpoint: now.tree } : answer;
  }

  function putBack(folder: string, { blobs = {}, leftBy }: LiveChange, paths?: readonly string[]) {
    // Without `paths` each file is put back; an empty list picks none.
    const wanted = Object.entries(blobs).filter(([path]) => paths?.includes(path) ?? true);
    return snapshots.restore(folder, Object.fromEntries(wanted), leftBy);
  }

  return stopAll([
    router.register(IPC.chatTurn.applyPatch, (_, folder, patch, files) =>
      applyPatch(snapshots, folder, patch, files),
    ),
    router.register(IPC.chatTurn.restoreBaseline, (_, folder, live, paths) =>
      putBack(folder, live, paths),
    ),
    router.register(IPC.chatTurn.undoPatch, (_, folder, receipt) => undo(folder, receipt)),
    router.register(IPC.chatTurn.restoreCheckpoint, (_, folder, tree) => rewind(folder, tree)),
  ]);
}
