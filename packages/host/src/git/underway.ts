import { join } from 'node:path';
import { readPlainFile } from '../files/readPlainFile';
import type { Repository } from './repository';

const LARGEST_NOTE = 1024 * 1024;

/** git notes what it is in the middle of in files of its own folder. Mostly there are none. */
export function readNote({ gitDir }: Pick<Repository, 'gitDir'>, name: string) {
  return readPlainFile(join(gitDir, name), LARGEST_NOTE).then(
    (text) => text.toString().trim(),
    () => undefined,
  );
}

export type Underway = 'rebase' | 'am' | 'merge' | 'cherry-pick' | 'revert';

/** By git's word for it. A rebase picks commits too, so it is looked for first. */
export async function readUnderway(repository: Repository): Promise<Underway | undefined> {
  const names = ['rebase-merge/onto', 'rebase-apply/onto', 'rebase-apply/next'];
  const heads = ['MERGE_HEAD', 'CHERRY_PICK_HEAD', 'REVERT_HEAD', 'sequencer/todo'];
  const notes = await Promise.all([...names, ...heads].map((name) => readNote(repository, name)));
  const [merge, apply, patches, merged, picked, reverted, todo] = notes;
  if (merge || apply) return 'rebase';
  if (patches) return 'am';
  if (merged) return 'merge';
  if (picked) return 'cherry-pick';
  if (reverted) return 'revert';
  // Between two commits of a series there is only the list of the rest.
  return todo ? (todo.startsWith('revert') ? 'revert' : 'cherry-pick') : undefined;
}
