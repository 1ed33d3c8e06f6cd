/*
 * A button that turns into a small text box, from which tickets are filed by title alone. Enter
 * files the title and leaves the box open and focused for the next one; Escape, or leaving it
 * empty, closes it. Without a single project to file into, the button opens the full sheet
 * instead.
 */
import { type KeyboardEvent, type MouseEvent, useRef, useState } from 'react';
import { ask } from '../../app/ask';
import { Button } from '../../app/controls/Button';
import { TextArea } from '../../app/controls/TextArea';
import { hqActions } from '../store/hqActions';

interface QuickAddTicketProps {
  /** Empty when new tickets could go to several projects. */
  projectId: string;
  /** Opens the sheet with all details. */
  onSheet: (title?: string) => void;
}

/** Files tickets one after another with only a title. */
export function QuickAddTicket({ projectId, onSheet }: QuickAddTicketProps) {
  // Needed to bring the focus back after a ticket is filed, also when Add was clicked.
  const field = useRef<HTMLTextAreaElement>(null);
  const [isOpen, setOpen] = useState(false);
  const [text, setText] = useState('');
  const [error, setError] = useState('');
  const [isBusy, setBusy] = useState(false);
  // The trimmed text is what gets filed, and a text of spaces counts as empty in each check below.
  const title = text.trim();

  function close() {
    setOpen(false);
    setText('');
    setError('');
  }
  async function add() {
    if (!title || isBusy) return;
    setBusy(true);
    const filing = hqActions.createTicket({ projectId, title, description: '' });
    const answer = await ask(filing, 'Could not file it');
    setBusy(false);
    if (answer.success) {
      // Only a filed ticket empties the text. After a refusal it stays, next to the error, to be
      // corrected or sent again.
      setText('');
      field.current?.focus();
    } else setError(answer.error || 'Could not file it');
  }
  function press(event: KeyboardEvent) {
    // While an input method is composing, Enter accepts the suggested characters and must not file
    // the ticket.
    if (event.nativeEvent.isComposing) return;
    // Shift+Enter is left to the text area, which starts a new line.
    if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault();
      void add();
    } else if (event.key === 'Escape') {
      // Keeps the key from handlers further out, which may have their own use for Escape.
      event.stopPropagation();
      close();
    }
  }

  if (!isOpen)
    return (
      <Button
        kind="quiet"
        icon="plus"
        className="quick-add-open"
        onClick={() => (projectId ? setOpen(true) : onSheet())}
      >
        New ticket
      </Button>
    );
  // The buttons leave the focus in the text, which would otherwise close the empty box.
  const keepFocus = { onMouseDown: (event: MouseEvent) => event.preventDefault() };
  return (
    <div className="card quick-add">
      <TextArea
        ref={field}
        label="New ticket"
        labelHidden
        autoFocus
        rows={2}
        dir="auto"
        placeholder="What needs doing?"
        value={text}
        error={error}
        // A disabled field would lose the focus, and the user may already go on typing.
        readOnly={isBusy}
        onChange={(next) => {
          // An error belongs to the text that was refused, so it goes with the first edit.
          setText(next);
          setError('');
        }}
        onKeyDown={press}
        onBlur={() => !title && !isBusy && close()}
      />
      <div className="quick-add-foot label">
        <Button
          small
          kind="quiet"
          {...keepFocus}
          onClick={() => {
            // The sheet takes over what was typed so far; an empty title is passed as `undefined`.
            onSheet(title || undefined);
            close();
          }}
        >
          Details…
        </Button>
        <span>↵ to add</span>
        <Button
          small
          kind="primary"
          {...keepFocus}
          title="↵ to add"
          busy={isBusy && 'Adding…'}
          disabled={!title}
          onClick={() => void add()}
        >
          Add
        </Button>
      </div>
    </div>
  );
}
