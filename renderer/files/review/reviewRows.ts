/*
 * Turns a repository's changed files into the flat list of rows of a review panel: conflicts
 * first, then the staged files, then the other changes. arrangeFiles filters the files and sorts
 * them into groups, and reviewRows lays those groups out by what is open, collapsed and grouped by
 * folder. The two sets in Shown hold row keys: the open one those of files, the collapsed one
 * those of sides and folders. No state is kept here, so a caller that opens or closes something
 * passes new sets and builds the rows again.
 */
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
/**
 * A file changed on both sides needs two keys: src/a.ts gives staged:src/a.ts on the staged side
 * and plain src/a.ts on the other.
 */
export const reviewRowKey = (side: ReviewSide, path: string) =>
  side === 'staged' ? STAGED + path : path;
/**
 * Undoes reviewRowKey: staged:src/a.ts comes back as src/a.ts with staged true, and a key without
 * the prefix is taken as a path of the other side.
 */
export const parseReviewRowKey = (key: string) =>
  key.startsWith(STAGED)
    ? { path: key.slice(STAGED.length), staged: true }
    : { path: key, staged: false };

/**
 * The staged key comes first when a file has both. A conflicted file answers with its bare path
 * alone, because arrangeFiles puts it on neither side.
 */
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

/**
 * The lengths need not add up to the number of files: one with staged and other changes is in two
 * lists, while a conflicted one is in the first alone.
 */
export interface ArrangedFiles {
  readonly conflicted: readonly ChangedFile[];
  readonly staged: readonly ChangedFile[];
  readonly changes: readonly ChangedFile[];
}
export function arrangeFiles(files: readonly ChangedFile[], filter: string): ArrangedFiles {
  const wanted = filter.trim().toLowerCase();
  const conflicted: ChangedFile[] = [];
  const staged: ChangedFile[] = [];
  const changes: ChangedFile[] = [];
  // One pass, because there may be tens of thousands, and somebody waits for the first row.
  for (const file of files) {
    // A filter of nothing but spaces is empty after the trim and lets every file through. Folder
    // names match too, since the whole path is searched.
    if (wanted && !file.path.toLowerCase().includes(wanted)) continue;
    if (isConflicted(file)) {
      conflicted.push(file);
      continue;
    }
    if (isStaged(file)) staged.push(file);
    if (hasWorkingChange(file)) changes.push(file);
  }
  return { conflicted, staged, changes };
}

/**
 * The id tells rows apart within the list, while the key is what the open and collapsed sets hold.
 * A file and its diff share one key and differ only in the prefix of their ids.
 */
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

/**
 * The sign in front keeps a side apart from a folder in the same collapsed set: the side is
 * §changes, a folder of that name is changes.
 */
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

  // A Map keeps the order of insertion, so folders stand in the order of their first file, and
  // files of one folder come together even when others lie between them.
  const folders = new Map<string, ChangedFile[]>();
  for (const file of files) {
    const { dir } = splitPath(file.path);
    const inFolder = folders.get(dir);
    if (inFolder) inFolder.push(file);
    else folders.set(dir, [file]);
  }
  const rows: ReviewRow[] = [head];
  for (const [folder, inFolder] of folders) {
    // The side is part of the key, so a folder can be collapsed among the staged files and stay
    // open among the others.
    const key = reviewRowKey(side, folder);
    const isFolderOpen = !shown.collapsed.has(key);
    const count = inFolder.length;
    rows.push({ id: `§folder:${key}`, kind: 'folder', key, folder, count, isOpen: isFolderOpen });
    // Not as arguments of one call: a folder may hold more files than a call takes.
    if (isFolderOpen) for (const row of fileRows(side, inFolder, shown.open)) rows.push(row);
  }
  return rows;
}

function fileRows(
  side: ReviewSide,
  files: readonly ChangedFile[],
  open: ReadonlySet<string>,
): readonly ReviewRow[] {
  const rows: ReviewRow[] = [];
  for (const file of files) {
    const key = reviewRowKey(side, file.path);
    const isOpen = open.has(key);
    rows.push({ id: `§file:${key}`, kind: 'file', key, side, file, isOpen });
    if (isOpen) rows.push({ id: `§diff:${key}`, kind: 'diff', key });
  }
  return rows;
}

export const isUntracked = ({ working }: ChangedFile) => working === '?';

/** What is asked before many files are discarded, and what git cannot bring back. */
export function discardAllQuestion(files: readonly ChangedFile[], isFiltered: boolean) {
  // One untracked file among three reads "1 of them is untracked and is deleted outright"; with
  // none, loss is false instead of a text.
  const untracked = files.filter(isUntracked).length;
  const are = untracked === 1 ? 'is' : 'are';
  return {
    question: `Discard every unstaged change to ${counted(files.length, 'file')}${isFiltered ? ' matching the filter' : ''}?`,
    loss:
      untracked > 0 &&
      `${untracked} of them ${are} untracked and ${are} deleted outright — git has no copy.`,
  };
}
