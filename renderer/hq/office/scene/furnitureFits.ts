/*
 * Measures furniture that is already in place: which outlines block the way and how a figure fits
 * on each seat. Both functions bring the world matrices up to date and answer for the whole floor,
 * so the pieces need their final position first.
 */
import { Box3, type Object3D, Raycaster, Vector3 } from 'three';
import type { Box } from '../plan/planQueries';
import type { Seat } from '../plan/roomInterior';
import { partsOf } from './furniture';

/** How a figure sits on the real furniture. */
export interface SeatFit {
  readonly lift: number;
  /** How far the back of the chair pushes it. */
  readonly forward: number;
}
export const seatKey = ({ x, z }: Pick<Seat, 'x' | 'z'>) => `${x.toFixed(3)},${z.toFixed(3)}`;

const RUG = 0.08;
const ABOVE_PEOPLE = 0.45;

/** The outlines on the floor of what people have to walk round. */
export function furnitureObstacles(items: Object3D): readonly Box[] {
  items.updateWorldMatrix(true, true);
  return items.children.flatMap(partsOf).flatMap((part) => {
    const { min, max } = new Box3().setFromObject(part);
    // Leaves out what is as flat as a rug, what begins above 0.45, and parts without any geometry,
    // whose empty box has its min above its max.
    if (max.y < RUG || min.y > ABOVE_PEOPLE || min.x > max.x) return [];
    return { x0: min.x, z0: min.z, x1: max.x, z1: max.z };
  });
}

const DOWN = new Vector3(0, -1, 0);
const BACK_REACH = 0.22;

/** `corner` is the area's place on the floor. */
export function fitSeats(
  items: Object3D,
  corner: Vector3,
  seats: Iterable<Seat>,
  isPushed: boolean,
): ReadonlyMap<string, SeatFit> {
  items.updateWorldMatrix(true, true);
  const hits = (from: Vector3, direction: Vector3, reach: number) =>
    new Raycaster(from, direction, 0, reach).intersectObject(items, true);
  const fits = new Map<string, SeatFit>();
  for (const seat of seats) {
    if (seat.pose === 'stand') continue;
    const point = new Vector3(corner.x + seat.x, 2, corner.z + seat.z);
    // Hits come from top to bottom, so this is the highest surface between 0.08 and 0.7. A seat
    // without one gets no fit.
    const height = hits(point, DOWN, 2).find((hit) => hit.point.y > RUG && hit.point.y < 0.7)?.point
      .y;
    if (height === undefined) continue;
    const back = new Vector3(-Math.sin(seat.facing), 0, -Math.cos(seat.facing));
    const [behind] = isPushed ? hits(point.setY(height + 0.16), back, BACK_REACH) : [];
    // A back found at 0.15 pushes the figure by 0.22 - 0.15 = 0.07.
    const forward = behind ? Math.min(0.2, BACK_REACH - behind.distance) : 0;
    fits.set(seatKey(seat), { lift: height + 0.045, forward });
  }
  return fits;
}
