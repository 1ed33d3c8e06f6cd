/*
 * Shows the field and the two buttons for editing a sent message. The draft lives with the caller:
 * a change goes out through setEditDraft and comes back as a prop, and sending and cancelling go
 * through the actions too. The Enter key and the send button share one test of readiness.
 */
import type { KeyboardEvent } from 'react';
import { Button } from '../../app/controls/Button';
import { TextArea } from '../../app/controls/TextArea';
import type { ChatMessageActions } from './props';

interface EditBoxProps {
  messageId: string;
  draft: string;
  canSend: boolean;
  actions: ChatMessageActions;
}

/** Changes a message that was sent before. */
export function EditBox({ messageId, draft, canSend, actions }: EditBoxProps) {
  // A draft of spaces alone counts as empty, but what is sent is the draft as typed, not trimmed.
  const isReady = canSend && Boolean(draft.trim());
  const submit = () => actions.submitEdit(messageId, draft);
  function onKeyDown(event: KeyboardEvent) {
    if (event.key === 'Escape') {
      // The same key would stop the running turn.
      event.stopPropagation();
      actions.cancelEdit();
    }
    // Shift+Enter is left to the field for a new line, and an Enter that confirms composed text,
    // as in Japanese input, must not send.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    // Enter is held back even when nothing can be sent, so it does not add a line to the draft.
    event.preventDefault();
    if (isReady) submit();
  }
  return (
    <div className="turn-edit">
      <TextArea
        label="Edit message"
        labelHidden
        autoFocus
        onFocus={({ currentTarget: field }) => field.setSelectionRange(draft.length, draft.length)}
        value={draft}
        onChange={actions.setEditDraft}
        onKeyDown={onKeyDown}
      />
      <div className="actions">
        <Button kind="quiet" small onClick={() => actions.cancelEdit()}>
          Cancel
        </Button>
        <Button kind="primary" small disabled={!isReady} onClick={submit}>
          Send edit
        </Button>
      </div>
    </div>
  );
}
