/*
 * Turns the plan into straight pieces of wall. The edges of areas, corridors and hall are
 * collected by the line they lie on, overlapping spans on a line are joined, and the doors are cut
 * out last. A door therefore opens the wall whichever area or corridor has drawn it.
 */
import type { OfficePlan } from './officePlan';
import { DOOR_WIDTH, doorOf } from './planQueries';

/** Along the line z = `at` ("h") or x = `at` ("v"), from `a` to `b`. */
export interface WallSegment {
  readonly axis: 'h' | 'v';
  readonly at: number;
  readonly a: number;
  readonly b: number;
}

const ROUNDING = 0.000001;

/** The walls of the whole floor. Rooms that touch share one, and doors are left open. */
export function wallSegments(plan: OfficePlan): readonly WallSegment[] {
  const lines = new Map<string, WallSegment[]>();
  const openings: WallSegment[] = [];
  // Three decimals put edges that differ only by rounding on the same line. Openings find their
  // wall by the same name.
  const nameOf = ({ axis, at }: WallSegment) => `${axis}${at.toFixed(3)}`;
  function wall(axis: 'h' | 'v', at: number, a: number, b: number) {
    const segment = { axis, at, a, b };
    const line = lines.get(nameOf(segment));
    if (line) line.push(segment);
    else lines.set(nameOf(segment), [segment]);
  }

  const { areas, rects, corridors, hall, length, depth } = plan;
  for (const area of areas) {
    const rect = rects.get(area.id);
    if (!rect) continue;
    const { x, z, w, d, row } = rect;
    const isOpen = area.kind === 'lounge';
    // The lounge keeps its back wall and gets none towards the corridor.
    if (!isOpen || row === 0) wall('h', z, x, x + w);
    if (!isOpen || row === 1) wall('h', z + d, x, x + w);
    wall('v', x, z, z + d);
    wall('v', x + w, z, z + d);
    const door = doorOf(plan, area);
    if (door) {
      const half = DOOR_WIDTH / 2;
      openings.push({ axis: 'h', at: door.z, a: door.x - half, b: door.x + half });
    }
  }
  for (const { z, d, band } of corridors) {
    wall('v', length, z, z + d);
    // With a hall, the corridor stays open at this end.
    if (!hall) wall('v', 0, z, z + d);
    for (const [row, edge] of [
      [0, z],
      [1, z + d],
    ] as const) {
      const beside = [...rects.values()].filter((rect) => rect.band === band && rect.row === row);
      // Closes the side of the corridor beyond the last room. If the rooms end at 18 and the floor
      // at 24, the wall runs from 18 to 24.
      const end = Math.max(hall?.w ?? 0, ...beside.map(({ x, w }) => x + w));
      if (end < length - ROUNDING) wall('h', edge, end, length);
    }
  }
  if (hall) {
    wall('v', 0, 0, depth);
    wall('h', 0, 0, hall.w);
    wall('h', depth, 0, hall.w);
  }
  const { z: first = 0 } = corridors[0] ?? {};
  // An opening of 1 m in the west wall, at the first corridor.
  openings.push({ axis: 'v', at: 0, a: first + 0.2, b: first + 1.2 });

  return [...lines].flatMap(([name, spans]) => {
    const open = openings.filter((opening) => nameOf(opening) === name);
    return join(spans).flatMap((span) => cut(span, open));
  });
}

function join(spans: readonly WallSegment[]): readonly WallSegment[] {
  const joined: WallSegment[] = [];
  // Sorting lets each span be compared with the last joined one only.
  for (const span of [...spans].sort((one, other) => one.a - other.a)) {
    const last = joined.at(-1);
    if (last && span.a <= last.b + ROUNDING) {
      // 0–4 and 4–9 become 0–9. `Math.max` keeps the end when a span lies wholly within the last
      // one.
      joined[joined.length - 1] = { ...last, b: Math.max(last.b, span.b) };
    } else joined.push(span);
  }
  return joined;
}

function cut(span: WallSegment, openings: readonly WallSegment[]): readonly WallSegment[] {
  const pieces: WallSegment[] = [];
  let { a } = span;
  for (const opening of [...openings].sort((one, other) => one.a - other.a)) {
    if (opening.b <= a || opening.a >= span.b) continue;
    if (opening.a > a) pieces.push({ ...span, a, b: opening.a });
    // `a` is where the remaining wall begins. A door at 3 cuts 0–6 into 0–2.55 and 3.45–6.
    a = opening.b;
  }
  // Nothing is left over when an opening reaches the end of the span.
  return a < span.b ? [...pieces, { ...span, a }] : pieces;
}
