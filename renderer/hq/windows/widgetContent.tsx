/*
 * Fills the frame of a floating window according to its kind. The table at the end maps a kind to
 * a component, which the layer renders with an entry, an index and its box. The component passes
 * these on to HqWidget and reads its content from the store itself. Agents and projects are looked
 * up by the id in the entry on every render, so a window can outlive what it shows and then holds
 * a short note.
 */
import { isSpaceRoom } from '@brenvik/shared-types';
import type { FunctionComponent } from 'react';
import { Chip } from '../../app/controls/Chip';
import { IconButton } from '../../app/controls/IconButton';
import { tildePath } from '../../app/format';
import { loadOnUse } from '../../app/loadOnUse';
import { useHomeFolder } from '../../app/useHomeFolder';
import { TicketListWidget } from '../board/TicketListWidget';
import { AgentPortrait } from '../controls/AgentPortrait';
import { statusKindOf } from '../controls/agentStatusKind';
import { EmptyNote } from '../controls/EmptyNote';
import { figureLook } from '../people/agentLook';
import { ProjectPane } from '../project/ProjectPane';
import { roomColor } from '../settings/finishes';
import { hqActions } from '../store/hqActions';
import { finishedTickets, scopeLabels } from '../store/stages';
import { useHqField } from '../store/useHq';
import type { HqWindowKind } from '../store/windows';
import { HqWidget, type HqWindowProps } from './HqWidget';

/** These are fetched when their window is first opened. */
const AgentPane = loadOnUse(async () => (await import('../person/AgentPane')).AgentPane);
const TeamChannel = loadOnUse(async () => (await import('../talk/TeamChannel')).TeamChannel);
const InboxView = loadOnUse(async () => (await import('../inbox/InboxView')).InboxView);

const useCompany = () => useHqField((hq) => hq.company);
const useRoster = () => useHqField((hq) => hq.roster);
const useOffice = () => useHqField((hq) => hq.office);
/**
 * Returns the very object that the store holds, not a copy. ProjectWindow relies on that when it
 * searches the list of grants with indexOf.
 */
const useGrant = (projectId: string | undefined) =>
  useHqField((hq) => hq.company.grants.find((grant) => grant.projectId === projectId));

function AgentWindow(props: HqWindowProps) {
  // The entry's key goes down as windowKey, because React keeps a prop called key for itself and
  // does not hand it to the component.
  const { key, agentId, tabRequest } = props.entry;
  const company = useCompany();
  const roster = useRoster();
  const office = useOffice();
  const agent = roster.find(({ id }) => id === agentId);
  // All hooks have run by this point. A return placed above one of them would change the number of
  // hooks between renders, which React does not allow.
  if (!agent) {
    return (
      <HqWidget {...props} title="Agent">
        <EmptyNote>They are no longer in the company.</EmptyNote>
      </HqWidget>
    );
  }
  const face = (
    <span className="hq-widget-face" data-status={statusKindOf(office.agents[agent.id])}>
      <AgentPortrait appearance={figureLook(agent)} hue={agent.hue} alt={agent.name} />
    </span>
  );
  return (
    <HqWidget {...props} title={agent.name} subtitle={agent.role} lead={face}>
      <AgentPane
        windowKey={key}
        isOnTop={props.isOnTop}
        tabRequest={tabRequest}
        {...{ agent, office, roster, company }}
      />
    </HqWidget>
  );
}

function ProjectWindow(props: HqWindowProps) {
  const { key, projectId } = props.entry;
  const grant = useGrant(projectId);
  const grants = useCompany().grants;
  const roster = useRoster();
  const office = useOffice();
  const home = useHomeFolder();
  const { name = 'Project', path } = grant ?? {};
  // The place is the rank by grantedAt, oldest first, so a newer grant does not change the colour
  // of the older ones. With grants made at 30, 10 and 20, the last of them gets place 1. toSorted
  // makes a new array, since sort would reorder the one in the store.
  const place = grant
    ? grants.toSorted((a, b) => a.grantedAt - b.grantedAt).indexOf(grant)
    : undefined;
  const color = place === undefined ? undefined : roomColor(place);
  // Spreading the name splits it into code points, so an emoji at the start is not cut in half.
  // The default name covers only a missing grant; an empty name gives no letter and falls back to
  // "P".
  const letter = (
    <span aria-hidden className="hq-widget-room" style={{ background: color }}>
      {[...name].slice(0, 1).join('').toUpperCase() || 'P'}
    </span>
  );
  const settings = grant && (
    <>
      <Chip title="What agents may do in this project">
        {scopeLabels(isSpaceRoom(grant))[grant.scope]}
      </Chip>
      <IconButton
        icon="gear"
        label={`${name} settings`}
        tip="Team & settings"
        small
        onClick={() => hqActions.openGrant(grant.projectId)}
      />
    </>
  );
  return (
    <HqWidget
      {...props}
      title={name}
      subtitle={path && tildePath(path, home)}
      subtitleTip={path}
      lead={letter}
      badge={settings}
    >
      {grant ? (
        <ProjectPane windowKey={key} {...{ grant, roster, office }} />
      ) : (
        <EmptyNote>This project is no longer granted.</EmptyNote>
      )}
    </HqWidget>
  );
}

function WorkWindow(props: HqWindowProps) {
  const { projectId, focusTicket } = props.entry;
  const grant = useGrant(projectId);
  const roster = useRoster();
  const tickets = useHqField((hq) => hq.office.tickets);
  // The same ids decide whether the button is there, choose the noun and go to offerClear, so the
  // offer covers just the tickets that were counted.
  const finished = finishedTickets(tickets, projectId).map(({ ref }) => ref.id);
  const noun = finished.length === 1 ? 'finished ticket' : 'finished tickets';
  return (
    <HqWidget
      {...props}
      title="Board"
      subtitle={grant?.name ?? 'All projects'}
      badge={
        finished.length > 0 && (
          <ClearButton
            label="Clear finished tickets"
            onClick={() => hqActions.offerClear('tickets', finished, noun)}
          />
        )
      }
    >
      <TicketListWidget {...{ tickets, roster, projectId, focusTicket }} />
    </HqWidget>
  );
}

function ChannelWindow(props: HqWindowProps) {
  const { grants } = useCompany();
  const roster = useRoster();
  const messages = useHqField((hq) => hq.office.messages);
  return (
    <HqWidget
      {...props}
      title="Team chat"
      subtitle="Everyone on the team · @name to ask one person"
    >
      <TeamChannel isOnTop={props.isOnTop} {...{ roster, messages, grants }} />
    </HqWidget>
  );
}

function InboxWindow(props: HqWindowProps) {
  const company = useCompany();
  const roster = useRoster();
  const office = useOffice();
  const decisions = useHqField((hq) => hq.decisions);
  // Starts from the inbox, so a decision about an item that is no longer there does not count. An
  // item answered with "changes" stays out too. If a is decided, b has "changes" and c has no
  // decision, only a can be cleared and the noun is "decided item".
  const decided = office.inbox
    .map(({ id }) => id)
    .filter((id) => decisions[id] && decisions[id] !== 'changes');
  const noun = decided.length === 1 ? 'decided item' : 'decided items';
  return (
    <HqWidget
      {...props}
      title="Inbox"
      subtitle="Everything that came to you, decided or not"
      badge={
        decided.length > 0 && (
          <ClearButton
            label="Clear decided items"
            onClick={() => hqActions.offerClear('inbox', decided, noun)}
          />
        )
      }
    >
      <InboxView {...{ company, roster, office, decisions }} />
    </HqWidget>
  );
}

/**
 * The spread supplies the label and the click. Both users render it only when there is something
 * to clear.
 */
const ClearButton = (props: { label: string; onClick: () => void }) => (
  <IconButton icon="trash" small {...props} />
);

/** What each kind of window shows. */
export const widgetContent: Readonly<Record<HqWindowKind, FunctionComponent<HqWindowProps>>> = {
  agent: AgentWindow,
  project: ProjectWindow,
  work: WorkWindow,
  channel: ChannelWindow,
  inbox: InboxWindow,
};
