/*
 * Sorts the people of the rail into labelled groups, by department or by project, and remembers
 * which of the two the user chose. `railGroups` picks the way and drops groups without members.
 * `railOrder` then flattens the groups into the order on screen, which `pickPerson` needs for its
 * ranges.
 */
import { type HqCompany, STARTER_DEPARTMENTS, type StaffAgent } from '@brenvik/shared-types';
import { readStorage, writeStorage } from '../../app/storage';

const GROUPING_KEY = 'brenvik.hq.railGrouping';
export type RailGrouping = 'project' | 'department';

/**
 * A missing or unknown stored value falls back to departments.
 */
export const loadRailGrouping = (): RailGrouping =>
  readStorage(GROUPING_KEY) === 'project' ? 'project' : 'department';
export const saveRailGrouping = (grouping: RailGrouping) => writeStorage(GROUPING_KEY, grouping);

interface RailGroup {
  readonly key: string;
  readonly label: string;
  readonly members: readonly StaffAgent[];
}
type Company = Pick<HqCompany, 'departments' | 'grants'>;

/**
 * Finds a label for a department that the company does not list: the starter name if there is one,
 * else the id with a capital, so `x-ray` becomes `X-ray`.
 */
const named = (id: string) =>
  STARTER_DEPARTMENTS.find((department) => department.id === id) ?? {
    id,
    name: id.charAt(0).toUpperCase() + id.slice(1),
  };

/** The departments of the company. A new one has those of every company. */
export const departmentsOf = ({ departments }: Pick<HqCompany, 'departments'>) =>
  departments.length > 0 ? departments : STARTER_DEPARTMENTS;

/** The people of the list, by department or by project. Whoever is on two teams stands in both. */
export function railGroups(
  company: Company,
  people: readonly StaffAgent[],
  grouping: RailGrouping,
): readonly RailGroup[] {
  const groups =
    grouping === 'project' ? byProject(company, people) : byDepartment(company, people);
  return groups.filter(({ members }) => members.length > 0);
}

function byDepartment(company: Company, people: readonly StaffAgent[]): readonly RailGroup[] {
  const known = departmentsOf(company);
  // `||` and not `??`, because an empty department also counts as none and sends the person to the
  // first known one.
  const homeOf = ({ department }: StaffAgent) => department || (known[0]?.id ?? '');
  // Departments that people name but the company does not list. They go after the known ones, in
  // the order in which people first name them, so nobody disappears from the rail.
  const extra = new Set(people.map(homeOf));
  for (const { id } of known) extra.delete(id);
  return [...known, ...[...extra].map(named)].map(({ id, name }) => ({
    key: id,
    label: name,
    members: people.filter((agent) => homeOf(agent) === id),
  }));
}

/**
 * The last group takes whoever is on no team at all. Members keep the order of `people`, not that
 * of the team.
 */
function byProject({ grants }: Company, people: readonly StaffAgent[]): readonly RailGroup[] {
  return [
    ...grants.map(({ projectId, name, team }) => ({
      key: projectId,
      label: name,
      members: people.filter(({ id }) => team.includes(id)),
    })),
    {
      key: 'company-staff',
      label: 'Company staff',
      members: people.filter(({ id }) => !grants.some(({ team }) => team.includes(id))),
    },
  ];
}

/** Everyone once, as they stand in the list. */
export const railOrder = (groups: readonly RailGroup[]): readonly string[] => [
  ...new Set(groups.flatMap(({ members }) => members.map(({ id }) => id))),
];
