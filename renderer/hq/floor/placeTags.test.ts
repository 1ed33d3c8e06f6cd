/*
 * Checks where tags and the hover card land on a floor of 1000 by 600, with exact pixels.
 */
import { expect, test } from 'vitest';
import { placeCard, placeTags } from './placeTags';

const FLOOR = { w: 1000, h: 600 };
const tag = (id: string, x: number, y: number) => ({ id, x, y, w: 100, h: 40 });

// The near tag gets 320 - 40 - 10 = 270. The far one would start at 250 and overlap it, so it
// rises to 270 - 40 - 6 = 224.
test('the lower of two people keeps the place above its head, and the other tag goes above it', () => {
  expect(placeTags([tag('far', 500, 300), tag('near', 520, 320)], FLOOR)).toEqual([
    { id: 'near', x: 520, top: 270, w: 100, h: 40 },
    { id: 'far', x: 500, top: 224, w: 100, h: 40 },
  ]);
});

test('a tag without room above stands beside its person, inside the floor', () => {
  const [left, right] = placeTags([tag('left', 300, 30), tag('right', 980, 20)], FLOOR);
  expect(left).toMatchObject({ x: 378, top: 8, isBeside: true });
  // To the right the middle would be 980 + 28 + 50 = 1058, past the edge, so it goes left: 980 -
  // 78 = 902.
  expect(right).toMatchObject({ x: 902, top: 8, isBeside: true });
});

test('a tag at the edge of the floor stays in the picture', () => {
  expect(placeTags([tag('kai', 990, 300)], FLOOR)).toMatchObject([{ x: 942, top: 250 }]);
});

test('a tag under the pointer stays, and the others make room for it', () => {
  const pinned = { id: 'kai', x: 500, top: 250, w: 100, h: 40 };
  const placed = placeTags([tag('kai', 700, 500), tag('maya', 500, 300)], FLOOR, pinned);
  expect(placed).toEqual([pinned, { id: 'maya', x: 500, top: 204, w: 100, h: 40 }]);
  // The card starts at 272, rises over the pinned tag to 224, then over the other to 204 - 20 - 6
  // = 178.
  expect(placeCard({ x: 510, y: 300, w: 80, h: 20 }, placed).top).toBe(178);
});
