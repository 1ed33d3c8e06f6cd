import { posix } from 'node:path';
import { failure, type GitResult } from '@brenvik/shared-types';
import type { Repository } from './repository';

/** A page's paths begin at its folder, git's own at the top of the repository. Nothing outside of that passes. */
export function pathsFromTop(
  { prefix }: Pick<Repository, 'prefix'>,
  paths: readonly unknown[],
): GitResult<{ readonly paths: readonly string[] }> {
  const places: string[] = [];
  for (const path of paths) {
    const place = typeof path === 'string' && path ? posix.normalize(prefix + path) : '';
    const isInside = place && !posix.isAbsolute(String(path)) && !/^\.\.(\/|$)|\0/.test(place);
    if (!isInside || /(^|\/)\.git(\/|$)/i.test(place)) {
      return failure(`"${path}" is no file of this repository.`);
    }
    places.push(place.replace(/(?<=.)\/$/, '')); // git lists a repository in a folder as "name/"
  }
  return { success: true, paths: places };
}

/** The way back: what lies above the page's folder begins with "../". */
export const pathInFolder = ({ prefix }: Pick<Repository, 'prefix'>, path: string) =>
  prefix ? posix.relative(prefix, path) : path;

/** Whether a path is among those given, by itself or in a folder of theirs. */
export function isAmong(given: readonly string[]): (path: string) => boolean {
  const places = new Set(given);
  return (path) => {
    let place = path.replace(/\/$/, '');
    while (place && !places.has(place)) place = place.slice(0, Math.max(place.lastIndexOf('/'), 0));
    return place !== '' || places.has('.');
  };
}
