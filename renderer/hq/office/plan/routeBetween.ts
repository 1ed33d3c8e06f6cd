/*
 * Works out the points through which somebody walks across the floor, and the spot from which they
 * sit down. A route leaves the start area at its door, follows the middle of the corridor, changes
 * corridors through the hall and enters the destination in the reverse order. All coordinates are
 * those of the plan, not of a room.
 */
import { findPathInRoom } from './findPathInRoom';
import { type AreaRect, CORRIDOR_WIDTH, type OfficeArea, type OfficePlan } from './officePlan';
import { type Box, doorOf, type Obstacles } from './planQueries';
import type { Seat, Spot } from './roomInterior';

const MIDDLE = CORRIDOR_WIDTH / 2;
const INSIDE_DOOR = 0.4;
const INSIDE_LOUNGE = 0.25;
const ROUNDING = 0.000001;
/** Of points in the hall. */
const NO_BAND = -1;

/** Through doors, along corridors, and through the hall to another corridor. It ends at the destination. */
export function routeBetween(
  plan: OfficePlan,
  from: Spot,
  to: Spot,
  obstacles?: Obstacles,
): readonly Spot[] {
  const { areas, rects, corridors, hall } = plan;
  // Edges count as inside here, unlike in `areaAt`. On a shared wall the first area in the list
  // wins.
  const areaOf = ({ x, z }: Spot) =>
    areas.find(({ id }) => {
      const rect = rects.get(id);
      const isIn = rect && x >= rect.x && x <= rect.x + rect.w && z >= rect.z;
      return isIn && z <= rect.z + rect.d;
    });
  function inRoom({ id }: OfficeArea, a: Spot, b: Spot) {
    const rect = rects.get(id);
    // Without obstacles the way through a room is a straight line.
    return rect && obstacles ? findPathInRoom(rect, obstacles.get(id) ?? NO_BOXES, a, b) : [b];
  }
  const middleOf = (band: number) => (corridors[band]?.z ?? 0) + MIDDLE;

  function bandOf(area: OfficeArea | undefined, { x, z }: Spot): number {
    if (area) return area.band;
    if (!hall) return 0;
    if (x < hall.x + hall.w) return NO_BAND;
    // Finding no corridor gives -1, the same value as `NO_BAND`.
    return corridors.findIndex(
      (corridor) => z >= corridor.z - ROUNDING && z <= corridor.z + corridor.d + ROUNDING,
    );
  }
  /** Where somebody passes from the area into the corridor. */
  function passage(
    area: OfficeArea,
    point: Spot,
  ): { readonly inside: Spot; readonly outside: Spot } {
    const door = doorOf(plan, area);
    const { z = 0, d = 0, row = 0 } = rects.get(area.id) ?? {};
    // The lounge has no door, so people cross its open side straight ahead from where they are.
    const x = door?.x ?? point.x;
    const edge = row === 0 ? z + d : z;
    const distance = door ? INSIDE_DOOR : INSIDE_LOUNGE;
    // With the edge at z = 6 in row 0, `inside` is at 5.6 behind a door and at 5.75 in the lounge.
    return {
      inside: { x, z: row === 0 ? edge - distance : edge + distance },
      outside: { x, z: middleOf(area.band) },
    };
  }

  const [start, end] = [areaOf(from), areaOf(to)];
  if (start && start === end) return inRoom(start, from, to);
  const route: Spot[] = [];
  if (start) {
    const { inside, outside } = passage(start, from);
    route.push(...inRoom(start, from, inside), outside);
  }
  const bands = [bandOf(start, from), bandOf(end, to)];
  if (hall && bands[0] !== bands[1]) {
    // Between two corridors this adds two points in the hall. Somebody who is already in the hall
    // needs only the one level with the other corridor.
    for (const band of bands) {
      if (band !== NO_BAND) route.push({ x: hall.w / 2, z: middleOf(band) });
    }
  }
  if (!end) return [...route, to];
  const { inside, outside } = passage(end, to);
  return [...route, outside, inside, ...inRoom(end, inside, to)];
}
const NO_BOXES: readonly Box[] = [];

/** Forward and to the side of a seat, the best first. */
const APPROACHES = [
  ...[[0.42, 0] as const, [0.55, 0] as const],
  ...[0.32, 0.42, 0.55].flatMap((side) => [[-0.05, side] as const, [-0.05, -side] as const]),
  ...[[-0.45, 0] as const, [-0.6, 0] as const],
];
const WALL_DISTANCE = 0.16;
const FURNITURE_DISTANCE = 0.12;

/** From where somebody takes the last step onto a seat. */
export function seatApproach(
  { x, z, w, d }: Pick<AreaRect, 'x' | 'z' | 'w' | 'd'>,
  boxes: readonly Box[],
  seat: Seat,
): Spot {
  if (seat.pose === 'stand') return { x: seat.x, z: seat.z };
  // `sin` and `cos` turn forward and side into x and z. A seat that faces east, at π/2, has its
  // first point 0.42 m further east.
  const [sin, cos] = [Math.sin(seat.facing), Math.cos(seat.facing)];
  const points = APPROACHES.map(([forward, side]) => ({
    x: seat.x + sin * forward + cos * side,
    z: seat.z + cos * forward - sin * side,
  }));
  const free = points.find((point) => {
    const toWall = Math.min(point.x - x, x + w - point.x, point.z - z, z + d - point.z);
    const isBlocked = boxes.some(
      ({ x0, z0, x1, z1 }) =>
        point.x >= x0 - FURNITURE_DISTANCE &&
        point.x <= x1 + FURNITURE_DISTANCE &&
        point.z >= z0 - FURNITURE_DISTANCE &&
        point.z <= z1 + FURNITURE_DISTANCE,
    );
    return toWall > WALL_DISTANCE && !isBlocked;
  });
  // When every point is blocked or too near a wall, the seat itself is used.
  return free ?? { x: seat.x, z: seat.z };
}
