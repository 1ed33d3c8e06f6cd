/*
 * Lists tickets with their parts in a narrow column, filtered into active, finished or all. The
 * widget holds the filter and a single `openId`, which cards and part rows share and change
 * through `onToggle`. A `focusTicket` from outside overrides both: it opens that ticket, switches
 * to "All" and scrolls to it. Each card draws its parts as rows, and whatever is open shows a
 * `TicketOpenPanel`.
 */
import type { OfficeTicket, StaffAgent } from '@brenvik/shared-types';
import { useEffect, useRef, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Progress } from '../../app/controls/Progress';
import { Segmented } from '../../app/controls/Segmented';
import { MiniAvatar } from '../controls/MiniAvatar';
import { hqActions } from '../store/hqActions';
import { effectiveStage, partsOf, ticketRunState } from '../store/stages';
import type { FindAgent } from '../ticket/marks';
import { StageChip } from '../ticket/StageChip';
import { isBuilt } from './boardItems';
import './TicketListWidget.css';
import { TicketOpenPanel } from './TicketOpenPanel';

interface TicketListWidgetProps {
  /** All of the office. */
  tickets: readonly OfficeTicket[];
  roster: readonly StaffAgent[];
  /** Without one, those of all projects. */
  projectId?: string;
  /** The ticket to bring forward. */
  focusTicket: string | null;
}

type Filter = 'active' | 'done' | 'all';

/** The company's tickets as a list, for a small window. */
export function TicketListWidget({
  tickets,
  roster,
  projectId,
  focusTicket,
}: TicketListWidgetProps) {
  const list = useRef<HTMLDivElement>(null);
  const [openId, setOpenId] = useState(focusTicket);
  // A list that starts with a focused ticket shows all, since the ticket may be finished and would
  // be missing under "Active".
  const [filter, setFilter] = useState<Filter>(focusTicket ? 'all' : 'active');
  const [focused, setFocused] = useState(focusTicket);
  // State is adjusted while rendering, so React starts over before anything is painted with the
  // old filter. `focused` remembers the last value seen; without setting it the condition would
  // stay true and rendering would loop. When the focus goes back to null, the open ticket and the
  // filter stay as they are.
  if (focusTicket !== focused) {
    setFocused(focusTicket);
    if (focusTicket) {
      setOpenId(focusTicket);
      setFilter('all');
    }
  }
  useEffect(() => {
    if (!focusTicket) return;
    // Waits for the next frame so that the switched filter and the opened panel are laid out
    // before scrolling. The id is escaped because a quote or backslash in it would break the
    // selector, and "nearest" does not move a card that is already in view.
    const frame = requestAnimationFrame(() =>
      list.current
        ?.querySelector(`[data-ticket="${CSS.escape(focusTicket)}"]`)
        ?.scrollIntoView({ block: 'nearest' }),
    );
    // A newer focus or an unmount cancels the pending scroll, so the list does not jump to an
    // outdated ticket.
    return () => cancelAnimationFrame(frame);
  }, [focusTicket]);

  const byId = (id: string) => roster.find((agent) => agent.id === id);
  // Narrows to one project, if there is one. Parts are still looked up in the full `tickets`.
  const own = projectId ? tickets.filter(({ ref }) => ref.projectId === projectId) : tickets;
  // Parts appear inside the card of their ticket, so they get none here. A ticket that was started
  // again gives way to its successor, unless it is the very one asked for.
  const whole = own.filter(
    ({ ref, startedAgainAs }) => !ref.parentId && (!startedAgainAs || ref.id === focusTicket),
  );
  // Whether a ticket is over depends on its parts as well as on itself.
  const finished = whole.filter(
    (ticket) => ticketRunState(ticket, partsOf(tickets, ticket.ref.id)).over,
  );
  // Whatever is not finished, so each whole ticket counts in exactly one of the two and the
  // numbers in the filter add up to all.
  const active = whole.filter((ticket) => !finished.includes(ticket));
  // Counted over `own`, parts included, and regardless of the chosen filter: the notice also tells
  // of work that the list is not showing.
  const waiting = own.filter(({ stage }) => stage === 'awaiting-approval').length;
  const shown = { active, done: finished, all: whole }[filter];
  // There is one open id for the whole list, so opening a part closes the panel of its ticket, and
  // a second press on the same one closes it.
  const toggle = (id: string) => setOpenId(id === openId ? null : id);

  return (
    <div className="ticket-list" ref={list}>
      <div className="ticket-list-bar">
        <Segmented
          label="Tickets"
          value={filter}
          onChange={setFilter}
          options={[
            { value: 'active', label: `Active ${active.length}` },
            { value: 'done', label: `Finished ${finished.length}` },
            { value: 'all', label: 'All' },
          ]}
        />
        {projectId && (
          <Button small icon="plus" onClick={() => hqActions.openTicket(projectId)}>
            New ticket
          </Button>
        )}
      </div>
      {waiting > 0 && (
        <p className="notice">
          {waiting} {waiting === 1 ? 'piece of work waits' : 'pieces of work wait'} for your
          approval — see the inbox.
        </p>
      )}
      {shown.length === 0 && (
        <div className="empty">
          <h3 className="title">
            {filter === 'done'
              ? 'Nothing finished yet'
              : whole.length > 0
                ? 'Nothing in flight'
                : 'No tickets yet'}
          </h3>
          <p>
            {projectId
              ? 'A new ticket goes to the product manager first, who splits it for the team.'
              : "Open a project's board to add a ticket."}
          </p>
        </div>
      )}
      {shown.toReversed().map((ticket) => (
        <TicketListCard
          key={ticket.ref.id}
          ticket={ticket}
          parts={partsOf(tickets, ticket.ref.id)}
          {...{ byId, openId, focusTicket }}
          onToggle={toggle}
        />
      ))}
    </div>
  );
}

interface TicketListCardProps {
  ticket: OfficeTicket;
  parts: readonly OfficeTicket[];
  byId: FindAgent;
  openId: string | null;
  focusTicket: string | null;
  onToggle: (id: string) => void;
}

function TicketListCard({
  ticket,
  parts,
  byId,
  openId,
  focusTicket,
  onToggle,
}: TicketListCardProps) {
  const { id, key, title, specialty } = ticket.ref;
  // Used for both the label and the bar: 2 built of 4 parts gives "2/4" and a value of 0.5. The
  // bar is drawn only if there are parts, which keeps the division from having a zero below it.
  const built = parts.filter(isBuilt).length;
  const isOpen = id === openId;
  // Its parts are done, but what waits for the user is not.
  const isWaiting = ticket.stage === 'awaiting-approval';
  const called = isWaiting ? ticket.stage : effectiveStage(ticket, parts);
  return (
    <article
      className="card ticket-list-card"
      data-ticket={id}
      aria-current={id === focusTicket || undefined}
    >
      <button type="button" aria-expanded={isOpen} onClick={() => onToggle(id)}>
        <span className="label">
          {key}
          {specialty && <span>{specialty}</span>}
          <StageChip stage={called} />
        </span>
        <b>{title}</b>
      </button>
      {parts.length > 0 && (
        <div className="ticket-list-share label">
          <Progress label={`${built} of ${parts.length} built`} value={built / parts.length} />
          <span aria-hidden="true">
            {built}/{parts.length}
          </span>
        </div>
      )}
      {ticket.stage === 'stopped' && (
        <div className="ticket-list-stopped">
          <p dir="auto">{ticket.history.at(-1)?.note || 'Stopped.'}</p>
          {ticket.startedAgainAs ? (
            <span className="soft">Started again as {ticket.startedAgainAs}</span>
          ) : (
            <Button small onClick={() => hqActions.retryTicket(id)}>
              Start again
            </Button>
          )}
        </div>
      )}
      {isOpen && <TicketOpenPanel {...{ ticket, byId }} />}
      {parts.map((part) => (
        <PartRow
          key={part.ref.id}
          {...{ part, byId }}
          isOpen={part.ref.id === openId}
          isFocused={part.ref.id === focusTicket}
          onToggle={() => onToggle(part.ref.id)}
        />
      ))}
    </article>
  );
}

interface PartRowProps {
  part: OfficeTicket;
  byId: FindAgent;
  isOpen: boolean;
  isFocused: boolean;
  onToggle: () => void;
}

/**
 * Pairs the verb of the tooltip with the field of the ticket that holds the agent's id. `as const`
 * keeps the field names literal, so that `part[role]` type-checks, and the order here is the order
 * of the avatars.
 */
const WORK = [
  ['Builds', 'assignee'],
  ['Reviews', 'reviewer'],
  ['Tests', 'tester'],
] as const;

function PartRow({ part, byId, isOpen, isFocused, onToggle }: PartRowProps) {
  const { id, key, title } = part.ref;
  // Both kinds of return count together: one from review and two from QA show as "↺ 3". At zero
  // the mark is left out.
  const rounds = part.reviewRounds + part.qaRounds;
  return (
    <div data-ticket={id}>
      <button
        type="button"
        className="row"
        aria-expanded={isOpen}
        aria-current={isFocused || undefined}
        onClick={onToggle}
      >
        <span className="avatars">
          {WORK.map(([verb, role]) => {
            // A role that nobody has, or whose agent is not in the roster, finds no agent and
            // leaves no avatar.
            const agent = byId(part[role] ?? '');
            return (
              agent && (
                <span key={role} title={`${verb}: ${agent.name}`}>
                  <MiniAvatar agent={agent} size="sm" />
                </span>
              )
            );
          })}
        </span>
        <span className="row-title" title={title}>
          <span className="label">{key}</span> {title}
        </span>
        <span className="row-end">
          {rounds > 0 && <span title="Sent back by review or QA">↺ {rounds}</span>}
          <StageChip stage={part.stage} />
        </span>
      </button>
      {isOpen && <TicketOpenPanel ticket={part} byId={byId} />}
    </div>
  );
}
