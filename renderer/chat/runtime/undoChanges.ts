/*
 * Takes back what a chat turn did to the project, either by undoing one applied change or by
 * restoring a checkpoint. Both find the message by its id, work in its worktree or else in the
 * chat's folder, and go through the bridge. An undo is noted on the message itself, while a rewind
 * adds a new reply that reports it.
 */
import { bridge } from '../../app/bridge';
import { counted } from '../../app/format';
import type { ChatMessageRecord } from '../chatMessage';
import type { ChatContext } from './chatContext';
import { attempt } from './decideChanges';

export async function undoApplied({ thread, setup }: ChatContext, id: string): Promise<void> {
  const message = thread.messages.find((one) => one.id === id);
  const change = message?.appliedChange;
  // A change is undone once only, and only while the earlier contents are at hand.
  if (!change || change.revertedAt || !change.preImages) return;
  const { preImages, preImageBlobs, postHashes = {} } = change;
  const folder = message.worktreePath || setup().cwd;
  const answer = await attempt(
    () => bridge.providers.undoChatPatch(folder, { preImages, preImageBlobs, postHashes }),
    'Undo failed',
  );
  // Builds on the message as it is now, since it may have changed during the wait. After a failure
  // revertedAt stays unset, so the undo can be tried again.
  thread.changeMessage(id, (now) =>
    answer.success
      ? { ...now, error: undefined, appliedChange: { ...change, revertedAt: Date.now() } }
      : { ...now, error: answer.error || 'Undo was blocked.' },
  );
}

/** The reply that reports a rewind can be rewound, too. */
export async function restoreCheckpoint({ thread, setup }: ChatContext, id: string): Promise<void> {
  const message = thread.messages.find((one) => one.id === id);
  const checkpoint = message?.checkpoint;
  // No rewind starts while the thread is busy.
  if (thread.isBusy || !checkpoint) return;
  const worktreePath = message.worktreePath || setup().cwd;
  const failed = 'Could not restore the checkpoint.';
  const answer = await attempt(
    () => bridge.providers.restoreChatCheckpoint(worktreePath, checkpoint),
    failed,
  );
  const reply = { id: crypto.randomUUID(), role: 'assistant', createdAt: Date.now() } as const;
  const add = (report: ChatMessageRecord) => thread.change((messages) => [...messages, report]);
  if (!answer.success) {
    const error = answer.error || failed;
    add({ ...reply, content: error, error });
    return;
  }
  const { undoCheckpoint, restored } = answer;
  const content = rewindText(answer);
  // Without a checkpoint of its own, the report cannot be rewound and gives no hint.
  if (!undoCheckpoint) return add({ ...reply, content });
  const back = restored.length > 0 ? ` ${UNDO_HINT}` : '';
  add({ ...reply, content: content + back, checkpoint: undoCheckpoint, worktreePath });
}

const UNDO_HINT = 'Rewind on this message puts the project back the way it was before this rewind.';

type Paths = readonly { readonly path: string }[];
/**
 * Two files restored and b.ts skipped give "Rewound 2 files to before that turn. Could not
 * restore: b.ts."
 */
function rewindText({ restored, skipped }: { restored: Paths; skipped: Paths }): string {
  if (restored.length === 0 && skipped.length === 0)
    return 'Nothing to rewind — the project already matches that point.';
  const text = `Rewound ${counted(restored.length, 'file')} to before that turn.`;
  const left = skipped.map(({ path }) => path).join(', ');
  return left ? `${text} Could not restore: ${left}.` : text;
}
