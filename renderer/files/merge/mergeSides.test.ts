/*
 * Checks the sentences that a merge state and git's two status letters turn into. The branches are
 * shared by the cases, so that mostly the state decides the wording.
 */
import type { MergeState } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { conflictKindOf, conflictKindSentence, mergeSides } from './mergeSides';

const branches = { currentBranch: 'main', mergingBranch: 'beans', conflictedFiles: [] };
const commit = { hash: '1f2e3d4', message: 'Sow' };

// Step 0 counts as no step, and missing branches fall back to "your branch" and "upstream".
test.each<[MergeState, string]>([
  [{ ...branches, state: 'merging' }, 'Merging beans into main'],
  [
    { ...branches, state: 'rebasing', ontoBranch: 'main', rebaseStep: 2, rebaseTotalSteps: 5 },
    'Rebasing beans onto main · step 2 of 5',
  ],
  [{ state: 'rebasing', rebaseStep: 0, conflictedFiles: [] }, 'Rebasing your branch onto upstream'],
  [
    { ...branches, state: 'cherry-picking', sourceCommit: commit },
    'Cherry-picking 1f2e3d4 Sow onto main',
  ],
  [{ ...branches, state: 'none' }, 'Resolving conflicts'],
])('%j reads "%s"', (merge, summary) => expect(mergeSides(merge).summary).toBe(summary));

test.each([
  ['DU', 'Deleted on Current · main, changed on Incoming · beans.'],
  ['UA', 'Added on Incoming · beans only, but git could not merge it cleanly.'],
  ['M ', undefined],
])('%s: %s', (letters, sentence) => {
  // "M " is a plain staged change and no conflict, so there is no kind and the expression ends as
  // undefined before a sentence is asked for.
  const kind = conflictKindOf(letters.charAt(0), letters.charAt(1));
  const sides = mergeSides({ ...branches, state: 'merging' });
  expect(kind && conflictKindSentence(kind, sides)).toBe(sentence);
});
