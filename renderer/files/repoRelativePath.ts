/*
 * Finds the conflicted file that a path stands for, or gives null when no entry has exactly that
 * name.
 */
import { pathInside } from '../app/format';

export function repoRelativePath(
  path: string,
  repository: string,
  conflicted: readonly { readonly path: string }[],
): string | null {
  const name = pathInside(repository.replace(/[/\\]+$/, ''), path).replace(/^\.\//, '');
  return conflicted.some((file) => file.path === name) ? name : null;
}
