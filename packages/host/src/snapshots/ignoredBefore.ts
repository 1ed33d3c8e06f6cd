/*
 * Rebuilds the ignore rules of an earlier snapshot in a scratch folder and lets git judge the
 * given paths there. Rules come from the tree first, then from today's disk for parent folders
 * where the tree has none. Paths enter and leave relative to the folder, but carry the prefix from
 * the top of the repository in between, so that rules above the folder apply too.
 */
import { randomUUID } from 'node:crypto';
import { copyFile, mkdir, rm } from 'node:fs/promises';
import { join, posix } from 'node:path';
import type { GitResult } from '@brenvik/shared-types';
import { checkOut } from './checkOut';
import type { FileContent } from './contentName';
import { FILE } from './foundFiles';
import { fileAt, listOf, pathsOf } from './paths';
import { isRules, PLAIN, placeOf, RULES } from './place';
import type { Store } from './store';

/** Which of these files were ignored when the snapshot was taken. */
export async function ignoredBefore(
  store: Store,
  folder: string,
  tree: string,
  paths: readonly string[],
): Promise<GitResult<{ readonly ignored: readonly string[] }>> {
  if (paths.length === 0) return { success: true, ignored: [] };
  const [{ top, prefix }, listed] = await Promise.all([
    placeOf(folder),
    store.git(['ls-tree', '-r', '-z', tree]),
  ]);
  if (!listed.success) return listed;
  const rules = new Map<string, FileContent>();
  for (const entry of pathsOf(listed.bytes)) {
    const [, mode = '', hash = '', path = ''] = /^(\d+) \w+ (\w+)\t(.+)$/s.exec(entry) ?? [];
    // With the prefix "packages/app/", the entry "src/.gitignore" is kept as
    // "packages/app/src/.gitignore".
    if (mode === FILE && isRules(path)) rules.set(prefix + path, { mode, hash });
  }

  // git reads the rules from the disk alone, so they are written into a folder without other files.
  const copy = join(store.gitDir, `working-${randomUUID()}`);
  // Should the process die before `finally`, the "working-" name lets cleanStores remove the
  // folder after a day.
  try {
    await mkdir(copy);
    const failed = await checkOut(store, copy, rules);
    if (failed) return failed;
    // Rules that ignore themselves are in no snapshot, and those above the folder neither.
    for (const parent of parentsOf(paths.map((path) => prefix + path))) {
      const file = posix.join(parent, RULES);
      if (rules.has(file)) continue;
      await mkdir(fileAt(copy, parent), { recursive: true });
      await copyFile(fileAt(top, file), fileAt(copy, file)).catch(() => {}); // most have none
    }
    const start = `./${prefix}`;
    // Exit code 1 only means that no path is ignored. `--no-index` judges tracked paths by the
    // rules as well.
    const asked = await store.git(['check-ignore', '--no-index', '-z', '--stdin'], {
      env: { ...PLAIN.env, GIT_WORK_TREE: copy },
      input: listOf(paths.map((path) => start + path)),
      goodCodes: [0, 1],
    });
    if (!asked.success) return asked;
    // "./packages/app/dist/a.js" loses its first 15 characters and becomes "dist/a.js" again.
    return { success: true, ignored: pathsOf(asked.bytes).map((path) => path.slice(start.length)) };
  } finally {
    await rm(copy, { recursive: true, force: true });
  }
}

function parentsOf(paths: readonly string[]): ReadonlySet<string> {
  const parents = new Set<string>();
  for (const path of paths) {
    let parent = path;
    // "a/b/c.ts" adds "a/b", "a" and "."; a parent already in the set ends the climb, as its own
    // parents are there too.
    do parent = posix.dirname(parent);
    while (!parents.has(parent) && parents.add(parent) && parent !== '.');
  }
  return parents;
}
