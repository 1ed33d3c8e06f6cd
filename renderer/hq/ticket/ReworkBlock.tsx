/*
 * Lets the user pick one person of the team, write an order and send it. A ticket awaiting
 * approval, unless it belongs to a room without code, gets a change request on itself; otherwise a
 * new follow-up ticket goes to that person. The button and the keyboard both end in send, which
 * uses the text kept for this ticket and empties it after a success. Labels and hints follow the
 * same choice of way.
 */
import type { OfficeTicket, StaffAgent } from '@brenvik/shared-types';
import { useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { TextArea } from '../../app/controls/TextArea';
import { PersonChoice } from '../controls/PersonChoice';
import { useKeptText } from '../controls/useKeptText';
import { hqActions } from '../store/hqActions';
import './ReworkBlock.css';

interface ReworkBlockProps {
  ticket: OfficeTicket;
  /** The team of its project. */
  team: readonly StaffAgent[];
  /** It belongs to a room without code. */
  space?: boolean;
}

const MOST_TITLE_CHARS = 90;

/**
 * Without code, everyone but an assistant can take the work; with code, it has to be a developer
 * or a team lead.
 */
const canRework = ({ position }: StaffAgent, space: boolean) =>
  space ? position !== 'assistant' : position === 'developer' || position === 'team-lead';

/** Sends a ticket back to one person of the team: as a change of what waits for the user, or as new work. */
export function ReworkBlock({ ticket, team, space = false }: ReworkBlockProps) {
  const candidates = team.filter((agent) => canRework(agent, space));
  const [chosenId, setChosenId] = useState(ticket.assignee);
  const [text, setText] = useKeptText(`rework ${ticket.ref.id}`);
  const [isSent, setSent] = useState(false);
  const [isSending, setSending] = useState(false);
  const [error, setError] = useState('');
  // The pick starts as the assignee, who may not be among the candidates; then the first candidate
  // stands in. With no candidates nothing is drawn, and that return has to stay below the hooks,
  // which must run in the same order on each render.
  const chosen = candidates.find(({ id }) => id === chosenId) ?? candidates[0];
  if (!chosen) return null;
  const isChange = !space && ticket.stage === 'awaiting-approval';
  const order = text.trim();

  async function send(to: StaffAgent) {
    // The keyboard shortcut does not go through the button, so a disabled or busy button cannot
    // hold it back. This check keeps out an empty order and a second one while the first is on its
    // way.
    if (!order || isSending) return;
    setSending(true);
    setError('');
    const { id, key, title, projectId, description } = ticket.ref;
    const asked = description ? `\n\nWhat it asked:\n${description}` : '';
    // A change request answers with a bare yes or no, wrapped here into the shape of the other
    // answer. A new ticket is titled by the first line of the order, cut to 90 characters: "Round
    // up" with more lines below, for TIDE-41, gives "Rework TIDE-41: Round up". The description
    // holds the order in full.
    const answer = isChange
      ? { success: await hqActions.requestChanges(id, order, to.id) }
      : await hqActions.createTicket({
          projectId,
          title: `Rework ${key}: ${order.split('\n', 1)[0]?.slice(0, MOST_TITLE_CHARS)}`,
          description: `${order}\n\nFollows ${key} (${title}).${asked}`,
          direct: to.id,
          typed: order,
        });
    setSending(false);
    setSent(answer.success);
    // After a refusal the text stays in the field, ready to be sent again.
    if (answer.success) setText('');
    // The company's error line says why a change was refused.
    else if ('error' in answer) setError(answer.error);
  }
  return (
    <section className="rework" aria-label="Send back to work">
      <h3 className="ticket-heading">
        {isChange ? 'Ask for a change' : 'Send back to work'}
        {isSent && (
          <Chip tone="success" role="status">
            Sent
          </Chip>
        )}
      </h3>
      <PersonChoice
        label="Who takes it"
        people={candidates}
        value={chosen.id}
        onChange={setChosenId}
      />
      <TextArea
        label={isChange ? 'What should change' : 'What they should do'}
        labelHidden
        rows={3}
        dir="auto"
        placeholder={
          isChange ? 'What should change before it goes in?' : 'What should they do now?'
        }
        value={text}
        error={error}
        onChange={(next) => {
          setText(next);
          setSent(false);
          setError('');
        }}
        onKeyDown={(event) => {
          if (event.key === 'Enter' && (event.metaKey || event.ctrlKey)) void send(chosen);
        }}
      />
      <footer className="label">
        <span>
          {isChange
            ? 'Built on top, reviewed and tested again.'
            : 'Opens a follow-up ticket straight to them.'}
        </span>
        <Button
          small
          disabled={!order}
          busy={isSending && 'Sending…'}
          onClick={() => void send(chosen)}
        >
          Send to {chosen.name}
        </Button>
      </footer>
    </section>
  );
}
