import { existsSync } from 'node:fs';
import { realpath } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import type { GitStateChange, Stop } from '@brenvik/shared-types';
import { watchFolder } from '../files/watchFolder';
import { findRepository } from './repository';

type Kind = GitStateChange['kinds'][number];

/** What git's own files tell of. A commit leaves HEAD as it is, but notes the move in its log. */
const FILES: Readonly<Record<Kind, RegExp>> = {
  head: /^(logs\/)?HEAD$/,
  index: /^index$/,
  merge: /^((MERGE|CHERRY_PICK|REVERT|REBASE)_HEAD|rebase-(merge|apply)(\/.*)?)$/,
  // What a branch follows stands in the configuration.
  refs: /^(refs\/(?!stash$).+|packed-refs|config)$/,
  stash: /^(logs\/)?refs\/stash$/,
};
const ALL: readonly Kind[] = ['head', 'index', 'refs', 'merge', 'stash'];
/** What all working trees of a repository have in common. */
const COMMON: readonly Kind[] = ['refs', 'stash'];

/** Thousands of folders, and nothing in them that the kinds do not tell already. */
const IGNORED = [
  ...['objects', 'modules', 'worktrees', 'lfs', 'hooks', 'info'],
  ...['logs/refs/heads', 'logs/refs/remotes', 'logs/refs/tags'],
];

/** A folder without a repository may get one. */
async function gitFolders(folder: string) {
  const found = await findRepository(folder);
  if (found.success) {
    const { gitDir: own, commonDir: common } = found.repository;
    return { own, common, wasThere: true };
  }
  const expected = join(await realpath(folder).catch(() => folder), '.git');
  return { own: expected, common: expected, wasThere: false };
}

/** Tells what changed in the repository that a folder is in, whoever did it. It costs a handful of watched folders. */
export function watchRepository(folder: string, changed: (kinds: readonly Kind[]) => void): Stop {
  const stops: Stop[] = [];
  let stopped = false;

  function watch(gitFolder: string, kinds: readonly Kind[]) {
    const tell = (paths: ReadonlySet<string>) => {
      const names = [...paths]
        .map((path) => relative(gitFolder, path).split(sep).join('/'))
        .filter((name) => !name.endsWith('.lock'));
      const touched = kinds.filter((kind) =>
        names.some((name) => name === '' || FILES[kind].test(name)),
      );
      if (touched.length > 0) changed(touched);
    };
    stops.push(watchFolder(gitFolder, tell, { ignore: IGNORED }));
  }
  void gitFolders(folder).then(({ own, common, wasThere }) => {
    if (stopped) return;
    watch(own, own === common ? ALL : ['head', 'index', 'merge']);
    if (own !== common) watch(common, COMMON);
    // It was made while git looked for it, so no watch tells of it.
    if (!wasThere && existsSync(own)) changed(ALL);
  });
  return () => {
    stopped = true;
    for (const stop of stops) stop();
  };
}
