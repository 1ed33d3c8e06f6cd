import type { FileStatus } from '@brenvik/shared-types';
import { pathInside } from '../app/format';
import { lastGitStatus } from './gitStatus';
import { isConflictCode } from './merge/mergeSides';

const isInConflict = ({ index, working_dir }: FileStatus) => isConflictCode(index, working_dir);

/** As far as the page knows by now. */
function conflictedFilesOf(repository: string): readonly { readonly path: string }[] {
  const answer = lastGitStatus(repository);
  return answer?.success ? answer.status.files.filter(isInConflict) : [];
}

export function repoRelativePath(
  path: string,
  repository: string,
  conflicted: readonly { readonly path: string }[],
): string | null {
  const name = pathInside(repository.replace(/[/\\]+$/, ''), path).replace(/^\.\//, '');
  return conflicted.some((file) => file.path === name) ? name : null;
}

/** The name by which git knows the file, when it is in conflict. */
export const conflictAt = (path: string, repository: string) =>
  repoRelativePath(path, repository, conflictedFilesOf(repository));
