/*
 * Builds the floor and the furniture of one area in a group that stands at the area's corner. Both
 * stay in groups of their own, which lets them be animated apart. A piece that cannot be built is
 * left out and only clears `isWhole`, while an area without a rect throws. Obstacles and seats are
 * measured last, on the finished pieces.
 */
import { Color, Group, Vector3 } from 'three';
import type { OfficeArea, OfficePlan } from '../plan/officePlan';
import { type Box, DOOR_WIDTH, doorOf, hasOuterBackWall } from '../plan/planQueries';
import { floorTexture } from './floorTextures';
import { buildFurniture } from './furniture';
import { fitSeats, furnitureObstacles, type SeatFit } from './furnitureFits';
import { flatMesh, paint } from './meshes';
import { WALL_DECOR } from './wallPieces';

/** What stands of one area. */
export interface BuiltArea {
  readonly group: Group;
  /** Grows when the area is new. */
  readonly floor: Group;
  /** Each piece on its own, until all have dropped into place. */
  readonly items: Group;
  readonly obstacles: readonly Box[];
  readonly seatFits: ReadonlyMap<string, SeatFit>;
  /** No piece of furniture is missing. */
  readonly isWhole: boolean;
}

const ROUGHNESS = { concrete: 0.75, wood: 0.55, tiles: 0.95 } as const;
/** The colour of a room, as a mat of cloth would have it. */
const softenColor = (colour: string) =>
  `#${new Color(colour).lerp(new Color('#d9d6d0'), 0.38).getHexString()}`;

export async function buildArea(area: OfficeArea, plan: OfficePlan): Promise<BuiltArea> {
  const rect = plan.rects.get(area.id);
  if (!rect) throw new Error(`"${area.id}" has no place on the floor.`);
  const { x, z, w, d } = rect;
  const { floorKind, floor: colour, palette } = area.theme;
  const group = new Group();
  group.position.set(x, 0, z);

  const floor = new Group();
  // The origin is the middle of the room, so scaling this group makes the floor grow from there.
  floor.position.set(w / 2, 0, d / 2);
  const map = floorTexture(floorKind, colour, w, d);
  const surface = paint('#ffffff', ROUGHNESS[floorKind], { map });
  floor.add(flatMesh([w, d], surface, 0, 0.001));
  const door = doorOf(plan, area);
  if (area.color && door) {
    const mat = floorTexture('tiles', softenColor(area.color), 1.2, 0.6);
    const inside = door.row === 0 ? -0.4 : 0.4;
    // From floor plan to middle of the room: a door at 7 in a room with x = 4 and w = 6 gives 7 -
    // 4 - 3 = 0.
    const at = [door.x - x - w / 2, door.z - z - d / 2 + inside] as const;
    const material = paint('#ffffff', 1, { map: mat });
    floor.add(flatMesh([DOOR_WIDTH + 0.3, 0.55], material, at[0], 0.004, at[1]));
  }

  const items = new Group();
  const hasWall = hasOuterBackWall(plan, rect);
  const shown = area.items.filter(({ model }) => hasWall || !WALL_DECOR.has(model));
  // Waits for all pieces, so one that fails does not cost the room the others.
  const built = await Promise.allSettled(shown.map((item) => buildFurniture(item, palette)));
  const pieces = built.flatMap((piece) => (piece.status === 'fulfilled' ? piece.value : []));
  const failed = built.find((piece) => piece.status === 'rejected');
  if (failed) console.warn(`[hq] "${area.name}" lacks some furniture`, failed.reason);
  if (pieces.length > 0) items.add(...pieces);
  // Has to come before the measuring below, which uses world coordinates: they include the area's
  // offset only once `items` hangs in the group.
  group.add(floor, items);

  const corner = new Vector3(x, 0, z);
  const rest = [...area.spots, ...area.meeting];
  return {
    ...{ group, floor, items, obstacles: furnitureObstacles(items) },
    isWhole: !failed,
    seatFits: new Map([
      ...fitSeats(items, corner, area.desks.values(), false),
      ...fitSeats(items, corner, rest, true),
    ]),
  };
}
