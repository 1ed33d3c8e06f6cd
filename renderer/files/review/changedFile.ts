/*
 * Turns status entries into what a list row needs: staged or not, a badge, a short count, a split
 * path. changedFileOf builds the ChangedFile that isStaged, hasWorkingChange and statusBadge read,
 * while formatLineCount and splitPath take plain values. None of them keeps state.
 */
import type { FileStatus } from '@brenvik/shared-types';
import { isConflictCode } from '../merge/mergeSides';

/** One entry of a repository's status, with the letters of git's short form. */
export interface ChangedFile {
  readonly path: string;
  readonly index: string;
  readonly working: string;
}
export const changedFileOf = ({ path, index, working_dir }: FileStatus): ChangedFile => ({
  path,
  index,
  working: working_dir,
});

/** git writes "?" on both sides of an untracked file, so a "?" in the index is nothing staged. */
export const isStaged = ({ index }: ChangedFile) => !['', ' ', '?'].includes(index);
export const hasWorkingChange = ({ working }: ChangedFile) => !['', ' '].includes(working);

export interface FileStatusBadge {
  readonly letter: string;
  readonly tone: 'add' | 'del' | 'neutral' | 'conflict';
  readonly label: string;
}
export const BADGE_TONES = {
  add: 'success',
  del: 'danger',
  neutral: undefined,
  conflict: 'warn',
} as const;

const BADGES: Readonly<Record<string, FileStatusBadge>> = {
  '?': { letter: 'U', tone: 'add', label: 'untracked' },
  A: { letter: 'A', tone: 'add', label: 'added' },
  D: { letter: 'D', tone: 'del', label: 'deleted' },
  R: { letter: 'R', tone: 'neutral', label: 'renamed' },
  M: { letter: 'M', tone: 'neutral', label: 'modified' },
};
export function statusBadge(file: ChangedFile): FileStatusBadge {
  // Conflicts come first, since A on both sides would otherwise be found in BADGES as added.
  if (isConflictCode(file.index, file.working))
    return { letter: '!', tone: 'conflict', label: 'conflicted' };
  // The working letter wins: A in the index with D in the working copy shows D.
  const code = file.working.trim() || file.index.trim();
  return BADGES[code] ?? { letter: code || '•', tone: 'neutral', label: 'changed' };
}

/** Short, for counters in narrow rows. */
export function formatLineCount(count: number): string {
  if (count < 1000) return String(count);
  // The decimals depend on the unrounded count, so 9999 becomes 10.0k and 12400 becomes 12k.
  return `${(count / 1000).toFixed(count < 10_000 ? 1 : 0)}k`;
}

export function splitPath(path: string): { readonly name: string; readonly dir: string } {
  const end = path.lastIndexOf('/');
  // Without a slash end is -1: the name is the whole path, and Math.max keeps dir empty instead of
  // cutting off the last character.
  return { name: path.slice(end + 1), dir: path.slice(0, Math.max(end, 0)) };
}
