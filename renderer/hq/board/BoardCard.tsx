/*
 * Draws one ticket of the board as a card with its chips, reason, people and progress, and beside
 * it the button that stops or restarts the work. The card has no press handlers for its title and
 * checkbox: both are left to the board, while the button beside it calls the store itself. What is
 * shown follows from the ticket, its parts and the kind of the reason.
 */
import type { StaffAgent } from '@brenvik/shared-types';
import { memo, use } from 'react';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { Progress } from '../../app/controls/Progress';
import { RowStop } from '../../app/controls/rowStop';
import { MiniAvatar } from '../controls/MiniAvatar';
import { StopButton } from '../controls/StopButton';
import { hqActions } from '../store/hqActions';
import type { BoardItem } from './boardItems';

/**
 * With 6 people the card shows 4 avatars and "+2".
 */
const MOST_PEOPLE = 4;

interface BoardCardProps {
  item: BoardItem;
  age: string;
  /** Why the ticket is where it is, and of which kind that is. */
  why: string;
  whyKind: string;
  /** Missing in a company with one project. */
  project: string | undefined;
  /**
   * The card is memoized on shallowly equal props, so a new function on each render would redraw
   * it each time.
   */
  byId: (id: string) => StaffAgent | undefined;
  isOpen: boolean;
  isSelected: boolean;
}

const isSentBack = ({ stage }: { stage: string }) =>
  stage === 'changes-requested' || stage === 'qa-failed';

/** The board listens for the presses of all its cards. It finds the ticket by `data-ticket`, and the box by its role. */
export const BoardCard = memo(
  ({ item, age, why, whyKind, project, byId, isOpen, isSelected }: BoardCardProps) => {
    // The title and the checkbox take the same tab stop from the list row around them.
    const tabIndex = use(RowStop);
    // `finished` counts parts: 3 of 4 fills the bar to 0.75. A ticket with fewer than two parts
    // gets no bar.
    const { ticket, parts, stage, finished } = item;
    const { id, key, title } = ticket.ref;
    // Ids that match no agent drop out here, so they count neither as avatars nor in the "+"
    // number.
    const people = item.people.map(byId).filter((agent) => agent !== undefined);
    // The ticket's own setback counts only while the card stands at the ticket's own stage: with
    // `qa-failed` on the ticket but `stopped` on the item, it adds no chip. A part that was sent
    // back marks the card in either case.
    const isBack = (isSentBack(ticket) && ticket.stage === stage) || parts.some(isSentBack);
    // The same two kinds bring a button: a stalled ticket can be stopped, a blocked one started
    // again if its stage is `stopped`.
    const isDanger = whyKind === 'stalled' || whyKind === 'blocked';
    return (
      <div className="board-slot">
        <div
          className="card board-card"
          title={title}
          data-ticket={id}
          data-selected={isSelected || undefined}
          aria-current={isOpen || undefined}
        >
          <div className="board-card-head label">
            <span className="cut">{key}</span>
            {stage === 'stopped' && <Chip tone="danger">Stopped</Chip>}
            {ticket.detail.urgent && <Chip tone="warn">Urgent</Chip>}
            {isBack && <Chip tone="warn">Sent back</Chip>}
            <span className="board-card-age">{age}</span>
          </div>
          <button type="button" className="board-card-title" dir="auto" tabIndex={tabIndex}>
            {title}
          </button>
          {why && (
            <p data-kind={whyKind} data-tone={isDanger ? 'danger' : undefined}>
              {why}
            </p>
          )}
          {(project || people.length > 0 || parts.length > 1) && (
            <div className="board-card-foot label">
              {people.length > 0 && (
                <span className="avatars">
                  {people.slice(0, MOST_PEOPLE).map((agent) => (
                    <MiniAvatar key={agent.id} agent={agent} size="sm" />
                  ))}
                </span>
              )}
              {people.length > MOST_PEOPLE && <span>+{people.length - MOST_PEOPLE}</span>}
              {project && <span className="cut">{project}</span>}
              {parts.length > 1 && (
                <>
                  <Progress
                    label={`${finished} of ${parts.length} parts finished`}
                    value={finished / parts.length}
                  />
                  <span aria-hidden="true">
                    {finished}/{parts.length}
                  </span>
                </>
              )}
            </div>
          )}
          {/* biome-ignore lint/a11y/useSemanticElements: the press that toggles it may hold Shift, which an input does not tell */}
          <button
            type="button"
            role="checkbox"
            className="check board-card-check"
            aria-checked={isSelected}
            aria-label={`Select ${key}`}
            title={isSelected ? 'Deselect' : 'Select'}
            tabIndex={tabIndex}
          />
        </div>
        {whyKind === 'stalled' && (
          <StopButton what={key} onStop={() => hqActions.cancelTicket(id)} />
        )}
        {whyKind === 'blocked' && stage === 'stopped' && (
          <Button small kind="quiet" icon="refresh" onClick={() => hqActions.retryTicket(id)}>
            Start again
          </Button>
        )}
      </div>
    );
  },
);
