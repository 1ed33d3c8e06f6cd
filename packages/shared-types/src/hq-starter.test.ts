/*
 * Checks the starter staff as data: who may hand work to whom, which departments they belong to
 * and who can write files.
 */
import { expect, test } from 'vitest';
import {
  STARTER_DEPARTMENTS,
  STARTER_SECURITY,
  STARTER_SPECIALIST,
  STARTER_TEAM,
} from './hq-starter';

test('the starter staff are handed work only by each other or by the review', () => {
  const callers = STARTER_TEAM.flatMap(({ triggers }) => triggers).flatMap((trigger) =>
    trigger.kind === 'crew' ? trigger.from : [],
  );
  const known = [...STARTER_TEAM.map(({ id }) => id), 'review'];
  expect(callers.filter((caller) => !known.includes(caller))).toEqual([]);
});

test('everyone ready to hire works in a department, and only builders may change files', () => {
  const everyone = [...STARTER_TEAM, STARTER_SPECIALIST, STARTER_SECURITY];
  const departments = STARTER_DEPARTMENTS.map(({ id }) => id);
  expect(everyone.filter(({ department }) => !departments.includes(department))).toEqual([]);
  // Comparing the two id lists fails in both directions: a Write tool without edit mode and write
  // access, or edit mode and write access without the Write tool.
  expect(everyone.filter(({ tools }) => tools.includes('Write')).map(({ id }) => id)).toEqual(
    everyone.filter(({ mode, requires }) => mode === 'edit' && requires.write).map(({ id }) => id),
  );
});
