/*
 * Checks who gets a piece of work and which stage follows it, with small teams made by `member`
 * and tables of times made by `free`. The order within a team matters, since it settles ties.
 */
import { expect, test } from 'vitest';
import {
  afterBuild,
  mainArea,
  pickDeveloper,
  pickProductManager,
  pickReviewer,
  pickTeamLead,
  touchesSchema,
} from './hq-policy';
import type { StaffPosition } from './hq-roles';

const member = (id: string, position: StaffPosition, ...specialties: string[]) => ({
  ...{ id, position, specialties },
});
const free = (times: Record<string, number> = {}) => new Map(Object.entries(times));

test('a lead of the area goes before one who is free sooner', () => {
  const team = [
    member('pam', 'product-manager'),
    member('mobile', 'team-lead', 'mobile'),
    member('full', 'team-lead', 'fullstack'),
  ];
  expect(pickProductManager(team, free())?.id).toBe('pam');
  // The full-stack lead covers "backend" and is chosen although the other lead is free sooner.
  expect(pickTeamLead(team, free({ full: 9 }), 'backend')?.id).toBe('full');
  // Neither lead knows databases, so both are considered and only the time counts.
  expect(pickTeamLead(team, free({ mobile: 9 }), 'database')?.id).toBe('full');
  expect(pickTeamLead(team, free())?.id).toBe('mobile');
});

/**
 * Tom knows databases but is a QA engineer, so he is never chosen as a developer.
 */
const developers = [
  member('tom', 'qa', 'database'),
  member('mo', 'developer', 'mobile'),
  member('fred', 'developer', 'frontend'),
  member('bea', 'developer', 'backend'),
];

// The last two rows lie on either side of the 20-second allowance for a learner: 15 seconds is
// accepted, 25 is not.
test.each([
  ['without a specialty, someone who can build an app', undefined, free(), {}, [], 'fred'],
  ['the one with less in hand among equals', undefined, free(), { fred: 2, bea: 1 }, [], 'bea'],
  ['anyone, when nobody knows the area', 'database', free({ mo: 1 }), {}, ['bea'], 'fred'],
  ['a learner who is free soon after', undefined, free({ bea: 15_000 }), {}, ['bea'], 'bea'],
  ['nobody who would keep it waiting', undefined, free({ bea: 25_000 }), {}, ['bea'], 'fred'],
])('a part goes to %s', (_, specialty, times, load, growth, id) => {
  // `free` only builds a map from a record, so it serves for the load too.
  expect(pickDeveloper(developers, specialty, times, free(load), growth)?.id).toBe(id);
});

test('a change of the database schema is reviewed by someone who knows databases', () => {
  const team = [...developers, member('dan', 'developer', 'database')];
  const times = free({ dan: 60_000 });
  const files = [{ path: 'db\\Migrations\\0001-add-users' }];
  expect(pickReviewer(team, 'bea', 'backend', times, [], files)?.id).toBe('dan');
  // Dan wrote the change and nobody else knows databases, so the specialty decides.
  expect(pickReviewer(team, 'dan', 'backend', times, [], files)?.id).toBe('bea');
  expect(pickReviewer(team, 'bea', 'backend', times)?.id).toBe('fred');
  // Without Fred no app developer is left. Mo and Dan remain, and Mo is free first.
  expect(pickReviewer(team, 'bea', undefined, times, ['fred'])?.id).toBe('mo');
  expect(pickReviewer([developers[3]!], 'bea', 'backend', times)).toBeUndefined();
});

test.each([
  ['queries/report.SQL', true],
  ['drizzle/0001.ts', true],
  ['alembic/versions/1.py', true],
  ['prisma/schema.prisma', true],
  ['src/schema.json', false],
  ['src/immigration/form.ts', false],
])('whether %s touches the schema: %s', (path, answer) => {
  expect(touchesSchema([path])).toBe(answer);
});

test('the area named most often leads, the first among equals', () => {
  expect(mainArea(['', 'mobile', undefined, 'backend', 'frontend', 'backend'])).toBe('backend');
  expect(mainArea(['frontend', 'backend'])).toBe('frontend');
  // The maximum of no counts is -Infinity, which no entry equals.
  expect(mainArea([])).toBeUndefined();
});

test.each([
  [2, true, 'in-review'],
  [0, true, 'in-qa'],
  [0, false, 'done'],
])('with %i reviewers and testing %s a finished part goes to "%s"', (reviewers, qa, stage) => {
  expect(afterBuild({ reviewers, qa })).toBe(stage);
});
