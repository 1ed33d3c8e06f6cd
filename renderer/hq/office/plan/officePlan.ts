/*
 * Plans the whole floor from a company's grants and its staff. `planOffice` decides who belongs to
 * which room and wraps each room in a builder; `packRooms` measures the rooms, tries several
 * numbers of corridors and keeps the arrangement with the lowest score; `layOut` builds the rooms
 * again at their final depth and gives them their positions. Builders therefore run more than
 * once, and only the results of the last pass end up in the plan.
 */
import {
  type HqCompany,
  isSpaceRoom,
  type ProjectGrant,
  type StaffAgent,
  visitorDesks,
} from '@brenvik/shared-types';
import { FINISHES, type FinishName, finishName, roomColor } from '../../settings/finishes';
import { layoutAssistantOffice } from './assistantOffice';
import { LOUNGE_GROUPS, layoutLounge } from './lounge';
import { layoutProjectRoom } from './projectRoom';
import { applyRoomDecor } from './roomDecor';
import {
  guestDesk,
  type RoomInterior,
  type Row,
  restartItems,
  type Spot,
  snapToGrid,
} from './roomInterior';

/** In metres from the north-west corner of the floor. */
export interface AreaRect extends Spot {
  readonly w: number;
  readonly d: number;
  readonly row: Row;
  /** Which corridor it lies at. The hall has -1. */
  readonly band: number;
}

/**
 * Its items and spots keep the coordinates of the room itself. Where the room lies on the floor is
 * found under the same id in `rects`.
 */
export interface OfficeArea extends RoomInterior {
  readonly id: string;
  readonly name: string;
  readonly kind: 'lounge' | 'office' | 'project';
  readonly projectId?: string;
  /** Of a project's room. */
  readonly color?: string;
  readonly theme: (typeof FINISHES)[FinishName];
  readonly row: Row;
  readonly band: number;
}

export interface OfficePlan {
  /** The lounge, the assistant's office, and the rooms in the order in which the projects were granted. */
  readonly areas: readonly OfficeArea[];
  readonly rects: ReadonlyMap<string, AreaRect>;
  readonly corridors: readonly AreaRect[];
  /** Joins the corridors along the west side when there are several. */
  readonly hall?: AreaRect;
  readonly entrance: Spot;
  readonly length: number;
  readonly depth: number;
}

export const LOUNGE_ID = 'lounge';
export const OFFICE_ID = 'office';
/**
 * The prefix keeps a project whose id is `lounge` or `office` apart from those two areas.
 */
export const projectAreaId = (projectId: string) => `project:${projectId}`;

export const CORRIDOR_WIDTH = 1.4;
const OFFICE_SIZE = 4.8;
const ROW_DEPTH = 4.8;
/**
 * The same number as the start of the first row in the lounge. Change both together, or the widest
 * group may no longer fit beside the kitchen.
 */
const KITCHEN_WIDTH = 2.2;
const WIDEST_GROUP = Math.max(...Object.values(LOUNGE_GROUPS).map(({ width }) => width));
/**
 * 2.2 + 3.3 + 0.6 = 6.1, which the grid rounds up to 6.6.
 */
const LOUNGE_LENGTH = snapToGrid(KITCHEN_WIDTH + WIDEST_GROUP + 0.6, 'up');
const SHORTEST = 6;
const PROPORTION = 1.5;
/**
 * Sums of widths carry rounding errors. Differences smaller than this count as equal.
 */
const ROUNDING = 0.000001;

type Unplaced = Omit<OfficeArea, 'row' | 'band'>;
interface RoomSpec {
  readonly id: string;
  /** Depth and width are lower bounds. */
  readonly build: (row: Row, depth?: number, width?: number) => Unplaced;
}

/** The company as one floor. The same company always gives the same plan. */
export function planOffice(
  company: Pick<HqCompany, 'grants'>,
  roster: readonly StaffAgent[],
  finish: FinishName = 'light',
): OfficePlan {
  restartItems();
  const theme = FINISHES[finishName(finish)];
  const people = new Map(roster.map((agent) => [agent.id, agent]));
  const assistant = roster.find(({ position }) => position === 'assistant');
  const staff = roster.filter(({ position }) => position !== 'assistant');
  // Being on the team is not enough: the project must also be the agent's home. Staff without such
  // a home in any grant sit in the lounge.
  const isHome = ({ id, homeProject }: StaffAgent, { projectId, team }: ProjectGrant) =>
    homeProject === projectId && team.includes(id);
  const sitters = staff.filter((agent) => !company.grants.some((grant) => isHome(agent, grant)));

  // Sorts a copy, so the company's own list stays as it is. The colour follows this order, so a
  // project granted later does not change the colours of those before it.
  const grants = [...company.grants].sort((a, b) => a.grantedAt - b.grantedAt);
  const rooms = grants.map((grant, index): RoomSpec => {
    const { projectId, name, purpose } = grant;
    const homed = staff.filter((agent) => isHome(agent, grant)).map(({ id }) => id);
    // Leaves out ids that are not on the roster, and the assistant, who has an office. The set
    // below gives an id that is listed twice only one desk.
    const onTeam = grant.team.filter((id) => staff.some((agent) => agent.id === id));
    const team = [...new Set([...onTeam, ...homed])];
    const guests = Array.from({ length: visitorDesks(grant) }, (_, guest) => guestDesk(guest));
    return {
      id: projectAreaId(projectId),
      build(row, depth, width) {
        // Guests are not counted in `team`; their desks only follow the team's in the list of
        // keys.
        const options = { team: team.length, waiting: homed.length, depth, width };
        const interior = layoutProjectRoom([...team, ...guests], row, {
          ...{ ...options, people },
          seed: projectId,
        });
        const dressed = isSpaceRoom(grant)
          ? applyRoomDecor(interior, row, purpose || name)
          : interior;
        const room = { id: projectAreaId(projectId), name, kind: 'project' as const, projectId };
        return { ...dressed, ...room, color: roomColor(index), theme };
      },
    };
  });
  const lounge = (width: number): Unplaced => ({
    ...layoutLounge(sitters.length, width),
    ...{ id: LOUNGE_ID, name: 'Lounge', kind: 'lounge', theme },
  });
  const office = (): Unplaced => ({
    ...layoutAssistantOffice(),
    ...{ id: OFFICE_ID, name: `${assistant?.name}'s office`, kind: 'office', theme },
  });
  // Without an assistant no builder is passed, and the plan has no office.
  return packRooms(lounge, assistant && office, rooms);
}

/** Row 2k lies north of corridor k and row 2k + 1 south of it. Row 1 is the lounge's. */
interface Rows {
  readonly bands: number;
  readonly rooms: readonly (readonly string[])[];
  readonly widths: readonly number[];
}
interface Size {
  readonly id: string;
  readonly w: number;
  readonly d: number;
}

/** Each room goes to the row that is the shortest so far. */
function fillRows(sizes: readonly Size[], bands: number, officeWidth: number): Rows | undefined {
  const widths = Array.from({ length: 2 * bands }, (_, row) => (row === 0 ? officeWidth : 0));
  const rooms = widths.map((): string[] => []);
  for (const { id, w } of sizes) {
    let best = 0;
    for (let row = 2; row < widths.length; row += 1) {
      if ((widths[row] ?? 0) < (widths[best] ?? 0) - ROUNDING) best = row;
    }
    rooms[best]?.push(id);
    widths[best] = (widths[best] ?? 0) + w;
  }
  // A further corridor with no room on either side makes the arrangement useless. The first one is
  // exempt, as the lounge lies there.
  for (let band = 1; band < bands; band += 1) {
    if (!widths[2 * band] && !widths[2 * band + 1]) return undefined;
  }
  return { bands, rooms, widths };
}

function packRooms(
  buildLounge: (width: number) => Unplaced,
  buildOffice: (() => Unplaced) | undefined,
  specs: readonly RoomSpec[],
): OfficePlan {
  // Built once without lower bounds, only to learn how large each room wants to be.
  const sizes = specs.map(({ id, build }) => ({ id, ...pickSize(build(0)) }));
  const widestFirst = [...sizes].sort((a, b) => b.w - a.w);
  const officeWidth = buildOffice ? OFFICE_SIZE : 0;
  const depthOf = (rooms: readonly string[]) =>
    Math.max(...sizes.filter(({ id }) => rooms.includes(id)).map(({ d }) => d), ROW_DEPTH);
  // The row north of the first corridor keeps its depth even when it is empty; other empty rows
  // take no space.
  const rowDepth = ({ rooms, widths }: Rows, row: number) =>
    row === 0 || widths[row] ? snapToGrid(depthOf(rooms[row] ?? []), 'up') : 0;
  const sum = (numbers: readonly number[]) => numbers.reduce((total, one) => total + one, 0);

  /** How far the floor is from a good shape, and how much of it is empty. */
  function scoreOf(rows: Rows): number {
    const { bands, widths } = rows;
    const longest = Math.max(LOUNGE_LENGTH, ...widths);
    const loungeDepth = buildLounge(longest).d;
    const depths = widths.map((_, row) => (row === 1 ? loungeDepth : rowDepth(rows, row)));
    const depth = sum(depths) + CORRIDOR_WIDTH * bands;
    const length = (bands > 1 ? CORRIDOR_WIDTH : 0) + Math.max(SHORTEST, longest);
    const others = widths.filter((_, row) => row !== 1);
    const free = sum(others.map((width) => longest - width));
    const emptiness = free / Math.max(1, others.length * longest);
    return Math.abs(Math.log(length / depth / PROPORTION)) + 0.04 * bands + 0.8 * emptiness;
  }
  // With a single band `fillRows` cannot return undefined, which is why the cast holds.
  let rows = fillRows(widestFirst, 1, officeWidth) as Rows;
  let lowest = scoreOf(rows);
  // Enough bands for every room, the office and the lounge to have a row of their own: eight
  // projects allow up to five.
  const mostBands = Math.max(1, Math.ceil((specs.length + 2) / 2));
  for (let bands = 2; bands <= mostBands; bands += 1) {
    const candidate = fillRows(widestFirst, bands, officeWidth);
    const score = candidate ? scoreOf(candidate) : Number.POSITIVE_INFINITY;
    // On equal scores the arrangement with fewer corridors stays.
    if (!candidate || score >= lowest) continue;
    rows = candidate;
    lowest = score;
  }
  return layOut(rows, buildLounge, buildOffice, specs, (row) => rowDepth(rows, row));
}
const pickSize = ({ w, d }: Unplaced) => ({ w, d });

function layOut(
  { bands, rooms, widths }: Rows,
  buildLounge: (width: number) => Unplaced,
  buildOffice: (() => Unplaced) | undefined,
  specs: readonly RoomSpec[],
  depthOf: (row: number) => number,
): OfficePlan {
  const hallWidth = bands > 1 ? CORRIDOR_WIDTH : 0;
  const office = buildOffice?.();
  const longest = Math.max(...widths.filter((_, row) => row !== 1));
  // Rounded down so that the grid does not make the lounge wider than the longest row beside it.
  const lounge = buildLounge(snapToGrid(Math.max(LOUNGE_LENGTH, longest), 'down'));
  const depths = widths.map((_, row) => (row === 1 ? snapToGrid(lounge.d, 'up') : depthOf(row)));
  const length = hallWidth + Math.max(SHORTEST, longest, lounge.w);

  const placed = new Map<string, OfficeArea>();
  const rects = new Map<string, AreaRect>();
  const corridors: AreaRect[] = [];
  function layRow(index: number, top: number, band: number) {
    const row: Row = index % 2 === 0 ? 0 : 1;
    const depth = depths[index] ?? 0;
    // Rooms were assigned by width but stand in the order of the grants.
    const own = specs.filter(({ id }) => rooms[index]?.includes(id));
    const areas = [
      ...(index === 0 && office ? [office] : []),
      ...(index === 1 ? [lounge] : own.map(({ build }) => build(row, depth))),
    ];
    let x = hallWidth;
    for (const area of areas) {
      // Project rooms fill the depth of their row; the office keeps its own. On the north side it
      // is moved down to touch the corridor: in a row 6 deep, an office of 4.8 starts 1.2 below
      // the top.
      const d = area.kind === 'office' ? Math.min(depth, area.d) : depth;
      const z = row === 0 ? top + depth - d : top;
      placed.set(area.id, { ...area, row, band });
      rects.set(area.id, { x, z, w: area.w, d, row, band });
      x += area.w;
    }
  }
  let z = 0;
  // From north to south: row, corridor, row. For an empty company that is 0 to 4.8, the corridor
  // up to 6.2 and the lounge up to 15.2.
  for (let band = 0; band < bands; band += 1) {
    const [north = 0, south = 0] = depths.slice(2 * band, 2 * band + 2);
    if (north > 0) layRow(2 * band, z, band);
    corridors.push({
      ...{ x: hallWidth, z: z + north, w: length - hallWidth, d: CORRIDOR_WIDTH },
      ...{ row: 0, band },
    });
    if (south > 0) layRow(2 * band + 1, z + north + CORRIDOR_WIDTH, band);
    z += north + CORRIDOR_WIDTH + south;
  }
  const order = [LOUNGE_ID, OFFICE_ID, ...specs.map(({ id }) => id)];
  return {
    areas: order.flatMap((id) => placed.get(id) ?? []),
    ...{ rects, corridors, length, depth: z },
    ...(bands > 1 && { hall: { x: 0, z: 0, w: CORRIDOR_WIDTH, d: z, row: 0, band: -1 } }),
    entrance: { x: 0.3, z: (corridors[0]?.z ?? 0) + CORRIDOR_WIDTH / 2 },
  };
}
