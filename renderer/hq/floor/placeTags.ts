/** In pixels from the corner of the floor. `x` is the middle. */
interface Box {
  readonly x: number;
  readonly top: number;
  readonly w: number;
  readonly h: number;
}
interface Size {
  readonly w: number;
  readonly h: number;
}
/** The head of a person, and the size of the tag above it. */
interface TagToPlace extends Size {
  readonly id: string;
  readonly x: number;
  readonly y: number;
}
export interface PlacedTag extends Box {
  readonly id: string;
  /** There is no room above the person. */
  readonly isBeside?: boolean;
}

const ABOVE_HEAD = 10;
const BESIDE_HEAD = 28;
const EDGE = 8;
const GAP = 4;
const STEP = 6;
const MOST_STEPS = 12;

/** Moves a box up until it covers none of the others. */
function riseAbove(box: Box, others: readonly Box[]): Box {
  let { top } = box;
  for (let step = 0; step < MOST_STEPS; step++) {
    const inTheWay = others.find(
      (other) =>
        Math.abs(other.x - box.x) < (other.w + box.w) / 2 + GAP &&
        top < other.top + other.h + GAP &&
        top + box.h > other.top - GAP,
    );
    if (!inTheWay) break;
    top = inTheWay.top - box.h - STEP;
  }
  return { ...box, top };
}

/** Puts each tag above its person. The lowest people keep the best places, and `pinned` does not move at all. */
export function placeTags(
  tags: readonly TagToPlace[],
  floor: Size,
  pinned?: PlacedTag,
): readonly PlacedTag[] {
  const placed: PlacedTag[] = pinned ? [pinned] : [];
  for (const { id, x, y, w, h } of tags.toSorted((a, b) => b.y - a.y)) {
    if (id === pinned?.id) continue;
    // Near an edge of the floor, the whole tag stays in the picture.
    const inside = Math.max(w / 2 + EDGE, Math.min(x, floor.w - w / 2 - EDGE));
    const above = riseAbove({ x: inside, top: y - h - ABOVE_HEAD, w, h }, placed);
    if (above.top >= EDGE) {
      placed.push({ id, ...above });
      continue;
    }
    const right = x + BESIDE_HEAD + w / 2;
    placed.push({
      ...{ id, w, h, isBeside: true },
      x: right <= floor.w - EDGE ? right : x - BESIDE_HEAD - w / 2,
      top: Math.max(EDGE, Math.min(y - 24, floor.h - h - EDGE)),
    });
  }
  return placed;
}

/** The card of a person under the pointer stands above all tags. */
export function placeCard({ x, y, w, h }: Omit<TagToPlace, 'id'>, tags: readonly Box[]): Box {
  const box = riseAbove({ x, top: y - h - 8, w, h }, tags);
  return { ...box, top: Math.max(4, box.top) };
}
