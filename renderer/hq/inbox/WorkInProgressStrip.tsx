/*
 * Shows the unfinished tickets as a row of chips, with a button for each column that has any. The
 * tickets are filtered and sorted once per change of the ticket list, then grouped into columns
 * for the counts and the filter. Each chip gets its owner, project name and age from the strip,
 * and a click on it opens a peek at the ticket. The only state is the chosen column; all else
 * follows from the props.
 */
import type { HqCompany, OfficeState, OfficeTicket, StaffAgent } from '@brenvik/shared-types';
import { useMemo, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Dot } from '../../app/controls/Dot';
import { EmptyNote } from '../controls/EmptyNote';
import { MiniAvatar } from '../controls/MiniAvatar';
import { hqActions } from '../store/hqActions';
import {
  ageLabel,
  type BoardColumnId,
  FINISHED_STAGES,
  PLUS_ICON,
  TICKET_STAGE_LABELS,
  withoutSplitParents,
} from '../store/stages';
import { AGENT_WORKING_PHASES, ticketOwner, WORK_STRIP_COLUMNS } from '../store/waiting';
import './WorkInProgressStrip.css';

interface WorkInProgressStripProps {
  company: HqCompany;
  roster: readonly StaffAgent[];
  office: OfficeState;
  /**
   * The point in time from which ages are counted, in the same unit as updatedAt.
   */
  cursor: number;
  selectedProject: string | null;
}

/** Every piece of work in flight, the last one that moved first. */
export function WorkInProgressStrip(props: WorkInProgressStripProps) {
  const { company, roster, office, cursor, selectedProject } = props;
  const { grants } = company;
  // Only the id is kept, not the column with its units, so the chips shown are taken from the
  // current tickets on each render.
  const [filter, setFilter] = useState<BoardColumnId>();
  const units = useMemo(() => unitsInFlight(office.tickets), [office.tickets]);
  // A column without tickets gets no button. The counts come from the same units as the chips, so
  // the two agree.
  const columns = WORK_STRIP_COLUMNS.map((column) => ({
    ...column,
    units: units.filter(({ stage }) => column.stages.includes(stage)),
  })).filter((column) => column.units.length > 0);
  // The filter applies again when its column comes back.
  const chosen = columns.find(({ id }) => id === filter);
  // The selected project counts only if the company has a grant for it. Otherwise the first grant
  // is used, and without any grant there is no button for a new ticket.
  const project =
    grants.find(({ projectId }) => projectId === selectedProject)?.projectId ??
    grants[0]?.projectId;

  return (
    <section className="float work-strip" aria-label="Work in progress">
      <div className="work-strip-head">
        <Button small kind="quiet" aria-pressed={!chosen} onClick={() => setFilter(undefined)}>
          In flight {units.length}
        </Button>
        {columns.map(({ id, label, units: { length } }) => (
          <Button
            key={id}
            small
            kind="quiet"
            aria-pressed={id === chosen?.id}
            onClick={() => setFilter(id === chosen?.id ? undefined : id)}
          >
            <Dot color={`var(--stage-${id})`} />
            {label} {length}
          </Button>
        ))}
        {project && (
          <Button small icon={PLUS_ICON} onClick={() => hqActions.openTicket(project)}>
            New ticket
          </Button>
        )}
      </div>
      {units.length === 0 ? (
        <EmptyNote>Nothing in flight. A new ticket goes to the product manager first.</EmptyNote>
      ) : (
        <ul
          onWheel={({ currentTarget, deltaX, deltaY }) => {
            // Turns an ordinary mouse wheel into a sideways scroll: a deltaY of 40 with a deltaX
            // of 5 moves the list by 40. A mainly sideways gesture is left to the browser, which
            // already scrolls that way.
            if (Math.abs(deltaY) > Math.abs(deltaX)) currentTarget.scrollLeft += deltaY;
          }}
        >
          {(chosen?.units ?? units).map((unit) => (
            <li key={unit.ref.id}>
              <WorkChip
                unit={unit}
                owner={roster.find(({ id }) => id === ticketOwner(unit))}
                office={office}
                projectName={
                  grants.length > 1
                    ? grants.find(({ projectId }) => projectId === unit.ref.projectId)?.name
                    : undefined
                }
                age={ageLabel(cursor - unit.updatedAt)}
              />
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}

/**
 * A number so that the sort can subtract it. A ticket awaiting approval goes first even if it last
 * moved long ago; where both are 1 or both are 0, the difference is 0 and the later updatedAt
 * decides. The sort works in place, but on the new array from filter, so the tickets in the store
 * keep their order.
 */
const waitsForUser = ({ stage }: OfficeTicket) => (stage === 'awaiting-approval' ? 1 : 0);
/** A split ticket is represented by its parts. */
const unitsInFlight = (tickets: readonly OfficeTicket[]) =>
  withoutSplitParents(tickets)
    .filter(({ stage }) => !FINISHED_STAGES.has(stage))
    .sort((a, b) => waitsForUser(b) - waitsForUser(a) || b.updatedAt - a.updatedAt);

interface WorkChipProps {
  unit: OfficeTicket;
  /**
   * Undefined when the ticket has no owner or the roster does not know them. The chip then has no
   * face.
   */
  owner: StaffAgent | undefined;
  office: OfficeState;
  projectName: string | undefined;
  age: string;
}

/**
 * One ticket as a button. Its look depends on the stage: a ticket awaiting approval is marked as
 * the user's own, and the dot takes the colour of the column that holds the stage.
 */
function WorkChip({ unit, owner, office, projectName, age }: WorkChipProps) {
  const { ref, stage } = unit;
  // The phase comes from the live office state, not from the roster, and is undefined for an agent
  // without an entry there. The working mark is then left off, as React omits an attribute whose
  // value is undefined.
  const phase = owner && office.agents[owner.id]?.phase;
  const column = WORK_STRIP_COLUMNS.find(({ stages }) => stages.includes(stage));
  return (
    <button
      type="button"
      className={stage === 'awaiting-approval' ? 'card card-you work-chip' : 'card work-chip'}
      title={`${ref.key} · ${ref.title}`}
      onClick={() => hqActions.peekTicket(ref.id)}
    >
      <span className="work-chip-head">
        <span className="label">{ref.key}</span>
        <span className="cut">{ref.title}</span>
      </span>
      <span className="work-chip-foot">
        <Dot color={`var(--stage-${column?.id ?? 'todo'})`} />
        {TICKET_STAGE_LABELS[stage]}
        {owner && (
          <span
            className="work-chip-face"
            data-working={(phase && AGENT_WORKING_PHASES.has(phase)) || undefined}
          >
            <MiniAvatar agent={owner} size="sm" />
          </span>
        )}
        <span className="cut">
          {ownerName(unit, owner)}
          {projectName && ` · ${projectName}`}
        </span>
        <span className="work-chip-age" title="Since it last moved">
          {age}
        </span>
      </span>
    </button>
  );
}

/**
 * The stage is asked before the owner: a ticket awaiting approval says "You" even if an agent owns
 * it, and the first two stages name the product manager.
 */
function ownerName({ stage }: OfficeTicket, owner: StaffAgent | undefined): string {
  if (stage === 'awaiting-approval') return 'You';
  if (stage === 'intake' || stage === 'planning') return 'Product manager';
  // Only the part before the first space, so "Mia Example" becomes "Mia".
  return owner?.name.split(' ', 1)[0] ?? 'Unassigned';
}
