import type { FileStatus } from '@brenvik/shared-types';
import type { Tone } from '../../app/controls/tone';

export interface TreeBadge {
  readonly letter: string;
  /** Says it to those who cannot see the colour. */
  readonly word: string;
  readonly tone?: Tone;
}
/** By absolute path. */
export interface TreeBadges {
  readonly files: ReadonlyMap<string, TreeBadge>;
  /** Folders with a changed file somewhere below them. */
  readonly folders: ReadonlySet<string>;
}
export const NO_BADGES: TreeBadges = { files: new Map(), folders: new Set() };

const BADGES: Readonly<Record<string, TreeBadge>> = {
  '?': { letter: 'U', word: 'untracked', tone: 'success' },
  A: { letter: 'A', word: 'added', tone: 'success' },
  D: { letter: 'D', word: 'deleted', tone: 'danger' },
  R: { letter: 'R', word: 'renamed' },
  U: { letter: 'U', word: 'in conflict' },
};

/** What happened to the file on disk counts before what is staged. */
function treeBadgeFor({ working_dir, index }: FileStatus): TreeBadge {
  const code = working_dir.trim() || index.trim() || 'M';
  return BADGES[code] ?? { letter: code, word: 'modified' };
}

export function treeBadges(cwd: string, changed: readonly FileStatus[]): TreeBadges {
  const files = new Map(changed.map((file) => [`${cwd}/${file.path}`, treeBadgeFor(file)]));
  const folders = new Set<string>();
  for (const path of files.keys()) {
    // Above a folder that is marked already, all are.
    for (
      let folder = parentOf(path);
      folder.length > cwd.length && !folders.has(folder);
      folder = parentOf(folder)
    )
      folders.add(folder);
  }
  return { files, folders };
}

const parentOf = (path: string) => path.slice(0, path.lastIndexOf('/'));
