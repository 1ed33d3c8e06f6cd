import type { AreaRect, OfficeArea, OfficePlan } from './officePlan';
import type { Row, Seat, Spot } from './roomInterior';

/** The outline of furniture on the floor. */
export interface Box {
  readonly x0: number;
  readonly z0: number;
  readonly x1: number;
  readonly z1: number;
}
export type Obstacles = ReadonlyMap<string, readonly Box[]>;

export const DOOR_WIDTH = 0.9;
const DOOR_EDGE = DOOR_WIDTH / 2 + 0.15;
const ROUNDING = 0.000001;

const isIn = ({ x, z, w, d }: AreaRect, point: Spot, margin: number) =>
  point.x > x + margin &&
  point.x < x + w - margin &&
  point.z > z + margin &&
  point.z < z + d - margin;

/** In the middle of the wall to the corridor. The lounge is open and has none. */
export function doorOf(
  { rects }: OfficePlan,
  { id, kind }: Pick<OfficeArea, 'id' | 'kind'>,
): (Spot & { readonly row: Row }) | undefined {
  const rect = rects.get(id);
  if (!rect?.d || kind === 'lounge') return undefined;
  const { x, z, w, d, row } = rect;
  const at = Math.min(w - DOOR_EDGE, Math.max(DOOR_EDGE, w / 2));
  return { x: x + at, z: row === 0 ? z + d : z, row };
}

/** The id of the area, "corridor:" with its number, or "hall". A point on an edge lies in none of them. */
export function areaAt(plan: OfficePlan, point: Spot, margin = 0): string | undefined {
  for (const [id, rect] of plan.rects) if (isIn(rect, point, margin)) return id;
  const corridor = plan.corridors.findIndex((rect) => isIn(rect, point, margin));
  if (corridor >= 0) return `corridor:${corridor}`;
  return plan.hall && isIn(plan.hall, point, margin) ? 'hall' : undefined;
}

export function rectOf(plan: OfficePlan, id: string): AreaRect | undefined {
  if (id === 'hall') return plan.hall;
  const corridor = /^corridor:(\d+)$/.exec(id)?.[1];
  return corridor ? plan.corridors[Number(corridor)] : plan.rects.get(id);
}

const WALL_DISTANCE = 0.22;
const FURNITURE_DISTANCE = 0.12;
const PERSON_DISTANCE = 0.48;

/** Whether somebody can stand there. */
export function isFreeSpot(
  plan: OfficePlan,
  obstacles: Obstacles,
  point: Spot,
  id: string,
  taken: readonly Spot[],
): boolean {
  const { x, z } = point;
  const grown = FURNITURE_DISTANCE;
  const isInFurniture = (obstacles.get(id) ?? []).some(
    ({ x0, z0, x1, z1 }) => x > x0 - grown && x < x1 + grown && z > z0 - grown && z < z1 + grown,
  );
  return (
    !isInFurniture &&
    areaAt(plan, point, WALL_DISTANCE) === id &&
    taken.every((other) => Math.hypot(other.x - x, other.z - z) >= PERSON_DISTANCE)
  );
}

export const isOutside = (plan: OfficePlan, x: number, z: number) =>
  areaAt(plan, { x, z }, -ROUNDING) === undefined;

/** Only these rooms have a high wall at their back, on which posters and a clock can hang. */
export const hasOuterBackWall = (plan: OfficePlan, { x, z, w, row }: AreaRect) =>
  row === 0 && isOutside(plan, x + w / 2, z - 0.05);

export function seatToWorld({ rects }: OfficePlan, areaId: string, seat: Seat): Seat {
  const { x = 0, z = 0 } = rects.get(areaId) ?? {};
  return { ...seat, x: seat.x + x, z: seat.z + z };
}

const circle = (radius: number, count: number): Spot[] =>
  Array.from({ length: count }, (_, index) => {
    const angle = (2 * Math.PI * index) / count;
    return { x: radius * Math.cos(angle), z: radius * Math.sin(angle) };
  });
/** Where people stand who want to be at the same place. */
export const SPREAD_OFFSETS: readonly Spot[] = [
  { x: 0, z: 0 },
  ...circle(0.5, 8),
  ...circle(0.95, 10),
  ...circle(1.4, 14),
];

/** An area is built again when this changes. */
export const areaBuildKey = ({ id, name, color, theme, items }: OfficeArea, rect: AreaRect) =>
  JSON.stringify([
    ...[id, name, color, theme.palette, theme.floor, rect.x, rect.z, rect.w, rect.d],
    items.map(({ model, x, z, r }) => [model, x, z, r]),
  ]);

export const planGeometryKey = ({ rects }: OfficePlan) =>
  JSON.stringify([...rects].map(([id, { x, z, w, d }]) => [id, x, z, w, d]));
