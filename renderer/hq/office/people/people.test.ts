/*
 * Checks where people belong and how they get there, from the presence records to the last step of
 * a walk. The first tests follow the chain `holdPlaces`, `destinations`, `spreadOut` and compare
 * keys, because a key that stays the same means that somebody keeps their place. The walking tests
 * hand such seats to `sendTo` and drive `stepWalker` with a clock of their own, so no real time
 * passes. The last one checks single colours of `repaint`.
 */
import type { HqCompany, ProjectGrant, StaffAgent } from '@brenvik/shared-types';
import { STARTER_SPECIALIST } from '@brenvik/shared-types';
import { Color } from 'three';
import { expect, test } from 'vitest';
import { OFFICE_SETTINGS_DEFAULTS } from '../../settings/officeSettings';
import { planOffice } from '../plan/officePlan';
import type { PeopledFloor, Presence } from '../scene/officePeople';
import { repaint } from './paintCharacter';
import { type Destination, destinations, holdPlaces, NO_PLACES, spreadOut } from './places';
import { stepWalker } from './stepWalker';
import { createWalker, distance, type Ground, sendTo, settle, type Walker } from './walker';

const GARDEN = 'garden';
/**
 * The home project puts people on the garden team by default; `more` comes last and can take that
 * away again.
 */
const agent = (id: string, more: Partial<StaffAgent> = {}): StaffAgent => ({
  ...{ ...STARTER_SPECIALIST, id, homeProject: GARDEN, position: 'developer' as const },
  ...more,
});
const mia = agent('mia', { position: 'assistant', homeProject: undefined });
const team = ['ada', 'ben', 'cleo', 'dan', 'eva', 'finn', 'gil'].map((id) => agent(id));

/**
 * Builds a floor with a single project, whose team is everybody with a home project. People
 * missing from `presence` are nowhere in particular, which sends them to the lounge, or to the
 * desk if they are the assistant. There are no obstacles and no seat fits, so seats stay as the
 * plan has them.
 */
function floorOf(roster: readonly StaffAgent[], presence: Record<string, Presence>): PeopledFloor {
  const grant: ProjectGrant = {
    ...{ projectId: GARDEN, name: GARDEN, scope: 'run', budgetUsdPerDay: 0, branches: [] },
    ...{ grantedAt: 1, team: roster.filter((one) => one.homeProject).map(({ id }) => id) },
  };
  const company: HqCompany = { name: 'HQ', departments: [], connections: [], grants: [grant] };
  return {
    ...{ company, roster, plan: planOffice(company, roster), settings: OFFICE_SETTINGS_DEFAULTS },
    ...{ obstacles: new Map(), seatFits: new Map(), isStill: false },
    presence: new Map(Object.entries(presence)),
  };
}

test('everyone is where their record says, and keeps the place while others come and go', () => {
  const guest = agent('zoe', { homeProject: undefined });
  const roster = [mia, ...team, guest, agent('yan', { homeProject: undefined })];
  const at = { projectId: GARDEN };
  // Each kind of place gets two people where order matters, so that one can leave and the other
  // has to stay.
  const floor = floorOf(roster, {
    ada: { ...at, busy: true },
    ...{ ben: { ...at, meeting: true }, cleo: { ...at, meeting: true } },
    ...{ dan: { ...at, waiting: true }, eva: { ...at, waiting: true } },
    ...{ finn: { office: true, waiting: true }, gil: { lounge: true, waiting: true } },
    zoe: { ...at, busy: true },
  });
  const held = holdPlaces(floor, NO_PLACES);
  const keys = (one: PeopledFloor, places = held) =>
    destinations(one, places).map(({ key }) => key);
  // In roster order: zoe has no desk in the garden and ends up inside its door, and yan, who has
  // no record, follows gil in the lounge.
  expect(keys(floor)).toEqual([
    'assistant-desk',
    'project:garden:ada',
    ...['project:garden:meeting:0', 'project:garden:meeting:1'],
    ...['project:garden:wait:0', 'project:garden:wait:1'],
    ...['office:wait:0', 'lounge:0', 'project:garden:standing:0', 'lounge:1'],
  ]);

  // ben, dan and gil each held number 0 of their kind of place and now go to their desks.
  const later = { ...floor, presence: new Map(floor.presence) };
  for (const id of ['ben', 'dan', 'gil']) later.presence.set(id, { ...at, busy: true });
  const now = keys(later, holdPlaces(later, held));
  // These are cleo, eva and yan. Without `held` they would all move up to number 0.
  expect([now[3], now[5], now[9]]).toEqual([
    ...['project:garden:meeting:1', 'project:garden:wait:1', 'lounge:1'],
  ]);
});

test('two people who want to stand at one place stand beside each other, and who was there stays', () => {
  const floor = floorOf([mia, ...team], {});
  const seat = { x: 2.4, z: 2.4, facing: 0, pose: 'stand' } as const;
  const wanted: Destination[] = [
    { seat, key: 'here' },
    { seat, key: 'here' },
  ];
  // The newcomer is first in the list on purpose: the one who is parked must win although they
  // come later.
  const [newcomer, first] = spreadOut(wanted, [undefined, { at: seat, key: 'here' }], floor);
  expect(first).toEqual({ seat, key: 'here' });
  expect(newcomer?.key).toMatch(/^here#\d+$/);
  // This is the distance `spreadOut` keeps between two people.
  expect(distance(newcomer?.seat ?? seat, seat)).toBeGreaterThanOrEqual(0.48);
});

test('a crowd that changes places walks there through one door, and nobody is carried', () => {
  const roster = [mia, ...team, ...['h', 'i', 'j', 'k'].map((id) => agent(id))];
  // Leaves out the assistant, so `index` is one less than in the roster. Odd ones get the presence
  // and the rest go to the lounge.
  const everyone = (presence: Presence) =>
    Object.fromEntries(roster.slice(1).map(({ id }, index) => [id, index % 2 ? presence : {}]));
  const inRoom = floorOf(roster, everyone({ projectId: GARDEN, busy: true }));
  const outside = floorOf(roster, everyone({ lounge: true }));
  const { plan, obstacles } = inRoom;
  const ground: Ground = { plan, obstacles, geometry: '', speed: 0.95, isStill: false };
  const walkers = roster.map(({ id }) => createWalker(id));
  const frame = 1 / 30;
  let now = 0;

  // Nobody is parked and no places are held, so each call divides the floor afresh. Walkers and
  // places share the roster's order, which is why the index pairs them.
  function send(floor: PeopledFloor, begin: (walker: Walker, place: Destination) => void) {
    const places = spreadOut(destinations(floor, holdPlaces(floor, NO_PLACES)), [], floor);
    for (const [index, walker] of walkers.entries()) begin(walker, places[index] as Destination);
    return places;
  }
  send(inRoom, (walker, { seat }) => settle(walker, seat));
  // Those in the room leave it while the others come in.
  const swapped = { ...outside, presence: new Map(outside.presence) };
  // Odd numbers in the whole roster are the people who were in the lounge before, since `everyone`
  // counts without the assistant. Six go in while five come out.
  for (const [index, { id }] of roster.entries()) {
    if (index % 2) swapped.presence.set(id, { projectId: GARDEN, busy: true });
  }
  const places = send(swapped, (walker, { seat }) =>
    sendTo(walker, seat, ground, { now, page: 0 }),
  );

  let longestStep = 0;
  // 70 simulated seconds in frames of a thirtieth: `now` counts milliseconds, while `frame` is in
  // seconds.
  for (; now < 70_000; now += frame * 1000) {
    for (const walker of walkers) {
      const { at, phase } = walker;
      stepWalker(walker, walkers, frame, ground, { now, page: now });
      // At speed 0.95 a frame covers about 0.03, so a step of 0.1 or more would be a jump. Steps
      // that start in a phase are not measured.
      if (!phase) longestStep = Math.max(longestStep, distance(at, walker.at));
    }
  }
  expect(walkers.map(({ seat }) => seat)).toEqual(places.map(({ seat }) => seat));
  expect(longestStep).toBeLessThan(0.1);
});

test('a window that slept for a night finds everyone at their place', () => {
  const floor = floorOf([mia, ...team], {});
  const { plan, obstacles } = floor;
  const ground: Ground = { plan, obstacles, geometry: '', speed: 0.95, isStill: false };
  const walker = createWalker('ada');
  walker.at = { ...plan.entrance };
  const seat = { x: 9, z: 2, facing: 1, pose: 'stand' } as const;
  sendTo(walker, seat, ground, { now: 0, page: 0 });
  // Only 100 ms have passed on `now` but eight hours on `page`. A single step has to end the walk,
  // which at this speed would cover less than 0.1.
  stepWalker(walker, [walker], 0.1, ground, { now: 100, page: 8 * 3_600_000 });
  expect(walker).toMatchObject({ seat, at: { x: 9, z: 2 }, path: [] });
});

// The three cases are cloth below the saturation limit, cloth above it, and an ink that equals its
// middle tone.
test.each([
  ['a white shirt stays white', 'clothes', 0xf4f4f2, '#f4f4f2'],
  ['coloured cloth takes the outfit', 'clothes', 0x3070c0, '#632a34'],
  ['the middle tone of the hair is the chosen colour', 'hair', 0x5e3b26, '#8a5a34'],
] as const)('%s', (_, region, colour, expected) => {
  const chosen = { hair: '#8a5a34', skin: '#e8b892', top: '#6e2f3a' };
  const painted = repaint({ region, colour }, { hair: 0x5e3b26, skin: 0xefba94 }, chosen);
  expect(`#${new Color(painted).getHexString()}`).toBe(expected);
});
