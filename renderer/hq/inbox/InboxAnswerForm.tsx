/*
 * Sends the typed answer through the store, while useSending holds the text and tells whether it
 * can be sent or is on its way. The second button sends no text: it decides the item as declined.
 */
import { Button } from '../../app/controls/Button';
import { TextArea } from '../../app/controls/TextArea';
import { hqActions } from '../store/hqActions';
import './inboxForms.css';
import { useSending } from '../controls/useSending';

/** The answer to a question for which somebody's work stands still. */
export function InboxAnswerForm({ itemId }: { itemId: string }) {
  const { text, setText, isSending, canSend, submit } = useSending(itemId, (answer) =>
    hqActions.answer(itemId, answer),
  );
  return (
    <form
      className="inbox-form"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void submit();
      }}
    >
      <TextArea
        label="Your answer"
        labelHidden
        dir="auto"
        rows={2}
        placeholder="Your answer — they are waiting on it"
        value={text}
        onChange={setText}
        onKeyDown={(event) => {
          // Enter alone has to stay a line break in a field of several lines.
          if (event.key === 'Enter' && (event.metaKey || event.ctrlKey)) void submit();
        }}
      />
      <div className="inbox-buttons">
        <Button type="submit" kind="primary" disabled={!canSend} busy={isSending && 'Answering…'}>
          Answer
        </Button>
        <Button onClick={() => void hqActions.decide(itemId, 'declined')}>Let them decide</Button>
      </div>
    </form>
  );
}
