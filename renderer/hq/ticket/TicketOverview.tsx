/*
 * Gathers what a user needs to decide on a ticket, with the most pressing at the top. First comes
 * what waits for a decision or why the work stopped, then the request, the parts with their
 * checks, the largest changes, and a way to send it back. Decisions go out through hqActions and
 * return as new state, from which the sections are chosen again. Moving to another tab is asked of
 * the drawer through the two callbacks.
 */
import type { OfficeState, OfficeTicket, ProjectGrant, StaffAgent } from '@brenvik/shared-types';
import { isSpaceRoom } from '@brenvik/shared-types';
import { type ReactNode, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Counts } from '../../app/controls/Counts';
import { Lamp } from '../../app/controls/Dot';
import { Icon } from '../../app/controls/Icon';
import { isBuilt } from '../board/boardItems';
import { ConflictNotice } from '../inbox/followUps';
import { hqActions } from '../store/hqActions';
import { FINISHED_STAGES } from '../store/stages';
import { useHqField } from '../store/useHq';
import { ChangedFileRow } from './ChangedFileRow';
import { EvidenceSection } from './EvidenceSection';
import { checkedWords, type FindAgent } from './marks';
import { ReworkBlock } from './ReworkBlock';
import { TicketMarks } from './TicketMarks';
import { TicketPartRow } from './TicketPartRow';
import { hitSpendingLimit, type TicketChanges, type TicketPeople, waitingItem } from './ticketView';

interface TicketOverviewProps {
  ticket: OfficeTicket;
  parts: readonly OfficeTicket[];
  office: OfficeState;
  roster: readonly StaffAgent[];
  grant: ProjectGrant | undefined;
  people: TicketPeople;
  changes: TicketChanges;
  byId: FindAgent;
  /** Without a path, the file that was shown last. */
  onShowChanges: (path?: string) => void;
  onDiscuss: () => void;
}

/**
 * Limits the list of files here; the full list is in the changes tab.
 */
const MOST_FILES = 4;

/** What waits for the user, what was asked, and how far the work is. */
export function TicketOverview({
  ticket,
  parts,
  office,
  roster,
  grant,
  people: { team, lead },
  changes,
  byId,
  onShowChanges,
  onDiscuss,
}: TicketOverviewProps) {
  // One id for all the parts, so opening one closes the other.
  const [openPart, setOpenPart] = useState<string>();
  // For a stopped ticket the note of the last move is given as the reason; a missing or empty note
  // is replaced by a general sentence.
  const { ref, stage, detail, history } = ticket;
  // The kind of this item picks the callout: a patch can be applied or declined, a report marked
  // read or dismissed. Both kinds go through the same decision call, where marking read counts as
  // applied and dismissing as declined.
  const waiting = waitingItem(ticket, office);
  // The decision recorded for this item, used to show the pressed button of a patch as busy.
  // Without a waiting item there is nothing to look up.
  const decision = useHqField(({ decisions }) => waiting && decisions[waiting.id]);
  // Why a patch could not be applied. It is shown under the patch callout, beside the button that
  // was pressed.
  const conflict = waiting && office.unapplied[waiting.id];
  // The ticket stores the key of its successor, not its id, so it is searched by key. The callout
  // about the stop hides as soon as that key is set, even if the successor is not found and no
  // link can be drawn.
  const next =
    ticket.startedAgainAs &&
    office.tickets.find((other) => other.ref.key === ticket.startedAgainAs);
  // Together with the parts this decides whether there is a section about the work at all.
  const hasMarks = Boolean(detail.tests || detail.review || detail.qa);
  // Made once and placed in one of two spots: in a row named "The whole ticket" when there are
  // parts, whose own checks it could be mixed up with, or else by itself.
  const marks = <TicketMarks detail={detail} byId={byId} />;
  // Ordered by added and removed lines together: a file with 5 added and 50 removed (55) comes
  // before one with 30 and 10 (40). The sorting works on a copy, because the same array is shown
  // in its own order in the changes tab.
  const largest = changes.files
    .toSorted((one, other) => other.added + other.removed - one.added - one.removed)
    .slice(0, MOST_FILES);
  // The sections do not exclude each other. A finished ticket can show its request, its parts and
  // the form to send it back, while the callouts depend on the waiting item and the stage. A part
  // without files opens the changes tab at the file shown last.
  return (
    <>
      {waiting?.kind === 'patch' && (
        <>
          <EvidenceSection office={office} ticketId={ref.id} roster={roster} />
          <Callout
            title="Ready for you"
            text={`${checkedWords([ticket, ...parts].map((part) => part.detail))}. Apply it to put it in your project.`}
          >
            <Button
              busy={decision === 'declined'}
              onClick={() => void hqActions.decide(waiting.id, 'declined')}
            >
              Decline
            </Button>
            <Button
              kind="primary"
              busy={decision === 'applied'}
              onClick={() => void hqActions.decide(waiting.id, 'applied')}
            >
              Apply
            </Button>
          </Callout>
          {conflict && <ConflictNotice ticketId={ref.id} text={conflict.error} />}
        </>
      )}
      {waiting?.kind === 'report' && (
        <Callout
          title="Report for you"
          text="Read it in the inbox; marking it read finishes the ticket."
        >
          <Button onClick={() => void hqActions.decide(waiting.id, 'declined')}>Dismiss</Button>
          <Button kind="primary" onClick={() => void hqActions.decide(waiting.id, 'applied')}>
            Mark read
          </Button>
        </Callout>
      )}
      {stage === 'stopped' && !ticket.startedAgainAs && (
        <Callout stopped title="Stopped" text={history.at(-1)?.note || 'It did not finish.'}>
          {lead && <Button onClick={onDiscuss}>Ask {lead.name} why</Button>}
          {hitSpendingLimit(ticket, parts) && (
            <Button onClick={() => hqActions.openGrant(ref.projectId, 'budget')}>
              Change the limit
            </Button>
          )}
          <Button kind="primary" onClick={() => hqActions.retryTicket(ref.id)}>
            Start again
          </Button>
        </Callout>
      )}
      {next && (
        <p>
          Started again as{' '}
          <Button small onClick={() => hqActions.showTicket(next.ref.id)}>
            {next.ref.key}
          </Button>
        </p>
      )}
      {ref.description && (
        <section>
          <h3 className="ticket-heading">What was asked</h3>
          <p className="ticket-asked" dir="auto">
            {ref.description}
          </p>
        </section>
      )}
      {(parts.length > 0 || hasMarks) && (
        <section>
          <h3 className="ticket-heading">
            Work
            {parts.length > 0 && (
              <span>
                {parts.filter(isBuilt).length} of {parts.length} built
              </span>
            )}
          </h3>
          {parts.map((part) => (
            <TicketPartRow
              key={part.ref.id}
              {...{ part, office, byId }}
              isOpen={part.ref.id === openPart}
              onToggle={() => setOpenPart(part.ref.id === openPart ? undefined : part.ref.id)}
              onShowFiles={() => onShowChanges(part.detail.files?.[0]?.path)}
            />
          ))}
          {hasMarks &&
            (parts.length > 0 ? (
              <div className="ticket-whole label">
                <span>The whole ticket</span>
                {marks}
              </div>
            ) : (
              marks
            ))}
        </section>
      )}
      {largest.length > 0 && (
        <section>
          <h3 className="ticket-heading">
            Changes <Counts added={changes.added} removed={changes.removed} />
            <Button small kind="quiet" onClick={() => onShowChanges()}>
              See all {changes.files.length}
            </Button>
          </h3>
          <div className="ticket-rows">
            {largest.map((file) => (
              <ChangedFileRow
                key={file.path}
                file={file}
                withShare
                onClick={() => onShowChanges(file.path)}
              />
            ))}
          </div>
        </section>
      )}
      {(stage === 'awaiting-approval' || FINISHED_STAGES.has(stage)) && (
        <ReworkBlock key={ref.id} ticket={ticket} team={team} space={isSpaceRoom(grant)} />
      )}
    </>
  );
}

/**
 * The frame shared by the callouts above, which differ in their words and buttons.
 */
interface CalloutProps {
  title: string;
  text: string;
  /** The ticket has ended early. Otherwise something waits for the user. */
  stopped?: boolean;
  /** The buttons. */
  children: ReactNode;
}

/**
 * A stopped ticket gets the warning tone and an alert icon; anything else gets the lamp, as a sign
 * that it is the user's turn.
 */
const Callout = ({ title, text, stopped, children }: CalloutProps) => (
  <section className="card ticket-callout" data-tone={stopped ? 'warn' : undefined}>
    {stopped ? <Icon name="alert" /> : <Lamp />}
    <div>
      <h3>{title}</h3>
      <p dir="auto">{text}</p>
    </div>
    <span className="actions">{children}</span>
  </section>
);
