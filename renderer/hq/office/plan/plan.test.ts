/*
 * Checks the office plan from single rooms up to walks across the floor. Most tests build a small
 * company with the helpers at the top, plan it with the real layout code and compare positions, so
 * a changed size or order in the layout shows up here as a changed number. Others call the room,
 * lounge, decor and path functions directly with hand-made rectangles.
 */
import type { HqCompany, ProjectGrant, StaffAgent } from '@brenvik/shared-types';
import { STARTER_SPECIALIST, STARTER_TEAM } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { findPathInRoom } from './findPathInRoom';
import { layoutLounge } from './lounge';
import { type OfficePlan, planOffice } from './officePlan';
import { areaAt, doorOf } from './planQueries';
import { layoutProjectRoom, type People } from './projectRoom';
import { roomDecorFor } from './roomDecor';
import { guestDesk, sitSpot } from './roomInterior';
import { routeBetween, seatApproach } from './routeBetween';
import { seededRandom } from './seededRandom';
import { wallSegments } from './wallSegments';

/**
 * All grants get the same time, so they keep the order in which a test lists them.
 */
const grant = (projectId: string, team: readonly string[] = []): ProjectGrant => ({
  ...{ projectId, name: projectId, scope: 'run', team, budgetUsdPerDay: 0, branches: [] },
  grantedAt: 1,
});
const company = (...grants: ProjectGrant[]): Pick<HqCompany, 'grants'> => ({ grants });
const assistant: StaffAgent = { ...STARTER_SPECIALIST, id: 'mia', position: 'assistant' };
/**
 * Reduces each area to x, z, w, d and rounds away the noise of adding fractions, so that whole
 * plans can be compared with `toEqual`.
 */
const rectsOf = ({ rects }: OfficePlan) =>
  Object.fromEntries(
    [...rects].map(([id, { x, z, w, d }]) => [id, [x, z, w, d].map((side) => +side.toFixed(6))]),
  );

test('the same seed draws the same numbers', () => {
  const draw = seededRandom('abc');
  const drawn = [draw(), draw(), draw()];
  // Fixed numbers, because any change to the generator would furnish the existing rooms
  // differently.
  const expected = [0.1734548886, 0.4364938251, 0.4366024716];
  for (const [index, number] of expected.entries()) expect(drawn[index]).toBeCloseTo(number, 9);
});

test('an empty company is a lounge at a corridor, and the wall opposite is closed', () => {
  const plan = planOffice(company(), []);
  // The empty north row still takes 4.8, then come 1.4 of corridor and two lounge rows of 4.5.
  expect([plan.length, plan.depth].map((side) => +side.toFixed(6))).toEqual([6.6, 15.2]);
  expect(rectsOf(plan)).toEqual({ lounge: [0, 6.2, 6.6, 9] });
  expect(plan.corridors).toMatchObject([{ x: 0, z: 4.8, w: 6.6, d: 1.4 }]);
  // One unbroken segment over the whole length means that there is no door in it.
  expect(wallSegments(plan)).toContainEqual({ axis: 'h', at: 4.8, a: 0, b: plan.length });
});

test('rooms stand in a row behind the office, and many rooms get a second corridor', () => {
  const one = planOffice(company(grant('garden', ['arda'])), [assistant, ...STARTER_TEAM]);
  expect(one.hall).toBeUndefined();
  expect(rectsOf(one)).toEqual({
    office: [0, 0, 4.8, 4.8],
    'project:garden': [4.8, 0, 4.8, 4.8],
    lounge: [0, 6.2, 9.6, 9],
  });

  const names = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'];
  const many = planOffice(company(...names.map((name) => grant(name))), [assistant]);
  expect(many.hall).toMatchObject({ x: 0, z: 0, w: 1.4, d: many.depth });
  expect(many.areas.map(({ id }) => id).slice(0, 4)).toEqual([
    'lounge',
    'office',
    'project:a',
    'project:b',
  ]);
  // Planning again in the same process must not carry anything over from the first run.
  expect(planOffice(company(...names.map((name) => grant(name))), [assistant])).toEqual(many);
  // No two rooms overlap, and each has its door on a corridor.
  const rects = [...many.rects.values()];
  for (const [index, a] of rects.entries()) {
    for (const b of rects.slice(index + 1)) {
      // Neighbours share an edge, so a tiny overlap from rounding is allowed.
      const apart = a.x + a.w <= b.x + 1e-6 || b.x + b.w <= a.x + 1e-6;
      expect(apart || a.z + a.d <= b.z + 1e-6 || b.z + b.d <= a.z + 1e-6).toBe(true);
    }
  }
  // The lounge comes first and is skipped: it is open to the corridor and needs no door.
  for (const area of many.areas.slice(1)) {
    const door = doorOf(many, area);
    // A step of 0.1 out of the door leads south from a room in row 0 and north from one in row 1,
    // and has to land in the corridor of its band.
    const outside = door && { x: door.x, z: door.z + (door.row === 0 ? 0.1 : -0.1) };
    expect(outside && areaAt(many, outside)).toBe(`corridor:${area.band}`);
  }
});

test('beside a deep room the office keeps its size, and stands at the corridor', () => {
  const crowd = Array.from({ length: 9 }, (_, index): StaffAgent => {
    return { ...STARTER_SPECIALIST, id: `p${index}`, position: 'developer' };
  });
  const team = crowd.map(({ id }) => id);
  // If the room were missing, the empty default would give a depth of 0 and fail the first check
  // below.
  const { office, 'project:garden': garden = [] } = rectsOf(
    planOffice(company(grant('garden', team)), [assistant, ...crowd]),
  );
  const depth = garden[3] ?? 0;
  expect(depth).toBeGreaterThan(4.8);
  // The office's z is what the deeper row has left over, so its south side meets the corridor.
  expect(office).toEqual([0, +(depth - 4.8).toFixed(6), 4.8, 4.8]);
});

test('with a hall, the west wall is closed except for the entrance at the first corridor', () => {
  const names = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'];
  const plan = planOffice(company(...names.map((name) => grant(name))), [assistant]);
  const { z = 0 } = plan.corridors[0] ?? {};
  // Half of the corridor's width of 1.4. The opening in the wall runs from 0.2 to 1.2, so it is 1
  // wide with the entrance in its middle.
  expect(plan.entrance).toEqual({ x: 0.3, z: z + 0.7 });
  expect(wallSegments(plan).filter(({ axis, at }) => axis === 'v' && at === 0)).toEqual([
    { axis: 'v', at: 0, a: 0, b: z + 0.2 },
    { axis: 'v', at: 0, a: z + 1.2, b: plan.depth },
  ]);
});

const people: People = new Map(STARTER_TEAM.map((agent) => [agent.id, agent]));
/**
 * A room in row 0 with a fixed seed, so its furniture is the same in each run.
 */
const room = (keys: readonly string[], more?: { waiting?: number }) =>
  layoutProjectRoom(keys, 0, { people, seed: 'garden', ...more });

test.each([
  { who: 'one developer', keys: ['arda'], waiting: 0, desks: 1, meeting: 0, spots: 0, tables: 0 },
  { who: 'two', keys: ['arda', 'kai'], waiting: 0, desks: 2, meeting: 2, spots: 0, tables: 1 },
  { who: 'a lead alone', keys: ['deniz'], waiting: 0, desks: 1, meeting: 0, spots: 0, tables: 0 },
  {
    ...{
      who: 'thirteen, some waiting',
      keys: Array.from({ length: 13 }, (_, index) => `p${index}`),
    },
    ...{ waiting: 3, desks: 13, meeting: 12, spots: 4, tables: 3 },
  },
])(
  'a room for $who has the desks, tables and seats that they need',
  ({ keys, waiting, ...has }) => {
    const { items, desks, meeting, spots } = room(keys, { waiting });
    expect(desks.size).toBe(has.desks);
    expect([meeting.length, spots.length]).toEqual([has.meeting, has.spots]);
    // The value of `s` picks out the meeting tables among all items of this model.
    expect(items.filter(({ model, s }) => model === 'table' && s === 1.45)).toHaveLength(
      has.tables,
    );
  },
);

test('visitors fill the last free desks, else they sit by themselves', () => {
  const guests = [guestDesk(0), guestDesk(1)];
  // A missing desk gives 0 here instead of an error.
  const xOf = (team: readonly string[], key: string) =>
    room([...team, ...guests]).desks.get(key)?.x ?? 0;
  // The third and fourth desk of a pod stand under the first two.
  expect(xOf(['x', 'y'], guestDesk(0))).toBeCloseTo(xOf(['x', 'y'], 'x'));
  // Three members leave one free desk in the pod of four, which is too few for two guests, so both
  // move to a place more than 2 further along.
  expect(xOf(['x', 'y', 'z'], guestDesk(0))).toBeGreaterThan(xOf(['x', 'y', 'z'], 'x') + 2);
});

test.each([
  ['Podcast studio', 'televisionVintage'],
  ['Video', 'televisionVintage'],
  ['VIDEO', undefined], // an upper-case I becomes a dotless one
  ['Ads', 'coatRackStanding'],
  ['adventure', undefined],
])('a room for "%s" is furnished with %s', (purpose, model) => {
  // The last piece on the left tells the decors apart. The row with `adventure` shows that
  // starting with the same two letters as `Ads` is not enough.
  expect(roomDecorFor(purpose)?.left.at(-1)?.model).toBe(model);
});

test('the lounge grows with those who sit in it', () => {
  // The limit of 0.3 leaves out the bar stools, which have 0.36, so only the seats of the groups
  // are counted.
  const seats = (sitters: number) =>
    layoutLounge(sitters, 12).spots.filter(({ lift }) => lift !== undefined && lift < 0.3).length;
  // The first groups have 13 seats and four sitters may be left over, so 17 still fit and the 18th
  // brings a group of two.
  expect([seats(0), seats(17), seats(18)]).toEqual([13, 13, 15]);
});

test('a way leads round the furniture, and ends at the destination also inside it', () => {
  const rect = { x: 0, z: 0, w: 6, d: 6 };
  // Leaves a gap only between x = 5 and x = 6. The way has to pass beyond 5.19, so it also keeps
  // some distance from the end of the wall.
  const wall = [{ x0: 0, z0: 2.8, x1: 5, z1: 3.2 }];
  const walk = findPathInRoom(rect, wall, { x: 1, z: 1 }, { x: 1, z: 5 });
  expect(walk.at(-1)).toEqual({ x: 1, z: 5 });
  expect(Math.max(...walk.map(({ x }) => x))).toBeGreaterThan(5.19);
  // A short list shows that the way is reduced to its turning points.
  expect(walk.length).toBeLessThan(8);
  const onto = { x: 3, z: 3 };
  expect(findPathInRoom(rect, wall, { x: 1, z: 1 }, onto).at(-1)).toEqual(onto);
  // Now the wall spans the whole room. With no way round, the result is just the destination.
  const closed = [{ ...wall[0], x1: 6 } as (typeof wall)[0]];
  expect(findPathInRoom(rect, closed, { x: 1, z: 1 }, { x: 1, z: 5 })).toEqual([{ x: 1, z: 5 }]);
});

test('nobody squeezes between two pieces of furniture that touch at a corner', () => {
  const rect = { x: 0, z: 0, w: 6, d: 6 };
  const boxes = [
    { x0: 0, z0: 2, x1: 3, z1: 3 },
    { x0: 3, z0: 3, x1: 5, z1: 4 },
  ];
  // The straight line between these points runs exactly through the shared corner at (3, 3). The
  // first box touches the west wall, so the only way round is past the east end of the second.
  const walk = findPathInRoom(rect, boxes, { x: 3.6, z: 2.4 }, { x: 2.4, z: 3.6 });
  expect(Math.max(...walk.map(({ x }) => x))).toBeGreaterThan(5.19);
});

test('between two corridors the way leads through both doors and the hall', () => {
  const names = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'];
  const plan = planOffice(company(...names.map((name) => grant(name))), [assistant]);
  const first = plan.areas.find(({ kind, band }) => kind === 'project' && band === 0);
  const other = plan.areas.find(({ kind, band }) => kind === 'project' && band === 1);
  const centre = (id = '') => {
    const { x = 0, z = 0, w = 0, d = 0 } = plan.rects.get(id) ?? {};
    return { x: x + w / 2, z: z + d / 2 };
  };
  const route = routeBetween(plan, centre(first?.id), centre(other?.id));
  // The two points in the hall are the turns from the first corridor into it and out of it into
  // the second.
  expect(route.map((point) => areaAt(plan, point))).toEqual([
    ...[first?.id, 'corridor:0', 'hall', 'hall', 'corridor:1'],
    ...[other?.id, other?.id],
  ]);
  const lounge = centre('lounge');
  // From the lounge the way starts straight towards the corridor, with no detour to a door.
  expect(
    routeBetween(plan, lounge, { x: lounge.x + 2, z: (plan.corridors[0]?.z ?? 0) + 1 })[0]?.x,
  ).toBe(lounge.x);
});

test('somebody reaches a seat from the front, and from the side where a wall is in front', () => {
  const rect = { x: 0, z: 0, w: 4, d: 4 };
  const approach = (z: number) => seatApproach(rect, [], sitSpot(2, z, 0));
  // Angle 0 looks south, so the front is 0.42 further along z. From z = 3.7 that would be 4.12,
  // outside a room 4 deep, and the approach moves 0.32 to the side instead.
  expect(approach(2)).toEqual({ x: 2, z: 2.42 });
  expect(approach(3.7).x).toBeCloseTo(2.32);
});
