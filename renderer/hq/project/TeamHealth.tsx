/*
 * Draws a table with a row for each record that teamHealth gives, and nothing at all when there
 * are none. The counting happens there; this component formats the figures and opens an agent when
 * the name is clicked.
 */
import type { OfficeState, ProjectGrant, StaffAgent } from '@brenvik/shared-types';
import { MiniAvatar } from '../controls/MiniAvatar';
import { hqActions } from '../store/hqActions';
import { teamHealth } from './projectFacts';

interface TeamHealthProps {
  grant: ProjectGrant;
  members: readonly StaffAgent[];
  office: OfficeState;
}

/**
 * The order must match the cells of a row below, since nothing else ties a heading to its figure.
 * The second entry is the tooltip.
 */
const COLUMNS = [
  ['Done', 'Finished / assigned'],
  ['First pass', 'Finished without coming back from review or QA'],
  ['Back', 'Times review or QA sent it back'],
  ['Stuck', 'Times they called for help'],
  ['1:1', 'Notes from one-to-ones'],
] as const;

/** How the work of each developer went. */
export function TeamHealth({ grant, members, office }: TeamHealthProps) {
  // The share of first passes is a fraction: 0.666 is shown as 67%. Undefined becomes a dash,
  // which differs from 0%, where parts were finished but each had come back.
  const records = teamHealth(grant, members, office);
  if (records.length === 0) return null;
  // Shared by the two columns in which any count above zero is a bad sign.
  const warned = (count: number) => (
    <td className="tone" data-tone={count > 0 ? 'warn' : undefined}>
      {count}
    </td>
  );
  return (
    <section className="team-health">
      <h3>Team health</h3>
      <table aria-label="Team health">
        <thead>
          <tr>
            <th scope="col">Developer</th>
            {COLUMNS.map(([label, tip]) => (
              <th key={label} scope="col" title={tip}>
                {label}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {records.map(({ agent, finished, assigned, firstPass, back, stuck, notes }) => (
            <tr key={agent.id}>
              <th scope="row">
                <button type="button" onClick={() => hqActions.selectAgent(agent.id)}>
                  <MiniAvatar agent={agent} size="sm" />
                  <span className="cut">{agent.name}</span>
                </button>
              </th>
              <td>
                {finished}/{assigned}
              </td>
              <td>{firstPass === undefined ? '—' : `${Math.round(firstPass * 100)}%`}</td>
              {warned(back)}
              {warned(stuck)}
              <td>{notes}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  );
}
