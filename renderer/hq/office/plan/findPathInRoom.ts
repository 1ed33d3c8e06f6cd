/*
 * Finds a way through one room by laying a grid over it, searching the grid for the shortest chain
 * of free cells, and pulling that chain straight. Start and destination may lie inside furniture,
 * in which case the nearest free cell stands in for them during the search. The grids are kept by
 * their list of boxes, so that list must not be changed in place.
 */
import { MinHeap } from './minHeap';
import type { AreaRect } from './officePlan';
import type { Box } from './planQueries';
import type { Spot } from './roomInterior';

type Rect = Pick<AreaRect, 'x' | 'z' | 'w' | 'd'>;

const CELL = 0.12;
const WALL_DISTANCE = 0.16;
const FURNITURE_DISTANCE = 0.19;
/**
 * Half a cell, so that a line of sight hardly slips past a blocked one.
 */
const SIGHT_STEP = 0.06;

interface Grid {
  readonly rect: Rect;
  readonly cols: number;
  readonly rows: number;
  readonly blocked: Uint8Array;
}
/** A room that is furnished anew gets a new list of boxes, and so a new grid. */
const grids = new WeakMap<readonly Box[], Grid>();

function gridOf(rect: Rect, boxes: readonly Box[]): Grid {
  // The same boxes may come with another rectangle, so that is compared as well.
  const known = grids.get(boxes);
  const isSame =
    known && (['x', 'z', 'w', 'd'] as const).every((side) => known.rect[side] === rect[side]);
  if (isSame) return known;
  const { x, z, w, d } = rect;
  // A room 1 m wide gets 9 columns. The centre of the last lies at 1.02, beyond the wall, and the
  // distance to the wall, being negative, blocks it.
  const cols = Math.max(1, Math.ceil(w / CELL));
  const rows = Math.max(1, Math.ceil(d / CELL));
  const blocked = new Uint8Array(cols * rows);
  const grid = { rect, cols, rows, blocked };
  for (let cell = 0; cell < blocked.length; cell += 1) {
    const point = centreOf(grid, cell);
    const toWall = Math.min(point.x - x, x + w - point.x, point.z - z, z + d - point.z);
    const isBlocked = toWall < WALL_DISTANCE || boxes.some((box) => isIn(point, box));
    if (isBlocked) blocked[cell] = 1;
  }
  grids.set(boxes, grid);
  return grid;
}
/**
 * The box is widened on all sides, so that a person can be treated as a point.
 */
const isIn = ({ x, z }: Spot, { x0, z0, x1, z1 }: Box) =>
  x > x0 - FURNITURE_DISTANCE &&
  x < x1 + FURNITURE_DISTANCE &&
  z > z0 - FURNITURE_DISTANCE &&
  z < z1 + FURNITURE_DISTANCE;

/**
 * Points outside the room fall into the cell at its edge, so the index always lies within the
 * grid.
 */
const clamp = (value: number, end: number) => Math.min(end - 1, Math.max(0, Math.floor(value)));
const cellOf = ({ rect, cols, rows }: Grid, { x, z }: Spot) =>
  clamp((z - rect.z) / CELL, rows) * cols + clamp((x - rect.x) / CELL, cols);
const centreOf = ({ rect, cols }: Pick<Grid, 'rect' | 'cols'>, cell: number): Spot => ({
  x: rect.x + ((cell % cols) + 0.5) * CELL,
  z: rect.z + (Math.floor(cell / cols) + 0.5) * CELL,
});

/** The free cell nearest to a point, which may lie inside furniture: a seat does. */
function freeCellNear({ cols, rows, blocked }: Grid, cell: number): number {
  if (!blocked[cell]) return cell;
  const [col, row] = [cell % cols, Math.floor(cell / cols)];
  // Searches in growing circles. A diagonal neighbour is 1.41 cells away and so only counts from
  // radius 2, after the four direct ones. If nothing is free, the blocked cell itself is returned.
  for (let radius = 1; radius < Math.max(cols, rows); radius += 1) {
    let best: number | undefined;
    let nearest = radius + Number.EPSILON * radius;
    for (let y = Math.max(0, row - radius); y <= Math.min(rows - 1, row + radius); y += 1) {
      for (let x = Math.max(0, col - radius); x <= Math.min(cols - 1, col + radius); x += 1) {
        const distance = Math.hypot(x - col, y - row);
        if (blocked[y * cols + x] || distance > radius) continue;
        if (best !== undefined && distance >= nearest) continue;
        best = y * cols + x;
        nearest = distance;
      }
    }
    if (best !== undefined) return best;
  }
  return cell;
}

/** The cells after the start up to the goal. Undefined when there is no way. */
function findCells({ cols, rows, blocked }: Grid, start: number, goal: number) {
  const costs = new Float64Array(blocked.length).fill(Number.POSITIVE_INFINITY);
  const parents = new Int32Array(blocked.length).fill(-1);
  const closed = new Uint8Array(blocked.length);
  const goalCol = goal % cols;
  const goalRow = Math.floor(goal / cols);
  const open = new MinHeap<number>();
  costs[start] = 0;
  open.push(start, 0);
  while (open.size > 0) {
    const cell = open.pop() ?? goal;
    if (cell === goal) break;
    // A cell is pushed again whenever a cheaper way to it turns up, so older entries may come out
    // after it is done.
    if (closed[cell]) continue;
    closed[cell] = 1;
    const [col, row] = [cell % cols, Math.floor(cell / cols)];
    for (let y = row - 1; y <= row + 1; y += 1) {
      for (let x = col - 1; x <= col + 1; x += 1) {
        const next = y * cols + x;
        if (x < 0 || y < 0 || x >= cols || y >= rows || next === cell || blocked[next]) continue;
        const isDiagonal = x !== col && y !== row;
        // Nobody squeezes between two corners.
        if (isDiagonal && (blocked[row * cols + x] || blocked[y * cols + col])) continue;
        const cost = (costs[cell] ?? 0) + (isDiagonal ? Math.SQRT2 : 1);
        if (cost >= (costs[next] ?? 0)) continue;
        costs[next] = cost;
        parents[next] = cell;
        // The straight distance never exceeds the real cost that remains, so the way is the
        // shortest when the goal comes out of the heap.
        open.push(next, cost + Math.hypot(x - goalCol, y - goalRow));
      }
    }
  }
  // A goal without a parent was never reached. Where start and goal are the same cell, the list is
  // empty instead.
  if (start !== goal && parents[goal] === -1) return undefined;
  const cells: number[] = [];
  for (let cell = goal; cell !== start; cell = parents[cell] ?? start) cells.unshift(cell);
  return cells;
}

/** The way round the furniture, as few straight stretches. It ends at the destination. */
export function findPathInRoom(
  rect: Rect,
  boxes: readonly Box[],
  from: Spot,
  to: Spot,
): readonly Spot[] {
  const grid = gridOf(rect, boxes);
  const [fromCell, toCell] = [cellOf(grid, from), cellOf(grid, to)];
  const start = freeCellNear(grid, fromCell);
  const cells = findCells(grid, start, freeCellNear(grid, toCell));
  // Without a way people go straight to the destination, whatever stands between.
  if (!cells) return [to];
  const path = cells.map((cell) => centreOf(grid, cell));
  // The centre of the last cell gives way to the exact destination within it. If the destination
  // is inside furniture, that centre stays as the last free point before it.
  if (!grid.blocked[toCell]) path.pop();
  path.push(to);

  function canSee(a: Spot, b: Spot): boolean {
    // Only points between the two ends are tested, at most 0.06 apart.
    const steps = Math.ceil(Math.hypot(b.x - a.x, b.z - a.z) / SIGHT_STEP);
    for (let step = 1; step < steps; step += 1) {
      const part = step / steps;
      const point = { x: a.x + (b.x - a.x) * part, z: a.z + (b.z - a.z) * part };
      if (grid.blocked[cellOf(grid, point)]) return false;
    }
    return true;
  }
  const walk: Spot[] = grid.blocked[fromCell] ? [centreOf(grid, start)] : [];
  let anchor = walk[0] ?? from;
  for (let next = 0; next < path.length; next += 1) {
    // Takes the furthest point in sight of the anchor: if that is the sixth, the five before it
    // are dropped. With none in sight the search gives -1, and the very next point is taken.
    const seen = path.findLastIndex((point, index) => index > next && canSee(anchor, point));
    next = Math.max(next, seen);
    anchor = path[next] ?? to;
    walk.push(anchor);
  }
  return walk;
}
