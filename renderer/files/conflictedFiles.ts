import { pathInside } from '../app/format';
import { conflictedFilesOf } from './merge/mergeState';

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
