import { access, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { GitResult } from '@brenvik/shared-types';
import { UNFINISHED_COPY } from '@brenvik/state';
import { readGitBytes } from '../git/runGit';
import type { Base } from './base';
import { pathsOf } from './paths';
import { isRules, PLAIN, type Place, RULES } from './place';
import { excludesOf, type Store } from './store';

export interface Changes {
  /** Files that are new, or differ from those of the base, or have gone. */
  readonly changed: readonly string[];
  /** Files of the base that are ignored now. */
  readonly ignored: readonly string[];
  /** Folders that are repositories of their own, submodules too. */
  readonly repositories: readonly string[];
  /** Changes with the rules on what is ignored, as far as they lie outside of the files. */
  readonly rules: string;
  /** Whether the base was made by the same rules. */
  readonly isSettled: boolean;
}

export async function findChanges(
  store: Store,
  place: Place,
  base: Base,
): Promise<GitResult<Changes>> {
  const { top, prefix, repository } = place;
  const lists = [
    repository && join(repository.commonDir, 'info/exclude'),
    repository?.excludesFile,
  ].filter((file) => file !== undefined);
  const present = await Promise.all(
    lists.map((file) =>
      access(file).then(
        () => [file],
        () => [],
      ),
    ),
  );
  const from = [excludesOf(store), ...present.flat()].map((file) => `--exclude-from=${file}`);
  const list = ['ls-files', '-z', '--exclude-standard', ...from];
  const within = prefix ? ['--', prefix] : [];
  const env = { GIT_WORK_TREE: top, GIT_INDEX_FILE: base.index };

  // Rules may ignore themselves. Without them, nobody could tell later what was ignored.
  const rulesFiles = `:(glob)${prefix.replace(/[*?[\\]/g, '\\$&')}**/${RULES}`;
  const [rules, hiddenRules, added, differing] = await Promise.all([
    rulesOf(place),
    store.git([...list, '--others', '--ignored', '--directory', '--', rulesFiles], {
      env: { ...env, ...PLAIN.env },
    }),
    store.git([...list, '--others', ...within], { env }),
    store.git(['diff-files', '-z', '--name-only', ...within], { env }),
  ]);
  if (!added.success) return added;
  if (!differing.success) return differing;
  if (!hiddenRules.success) return hiddenRules;
  const paths = new Set([
    ...pathsOf(added.bytes),
    ...pathsOf(differing.bytes),
    ...pathsOf(hiddenRules.bytes).filter(isRules),
  ]);
  const isSettled = store.rules.get(base.index) === rules && ![...paths].some(isRules);
  let ignored: readonly string[] = [];
  if (!isSettled) {
    // What the user's repository tracks counts, also when a pattern names it.
    const hidden = [...list, '--cached', '--ignored', ...within];
    const [known, tracked] = await Promise.all([
      store.git(hidden, { env }),
      repository && readGitBytes(top, hidden),
    ]);
    const inBase = new Set(known.success ? pathsOf(known.bytes) : []);
    const counting = new Set(tracked?.success ? pathsOf(tracked.bytes) : []);
    ignored = [...inBase].filter((path) => !counting.has(path) && !isRules(path));
    for (const path of counting) if (!inBase.has(path)) paths.add(path);
  }
  const all = [...paths].filter((path) => !path.split('/').some(isUnfinished));
  return {
    success: true,
    changed: all.filter((path) => !path.endsWith('/')),
    repositories: all.filter((path) => path.endsWith('/')).map((path) => path.slice(0, -1)),
    ignored,
    ...{ rules, isSettled },
  };
}

/** Files are replaced by a finished copy, which lies beside them until then. */
const isUnfinished = (name: string) => UNFINISHED_COPY.test(name);

async function rulesOf({ repository }: Place): Promise<string> {
  if (!repository) return 'none';
  const files = [join(repository.gitDir, 'index'), join(repository.commonDir, 'info/exclude')];
  const stamps = files.map(async (file) => {
    const found = await stat(file).catch(() => undefined);
    return found ? `${found.ino} ${found.size} ${found.mtimeMs}` : 'none';
  });
  return (await Promise.all(stamps)).join();
}
