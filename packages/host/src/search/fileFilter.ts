import type { SearchOptions } from '@brenvik/shared-types';
import picomatch from 'picomatch';

/** A filter field as globs: "src" means the folder with all in it, a bare name counts at any depth. */
export function globsOf(field: string | undefined): string[] {
  return (field ?? '')
    .split(/,(?![^{]*\})/)
    .map((part) =>
      part
        .trim()
        .replace(/^!|\/+$/g, '')
        .replace(/^\.\//, ''),
    )
    .filter(Boolean)
    .map((part) => (part.includes('/') ? part.replace(/^\//, '') : `**/${part}`))
    .flatMap((glob) => (glob.endsWith('/**') ? [glob] : [glob, `${glob}/**`]));
}

/** Whether a file, by its path in the project, takes part in a search. */
export function fileFilter({ includePattern, excludePattern }: SearchOptions) {
  const included = globsOf(includePattern);
  const excluded = globsOf(excludePattern);
  const isIncluded = picomatch(included, { dot: true });
  const isExcluded = picomatch(excluded, { dot: true });
  return (path: string) =>
    (included.length === 0 || isIncluded(path)) && !(excluded.length > 0 && isExcluded(path));
}
