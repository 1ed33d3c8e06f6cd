/*
 * Builds the sidebar as one flat array of keyed lines, headings included, and hands it to a single
 * list. The company and its roster come from the store, while the grouping and the picked people
 * are state of the rail. From the roster follow the people, their groups and the order used for
 * picking, so a click is judged by the same groups that are drawn. Clicks also bubble to the
 * wrapper, which puts the list away where it covers what a row has opened.
 */
import type { ProjectGrant, StaffAgent } from '@brenvik/shared-types';
import { isSpaceRoom } from '@brenvik/shared-types';
import { type MouseEvent, type ReactNode, useMemo, useState } from 'react';
import { dispatchAppCommand } from '../../app/commandBus';
import { isCompactLayout } from '../../app/compactLayout';
import { Badge } from '../../app/controls/Badge';
import { Dot } from '../../app/controls/Dot';
import { Group } from '../../app/controls/Group';
import { Icon } from '../../app/controls/Icon';
import { IconButton } from '../../app/controls/IconButton';
import { List } from '../../app/controls/List';
import { Row } from '../../app/controls/Row';
import { Segmented } from '../../app/controls/Segmented';
import { useWindowKeys } from '../../app/pageKeys';
import { isWorking } from '../status/agentStatus';
import { hqActions } from '../store/hqActions';
import { scopeLabels } from '../store/stages';
import { useHqField } from '../store/useHq';
import {
  askToRemoveProject,
  showAgentMenu,
  showAgentsMenu,
  showProjectMenu,
  showRoom,
} from './contextMenus';
import { HqRailAgentRow } from './HqRailAgentRow';
import {
  departmentsOf,
  loadRailGrouping,
  type RailGrouping,
  railGroups,
  railOrder,
  saveRailGrouping,
} from './railGroups';
import { NOBODY, pickPerson } from './railPicks';
import { scopeWords } from './railWords';
import './HqRail.css';

interface Line {
  readonly key: string;
  readonly content: ReactNode;
  readonly isHeading?: boolean;
}

/** The list of the company: what came to the user, its rooms and its people. */
export function HqRail() {
  const company = useHqField((hq) => hq.company);
  const roster = useHqField((hq) => hq.roster);
  const panel = useHqField((hq) => hq.panel);
  const selectedAgent = useHqField((hq) => hq.selectedAgent);
  // The loader is passed, not called, so the stored choice is read for the first render and not
  // again on later ones.
  const [grouping, setGrouping] = useState(loadRailGrouping);
  const [picks, setPicks] = useState(NOBODY);
  // The key is listened for only while somebody is picked. At other times Escape is left to the
  // rest of the app.
  useWindowKeys(({ key }) => key === 'Escape' && setPicks(NOBODY), {
    enabled: picks.ids.length > 0,
  });

  // The assistant has a line of its own further down. Left out here, it can be neither grouped nor
  // picked, and a company with nobody else still counts as empty.
  const people = useMemo(() => roster.filter(({ position }) => position !== 'assistant'), [roster]);
  const groups = useMemo(() => railGroups(company, people, grouping), [company, people, grouping]);
  const order = useMemo(() => railOrder(groups), [groups]);
  // `selectedAgent` alone does not say that somebody is open, so it counts only while the agent
  // panel shows.
  const opened = panel === 'agent' && selectedAgent ? selectedAgent : undefined;

  // The state redraws the rail now. The saved copy is for the next mount, because the state is
  // lost when the rail is hidden.
  function group(by: RailGrouping) {
    setGrouping(by);
    saveRailGrouping(by);
  }
  // The menu for several people needs at least two picks, and the clicked person must be one of
  // them. With Lena and Taro picked, a right click on Lena opens it for both, while one on Noor
  // drops the picks and opens the menu of Noor alone. Picks are looked up in `people`, so somebody
  // who has left the roster no longer counts.
  function openMenu(agent: StaffAgent) {
    const agents = people.filter(({ id }) => picks.ids.includes(id));
    if (agents.length > 1 && agents.includes(agent)) {
      const departments = departmentsOf(company);
      void showAgentsMenu({
        ...{ agents, departments, grants: company.grants },
        // The picks stay marked while the menu is open and are dropped when it reports that it is
        // done.
        onDone: () => setPicks(NOBODY),
      });
    } else {
      setPicks(NOBODY);
      void showAgentMenu(agent);
    }
  }
  const hire = () => hqActions.openWizard(true);

  // Keys must differ across the whole list, so each kind of line has its own prefix: `room` and a
  // project id, `assistant` and an agent id, a dash for headings.
  const lines: Line[] = [
    { key: 'inbox', content: <InboxRow /> },
    { key: 'channel', content: <ChannelRow /> },
    {
      key: '- rooms',
      isHeading: true,
      content: <Group title="Rooms" end={company.grants.length + 1} />,
    },
    {
      key: 'lounge',
      content: (
        <Row
          lead={<Icon name="cup" />}
          title="Lounge"
          onClick={() => hqActions.focusRoom('lounge')}
        />
      ),
    },
    ...company.grants.map((grant) => ({
      key: `room ${grant.projectId}`,
      content: <RoomRow grant={grant} />,
    })),
    {
      key: 'add',
      content: (
        <Row
          className="soft"
          lead={<Icon name="plus" />}
          title="Add a project or room"
          onClick={() => hqActions.openGrant()}
        />
      ),
    },
  ];
  // Without an assistant the loop adds neither heading nor row.
  for (const agent of roster.filter(({ position }) => position === 'assistant'))
    lines.push(
      { key: '- assistant', isHeading: true, content: <Group title="Assistant" /> },
      { key: `assistant ${agent.id}`, content: <HqRailAgentRow agent={agent} /> },
    );
  // With nobody to group, a single row for hiring takes the place of the heading and its switch.
  lines.push(
    people.length === 0
      ? {
          key: 'hire',
          content: <Row lead={<Icon name="hire" />} title="Hire someone" onClick={hire} />,
        }
      : {
          key: '- people',
          isHeading: true,
          content: (
            <Group
              title={<span className="hq-rail-heading">People</span>}
              end={
                <span className="hq-rail-people">
                  <Segmented
                    label="Group people by"
                    value={grouping}
                    onChange={group}
                    options={[
                      { value: 'department', label: 'Department' },
                      { value: 'project', label: 'Project' },
                    ]}
                  />
                  <IconButton small icon="hire" label="Hire someone" onClick={hire} />
                </span>
              }
            />
          ),
        },
  );
  for (const { key, label, members } of groups) {
    lines.push({
      key: `- ${key}`,
      isHeading: true,
      content: <Group title={label} end={members.length} />,
    });
    // The group is part of the key, so a person who is a member of two groups still has two
    // distinct lines: `a kai` and `b kai` for the groups `a` and `b`.
    for (const agent of members)
      lines.push({
        key: `${key} ${agent.id}`,
        content: (
          <HqRailAgentRow
            agent={agent}
            picked={picks.ids.includes(agent.id)}
            onPick={({ id }, click) => {
              // The answer in `handled` goes back to the row, which opens the person only when it
              // is false.
              const next = pickPerson(picks, id, click, order, opened);
              setPicks(next.picks);
              return next.handled;
            }}
            onMenu={openMenu}
          />
        ),
      });
  }

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: a key on a row is a click, too
    // biome-ignore lint/a11y/noStaticElementInteractions: the rows are the buttons
    <div className="hq-rail" onClick={leaveDrawer}>
      <List
        label="Company"
        items={lines}
        keyOf={({ key }) => key}
        isHeading={({ isHeading = false }) => isHeading}
        row={({ content }) => content}
      />
    </div>
  );
}

/** On a small screen and in a narrow window, the list lies over what its rows open. */
function leaveDrawer({ target }: MouseEvent): void {
  // The target may be an icon or a text inside a row, so the search goes upwards. A click outside
  // the rows leaves the sidebar as it is.
  if (!(target instanceof Element && target.closest('.row'))) return;
  const alone = target.closest('.hq-screen-rail');
  // The stylesheet decides when the lone sidebar floats, and reading the computed position spares
  // a second copy of that condition here. The command is a toggle, but a row can be clicked only
  // while the list is shown, so here it hides the list.
  const liesOver = alone !== null && getComputedStyle(alone).position === 'absolute';
  if (isCompactLayout() || liesOver) dispatchAppCommand('sidebar.toggle');
}

function InboxRow() {
  const pending = useHqField((hq) => hq.pendingInbox);
  const isOpen = useHqField((hq) => hq.panel === 'inbox');
  return (
    <Row
      lead={<Icon name="inbox" />}
      title="Inbox"
      end={pending > 0 && <Badge count={pending} waiting />}
      current={isOpen}
      onClick={() => hqActions.setPanel('inbox')}
    />
  );
}

function ChannelRow() {
  const name = useHqField((hq) => hq.crew.name);
  // The feed appears beside the floor, so the flag alone does not mark the row while another stage
  // is shown.
  const isOpen = useHqField((hq) => hq.feed && hq.stage === 'floor');
  return (
    <Row
      lead={<Icon name="hash" />}
      title={name}
      current={isOpen}
      onClick={() => hqActions.setPanel('channel')}
    />
  );
}

function RoomRow({ grant }: { grant: ProjectGrant }) {
  const { projectId, name, purpose, scope, team } = grant;
  const isSpace = isSpaceRoom(grant);
  const isChosen = useHqField((hq) => hq.selectedProject === projectId);
  // One person at work here is enough for the live dot. The project of their current state counts,
  // not the team, so somebody from outside the team can light it too.
  const isBusy = useHqField((hq) =>
    Object.values(hq.office.agents).some((view) => view.projectId === projectId && isWorking(view)),
  );
  // For a space the tip puts the purpose before these words, or "Space" when the purpose is empty.
  const rights = `${scopeLabels(isSpace)[scope]} · team of ${team.length}`;
  return (
    <Row
      className="hq-rail-room"
      lead={<Icon name={isSpace ? 'building' : 'folder'} />}
      title={
        <>
          {name}
          {isBusy && <Dot tone="success" live label="At work" />}
        </>
      }
      end={<span data-strong={scope === 'run' || undefined}>{scopeWords(grant)}</span>}
      tip={isSpace ? `${purpose || 'Space'} · ${rights}` : rights}
      current={isChosen}
      onClick={() => showRoom(projectId)}
      onContextMenu={(event) => {
        event.preventDefault();
        void showProjectMenu(grant);
      }}
      tools={
        <IconButton
          small
          icon="close"
          label={`Remove ${name} from the company`}
          tip="Remove from the company"
          onClick={() => void askToRemoveProject(grant)}
        />
      }
    />
  );
}
