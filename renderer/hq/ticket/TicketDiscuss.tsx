/*
 * Shows the messages that belong to one ticket and sends new ones about it. The thread is filtered
 * from the messages of the office on each render, so an answer appears as soon as the office state
 * has it; nothing is copied here. Whether the lead still owes an answer is read from the thread
 * itself: the waiting line stands there while the last message is from the user. The draft is kept
 * apart from the thread, under a key with the id of the ticket.
 */
import type { CrewMessage, OfficeState, OfficeTicket, StaffAgent } from '@brenvik/shared-types';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { TextArea } from '../../app/controls/TextArea';
import { Markdown } from '../../app/markdown/Markdown';
import { MiniAvatar } from '../controls/MiniAvatar';
import { useKeptText } from '../controls/useKeptText';
import { hqActions } from '../store/hqActions';
import type { FindAgent } from './marks';

interface TicketDiscussProps {
  ticket: OfficeTicket;
  /** Who answers for the ticket. */
  lead: StaffAgent | undefined;
  office: OfficeState;
  byId: FindAgent;
}

/** A conversation about the ticket with the lead of its project. */
export function TicketDiscuss({ ticket, lead, office, byId }: TicketDiscussProps) {
  const { id, key } = ticket.ref;
  const thread = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  // The first word of the key keeps this draft apart from the one ReworkBlock keeps for the same
  // ticket.
  const [text, setText] = useKeptText(`discuss ${id}`);
  const [isSending, setSending] = useState(false);
  const messages = office.messages.filter(({ ticketId }) => ticketId === id);
  const count = messages.length;

  // Runs once, when the tab is opened. Without preventScroll the browser could scroll the
  // surroundings to bring the field into view.
  useEffect(() => field.current?.focus({ preventScroll: true }), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new message is to be seen
  useEffect(() => {
    // Goes to the end of the thread at the start and whenever the number of messages changes;
    // other renders leave the place where the user is reading.
    thread.current?.scrollTo({ top: thread.current.scrollHeight });
  }, [count]);

  // Has to stay below the hooks: a lead can appear or go while this is shown, and the number of
  // hooks must not change with that.
  if (!lead) return <p className="soft">Nobody on this project's team to talk it over with.</p>;

  async function send() {
    const body = text.trim();
    // Enter reaches this even while the button is disabled or busy.
    if (!body || isSending) return;
    setSending(true);
    // The draft is emptied after a success alone, so a message that did not go out can be sent
    // again with another Enter.
    if (await hqActions.talkAboutTicket(id, body)) setText('');
    setSending(false);
  }
  function press(event: KeyboardEvent) {
    // Shift+Enter makes a new line. While an input method is composing, Enter confirms the
    // characters and must not send half a word.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    // Otherwise the same Enter would also put a line break into the field.
    event.preventDefault();
    void send();
  }
  return (
    <div className="ticket-discuss">
      <div ref={thread} className="ticket-thread" role="log" aria-label={`Messages about ${key}`}>
        {count === 0 && (
          <div className="ticket-thread-start">
            <MiniAvatar agent={lead} />
            <b>
              {lead.name} · {lead.role}
            </b>
            <p>
              Ask why it stopped, what review wanted, or what to do next. {lead.name} has the
              ticket's whole record — every part, review and sign-off — and can start it again or
              open follow-up work when you decide.
            </p>
          </div>
        )}
        {messages.map((message) => (
          <Message key={message.id} {...{ message, byId }} />
        ))}
        {messages.at(-1)?.from === 'user' && (
          <div className="ticket-message" role="status">
            <MiniAvatar agent={lead} size="sm" />
            <i className="soft">{lead.name} is looking into it…</i>
          </div>
        )}
      </div>
      <footer>
        <TextArea
          ref={field}
          label={`Message ${lead.name}`}
          labelHidden
          rows={2}
          dir="auto"
          placeholder={`Message ${lead.name} about ${key}`}
          value={text}
          onChange={setText}
          onKeyDown={press}
        />
        <Button
          kind="primary"
          disabled={!text.trim()}
          busy={isSending && 'Sending…'}
          onClick={() => void send()}
        >
          Send
        </Button>
      </footer>
    </div>
  );
}

function Message({ message: { from, body }, byId }: { message: CrewMessage; byId: FindAgent }) {
  // The user's own words are shown as plain text, the answers of the others as Markdown.
  if (from === 'user')
    return (
      <p className="bubble ticket-message-own" dir="auto">
        {body}
      </p>
    );
  // A sender who is not found gets no picture, and the raw id serves as the name.
  const agent = byId(from);
  return (
    <div className="ticket-message">
      {agent && <MiniAvatar agent={agent} size="sm" />}
      <div>
        <b>{agent?.name ?? from}</b>
        <Markdown content={body} />
      </div>
    </div>
  );
}
