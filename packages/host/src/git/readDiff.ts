import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import {
  type ChangedFile,
  type FileDiff,
  failure,
  type GitRequests,
  type GitResult,
} from '@brenvik/shared-types';
import { readPlainFile } from '../files/readPlainFile';
import { readIndex } from './indexEntries';
import { pathInFolder } from './pathsFromTop';
import type { Repository } from './repository';
import { type GitOutput, runGit } from './runGit';

/** A comparison that git makes alone, whatever the configuration asks for. */
export const PLAINLY: readonly string[] = [
  ...['--no-ext-diff', '--no-textconv', '--no-color', '--no-relative', '--find-renames'],
  ...['--submodule=short', '--ignore-submodules=dirty'],
];
/** Its text in git's usual form. */
export const PLAIN_DIFF: readonly string[] = [
  ...PLAINLY,
  ...['--src-prefix=a/', '--dst-prefix=b/', '--unified=3', '--inter-hunk-context=0'],
];

/** A page could not show more, and would stand still while it tried. */
export const SHOWN = { mostBytes: 20 * 1024 * 1024 };

const IMAGE = /\.(png|jpe?g|gif|webp|avif|bmp|ico)$/i;

export function diffAnswer(output: GitOutput, path = ''): GitResult<FileDiff> {
  if (!output.success) return output;
  const diff = output.stdout;
  const isBinary = /^Binary files .+ differ$/m.test(diff) && !/^@@/m.test(diff);
  if (!isBinary) return { success: true, diff };
  return { success: true, diff, isBinary, isImage: IMAGE.test(path) };
}

/** What the working tree adds to the index; of a file that git does not know, all of it. */
export async function workingDiff(repository: Repository, path: string) {
  const { root } = repository;
  // Of a conflicted file, the difference to our side.
  const known = await runGit(root, ['diff', '--ours', ...PLAIN_DIFF, '--', path], SHOWN);
  if (!known.success || known.stdout) return diffAnswer(known, path);
  const index = await readIndex(repository, [path]);
  if (!index.success || index.entries.length > 0) return diffAnswer(known, path);
  const found = await lstat(join(root, path)).catch(() => undefined);
  if (found?.isDirectory()) return failure(`"${path}" is a repository of its own.`);
  if (!found?.isFile() && !found?.isSymbolicLink()) return diffAnswer(known, path);
  const args = ['diff', '--no-index', ...PLAIN_DIFF, '--', '/dev/null', path];
  return diffAnswer(await runGit(root, args, { ...SHOWN, goodCodes: [0, 1] }), path);
}

/** What the index adds to HEAD. */
export async function stagedDiff(repository: Repository, path: string) {
  const diff = (...paths: readonly string[]) =>
    runGit(repository.root, ['diff', '--cached', ...PLAIN_DIFF, '--', ...paths], SHOWN);
  const own = await diff(path);
  if (!own.success || !/^new file mode/m.test(own.stdout.split('\n@@', 1)[0] ?? '')) {
    return diffAnswer(own, path);
  }
  // Renamed: without its old name every line of the file would count as new.
  const [origin] = await originsOf(repository, [path]);
  return diffAnswer(origin ? await diff(origin, path) : own, path);
}

/** The old names of files that were renamed in the index. */
export async function originsOf({ root }: Repository, renamed: readonly string[]) {
  const args = ['diff-index', '--cached', '-M', '--diff-filter=R', '--name-status', '-z', 'HEAD'];
  const renames = await runGit(root, args);
  if (!renames.success) return []; // before the first commit
  const fields = renames.stdout.split('\0');
  const wanted = new Set(renamed);
  return fields.flatMap((field, index) => {
    const [from, to] = [fields[index + 1], fields[index + 2]];
    return index % 3 === 0 && field && from && to && wanted.has(to) ? [from] : [];
  });
}

type Counts = Extract<
  Awaited<ReturnType<GitRequests['git:diffStat']>>,
  { readonly success: true }
>['stats'];

/** Reads `--numstat -z`; a renamed file has its two names in fields of their own, and a binary one no counts. */
export function readLineCounts(output: string): ChangedFile[] {
  const counts: ChangedFile[] = [];
  const fields = output.split('\0').values();
  for (const field of fields) {
    const [, added = '', removed = '', name = ''] = /^(\d+|-)\t(\d+|-)\t(.*)$/s.exec(field) ?? [];
    if (!added) continue;
    if (!name) fields.next(); // the old name
    const path = name || (fields.next().value ?? '');
    counts.push({ path, added: Number(added) || 0, removed: Number(removed) || 0 });
  }
  return counts;
}

const UNTRACKED_AT_MOST = 2000;
const COUNTED_BYTES = 4 * 1024 * 1024;

async function lineCount(file: string): Promise<number> {
  const found = await lstat(file).catch(() => undefined);
  if (found?.isSymbolicLink()) return 1;
  const content = await readPlainFile(file, COUNTED_BYTES).catch(() => undefined);
  if (!content || content.subarray(0, 8000).includes(0)) return 0; // binary, by git's own rule
  let lines = content.length > 0 && content.at(-1) !== 10 ? 1 : 0;
  for (let at = content.indexOf(10); at >= 0; at = content.indexOf(10, at + 1)) lines += 1;
  return lines;
}

/** How many lines differ between HEAD and the working tree. */
export async function diffStat(
  repository: Repository,
): Promise<GitResult<{ readonly stats: Counts }>> {
  const { root } = repository;
  const [tracked, untracked] = await Promise.all([
    runGit(root, ['diff', '--numstat', '-z', ...PLAINLY, 'HEAD', '--']),
    runGit(root, ['ls-files', '--others', '--exclude-standard', '-z']),
  ]);
  if (!untracked.success) return untracked;
  // Before the first commit, everything in the index is new.
  const known = tracked.success
    ? tracked
    : await runGit(root, ['diff', '--cached', '--numstat', '-z', ...PLAINLY]);
  if (!known.success) return known;
  const paths = untracked.stdout.split('\0').filter(Boolean).slice(0, UNTRACKED_AT_MOST);
  const added = await Promise.all(
    paths.map(async (path) => ({ path, added: await lineCount(join(root, path)), removed: 0 })),
  );
  const stats = [...readLineCounts(known.stdout), ...added].map(
    ({ path, ...counts }) => [pathInFolder(repository, path), counts] as const,
  );
  return { success: true, stats: Object.fromEntries(stats) };
}

/** Nothing, when the file does not exist there. */
export async function fileAtRef(
  repository: Repository,
  ref: string,
  path: string,
): Promise<GitResult<{ readonly content: string }>> {
  if (ref.startsWith('-') || ref.includes(':')) return failure(`"${ref}" names no commit.`);
  const content = await runGit(repository.root, ['cat-file', 'blob', `${ref}:${path}`]);
  return content.success ? { success: true, content: content.stdout } : content;
}
