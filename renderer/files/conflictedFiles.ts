import { knownMergeOf } from './merge/mergeState';
import { repoRelativePath } from './repoRelativePath';

/** The name by which git knows the file, when it is in conflict. */
export const conflictAt = (path: string, repository: string) =>
  repoRelativePath(path, repository, knownMergeOf(repository).conflictedFiles);
