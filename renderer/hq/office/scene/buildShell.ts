/*
 * Turns a plan into the fixed parts of the office. Slabs, walls, windows and thresholds are
 * collected first and joined by material. Corridor floors, the entrance mat and the name plates
 * follow as meshes of their own, and the plates are also handed out separately. Outer walls in the
 * north and west get windows, except where something hangs on the wall.
 */
import { Group, type Mesh, type Object3D } from 'three';
import {
  type AreaRect,
  CORRIDOR_WIDTH,
  type OfficeArea,
  type OfficePlan,
} from '../plan/officePlan';
import { DOOR_WIDTH, doorOf, hasOuterBackWall, isOutside } from '../plan/planQueries';
import { type WallSegment, wallSegments } from '../plan/wallSegments';
import { drawnTexture } from './drawnTexture';
import { floorTexture } from './floorTextures';
import { joinMeshes } from './joinMeshes';
import { boxMesh, flatMesh, paint, release } from './meshes';
import { WALL_DECOR, wallBox } from './wallPieces';

export interface Shell {
  readonly group: Group;
  readonly plates: readonly Mesh[];
}

const WALL_HEIGHT = 1.29;
const LOW_WALL = 0.28;
const THICKNESS = 0.1;
const WINDOW_STEP = 1.6;

/** A part of a back wall that holds a poster or a clock. */
interface Hole {
  /**
   * The line of the wall, then the start and end of the blocked stretch along x, all on the floor
   * plan.
   */
  readonly z: number;
  readonly a: number;
  readonly b: number;
}

function holesOf(plan: OfficePlan): readonly Hole[] {
  return plan.areas.flatMap(({ id, items }) => {
    const rect = plan.rects.get(id);
    if (!rect || !hasOuterBackWall(plan, rect)) return [];
    // Only what hangs within 0.1 of the back edge blocks windows.
    const hung = items.filter(({ model, z }) => WALL_DECOR.has(model) && z < 0.1);
    return hung.map(({ model, x }) => {
      // Half the width and 0.08 to spare. A poster at x = 2 in a room that begins at 4 blocks the
      // wall from 5.74 to 6.26.
      const half = (model === 'poster' ? 0.18 : 0.1) + 0.08;
      return { z: rect.z, a: rect.x + x - half, b: rect.x + x + half };
    });
  });
}

/** The shell is built again when this changes. */
export const shellKeyOf = (plan: OfficePlan) =>
  JSON.stringify([
    holesOf(plan),
    plan.areas.map(({ id, name, color, theme }) => [
      ...[id, name, color, theme.palette],
      plan.rects.get(id),
    ]),
  ]);

/** Slabs, corridors, walls, windows and name plates. Font and materials come from the page. */
export async function buildShell(plan: OfficePlan): Promise<Shell> {
  const parts = new Group();
  const { areas, rects, corridors, hall, entrance } = plan;
  const halls = [...corridors, ...(hall ? [hall] : [])];
  const slab = paint('#cfcac2', 0.9);
  for (const rect of [...rects.values(), ...halls]) {
    // With its middle at -0.06, the slab of 0.12 has its top at y = 0. It reaches 0.1 past the
    // rect on each side, as far as an outer wall is thick.
    const mesh = boxMesh([rect.w + 0.2, 0.12, rect.d + 0.2], slab, ...middleOf(rect, -0.06));
    mesh.castShadow = false;
    parts.add(mesh);
  }
  parts.add(...buildWalls(plan));
  const threshold = paint('#a9a39a', 0.8);
  for (const area of areas) {
    const door = doorOf(plan, area);
    if (!door) continue;
    const strip = boxMesh([DOOR_WIDTH, 0.006, 0.14], threshold, door.x, 0.003, door.z);
    strip.castShadow = false;
    parts.add(strip);
  }

  const group = joinMeshes(parts);
  // The joined meshes go on using these materials. Disposing frees only what lies on the graphics
  // card, and three prepares it again at the next drawing.
  release(parts);
  for (const rect of halls) {
    const map = floorTexture('concrete', '#dcd8d1', rect.w, rect.d);
    group.add(flatMesh([rect.w, rect.d], paint('#ffffff', 0.7, { map }), ...middleOf(rect, 0.001)));
  }
  const mat = paint('#3a3c40', 1);
  // Flat things lie at slightly different heights, floors at 0.001, this mat at 0.004 and plates
  // at 0.005, because surfaces at the same height would flicker.
  group.add(flatMesh([0.5, CORRIDOR_WIDTH - 0.5], mat, entrance.x, 0.004, entrance.z));
  // Without the font, the next one of the list is used.
  await document.fonts.load("600 72px 'Bricolage Grotesque'").catch(() => {});
  // A plate is drawn once into a canvas, so a font that arrives after this point would not change
  // it.
  const plates = areas.flatMap((area) => buildPlate(plan, area) ?? []);
  if (plates.length > 0) group.add(...plates);
  return { group, plates };
}

const middleOf = ({ x, z, w, d }: AreaRect, height: number) =>
  [x + w / 2, height, z + d / 2] as const;

function buildWalls(plan: OfficePlan): readonly Object3D[] {
  const holes = holesOf(plan);
  const skirting = paint('#cfc9c0', 0.8);
  const windows = createWindows();

  return wallSegments(plan).flatMap((segment) => {
    const { axis, at, a, b } = segment;
    const length = b - a;
    const wall = new Group();
    if (axis === 'h') wall.position.set((a + b) / 2, 0, at);
    else {
      wall.position.set(at, 0, (a + b) / 2);
      // After this quarter turn the wall's own +z points to the world's +x. The inner side of a
      // high wall is therefore +z for both axes, and the same offsets serve both.
      wall.rotation.y = Math.PI / 2;
    }
    if (!isOuter(plan, segment)) {
      // Half a thickness longer at each end, which closes the corners where low walls meet.
      return wall.add(wallBox([length + THICKNESS, LOW_WALL, THICKNESS], 0, LOW_WALL / 2));
    }
    // The corner to the west is closed by the wall along the north side.
    const more = axis === 'h' && a === 0 ? THICKNESS : 0;
    // The high wall stands outside its line, from -0.1 to 0, and takes no floor from the room.
    // `more` lengthens it only to the west, hence the shift by half of it.
    wall.add(
      wallBox([length + more, WALL_HEIGHT, THICKNESS], -more / 2, WALL_HEIGHT / 2, -THICKNESS / 2),
      boxMesh([length, 0.06, 0.012], skirting, 0, 0.03, 0.006),
    );
    // Windows sit in even steps around the middle and leave at least 0.2 free at each end. A
    // length of 6 gives floor(5.6 / 1.6) = 3 windows at -1.6, 0 and 1.6; below a length of 2 there
    // are none.
    const count = Math.floor((length - 0.4) / WINDOW_STEP);
    for (let index = 0; index < count; index += 1) {
      const x = (index + 0.5 - count / 2) * WINDOW_STEP;
      const centre = (a + b) / 2 + x;
      // A window is 1 wide, so it reaches 0.5 to each side of its centre. One at 5.5 ends at 6 and
      // gives way to a hole that begins at 5.74.
      const isTaken = holes.some(
        (hole) => axis === 'h' && hole.z === at && centre + 0.5 > hole.a && centre - 0.5 < hole.b,
      );
      if (!isTaken) wall.add(...windows(x));
    }
    return wall;
  });
}

/** Only the walls in the north and the west are high. The others would hide the rooms. */
function isOuter(plan: OfficePlan, { axis, at, a, b }: WallSegment): boolean {
  const middle = (a + b) / 2;
  // Tests a point just beside the wall on either side. Outdoors before and indoors after means the
  // north or west edge; a wall between two rooms stays low.
  const [before, after] = [at - 0.05, at + 0.05];
  return axis === 'h'
    ? isOutside(plan, middle, before) && !isOutside(plan, middle, after)
    : isOutside(plan, before, middle) && !isOutside(plan, after, middle);
}

function createWindows() {
  // Made once for all windows of a shell, since `joinMeshes` can only merge what has the same
  // material.
  const frame = paint('#f2efe9', 0.6);
  const sky = drawnTexture(4, 64, (context) => {
    const fade = context.createLinearGradient(0, 0, 0, 64);
    fade.addColorStop(0, '#b4cbdc');
    fade.addColorStop(1, '#e6edf1');
    context.fillStyle = fade;
    context.fillRect(0, 0, 4, 64);
  });
  const glass = paint('#ffffff', 0.15, {
    ...{ map: sky, emissiveMap: sky, emissive: '#ffffff', emissiveIntensity: 0.25 },
  });
  return (x: number) => [
    boxMesh([1, 0.78, 0.03], frame, x, 0.84, 0.015),
    boxMesh([0.92, 0.7, 0.002], glass, x, 0.84, 0.032),
    boxMesh([0.025, 0.7, 0.02], frame, x - 0.155, 0.84, 0.04),
    boxMesh([0.025, 0.7, 0.02], frame, x + 0.155, 0.84, 0.04),
    boxMesh([1.06, 0.025, 0.07], frame, x, 0.45, 0.035),
  ];
}

const PLATE = { width: 600, height: 120 };
const PLATE_FONT = "'Bricolage Grotesque', 'Avenir Next', sans-serif";

/** Lies on the corridor in front of the door. */
function buildPlate(plan: OfficePlan, area: OfficeArea): Mesh | undefined {
  const rect = plan.rects.get(area.id);
  if (!rect || !area.name) return undefined;
  const { width, height } = PLATE;
  const map = drawnTexture(width, height, (context) => {
    context.fillStyle = '#fbfaf7';
    context.fillRect(0, 0, width, height);
    context.strokeStyle = 'rgba(60,62,68,0.22)';
    context.lineWidth = 3;
    context.beginPath();
    context.roundRect(9, 9, width - 18, height - 18, 0.12 * height);
    context.stroke();
    context.fillStyle = '#2e3035';
    context.textAlign = 'center';
    context.textBaseline = 'middle';
    // Tries 55 px, 53 px and so on until the name fits into 600 - 48 = 552 px, and gives up
    // shrinking at 19 px. A name that is still too long is squeezed by the last argument of
    // `fillText`.
    for (let size = Math.round(0.46 * height); ; size -= 2) {
      context.font = `600 ${size}px ${PLATE_FONT}`;
      const isWide = context.measureText(area.name).width > width - 0.4 * height;
      if (!isWide || size <= 20) break;
    }
    context.fillText(area.name, width / 2, height / 2 + 3, width - 0.3 * height);
  });
  const { x, z, w, d, row } = rect;
  // Without a door the plate lies 1.6 from the west edge, but its middle stays at least 1 from the
  // east edge: a room of width 2 gets it at x + 1.
  const at = doorOf(plan, area)?.x ?? Math.min(x + 1.6, x + w - 1);
  const front = row === 0 ? z + d + 0.24 : z - 0.24;
  return flatMesh([1, 0.19], paint('#ffffff', 0.85, { map }), at, 0.005, front);
}
