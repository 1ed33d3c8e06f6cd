/*
 * Exchanges the plants in the two back corners of a finished room for furniture that suits its
 * purpose. The words of the purpose choose the decor, and without a match the interior is returned
 * unchanged. The other items keep their ids and their order.
 */
import { type FurnitureItem, item, type RoomInterior, type Row } from './roomInterior';

interface DecorPart {
  readonly model: string;
  readonly y?: number;
}
/** What stands in the two back corners instead of plants. */
interface RoomDecor {
  readonly left: readonly DecorPart[];
  readonly right: readonly DecorPart[];
}

const ON_TOP = 0.4;
/** The first match wins. Users write what a room is for in English or Turkish. */
const DECORS: readonly (RoomDecor & { readonly starts: RegExp })[] = [
  {
    starts: /^(video|film|studio|stüdyo|edit|kurgu|montaj|youtube|podcast|music|müzik|sound)/,
    left: [{ model: 'sideTable' }, { model: 'televisionVintage', y: ON_TOP }],
    right: [{ model: 'speaker' }],
  },
  {
    starts: /^(news|haber|research|araştır|report|rapor|digest|özet|reading|okuma)/,
    left: [{ model: 'bookcaseOpenLow' }, { model: 'books', y: ON_TOP }],
    right: [{ model: 'sideTable' }, { model: 'radio', y: ON_TOP }],
  },
  {
    starts:
      /^(ads?$|advert|reklam|marketing|pazarlama|social|sosyal|campaign|kampanya|brand|marka)/,
    left: [{ model: 'coatRackStanding' }],
    right: [{ model: 'lampSquareFloor' }],
  },
];

export function roomDecorFor(purpose: string): RoomDecor | undefined {
  const words = purpose.toLocaleLowerCase('tr').split(/[^\p{L}\p{N}]+/u);
  // The order of `DECORS` counts, not that of the words: "research video" gets the decor for
  // video. Words match by their beginning, except that "ad" and "ads" must be whole words.
  return DECORS.find(({ starts }) => words.some((word) => starts.test(word)));
}

export function applyRoomDecor(interior: RoomInterior, row: Row, purpose: string): RoomInterior {
  const decor = roomDecorFor(purpose);
  if (!decor) return interior;
  const { w, d } = interior;
  const z = row === 0 ? 0.3 : d - 0.3;
  const corners = [
    { x: 0.3, parts: decor.left },
    { x: w - 0.3, parts: decor.right },
  ];
  const items = interior.items.flatMap((piece): readonly FurnitureItem[] => {
    // Compared exactly, which works because `layoutProjectRoom` computes the corners with the same
    // 0.3 and the same `w` and `d`. Change both together.
    const isPlant = piece.model === 'pottedPlant' && piece.z === z;
    const corner = isPlant && corners.find(({ x }) => x === piece.x);
    if (!corner) return [piece];
    // Parts of a corner share one position, and `y` lifts the upper one onto the lower.
    return corner.parts.map(({ model, y }) =>
      item(model, corner.x, z, row === 0 ? 0 : 2, y === undefined ? {} : { y }),
    );
  });
  return { ...interior, items };
}
