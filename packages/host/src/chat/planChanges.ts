/*
 * Turns the changes that a model suggested into checked plans, and several plans into one git
 * patch. Suggestions are grouped by file, and each group is compared with the folder and with the
 * text that the model saw; one refusal drops the whole plan. The project is only read here,
 * because the patch is made from copies in a temporary folder. A plan carries the name of the
 * content it replaces, so that a later step can tell whether the file has moved on.
 */
import { copyFile, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { type ChangeProposal, failure, type Result } from '@brenvik/shared-types';
import type { SuggestedChange } from '../agents/agentOrder';
import { isInFolder } from '../agents/mayAct';
import { readTextFile } from '../files/textFile';
import { PLAIN_DIFF } from '../git/readDiff';
import { runGit } from '../git/runGit';
import { contentAt, readContentName } from '../snapshots/contentName';
import { LINK, PROGRAM } from '../snapshots/foundFiles';
import { isInside } from '../snapshots/restoreFiles';

/** A change that a model without tools suggested, checked against the folder. */
export interface PlannedChange {
  readonly path: string;
  /** The name of the content that it replaces. Null: there is no such file yet. */
  readonly replaced: string | null;
  /** Null: the file is deleted. */
  readonly content: string | null;
  /** The only line that goes. */
  readonly line?: { readonly number: number; readonly text: string };
}

/** Checks what a model would change. Nothing is planned when one of the changes cannot be made. */
export async function planChanges(
  folder: string,
  suggested: readonly SuggestedChange[],
): Promise<Result<{ readonly changes: readonly PlannedChange[] }>> {
  // Paths are brought to one form first, so that "notes.md" and "./notes.md" count as the same
  // file.
  const byPath = new Map<string, readonly SuggestedChange[]>();
  for (const one of suggested) {
    const path = relative(folder, resolve(folder, one.path)).split(sep).join('/');
    byPath.set(path, [...(byPath.get(path) ?? []), one]);
  }
  const changes: PlannedChange[] = [];
  for (const [path, [first, ...others]] of byPath) {
    if (!first) continue;
    // A suggestion without a line adds nothing to `lines`. Several suggestions for one file pass
    // only if each names a line: of two, two lines pass, while one line beside a whole new content
    // fails.
    const lines = [first, ...others].flatMap(({ line }) => line ?? []);
    if (others.length > 0 && lines.length <= others.length)
      return failure(`The model wants to change "${path}" in two ways.`);
    const planned = await planChange(folder, path, first, lines);
    if (!planned.success) return planned;
    if (planned.change.content !== first.seen) changes.push(planned.change);
  }
  return { success: true, changes };
}

async function planChange(
  folder: string,
  path: string,
  { content, seen }: SuggestedChange,
  lines: readonly number[],
): Promise<Result<{ readonly change: PlannedChange }>> {
  if (!isInside(path) || !(await isInFolder(folder, path)))
    return failure(`"${path}" is no file of this project.`);
  const file = join(folder, path);
  const replaced = await contentAt(file);
  const planned = (change: Pick<PlannedChange, 'content' | 'line'>) => ({
    success: true as const,
    change: { path, replaced, ...change },
  });
  // Removing a file or a line comes without `content`, so both fail here when nothing is there. A
  // new file needs no `seen`.
  if (replaced === null)
    return content === undefined ? failure(`There is no file "${path}".`) : planned({ content });
  // Stands before the checks below, so a link or a file that the model has not read can still be
  // deleted whole.
  if (content === undefined && lines.length === 0) return planned({ content: null });

  if (readContentName(replaced)?.mode === LINK) return failure(`"${path}" is only a link.`);
  // What the model has not read would be lost.
  if (seen === undefined)
    return failure(`The model has not read "${path}". Select the file with "@", and ask again.`);
  const now = await readTextFile(file);
  if (!now.success || now.content !== seen)
    return failure(`"${path}" has changed while the model was working. Ask again.`);
  if (content !== undefined) return planned({ content });

  const missing = lines.find((line) => lineOf(seen, line) === undefined);
  if (missing !== undefined) return failure(`"${path}" has no line ${missing}.`);
  // The 0 is never used: `number` counts only when there is exactly one line. With several, `line`
  // is left out and the change is an ordinary edit.
  const [number = 0] = lines;
  return planned({
    content: withoutLines(seen, lines),
    ...(lines.length === 1 && { line: { number, text: lineOf(seen, number) ?? '' } }),
  });
}

/** Counted from 1. Nothing stands behind the last line break. */
export function lineOf(text: string, line: number): string | undefined {
  const lines = text.split('\n');
  return line === lines.length && lines.at(-1) === '' ? undefined : lines[line - 1];
}
export const withoutLines = (text: string, lines: readonly number[]) =>
  text
    .split('\n')
    .filter((_, index) => !lines.includes(index + 1))
    .join('\n');

/** Several changes as one patch, of which the user can choose files. */
export async function proposalOf(
  folder: string,
  changes: readonly PlannedChange[],
): Promise<Result<{ readonly proposal: ChangeProposal }>> {
  const copies = await mkdtemp(join(tmpdir(), 'brenvik-patch-'));
  const files: { id: string; path: string; added: number; removed: number }[] = [];
  let patch = '';
  try {
    for (const { path, replaced, content } of changes) {
      // The folders are called `a` and `b` because git runs with `--no-prefix`, and their names
      // then serve as the usual prefixes.
      const before = join(copies, 'a', path);
      const after = join(copies, 'b', path);
      for (const file of [before, after]) await mkdir(dirname(file), { recursive: true });
      if (replaced !== null) await copyFile(join(folder, path), before);
      // Git compares modes too. Without this, the edit of a program would also take away its right
      // to run.
      const mode = readContentName(replaced ?? '')?.mode === PROGRAM ? 0o755 : 0o644;
      if (content !== null) await writeFile(after, content, { mode });
      const sides = [
        replaced === null ? '/dev/null' : `a/${path}`,
        content === null ? '/dev/null' : `b/${path}`,
      ];
      const args = ['diff', '--no-index', ...PLAIN_DIFF, '--binary', '--no-prefix', '--', ...sides];
      // With `--no-index`, git ends with 1 when the sides differ, which is the normal case here.
      const diff = await runGit(copies, args, { goodCodes: [0, 1] });
      if (!diff.success) return failure(diff.error);
      if (!diff.stdout) continue;
      // git gives a new or deleted file the same name on both sides.
      patch += diff.stdout.replace(/^diff --git .*/, () => `diff --git a/${path} b/${path}`);
      // Counting starts at the first hunk, so that the `---` and `+++` lines of the header do not
      // count.
      const body = diff.stdout.slice(diff.stdout.indexOf('\n@@'));
      const count = (sign: RegExp) => body.match(sign)?.length ?? 0;
      files.push({ id: path, path, added: count(/^\+/gm), removed: count(/^-/gm) });
    }
    return { success: true, proposal: { files, patch } };
  } finally {
    await rm(copies, { recursive: true, force: true });
  }
}
