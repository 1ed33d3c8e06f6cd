import type { FileStatus, GitStatus } from '@brenvik/shared-types';
import { pathInFolder } from './pathsFromTop';

/** How many fields stand before the path, by the kind of the entry. */
const FIELDS_BEFORE_PATH: Readonly<Record<string, number>> = { '1': 8, '2': 9, u: 10, '?': 1 };

/**
 * Reads `git status --porcelain=v2 --branch -z`. Its paths begin at the root of the repository; `prefix` is where
 * the asked folder lies in it, and the answer's paths begin there.
 */
export function parseStatus(output: string, prefix = ''): GitStatus {
  const headers = new Map<string, string>();
  const files: FileStatus[] = [];
  const entries = output.split('\0').values();
  const inFolder = (path: string) => pathInFolder({ prefix }, path);

  for (const entry of entries) {
    const [kind = '', ...fields] = entry.split(' ');
    if (kind === '#') headers.set(fields[0] ?? '', fields.slice(1).join(' '));
    const before = FIELDS_BEFORE_PATH[kind];
    if (before === undefined) continue;
    const letters = kind === '?' ? '??' : (fields[0] ?? '').replaceAll('.', ' ');
    files.push({
      path: inFolder(fields.slice(before - 1).join(' ')),
      index: letters.charAt(0),
      working_dir: letters.charAt(1),
      ...(kind === '2' && { from: inFolder(entries.next().value ?? '') }),
    });
  }
  const head = headers.get('branch.head') ?? null;
  const [, ahead = '0', behind = '0'] = /\+(\d+) -(\d+)/.exec(headers.get('branch.ab') ?? '') ?? [];
  return {
    current: head === '(detached)' ? null : head,
    tracking: headers.get('branch.upstream') ?? null,
    ahead: Number(ahead),
    behind: Number(behind),
    detached: head === '(detached)',
    files,
  };
}
