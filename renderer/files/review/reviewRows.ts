import { counted } from '../../app/format';
import { isConflictCode } from '../merge/mergeSides';
import {
  type ChangedFile,
  type FileStatusBadge,
  hasWorkingChange,
  isStaged,
  splitPath,
  statusBadge,
} from './changedFile';

/** A file with staged and other changes stands on both. */
export type ReviewSide = 'staged' | 'changes';

export const isConflicted = (file: ChangedFile) => isConflictCode(file.index, file.working);

const STAGED = 'staged:';
export const reviewRowKey = (side: ReviewSide, path: string) =>
  side === 'staged' ? STAGED + path : path;
export const parseReviewRowKey = (key: string) =>
  key.startsWith(STAGED)
    ? { path: key.slice(STAGED.length), staged: true }
    : { path: key, staged: false };

export function rowKeysOfFile(file: ChangedFile): readonly string[] {
  if (isConflicted(file)) return [file.path];
  return [
    ...(isStaged(file) ? [reviewRowKey('staged', file.path)] : []),
    ...(hasWorkingChange(file) ? [file.path] : []),
  ];
}

/** The letter of the side on which the file is shown. */
export const sideBadge = (file: ChangedFile, side: ReviewSide): FileStatusBadge =>
  statusBadge(side === 'staged' ? { ...file, working: ' ' } : file);

export interface ArrangedFiles {
  readonly conflicted: readonly ChangedFile[];
  readonly staged: readonly ChangedFile[];
  readonly changes: readonly ChangedFile[];
}
export function arrangeFiles(files: readonly ChangedFile[], filter: string): ArrangedFiles {
  const wanted = filter.trim().toLowerCase();
  const matching = files.filter(({ path }) => path.toLowerCase().includes(wanted));
  const settled = matching.filter((file) => !isConflicted(file));
  return {
    conflicted: matching.filter(isConflicted),
    staged: settled.filter(isStaged),
    changes: settled.filter(hasWorkingChange),
  };
}

export type ReviewRow = { readonly id: string } & (
  | { readonly kind: 'conflicts'; readonly count: number }
  | { readonly kind: 'conflict'; readonly file: ChangedFile }
  | { readonly kind: 'fault' }
  | {
      readonly kind: 'side';
      readonly side: ReviewSide;
      readonly files: readonly ChangedFile[];
      readonly isOpen: boolean;
    }
  | {
      readonly kind: 'folder';
      readonly key: string;
      readonly folder: string;
      readonly count: number;
      readonly isOpen: boolean;
    }
  | {
      readonly kind: 'file';
      readonly key: string;
      readonly side: ReviewSide;
      readonly file: ChangedFile;
      readonly isOpen: boolean;
    }
  | { readonly kind: 'diff'; readonly key: string }
);

interface Shown {
  readonly isGrouped: boolean;
  readonly open: ReadonlySet<string>;
  readonly collapsed: ReadonlySet<string>;
  readonly hasFault: boolean;
}

export const sideKey = (side: ReviewSide) => `§${side}`;

/** Everything that the panel shows below its header, from top to bottom. */
export function reviewRows(files: ArrangedFiles, shown: Shown): readonly ReviewRow[] {
  const { conflicted } = files;
  return [
    ...(conflicted.length > 0
      ? [{ id: '§conflicts', kind: 'conflicts', count: conflicted.length } as const]
      : []),
    ...conflicted.map(
      (file) => ({ id: `§conflict:${file.path}`, kind: 'conflict', file }) as const,
    ),
    ...(shown.hasFault ? [{ id: '§fault', kind: 'fault' } as const] : []),
    ...sideRows('staged', files.staged, shown),
    ...sideRows('changes', files.changes, shown),
  ];
}

function sideRows(side: ReviewSide, files: readonly ChangedFile[], shown: Shown): ReviewRow[] {
  if (files.length === 0) return [];
  const isOpen = !shown.collapsed.has(sideKey(side));
  const head: ReviewRow = { id: sideKey(side), kind: 'side', side, files, isOpen };
  if (!isOpen) return [head];
  if (!shown.isGrouped) return [head, ...fileRows(side, files, shown.open)];

  const folders = new Map<string, ChangedFile[]>();
  for (const file of files) {
    const { dir } = splitPath(file.path);
    const inFolder = folders.get(dir);
    if (inFolder) inFolder.push(file);
    else folders.set(dir, [file]);
  }
  return [
    head,
    ...[...folders].flatMap(([folder, inFolder]): ReviewRow[] => {
      const key = reviewRowKey(side, folder);
      const isFolderOpen = !shown.collapsed.has(key);
      const count = inFolder.length;
      const row = { id: `§folder:${key}`, kind: 'folder', key, folder, count } as const;
      return [
        { ...row, isOpen: isFolderOpen },
        ...(isFolderOpen ? fileRows(side, inFolder, shown.open) : []),
      ];
    }),
  ];
}

const fileRows = (
  side: ReviewSide,
  files: readonly ChangedFile[],
  open: ReadonlySet<string>,
): ReviewRow[] =>
  files.flatMap((file) => {
    const key = reviewRowKey(side, file.path);
    const isOpen = open.has(key);
    const row: ReviewRow = { id: `§file:${key}`, kind: 'file', key, side, file, isOpen };
    return isOpen ? [row, { id: `§diff:${key}`, kind: 'diff', key }] : [row];
  });

export const isUntracked = ({ working }: ChangedFile) => working === '?';

/** What is asked before many files are discarded, and what git cannot bring back. */
export function discardAllQuestion(files: readonly ChangedFile[], isFiltered: boolean) {
  const untracked = files.filter(isUntracked).length;
  const are = untracked === 1 ? 'is' : 'are';
  return {
    question: `Discard every unstaged change to ${counted(files.length, 'file')}${isFiltered ? ' matching the filter' : ''}?`,
    loss:
      untracked > 0 &&
      `${untracked} of them ${are} untracked and ${are} deleted outright — git has no copy.`,
  };
}
