import type {
  ChangeProposal,
  LiveChange,
  PatchReceipt,
  ProposalFile,
  RequestedAction,
} from '@brenvik/shared-types';
import { splitPatchByFile } from '@brenvik/shared-types/patch';
import { counted } from '../../app/format';
import type { ChatMessageRecord } from '../chatMessage';
import { findPendingApproval } from '../thread/chatMessages';

/** The message with that id, else the newest one, when it waits for the user's decision. */
export const pendingMessage = (thread: readonly ChatMessageRecord[], messageId?: string) =>
  findPendingApproval(
    messageId === undefined ? thread : thread.filter(({ id }) => id === messageId),
  );

type Files = readonly ProposalFile[];

/** The part of a patch that the user keeps, in the order of the files. */
export function keptPatch({ patch, files }: ChangeProposal, kept: Files): string {
  if (kept.length === files.length) return patch;
  const sections = splitPatchByFile(patch);
  return kept.map(({ path }) => sections.get(path) ?? '').join('') || patch;
}

/** With this, a change that the turn has written itself can be undone later. */
export function receiptOf({ before, blobs, leftBy }: LiveChange, kept: Files): PatchReceipt {
  const pick = <Value>(record: Readonly<Record<string, Value>>) =>
    Object.fromEntries(kept.map(({ path }) => [path, record[path] ?? null]));
  return {
    preImages: pick(before),
    ...(blobs && { preImageBlobs: pick(blobs) }),
    // A file that the turn deleted has no entry. It must still be missing.
    postHashes: Object.fromEntries(
      kept.flatMap(({ path }) => (leftBy[path] === undefined ? [] : [[path, leftBy[path]]])),
    ),
  };
}

/** What became of files that were put back. */
export function putBackText(answer: {
  readonly restored: readonly unknown[];
  readonly skipped: readonly { readonly path: string }[];
}): string {
  const text = `Put back ${counted(answer.restored.length, 'file')}.`;
  const left = answer.skipped.map(({ path }) => path).join(', ');
  return left ? `${text} Left as they are: ${left} — changed after the turn.` : text;
}

export function cancelText({ kind, mode, lineNumber, targetPath }: RequestedAction): string {
  return kind === 'delete' && mode === 'line'
    ? `Cancelled. I left line ${lineNumber} in ${targetPath} unchanged.`
    : `Cancelled. I left ${targetPath} unchanged.`;
}
