/*
 * Tells what a drag over the composer carries, tracks whether it is still inside and takes the
 * drop. The kind is read from the types alone until the drop, as browsers withhold the data before
 * that. Files go to `onFiles`, and a terminal is added to the stored draft.
 */
import { type DragEvent, useRef, useState } from 'react';
import { TERMINAL_REF_MIME, type TerminalRef } from '../../app/terminalRefs';
import { changeChatDraft, chatDraft } from '../runtime/chatDrafts';

type DropTarget = 'terminal' | 'files';

/**
 * A drag that has both types counts as a terminal.
 */
const carried = ({ dataTransfer: { types } }: DragEvent): DropTarget | undefined => {
  if (types.includes(TERMINAL_REF_MIME)) return 'terminal';
  return types.includes('Files') ? 'files' : undefined;
};

function carriedTerminal({ dataTransfer }: DragEvent): TerminalRef | undefined {
  try {
    // `Object` turns a parsed null into an empty object, so that taking it apart does not throw
    // and the check of `id` refuses it.
    const { id, title } = Object(JSON.parse(dataTransfer.getData(TERMINAL_REF_MIME)));
    if (typeof id !== 'string') return undefined;
    return { id, title: typeof title === 'string' && title ? title : 'Terminal' };
  } catch {
    return undefined; // a drag from elsewhere that only shares the name of the type
  }
}

/** Takes terminals, which become context of the message, and files of the desktop. */
export function useComposerDrops(
  chatId: string,
  canAttach: boolean,
  onFiles: (files: readonly File[]) => void,
) {
  const [target, setTarget] = useState<DropTarget>();
  // The elements inside tell of their own enters and leaves.
  const depth = useRef(0);
  // Terminals become context, not attachments, so they are taken even when `canAttach` is false.
  const accepts = (kind: DropTarget | undefined) => kind === 'terminal' || (kind && canAttach);

  const handlers = {
    onDragEnter(event: DragEvent) {
      const kind = carried(event);
      if (!kind) return;
      // Counted for refused drags too, because their leaves are counted as well. Entering the box
      // and then a child gives 2, the box's leave gives 1 and the highlight stays.
      depth.current += 1;
      if (accepts(kind)) setTarget(kind);
    },
    onDragOver(event: DragEvent) {
      const kind = carried(event);
      if (!kind) return;
      // Without this the browser would not allow a drop here. A refused kind is claimed too, and
      // shows the cursor for "none".
      event.preventDefault();
      event.dataTransfer.dropEffect = accepts(kind) ? 'copy' : 'none';
    },
    onDragLeave(event: DragEvent) {
      if (!carried(event)) return;
      depth.current = Math.max(0, depth.current - 1);
      if (depth.current === 0) setTarget(undefined);
    },
    onDrop(event: DragEvent) {
      const kind = carried(event);
      // A drop is not followed by a leave, so the count has to be reset here or the next drag
      // would start too high.
      depth.current = 0;
      setTarget(undefined);
      if (!kind) return;
      // Keeps the browser from opening the dropped file in place of the page.
      event.preventDefault();
      event.stopPropagation();
      if (kind === 'files') {
        onFiles([...event.dataTransfer.files]);
        return;
      }
      const terminal = carriedTerminal(event);
      const { terminals } = chatDraft(chatId).snapshot();
      // Dropping the same terminal again changes nothing.
      if (terminal && !terminals.some(({ id }) => id === terminal.id))
        changeChatDraft(chatId, { terminals: [...terminals, terminal] });
    },
  };
  return { target, handlers };
}
