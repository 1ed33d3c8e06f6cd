/*
 * A button that opens into a form for telling the team what to change on a ticket. Sending hands
 * the trimmed text to the store, and the form closes only if the store reports success.
 */
import { type FormEvent, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { TextArea } from '../../app/controls/TextArea';
import { hqActions } from '../store/hqActions';

export function RequestChangesForm({ ticketId }: { ticketId: string }) {
  const [isOpen, setOpen] = useState(false);
  // Cancel does not empty this, so an unfinished text is there again when the form is reopened.
  const [text, setText] = useState('');
  const [isBusy, setBusy] = useState(false);
  const order = text.trim();

  async function send(event: FormEvent) {
    // The browser would otherwise submit the form itself and load a new page.
    event.preventDefault();
    if (!order || isBusy) return;
    setBusy(true);
    const isSent = await hqActions.requestChanges(ticketId, order);
    setBusy(false);
    // After a failure the form stays open with its text, so nothing has to be typed again.
    if (!isSent) return;
    setText('');
    setOpen(false);
  }
  if (!isOpen)
    return (
      <Button small onClick={() => setOpen(true)}>
        Request changes
      </Button>
    );
  return (
    <form className="request-changes" onSubmit={(event) => void send(event)}>
      <TextArea
        label="What should change"
        labelHidden
        autoFocus
        rows={3}
        dir="auto"
        placeholder="What should change? The team builds it on top of this, reviews and tests it, and brings it back."
        value={text}
        onChange={setText}
      />
      <div className="actions">
        <Button small kind="quiet" onClick={() => setOpen(false)}>
          Cancel
        </Button>
        <Button small kind="primary" type="submit" disabled={!order} busy={isBusy && 'Sending…'}>
          Send to the team
        </Button>
      </div>
    </form>
  );
}
