import type { GitResult } from '@brenvik/shared-types';
import { contentName } from './contentName';
import type { SnapshotChange } from './snapshots';
import type { Store } from './store';

const COMPARE = ['diff-tree', '-r', '--no-renames', '--no-ext-diff', '--no-textconv'];

export async function compareTrees(
  store: Store,
  before: string,
  after: string,
): Promise<GitResult<{ readonly files: readonly SnapshotChange[]; readonly patch: string }>> {
  const [list, patch] = await Promise.all([
    store.git([...COMPARE, '-z', '--raw', '--numstat', '--no-abbrev', before, after]),
    store.git([...COMPARE, '--patch', '--src-prefix=a/', '--dst-prefix=b/', before, after]),
  ]);
  if (!list.success) return list;
  if (!patch.success) return patch;
  return { success: true, files: readChanges(list.bytes), patch: patch.bytes.toString() };
}

/** First all files with their contents, then the same files with their numbers of lines. */
function readChanges(output: Buffer): SnapshotChange[] {
  const fields = output.toString().split('\0').filter(Boolean);
  const lines = new Map<string, readonly [added: number, removed: number]>();
  for (const field of fields) {
    const [, added, removed, path = ''] = /^(\d+|-)\t(\d+|-)\t(.+)$/s.exec(field) ?? [];
    if (path) lines.set(path, [Number(added) || 0, Number(removed) || 0]);
  }
  const files: SnapshotChange[] = [];
  for (let at = 0; fields[at]?.startsWith(':'); at += 2) {
    const [modeBefore = '', modeAfter = '', before = '', after = ''] =
      fields[at]?.slice(1).split(' ') ?? [];
    const path = fields[at + 1] ?? '';
    const [added, removed] = lines.get(path) ?? [0, 0];
    files.push({
      ...{ path, added, removed },
      before: contentName(modeBefore, before),
      after: contentName(modeAfter, after),
    });
  }
  return files;
}
