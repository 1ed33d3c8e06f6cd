/*
 * Shows one project in two tabs: how it stands, and who works there. ProjectPane works out the
 * people, because the Team tab's count is visible from both tabs, and hands each tab what it
 * needs. The figures come from projectFacts and are worked out again on each render. The panes
 * hold no project data of their own: clicks go to hqActions, which changes the store or opens
 * another view.
 */
import {
  isSpaceRoom,
  type OfficeState,
  type ProjectGrant,
  type StaffAgent,
} from '@brenvik/shared-types';
import { Button } from '../../app/controls/Button';
import { Progress } from '../../app/controls/Progress';
import { Row } from '../../app/controls/Row';
import { EmptyNote } from '../controls/EmptyNote';
import { MiniAvatar } from '../controls/MiniAvatar';
import { PaneTabs } from '../controls/PaneTabs';
import { useDefaultBranch } from '../grants/useBranches';
import { hqActions } from '../store/hqActions';
import { AGENT_PHASE_LABELS } from '../store/labels';
import { useWindowTab } from '../windows/useWindowTab';
import { projectFacts, projectPeople, startBranches } from './projectFacts';
import { SendWorkBox } from './SendWorkBox';
import { TeamHealth } from './TeamHealth';
import './ProjectPane.css';

interface ProjectPaneProps {
  windowKey: string;
  grant: ProjectGrant;
  roster: readonly StaffAgent[];
  office: OfficeState;
}

/** How a project stands and who works there. */
export function ProjectPane({ windowKey, grant, roster, office }: ProjectPaneProps) {
  const [tab, setTab] = useWindowTab(windowKey, 'overview');
  const { members, visitors } = projectPeople(grant, roster, office);
  // Any stored tab other than "team" shows the overview, so an unknown value cannot leave the pane
  // empty.
  const isTeam = tab === 'team';
  return (
    <div className="project-pane">
      <PaneTabs
        label={grant.name}
        selected={isTeam ? 'team' : 'overview'}
        onChange={setTab}
        tabs={[
          { id: 'overview', label: 'Overview' },
          { id: 'team', label: 'Team', count: members.length + visitors.length },
        ]}
      />
      {isTeam ? (
        <Team {...{ grant, members, visitors, office }} />
      ) : (
        <Overview {...{ grant, roster, office }} />
      )}
    </div>
  );
}

/**
 * Caps the faces, not the number above them: with seven people at work the tile says 7 and shows
 * at most five faces.
 */
const MOST_FACES = 5;
const dollars = (usd: number) => `$${usd.toFixed(2)}`;

type OverviewProps = Pick<ProjectPaneProps, 'grant' | 'roster' | 'office'>;

function Overview({ grant, roster, office }: OverviewProps) {
  // A missing budget becomes 0, and 0 means that there is no limit.
  const { projectId, name, path, scope, budgetUsdPerDay: limit = 0 } = grant;
  // The hook sits inside the call's arguments, so this line has to stay unconditional and run on
  // each render.
  const branches = startBranches(grant, useDefaultBranch(path));
  // The start of the day is the lower bound for "Spent today". Usage before it does not count.
  const facts = projectFacts(grant, office, hqActions.todayStart());
  // The cut comes before the lookup. Somebody who is not in the roster is left out, and no one
  // further down the list takes the place.
  const faces = facts.working.slice(0, MOST_FACES).flatMap(({ id }) => {
    const agent = roster.find((other) => other.id === id);
    return agent ? <MiniAvatar key={id} agent={agent} size="sm" alone /> : [];
  });
  // Without the check for a limit, a project that has none would count as spent at once, since 0
  // >= 0. Reaching the limit exactly is enough: $5.00 of $5.00 turns the tile to danger. The bar
  // below is drawn under the same condition, which also keeps its division from having 0 as the
  // divisor.
  const isSpent = limit > 0 && facts.spentUsd >= limit;
  return (
    <div className="project-overview">
      {scope === 'read' ? (
        <EmptyNote>
          Read-only: the team may look at {name} and report, but takes no work here. Raise its
          access in settings to give it some.
        </EmptyNote>
      ) : (
        <SendWorkBox {...{ grant, roster, office }} />
      )}
      <div className="project-tiles">
        <div className="project-tile">
          <span className="label">Working now</span>
          <b>{facts.working.length}</b>
          <span>{facts.working.length > 0 ? faces : 'Nobody'}</span>
        </div>
        <button
          type="button"
          className="project-tile"
          data-tone={isSpent ? 'danger' : undefined}
          title="Change the daily spending limit"
          onClick={() => hqActions.openGrant(projectId, 'budget')}
        >
          <span className="label">Spent today</span>
          <b>{dollars(facts.spentUsd)}</b>
          <span>
            {limit > 0
              ? isSpent
                ? `limit of ${dollars(limit)} a day reached`
                : `of ${dollars(limit)} a day`
              : 'No daily limit'}
          </span>
          {limit > 0 && (
            <Progress
              label="Of the daily limit"
              value={facts.spentUsd / limit}
              tone={isSpent ? 'danger' : undefined}
            />
          )}
        </button>
        <button
          type="button"
          className="project-tile"
          onClick={() => hqActions.showBoard(projectId)}
        >
          <span className="label">Tickets in flight</span>
          <b>{facts.inFlight}</b>
          <span>Open the board →</span>
        </button>
        <button
          type="button"
          className="project-tile"
          data-waiting={facts.waiting > 0 || undefined}
          onClick={() => hqActions.setPanel('inbox')}
        >
          <span className="label">Waiting on you</span>
          <b>{facts.waiting}</b>
          <span>{facts.waiting > 0 ? 'Open the inbox →' : 'Nothing'}</span>
        </button>
      </div>
      {!isSpaceRoom(grant) && (
        <p className="soft">Starts from {branches.join(', ') || 'its main branch'}</p>
      )}
    </div>
  );
}

/**
 * Members and visitors stay apart because visitors get a prefix in their row and have no part in
 * the health table.
 */
interface TeamProps extends Pick<ProjectPaneProps, 'grant' | 'office'> {
  members: readonly StaffAgent[];
  visitors: readonly StaffAgent[];
}

/**
 * Lists the members, then the visitors. The note about an empty team looks at members alone, so it
 * can stand above a list of visitors.
 */
function Team({ grant, members, visitors, office }: TeamProps) {
  // The second parameter is joined to the phase label, giving for example "From the lounge · " and
  // then the label. The lists below therefore call this through an arrow function: handed straight
  // to map, it would get the index as its prefix. An agent without a view in the office is shown
  // as idle.
  const person = (agent: StaffAgent, from = '') => (
    <Row
      key={agent.id}
      lead={<MiniAvatar agent={agent} size="sm" />}
      title={agent.name}
      end={from + AGENT_PHASE_LABELS[office.agents[agent.id]?.phase ?? 'idle']}
      onClick={() => hqActions.selectAgent(agent.id)}
    />
  );
  return (
    <div className="project-team">
      {members.length === 0 && (
        <EmptyNote>
          Nobody works only on {grant.name} yet. Hire someone for it, or send company staff from the
          lounge for a piece of work.
        </EmptyNote>
      )}
      <div>
        {members.map((agent) => person(agent))}
        {visitors.map((agent) => person(agent, 'From the lounge · '))}
      </div>
      <TeamHealth grant={grant} members={members} office={office} />
      <div className="actions">
        <Button onClick={() => hqActions.openGrant(grant.projectId)}>Choose the team</Button>
        <Button kind="primary" onClick={() => hqActions.openWizard(true)}>
          Hire someone
        </Button>
      </div>
    </div>
  );
}
