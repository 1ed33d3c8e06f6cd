import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { getGitStatusCached } from '../gitStatus';
import { type ChangedFile, changedFileOf } from './changedFile';

export type LineCounts = Readonly<
  Record<string, { readonly added: number; readonly removed: number }>
>;

interface ChangesRead {
  readonly files: readonly ChangedFile[];
  /** Stands in place of the list. */
  readonly error: string | undefined;
}

/** The changed files in git's order, and, when they are counted, the changed lines of each. */
export async function readChanges(
  cwd: string,
  fresh: boolean,
  onCounted: (stats: LineCounts) => void,
): Promise<ChangesRead> {
  const answer = await getGitStatusCached(cwd, { fresh });
  if (!answer?.success) return { files: [], error: answer?.error || 'Not a git repository' };
  void ask(bridge.git?.diffStat(cwd), '').then((counted) => {
    if (counted.success) onCounted(counted.stats);
  });
  return { files: answer.status.files.map(changedFileOf), error: undefined };
}
