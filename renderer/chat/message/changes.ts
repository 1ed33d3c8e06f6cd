/*
 * Sums up changed files for a headline and totals, and takes a patch apart into the added and
 * removed lines of each file. A patch is first divided by file, then each section is read on its
 * own, so that its header is told from its body afresh.
 */
import type { ChangedFile } from '@brenvik/shared-types';
import { splitPatchByFile } from '@brenvik/shared-types';
import { basename, counted } from '../../app/format';
import type { EditRow } from './editDiff';
import type { ChangeTotals } from './props';

type Files = readonly ChangedFile[];

export const changeTotals = (files: Files): ChangeTotals => ({
  fileCount: files.length,
  added: files.reduce((sum, { added }) => sum + added, 0),
  removed: files.reduce((sum, { removed }) => sum + removed, 0),
});

export function changeHeadline(files: Files): string {
  const [first, ...others] = files;
  if (!first) return 'No files changed';
  return `Updated ${others.length > 0 ? counted(files.length, 'file') : basename(first.path)}`;
}

interface FileChangedLines {
  /** Missing for a patch that names no files. */
  readonly path?: string;
  readonly rows: readonly EditRow[];
}

/** The changed lines of a patch, without what stands around them. */
export function patchLinesByFile(patch: string): readonly FileChangedLines[] {
  // Without any section the whole patch is read as one part that has no path.
  const sections = [...splitPatchByFile(patch)];
  const parts: readonly FileChangedLines[] =
    sections.length > 0
      ? sections.map(([path, section]) => ({ path, rows: changedLines(section) }))
      : [{ rows: changedLines(patch) }];
  // A file that was just renamed has no changed lines and drops out here.
  return parts.filter(({ rows }) => rows.length > 0);
}

function changedLines(section: string): readonly EditRow[] {
  // Below the first "@@", "---" is a removed line that begins with "--".
  let isBody = false;
  return section.split('\n').flatMap((line): readonly EditRow[] => {
    if (line.startsWith('@@')) isBody = true;
    const sign = line.charAt(0);
    // "--- a/a.sql" above the first hunk is dropped, while "--- an old remark" below it becomes a
    // removed "-- an old remark". Context and empty lines go too.
    if ((sign !== '+' && sign !== '-') || (!isBody && line.startsWith(sign.repeat(3)))) return [];
    return [{ kind: sign === '+' ? 'add' : 'del', text: line.slice(1) }];
  });
}
