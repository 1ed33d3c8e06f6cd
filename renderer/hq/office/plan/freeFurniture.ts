/*
 * Fills the floor that is left in a room with sets of furniture and returns them as one flat list
 * of items. The search works in `v`, the distance from the back wall, and only `put` turns it into
 * the room's `z`, so the same code serves both rows. Centre sets go first and wall pieces after
 * them; both are tested by `fits`, and whatever is placed joins `zones`, which keeps later pieces
 * off it. All shuffles draw from one seeded generator, so their order is part of the result.
 */
import { type FurnitureItem, item, type Row, type Turn } from './roomInterior';
import { seededRandom, seededShuffle } from './seededRandom';

/** A part of the room that is taken. `v` is the distance from the back wall. */
export interface Zone {
  readonly x0: number;
  readonly x1: number;
  readonly v0: number;
  readonly v1: number;
  /** People only pass here, so furniture may stand right beside it. */
  readonly isWalkway?: true;
}

/**
 * One model of a set. `at` and `out` count as 0 when left out, while a missing `r` leaves the turn
 * to the place where the set ends up.
 */
interface Part {
  readonly model: string;
  /** From the middle of the set, along its length and away from the wall. */
  readonly at?: number;
  readonly out?: number;
  readonly r?: Turn;
  readonly y?: number;
  readonly s?: number;
}
interface FurnitureSet {
  readonly length: number;
  readonly depth: number;
  readonly parts: readonly Part[];
}
/**
 * A bare string is a part without offsets. Many sets spread a tuple into this call: `1.82, 0.92,
 * 'rugRectangle', 'tableCoffee'` becomes the length, the depth and two parts in the middle.
 */
const set = (
  length: number,
  depth: number,
  ...parts: readonly (Part | string)[]
): FurnitureSet => ({
  ...{ length, depth },
  parts: parts.map((part) => (typeof part === 'string' ? { model: part } : part)),
});

const ON_SHELF = 0.4;
const ON_SIDE_TABLE = 0.38;
const ON_COUNTER = 0.42;

const CENTRE_SETS = [
  set(
    ...([1.82, 0.92, 'rugRectangle', 'tableCoffee'] as const),
    { model: 'loungeChair', at: -0.66, r: 3 },
    { model: 'loungeChair', at: 0.66, r: 1 },
  ),
  set(
    ...([1.4, 0.92, 'rugRound', 'tableRound'] as const),
    { model: 'chair', at: -0.55, r: 3, s: 1.2 },
    { model: 'chair', at: 0.55, r: 1, s: 1.2 },
  ),
  set(
    ...([1.26, 0.25] as const),
    { model: 'bookcaseOpenLow', at: -0.42 },
    'bookcaseOpenLow',
    { model: 'bookcaseOpenLow', at: 0.42 },
    { model: 'plantSmall1', at: -0.42, y: ON_SHELF },
    { model: 'books', y: ON_SHELF },
    { model: 'plantSmall3', at: 0.42, y: ON_SHELF },
  ),
];

const WALL_SETS = [
  set(0.8, 0.25, 'bookcaseClosedWide'),
  set(0.84, 0.25, { model: 'bookcaseOpen', at: -0.21 }, { model: 'bookcaseOpen', at: 0.21 }),
  set(
    ...([0.88, 0.32] as const),
    { model: 'kitchenFridgeSmall', at: -0.22 },
    { model: 'kitchenBar', at: 0.22, out: -0.05 },
    { model: 'kitchenCoffeeMachine', at: 0.22, y: ON_COUNTER },
  ),
  set(0.7, 0.1, 'whiteboard'),
  set(
    ...([0.84, 0.25] as const),
    { model: 'bookcaseOpenLow', at: -0.21 },
    { model: 'bookcaseOpenLow', at: 0.21 },
    { model: 'books', at: -0.21, y: ON_SHELF },
    { model: 'plantSmall3', at: 0.21, y: ON_SHELF },
  ),
  set(
    ...([0.53, 0.22, 'sideTable'] as const),
    { model: 'radio', at: -0.1, y: ON_SIDE_TABLE },
    { model: 'plantSmall2', at: 0.17, y: ON_SIDE_TABLE },
  ),
];
const WALL_FILLERS = [
  set(0.3, 0.3, 'pottedPlant'),
  set(0.18, 0.18, 'lampRoundFloor'),
  set(0.3, 0.3, 'pottedPlant'),
  set(0.27, 0.27, 'coatRackStanding'),
];

interface Room {
  readonly w: number;
  readonly d: number;
  readonly row: Row;
  readonly seed: string;
}
const DOOR_STRIP = 0.9;
const STEP = 0.3;
const EDGE = 0.05;

/** Fills the free floor: first sets in the middle, then pieces along the walls. The seed decides which ones. */
export function placeFurniture(
  taken: readonly Zone[],
  { w, d, row, seed }: Room,
): readonly FurnitureItem[] {
  const zones = [...taken];
  const items: FurnitureItem[] = [];
  const draw = seededRandom(seed);
  // Nothing may reach into the strip at the door side: with d = 4.8 the furniture ends at v = 3.9.
  const usable = d - DOOR_STRIP;
  // Row 0 has its back wall at z = 0, the other row at z = d. In a room 4.8 deep, v = 1 becomes 1
  // or 3.8.
  const z = (v: number) => (row === 0 ? v : d - v);

  /** `clearance` is the box with the room that people need around it. */
  function fits(box: Zone, clearance: Zone): boolean {
    // Only the box itself must lie inside; its clearance may reach past a wall or into the door
    // strip. Below, edges that merely touch do not count as an overlap.
    const isInside = box.x0 >= EDGE && box.x1 <= w - EDGE && box.v0 >= EDGE && box.v1 <= usable;
    return (
      isInside &&
      zones.every((zone) => {
        const { x0, x1, v0, v1 } = zone.isWalkway ? box : clearance;
        return x1 <= zone.x0 || x0 >= zone.x1 || v1 <= zone.v0 || v0 >= zone.v1;
      })
    );
  }
  function put({ model, y, s }: Part, x: number, v: number, r: Turn) {
    const more = { ...(y !== undefined && { y }), ...(s !== undefined && { s }) };
    items.push(item(model, x, z(v), r, more));
  }

  // Scans from the back wall towards the door and takes the first place that fits. Turning swaps
  // the sides: a set of 1.82 by 0.92 then has halfX 0.46 and halfV 0.91. False means that nothing
  // was placed.
  function placeInCentre({ length, depth, parts }: FurnitureSet, isTurned: boolean): boolean {
    const halfX = (isTurned ? depth : length) / 2;
    const halfV = (isTurned ? length : depth) / 2;
    const start = 0.35;
    for (let v = start + halfV; v + halfV <= usable; v += STEP) {
      for (let x = start + halfX; x + halfX <= w - start; x += STEP) {
        const box = { x0: x - halfX, x1: x + halfX, v0: v - halfV, v1: v + halfV };
        if (!fits(box, around(box, 0.6, 0.6, 0.6))) continue;
        // Only the bare box is kept. The next set brings its own clearance of 0.6, so the gap
        // between two sets is not counted twice.
        zones.push(box);
        for (const part of parts) {
          const { at = 0, r } = part;
          // Those that face the middle of a turned set are turned with it.
          const inwards = at < 0 === (row === 0) ? 0 : 2;
          if (isTurned) put(part, x, v + at, r === undefined ? 3 : inwards);
          else put(part, x + at, v, r ?? backTurn);
        }
        return true;
      }
    }
    return false;
  }
  // `placeInCentre` reads this, so it has to be set before the first call below.
  const backTurn: Turn = row === 0 ? 0 : 2;
  for (const centre of seededShuffle(CENTRE_SETS, draw)) {
    if (!placeInCentre(centre, false)) placeInCentre(centre, true);
  }

  const large = seededShuffle(WALL_SETS, draw);
  const small = seededShuffle(WALL_FILLERS, draw);
  // Large and small pieces alternate. With six large and four small ones, the first two small ones
  // come twice, which makes twelve entries.
  const queue = large.flatMap((piece, index) => [piece, small[index % small.length] ?? piece]);
  const walls = [
    { name: 'west', start: 0.6, end: usable, turn: 3 },
    { name: 'back', start: 0.6, end: w - 0.6, turn: backTurn },
    { name: 'east', start: 0.6, end: usable, turn: 1 },
  ] as const;
  // The walls share one queue, so the west wall has the first choice and the east wall gets what
  // is left.
  for (const { name, start, end, turn } of walls) {
    let cursor = start + EDGE;
    while (cursor < end && queue.length > 0) {
      // Looks through the whole queue, not just its head: a piece that is too long here stays in
      // line for a later place.
      const index = queue.findIndex((piece) => {
        const box = boxAt(piece, cursor);
        return cursor + piece.length <= end && fits(box, clear(box));
      });
      // An index of -1 gives undefined here, and the cursor then moves on, which lets the loop
      // end.
      const piece = queue[index];
      if (!piece) {
        cursor += STEP;
        continue;
      }
      queue.splice(index, 1);
      zones.push(boxAt(piece, cursor));
      const centre = cursor + piece.length / 2;
      for (const part of piece.parts) {
        const { at = 0, out = 0, r = turn } = part;
        // For the `kitchenBar` in its set of depth 0.32 this is 0.06 + 0.16 - 0.05 = 0.17.
        const away = FROM_WALL + piece.depth / 2 + out;
        if (name === 'back') put(part, centre + at, away, r);
        else put(part, name === 'west' ? away : w - away, centre + at, r);
      }
      cursor += piece.length + STEP;
    }

    function boxAt({ length, depth }: FurnitureSet, from: number): Zone {
      const [near, far] = [FROM_WALL, FROM_WALL + depth];
      if (name === 'back') return { x0: from, x1: from + length, v0: near, v1: far };
      const across = name === 'west' ? { x0: near, x1: far } : { x0: w - far, x1: w - near };
      return { ...across, v0: from, v1: from + length };
    }
    /** People stand in front of it, and pass beside it. */
    function clear(box: Zone): Zone {
      if (name === 'back') return { ...around(box, STEP, 0, 0.6) };
      const front = name === 'west' ? { x1: box.x1 + 0.6 } : { x0: box.x0 - 0.6 };
      return { ...box, v0: box.v0 - STEP, v1: box.v1 + STEP, ...front };
    }
  }
  return items;
}
/**
 * Must not be less than EDGE, or `fits` would refuse every piece along a wall.
 */
const FROM_WALL = 0.06;

const around = ({ x0, x1, v0, v1 }: Zone, side: number, behind: number, before: number): Zone => ({
  ...{ x0: x0 - side, x1: x1 + side, v0: v0 - behind, v1: v1 + before },
});
