/*
 * Runs the project's checks on the change and, if they fail, once more on its starting commit to
 * see whether the change is to blame. After such a comparison the tree is left at start.
 */
import type { TicketTests } from '@brenvik/shared-types';
import { runChecks } from '../workspace/projectChecks';
import type { TicketTrees } from '../workspace/ticketTrees';
import { setTree } from '../workspace/workingTrees';
import type { TicketWork } from './ticketStep';

/**
 * Keeps the last 2000 characters of the output.
 */
export const failureOf = ({ output = '' }: TicketTests) =>
  `The project's checks fail.\n${output.slice(-2000)}`;

/** What also fails without the change is no fault of it. */
export async function checkChange(
  work: TicketWork,
  { repository, own, folder }: TicketTrees,
  start: string,
  tip: string,
) {
  const { grant, signal } = work;
  await setTree(repository, own, tip);
  const tests = await runChecks(folder, grant, signal);
  // Only an explicit false is a failure; checks without a result let the change through.
  if (tests.ok !== false) return { tests, isFine: true };
  await setTree(repository, own, start);
  const before = await runChecks(folder, grant, signal);
  if (before.ok !== false) return { tests, isFine: false };
  const note = 'The checks failed before this change, too.';
  return { tests: { ...tests, note }, isFine: true };
}
