import { hslOf, isSimilar } from './colour';

type Region = 'hair' | 'skin' | 'clothes';
export type BodyPart = 'head' | 'arm' | 'leg' | 'torso';

/** One corner of a triangle, as the model has it. */
export interface Corner {
  readonly colour: number;
  readonly part: BodyPart;
  readonly x: number;
  readonly y: number;
  /** How far the surface faces forward: 1 is straight ahead. */
  readonly forward: number;
}
export interface PaintedCorner {
  readonly region: Region;
  readonly colour: number;
}
export interface CharacterRegions {
  readonly corners: readonly PaintedCorner[];
  /** The middle tone of each, around which the others are shaded. */
  readonly base: { readonly hair?: number; readonly skin?: number };
}

/** The colours that are skin in the colour map of the models. A model uses one of these groups. */
const SKIN_PALETTES = [
  '#cc875f #efba94 #e6ae87 #e9b28c #ecb690 #d28f68 #d5946d #f2bf99 #dd9f78 #e0a57e',
  '#875541 #ad5f41 #8b5641 #a95e41 #a55d41 #a25c41 #8f5741 #935841 #9e5b41 #b06041',
  '#b36343 #eb9268 #c06e4c #d27d58 #df8760 #cf7a55 #e38b62 #d6805a #bc6a49 #cb7752 #c6724f #da845d #e78f65 #b76646 #f1976c',
].map(
  (colours) => new Set(colours.split(' ').map((colour) => Number.parseInt(colour.slice(1), 16))),
);

/** Below this height the head is face. */
const FACE_TOP = 0.556;
const FRINGE = 0.5;
const FACE_HALF = 0.2;

function countColours(corners: readonly Corner[]): ReadonlyMap<number, number> {
  const counts = new Map<number, number>();
  for (const { colour } of corners) counts.set(colour, (counts.get(colour) ?? 0) + 1);
  return counts;
}
function mostFrequent(
  counts: ReadonlyMap<number, number>,
  accepts: (colour: number, count: number) => boolean = () => true,
): number | undefined {
  let best: number | undefined;
  let most = 0;
  for (const [colour, count] of counts) {
    if (count <= most || !accepts(colour, count)) continue;
    best = colour;
    most = count;
  }
  return best;
}
const mean = (numbers: readonly number[]) =>
  numbers.reduce((sum, one) => sum + one, 0) / numbers.length;

function skinPalette(head: readonly Corner[], arms: readonly Corner[]): ReadonlySet<number> {
  const [onHead, onArms] = [countColours(head), countColours(arms)];
  const shared = SKIN_PALETTES.map((palette) =>
    [...palette].reduce((sum, colour) => {
      const [one = 0, other = 0] = [onHead.get(colour), onArms.get(colour)];
      return one && other ? sum + one + other : sum;
    }, 0),
  );
  const most = Math.max(...shared);
  if (most > 0) return SKIN_PALETTES[shared.indexOf(most)] as ReadonlySet<number>;
  // With covered arms, the palette that lies lowest on the head is the face.
  const heights = SKIN_PALETTES.map((palette) => {
    const found = head.filter(({ colour }) => palette.has(colour));
    return found.length < 30 ? Number.POSITIVE_INFINITY : mean(found.map(({ y }) => y));
  });
  return SKIN_PALETTES[heights.indexOf(Math.min(...heights))] as ReadonlySet<number>;
}

/** Finds out which corners of a model are hair, skin and clothes. Three corners in a row are a triangle. */
export function characterRegions(base: string, corners: readonly Corner[]): CharacterRegions {
  const head = corners.filter(({ part }) => part === 'head');
  const palette = skinPalette(
    head,
    corners.filter(({ part }) => part === 'arm'),
  );
  const isSkin = (colour: number) => palette.has(colour);
  const onHead = countColours(head);
  const hair = mostFrequent(
    onHead,
    (colour, count) => !isSkin(colour) && (count >= 10 || hslOf(colour).l >= 0.36),
  );
  const skin = mostFrequent(onHead, isSkin);
  const front = head.filter(({ colour, forward }) => forward > 0.8 && isSkin(colour));
  const faceSkin = mostFrequent(countColours(front)) ?? skin;

  /** The face of a model is painted over with skin, and what hangs into it stays hair. */
  function isFace(colour: number, x: number, y: number, forward: number): boolean {
    if (y >= FACE_TOP) return false;
    const isHair = hair !== undefined && isSimilar(colour, hair);
    const hasBeard = base === 'male-b';
    const hasFringe = (base === 'male-a' || base === 'male-f') && y > FRINGE;
    if (isHair && (hasBeard || hasFringe)) return false;
    return !isHair || (forward > 0.2 && Math.abs(x) < FACE_HALF);
  }
  const painted: PaintedCorner[] = [];
  for (let first = 0; first < corners.length; first += 3) {
    const triangle = corners.slice(first, first + 3);
    const [{ colour, part }] = triangle as [Corner];
    const [x, y, forward] = (['x', 'y', 'forward'] as const).map((side) =>
      mean(triangle.map((corner) => corner[side])),
    ) as [number, number, number];
    const isPaintedOver =
      !isSkin(colour) && part === 'head' && faceSkin !== undefined && isFace(colour, x, y, forward);
    const region = isSkin(colour) || isPaintedOver ? 'skin' : part === 'head' ? 'hair' : 'clothes';
    for (const corner of triangle) {
      painted.push({ region, colour: isPaintedOver ? faceSkin : corner.colour });
    }
  }

  function middleTone(region: Region, wanted: number | undefined): number | undefined {
    const found = painted.filter((corner) => corner.region === region).map(({ colour }) => colour);
    if (wanted !== undefined && found.includes(wanted)) return wanted;
    return found.sort((a, b) => hslOf(a).l - hslOf(b).l)[Math.floor(found.length / 2)];
  }
  return {
    corners: painted,
    base: { hair: middleTone('hair', hair), skin: middleTone('skin', skin) },
  };
}
