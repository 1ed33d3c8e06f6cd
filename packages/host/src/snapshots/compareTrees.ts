import { join } from 'node:path';
import type { GitFailure, GitResult } from '@brenvik/shared-types';
import { contentName, holds } from './contentName';
import { FILE, findFiles, LARGE, markLarge } from './foundFiles';
import { ignoredBefore } from './ignoredBefore';
import { pathsOf, textOf } from './paths';
import { isRules } from './place';
import type { Changed, SnapshotChange } from './snapshots';
import type { Store } from './store';
import { writeTree } from './writeTree';

/**
 * What became of a folder. An agent may also change what is ignored. Then files enter or leave the snapshots that it
 * never touched, and taking back such a "new" file would delete the user's own.
 */
export async function compareTrees(
  store: Store,
  folder: string,
  before: string,
  after: string,
): Promise<GitResult<Changed>> {
  const listed = await listChanges(store, before, after);
  if (!listed.success) return listed;
  const missing = listed.files.filter((file) => file.after === null).map(({ path }) => path);
  const { files: onlyIgnored } = await findFiles(folder, missing);
  if (onlyIgnored.length === 0) return withoutIgnored(store, folder, before, after, listed);

  const files = markLarge(onlyIgnored, Number.POSITIVE_INFINITY);
  const changes = { top: folder, gone: [], files, folders: new Map() };
  const whole = await writeTree(store, { from: after, prefix: '' }, changes);
  if (!whole.success) return whole;
  const relisted = await listChanges(store, before, whole.tree);
  return relisted.success ? withoutIgnored(store, folder, before, whole.tree, relisted) : relisted;
}

/** New files may have been there and ignored. So may rules that ignore themselves, which snapshots know all the same. */
async function withoutIgnored(
  store: Store,
  folder: string,
  before: string,
  after: string,
  { files }: Listed,
): Promise<GitResult<Changed>> {
  const paths = files
    .filter((file) => file.before === null || (file.after === null && isRules(file.path)))
    .map(({ path }) => path);
  const then = await ignoredBefore(store, folder, before, paths);
  if (!then.success) return then;
  const ignored = new Set(then.ignored);
  const same = await Promise.all(files.map((file) => isOnlyKnownOtherwise(folder, file)));
  const touched = files.filter(({ path }, index) => !ignored.has(path) && !same[index]);
  return withPatch(store, before, after, touched, touched.length === files.length);
}

/** With less room on the disk, a snapshot knows a file by its size and time, of which another one has the content. */
async function isOnlyKnownOtherwise(
  folder: string,
  { path, before, after }: SnapshotChange,
): Promise<boolean> {
  if (!before || !after || isLarge(before) === isLarge(after)) return false;
  const file = join(folder, textOf(path));
  return (await holds(file, before)) && (await holds(file, after));
}

const COMPARE = ['diff-tree', '-r', '--no-renames', '--no-ext-diff', '--no-textconv'];
/** A larger file is compared as a whole, like one that is no text. */
const LARGEST_TEXT = [['core.bigFileThreshold', '1m']] as const;

interface Listed {
  readonly success: true;
  readonly files: readonly SnapshotChange[];
}

/** git names all files with their contents, then the same files with their numbers of lines. */
async function listChanges(
  store: Store,
  before: string,
  after: string,
): Promise<Listed | GitFailure> {
  const args = [...COMPARE, '-z', '--raw', '--numstat', '--no-abbrev', before, after];
  const listed = await store.git(args, { config: LARGEST_TEXT });
  if (!listed.success) return listed;
  const fields = pathsOf(listed.bytes);
  const lines = new Map<string, readonly [added: number, removed: number]>();
  for (const field of fields) {
    const [, added, removed, path = ''] = /^(\d+|-)\t(\d+|-)\t(.+)$/s.exec(field) ?? [];
    if (path) lines.set(path, [Number(added) || 0, Number(removed) || 0]);
  }
  const files: SnapshotChange[] = [];
  for (let at = 0; fields[at]?.startsWith(':'); at += 2) {
    const [modeBefore = '', modeAfter = '', hashBefore = '', hashAfter = ''] =
      fields[at]?.slice(1).split(' ') ?? [];
    const path = fields[at + 1] ?? '';
    const [added, removed] = isLarge(modeBefore, modeAfter) ? [0, 0] : (lines.get(path) ?? [0, 0]);
    files.push({
      ...{ path, added, removed },
      before: contentName(modeBefore, hashBefore),
      after: contentName(modeAfter, hashAfter),
    });
  }
  return { success: true, files };
}

const isLarge = (...modes: readonly string[]) => modes.some((mode) => mode.startsWith(LARGE));

const MOST_LINES = 100_000;
const MOST_FILES = 1000;

/** A page shows the patch and a chat stores it, so what nobody would read is only named. */
async function withPatch(
  store: Store,
  before: string,
  after: string,
  files: readonly SnapshotChange[],
  areAll: boolean,
): Promise<GitResult<Changed>> {
  const shown = new Set<string>();
  let lines = 0;
  for (const file of [...files].sort((one, other) => linesOf(one) - linesOf(other))) {
    lines += linesOf(file);
    if (shown.size === MOST_FILES || lines > MOST_LINES) break;
    if (!isLarge(file.before ?? '', file.after ?? '')) shown.add(file.path);
  }
  const named = files.filter(({ path }) => !shown.has(path));
  const only = named.length > 0 || !areAll ? ['--', ...[...shown].map(textOf)] : [];
  const args = [...COMPARE, '--patch', '--src-prefix=a/', '--dst-prefix=b/', before, after];
  const patch = shown.size > 0 && (await store.git([...args, ...only], { config: LARGEST_TEXT }));
  if (patch && !patch.success) return patch;
  return {
    success: true,
    files: files.map((file) => ({ ...file, path: textOf(file.path) })),
    patch: (patch ? patch.bytes.toString() : '') + named.map(sectionOf).join(''),
  };
}

const linesOf = ({ added, removed }: SnapshotChange) => added + removed;

/** What git writes for a file that is no text. */
function sectionOf({ path, before, after }: SnapshotChange): string {
  const side = (name: string) => {
    const text = `${name}/${textOf(path)}`;
    return /["\\\n\t]/.test(text) ? JSON.stringify(text) : text;
  };
  const [old, next] = [side('a'), side('b')];
  const mode = (content: string | null) => content?.slice(0, 6).replace(LARGE, FILE);
  return [
    `diff --git ${old} ${next}`,
    ...(before === null ? [`new file mode ${mode(after)}`] : []),
    ...(after === null ? [`deleted file mode ${mode(before)}`] : []),
    `Binary files ${before ? old : '/dev/null'} and ${after ? next : '/dev/null'} differ\n`,
  ].join('\n');
}
