/*
 * Shows who is on the team of a stored project or room, and offers the rest of the staff to add. A
 * click on a person only reports the move; the dialog keeps it until Save and passes down a new
 * team, from which both lists are worked out again. Hiring is different, because it goes to the
 * company at once. Only the search text and the waiting state live here.
 */
import {
  DEFAULT_PROCESS,
  type ProjectGrant,
  roomKind,
  type StaffAgent,
} from '@brenvik/shared-types';
import { useState } from 'react';
import { Button } from '../../app/controls/Button';
import { IconButton } from '../../app/controls/IconButton';
import { Row } from '../../app/controls/Row';
import { SearchField } from '../../app/controls/SearchField';
import { MiniAvatar } from '../controls/MiniAvatar';
import { inRoleOrder, roleLabelOf } from './grantForm';
import { joinWithAnd, type RoomPreset } from './presets';

interface GrantTeamProps {
  /**
   * The stored state. Its team can differ from the one shown, which includes unsaved moves.
   */
  grant: ProjectGrant;
  /**
   * Needed to name the project that someone would leave.
   */
  grants: readonly ProjectGrant[];
  /** In the order in which they are shown. */
  team: readonly StaffAgent[];
  /** Everyone but the assistant. */
  staff: readonly StaffAgent[];
  preset: RoomPreset | undefined;
  /**
   * True adds the agent, false takes them off.
   */
  onMove: (agentId: string, isIn: boolean) => void;
  /** Has the company hire a team at once. */
  onHire: () => Promise<void>;
}

export function GrantTeam(props: GrantTeamProps) {
  const { grant, grants, team, staff, preset, onMove, onHire } = props;
  const [search, setSearch] = useState('');
  const [isHiring, setHiring] = useState(false);
  const isRoom = roomKind(grant) === 'space';
  // A room has no fixed roles to fill, and an empty team already has its own line and button, so
  // neither gets the warning.
  const missing = isRoom || team.length === 0 ? [] : missingRoles(team);

  // Compares objects, not ids. The team must therefore hold the very objects of the staff list;
  // with copies, its members would be offered a second time.
  const others = staff.filter((agent) => !team.includes(agent));
  // A blank search becomes an empty text, which every name contains, so everyone is listed.
  const query = search.trim().toLowerCase();
  // Name and role are searched as one text, so typing a role finds all who have it.
  const found = inRoleOrder(others).filter((agent) =>
    `${agent.name} ${roleLabelOf(agent)}`.toLowerCase().includes(query),
  );
  /** The project from which an agent would move here. */
  const elsewhere = ({ homeProject }: StaffAgent) =>
    homeProject === grant.projectId
      ? undefined
      : grants.find(({ projectId }) => projectId === homeProject)?.name;

  // In both lists, the note about another project is missing for people who belong here, have no
  // home project, or have one that is not among the grants. The filter then drops the dot along
  // with it.
  return (
    <>
      <p className="grant-hint">
        The team sits in this room and works only here. Everyone else waits in the lounge and comes
        over when needed.
      </p>
      <div className="grant-people">
        {team.map((agent) => (
          <div key={agent.id} className="row">
            <MiniAvatar agent={agent} size="sm" />
            <span className="row-title">{agent.name}</span>
            <span className="row-note">
              {[roleLabelOf(agent), elsewhere(agent) && `moves here from ${elsewhere(agent)}`]
                .filter(Boolean)
                .join(' · ')}
            </span>
            <IconButton
              icon="close"
              label={`Take ${agent.name} off the team`}
              tip="Take off the team"
              small
              onClick={() => onMove(agent.id, false)}
            />
          </div>
        ))}
        {team.length === 0 && <p>Nobody on the team yet.</p>}
      </div>
      {team.length === 0 && (!isRoom || preset) && (
        <Button
          kind="primary"
          className="grant-hire"
          busy={isHiring && 'Hiring…'}
          onClick={() => {
            // Set before the call, so the button shows the wait from the click on. The dialog
            // closes afterwards if it still shows this project.
            setHiring(true);
            void onHire();
          }}
        >
          {preset && isRoom
            ? `Hire ${joinWithAnd(preset.team.map(({ label }) => label))}`
            : 'Build the team'}
        </Button>
      )}
      {missing.length > 0 && (
        <p className="tone" data-tone="warn">
          Missing: {missing.join(', ')}
        </p>
      )}
      {others.length > 0 && (
        <section className="grant-section">
          <SearchField
            label="Add someone"
            placeholder={`Add someone — ${others.length} in the company`}
            value={search}
            onChange={setSearch}
          />
          <div className="grant-people">
            {found.map((agent) => (
              <Row
                key={agent.id}
                lead={<MiniAvatar agent={agent} size="sm" />}
                title={agent.name}
                note={[roleLabelOf(agent), elsewhere(agent) && `on ${elsewhere(agent)}`]
                  .filter(Boolean)
                  .join(' · ')}
                end="Add"
                onClick={() => onMove(agent.id, true)}
              />
            ))}
            {found.length === 0 && <p className="soft">Nobody matches.</p>}
          </div>
        </section>
      )}
    </>
  );
}

/**
 * Lists the gaps in a fixed order. With reviewers in the default process, a team of one lead and
 * one developer lacks "a second developer for review" and "QA". Without any developer it says only
 * "developers", since the second one matters only once there is a first.
 */
function missingRoles(team: readonly StaffAgent[]): string[] {
  const countOf = (wanted: StaffAgent['position']) =>
    team.filter(({ position }) => position === wanted).length;
  const missing: string[] = [];
  if (countOf('team-lead') === 0) missing.push('team lead');
  if (countOf('developer') === 0) missing.push('developers');
  else if (DEFAULT_PROCESS.reviewers > 0 && countOf('developer') < 2)
    missing.push('a second developer for review');
  if (countOf('qa') === 0) missing.push('QA');
  return missing;
}
