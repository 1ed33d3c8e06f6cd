import { posix } from 'node:path';
import { failure, type GitResult } from '@brenvik/shared-types';
import type { Repository } from './repository';

/** A page's paths begin at its folder, git's own at the top of the repository. Nothing outside of that passes. */
export function pathsFromTop(
  { prefix }: Pick<Repository, 'prefix'>,
  paths: readonly unknown[],
): GitResult<{ readonly paths: readonly string[] }> {
  const checked: string[] = [];
  for (const path of paths) {
    const fromTop = typeof path === 'string' && path ? posix.normalize(prefix + path) : '';
    const isInside = fromTop && !posix.isAbsolute(String(path)) && !/^\.\.(\/|$)|\0/.test(fromTop);
    if (!isInside || /(^|\/)\.git(\/|$)/i.test(fromTop)) {
      return failure(`"${path}" is no file of this repository.`);
    }
    checked.push(fromTop.replace(/(?<=.)\/$/, '')); // git lists a repository in a folder as "name/"
  }
  return { success: true, paths: checked };
}

/** The way back: what lies above the page's folder begins with "../". */
export const pathInFolder = ({ prefix }: Pick<Repository, 'prefix'>, path: string) =>
  prefix ? posix.relative(prefix, path) : path;

/** Whether a path is among those given, by itself or in a folder of theirs. */
export function isAmong(given: readonly string[]): (path: string) => boolean {
  const chosen = new Set(given);
  return (path) => {
    let part = path.replace(/\/$/, '');
    while (part && !chosen.has(part)) part = part.slice(0, Math.max(part.lastIndexOf('/'), 0));
    return part !== '' || chosen.has('.');
  };
}
