/*
 * Frames one ticket as a dialog: a header with its state and people, and below it one of four
 * tabs. The people and changes are worked out here from the ticket and its parts, then handed to
 * the tabs, so these agree with each other and with the counts on the tab row. A tab that is not
 * shown is unmounted, so whatever must outlive a change of tab, namely the chosen file and the
 * review, is held here. Closing is left to the owner through onClose, which may keep the drawer a
 * while to let it slide out.
 */
import type {
  HqCompany,
  OfficeState,
  OfficeTicket,
  StaffAgent,
  TicketStage,
} from '@brenvik/shared-types';
import { useEffect, useMemo, useRef, useState } from 'react';
import { Badge } from '../../app/controls/Badge';
import { Chip } from '../../app/controls/Chip';
import { IconButton } from '../../app/controls/IconButton';
import { Tabs } from '../../app/controls/Tabs';
import { useFullScreenKeys } from '../../app/useFullScreenKeys';
import { MiniAvatar } from '../controls/MiniAvatar';
import { StopButton } from '../controls/StopButton';
import { hqActions } from '../store/hqActions';
import { officeTime } from '../store/labels';
import { ticketRunState } from '../store/stages';
import type { FindAgent } from './marks';
import { StageChip } from './StageChip';
import { TicketActivity } from './TicketActivity';
import { type ReviewState, TicketChangesTab } from './TicketChangesTab';
import { TicketDiscuss } from './TicketDiscuss';
import './TicketDrawer.css';
import { TicketOverview } from './TicketOverview';
import { TicketRoad } from './TicketRoad';
import { showTicketMoreMenu } from './ticketMoreMenu';
import { changesOf, joined, peopleOf } from './ticketView';

interface TicketDrawerProps {
  ticket: OfficeTicket;
  parts: readonly OfficeTicket[];
  /** As the board shows it. */
  stage: TicketStage;
  company: HqCompany;
  /**
   * Agents beyond the team; they are joined to it to give everyone who can be named in a comment.
   */
  roster: readonly StaffAgent[];
  office: OfficeState;
  byId: FindAgent;
  /** It slides out, and its owner will remove it. */
  leaving: boolean;
  onClose: () => void;
}

/**
 * The ids double as the value of data-tab on the drawer.
 */
type TabId = 'overview' | 'discuss' | 'changes' | 'activity';
const MOST_AVATARS = 4;

/** One ticket over the board or the floor. Its owner makes a new drawer for another ticket. */
export function TicketDrawer({
  ticket,
  parts,
  stage,
  company,
  roster,
  office,
  byId,
  leaving,
  onClose,
}: TicketDrawerProps) {
  const { id, key, title, projectId, parentId } = ticket.ref;
  const drawer = useRef<HTMLElement>(null);
  // These three are not reset when the ticket prop changes, so a drawer used again for another
  // ticket would show it with the old file and comments.
  const [tab, setTab] = useState<TabId>('overview');
  const [file, setFile] = useState<string>();
  // Starts without sentTo, so no line about a sending is shown.
  const [review, setReview] = useState<ReviewState>({ comments: [] });

  useEffect(() => {
    // Must be read before the focus moves into the drawer. When the drawer is removed, the focus
    // goes back to that element, so a keyboard user goes on from where the ticket was opened.
    const before = document.activeElement;
    drawer.current?.focus({ preventScroll: true });
    return () => {
      if (before instanceof HTMLElement) before.focus({ preventScroll: true });
    };
  }, []);
  // While the drawer slides out it no longer counts as shown, though it is still mounted.
  useFullScreenKeys(drawer, { isShown: !leaving, onEscape: onClose });

  // Undefined when the company has no grant for the project; the header then leaves the project
  // name out.
  const grant = company.grants.find((one) => one.projectId === projectId);
  // The memos here keep the same arrays while their inputs stay the same, so the tabs do not get
  // new lists on each render of the drawer.
  const people = useMemo(() => peopleOf(ticket, parts, grant, byId), [ticket, parts, grant, byId]);
  const { team, involved, lead } = people;
  // Two lists with the team in front: this one adds the whole roster, the next those involved in
  // the ticket. The changes tab gets the first as the people to choose from and the second as its
  // suggestions.
  const everyone = useMemo(() => joined(team, roster), [team, roster]);
  const reviewers = useMemo(() => joined(team, involved), [team, involved]);
  const changes = useMemo(() => changesOf(ticket, parts), [ticket, parts]);
  const messages = office.messages.filter(({ ticketId }) => ticketId === id).length;
  // Running brings the stop button, which cancels the parent when the ticket is a part, and so the
  // whole ticket. Over brings the menu, but not for a part.
  const { running, over } = ticketRunState(ticket, parts);
  // The header shows two names and counts the rest, with four pictures at most: five people give
  // four pictures, two names and "+3". The tooltip has all the names.
  const names = involved.map(({ name }) => name);
  // A tab without a count is treated as zero when its badge is made.
  const tabs: { id: TabId; title: string; count?: number }[] = [
    { id: 'overview', title: 'Overview' },
    { id: 'discuss', title: 'Discuss', count: messages },
    { id: 'changes', title: 'Changes', count: changes.files.length },
    { id: 'activity', title: 'Activity' },
  ];
  // Called without a path, or with undefined, it stays with the file shown last. If there was
  // none, the changes tab falls back to its first file.
  function showChanges(path = file) {
    setFile(path);
    setTab('changes');
  }

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: Escape and "Close" do the same */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: Escape and "Close" do the same */}
      <div className="ticket-scrim" data-leaving={leaving || undefined} onClick={onClose} />
      <section
        ref={drawer}
        className="float ticket-drawer"
        role="dialog"
        aria-modal="true"
        aria-label={`${key} ${title}`}
        tabIndex={-1}
        data-tab={tab}
        data-leaving={leaving || undefined}
      >
        <header>
          <div className="ticket-crumb label">
            <span className="cut">
              {key}
              {grant && ` · ${grant.name}`}
            </span>
            {ticket.detail.urgent && <Chip tone="warn">Urgent</Chip>}
            <span className="ticket-crumb-end">
              {running && (
                <StopButton
                  what={parentId ? 'this ticket (every part)' : 'this ticket'}
                  onStop={() => hqActions.cancelTicket(parentId ?? id)}
                />
              )}
              {over && !parentId && (
                <IconButton
                  small
                  icon="more"
                  label="More"
                  onClick={() => void showTicketMoreMenu(ticket, onClose)}
                />
              )}
              <IconButton small icon="close" label="Close" onClick={onClose} />
            </span>
          </div>
          <h2 dir="auto">{title}</h2>
          <div className="ticket-meta label">
            <StageChip stage={stage} />
            {involved.length > 0 && (
              <>
                <span className="avatars">
                  {involved.slice(0, MOST_AVATARS).map((agent) => (
                    <MiniAvatar key={agent.id} agent={agent} size="sm" />
                  ))}
                </span>
                <span className="cut" title={names.join(', ')}>
                  {names.slice(0, 2).join(', ')}
                  {names.length > 2 && ` +${names.length - 2}`}
                </span>
              </>
            )}
            <span className="ticket-updated">Updated {officeTime(ticket.updatedAt)}</span>
          </div>
          <TicketRoad ticket={ticket} stage={stage} />
          <Tabs
            label="Ticket"
            selected={tab}
            onSelect={(next) => setTab(next as TabId)}
            tabs={tabs.map(({ count = 0, ...one }) => ({ ...one, end: <Badge count={count} /> }))}
          />
        </header>
        <div
          className="ticket-body"
          role="tabpanel"
          aria-label={tabs.find((one) => one.id === tab)?.title}
        >
          {tab === 'overview' && (
            <TicketOverview
              {...{ ticket, parts, office, roster, grant, people, changes, byId }}
              onShowChanges={showChanges}
              onDiscuss={() => setTab('discuss')}
            />
          )}
          {tab === 'discuss' && <TicketDiscuss {...{ ticket, lead, office, byId }} />}
          {tab === 'changes' && (
            <TicketChangesTab
              {...{ ticket, parts, changes, grant, review }}
              grants={company.grants}
              people={everyone}
              team={reviewers}
              chosen={file}
              onChoose={setFile}
              onReview={setReview}
            />
          )}
          {tab === 'activity' && <TicketActivity {...{ ticket, byId }} />}
        </div>
      </section>
    </>
  );
}
