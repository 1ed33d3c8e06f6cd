/*
 * Checks how names are compared, when a first name counts as taken, and which name is suggested
 * next.
 */
import { expect, test } from 'vitest';
import { nameKey, nameTaken, STAFF_NAMES, suggestName } from './hq-names';

test.each([
  ['Zoë', 'zoe'],
  ['Işık', 'isik'],
  ['İpek', 'ipek'],
  ['Anne-Marie', 'annemarie'],
  ['Юлия', ''],
])('"%s" is compared as "%s"', (name, key) => expect(nameKey(name)).toBe(key));

test.each([
  ['Maya Chen', ['Maya'], true],
  [' zoë ', ['Zoe Park'], true],
  ['May', ['Maya'], false],
  ['Chen', ['Maya Chen'], false],
  ['Юлия', ['Юлия'], false],
  ['!!', ['??'], false],
])('"%s" beside %j is taken: %s', (name, staff, taken) => {
  expect(nameTaken(name, staff)).toBe(taken);
});

// After "Luke" comes "Maya", which is taken, so "Adam" follows. After "Ryan" a taken "Kate" ends
// the list, and the search starts again at "Leo".
test.each([
  [[], undefined, 'Leo'],
  [['Leo Brandt'], undefined, 'Ava'],
  [['Maya', 'Lena'], 'Luke', 'Adam'],
  [[], 'Kate', 'Leo'],
  [[], 'Somebody', 'Leo'],
  [['Kate'], 'Ryan', 'Leo'],
  [STAFF_NAMES, 'Max', 'Leo2'],
  [[...STAFF_NAMES, 'Leo2'], undefined, 'Leo3'],
])('beside %j, after %s, the suggestion is %s', (staff, after, name) => {
  expect(suggestName(staff, after)).toBe(name);
});
