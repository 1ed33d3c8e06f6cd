import { done, type GitResult } from '@brenvik/shared-types';
import { conflictedPaths } from './indexEntries';
import type { Repository } from './repository';
import type { GitOutput } from './runGit';
import { readUnderway } from './underway';

export type Conflicts = { readonly hasConflicts?: boolean };

/** Conflicts are no failure: what could be done is done, and the rest waits for the user. */
export async function withConflicts(
  repository: Repository,
  output: GitOutput,
): Promise<GitResult<Conflicts>> {
  if (output.success) return done;
  const hasConflicts = (await conflictedPaths(repository)).size > 0;
  const hasStopped = output.errorCode?.startsWith('CONFLICT') && (await readUnderway(repository));
  return hasConflicts || hasStopped ? { success: true, hasConflicts } : output;
}
