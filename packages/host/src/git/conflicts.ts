import type { ConflictedFile } from '@brenvik/shared-types';
import { type IndexEntry, readEntries, SUBMODULE } from './indexEntries';
import { pathInFolder } from './pathsFromTop';
import type { Repository } from './repository';
import { readGitBytes, runGit } from './runGit';

/** Which of base (1), ours (2) and theirs (3) exist, as the two letters of git's short status. */
const LETTERS: Readonly<Record<string, string>> = {
  '123': 'UU',
  '23': 'AA',
  '1': 'DD',
  '12': 'UD',
  '13': 'DU',
  '2': 'AU',
  '3': 'UA',
};

/** A file in conflict, with its sides as the index has them. */
export interface Conflict {
  /** From the top of the repository. */
  readonly path: string;
  readonly sides: readonly IndexEntry[];
  /** git writes no markers into it, or no editor could save it unchanged. */
  readonly isBinary: boolean;
  /** How many characters a marker has; seven, unless an attribute says otherwise. */
  readonly markerSize: number;
}

const MOST_TEXT = 20 * 1024 * 1024;
/** Objects never change. */
const texts = new Map<string, boolean>();

async function isText({ root }: Repository, { mode, hash }: IndexEntry): Promise<boolean> {
  if (!mode.startsWith('100')) return false; // a link or a submodule
  const known = texts.get(hash);
  if (known !== undefined) return known;
  const size = await runGit(root, ['cat-file', '-s', hash]);
  if (!size.success || Number(size.stdout) > MOST_TEXT) return false;
  const content = await readGitBytes(root, ['cat-file', 'blob', hash]);
  const answer = content.success && isUtf8Text(content.bytes);
  if (texts.size > 10_000) texts.clear();
  texts.set(hash, answer);
  return answer;
}

export function isUtf8Text(bytes: Buffer): boolean {
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes);
    return !bytes.includes(0);
  } catch {
    return false;
  }
}

/** Attributes can forbid to merge a text line by line, and lengthen the markers. */
async function mergeAttributes({ root }: Repository, paths: readonly string[]) {
  const args = ['check-attr', '-z', '--stdin', 'merge', 'conflict-marker-size'];
  const listed = await runGit(root, args, { input: paths.map((path) => `${path}\0`).join('') });
  const fields = listed.success ? listed.stdout.split('\0') : [];
  const values = new Map<string, string>();
  for (let at = 0; at + 2 < fields.length; at += 3) {
    values.set(`${fields[at]}\0${fields[at + 1]}`, fields[at + 2] ?? '');
  }
  return (path: string, name: string) => values.get(`${path}\0${name}`);
}

/** In the order of their names. */
export async function readConflicts(repository: Repository): Promise<readonly Conflict[]> {
  const listed = readEntries(await runGit(repository.root, ['ls-files', '--unmerged', '-z']));
  const sides = new Map<string, IndexEntry[]>();
  for (const entry of listed.success ? listed.entries : []) {
    sides.set(entry.path, [...(sides.get(entry.path) ?? []), entry]);
  }
  if (sides.size === 0) return [];
  const attribute = await mergeAttributes(repository, [...sides.keys()]);
  return Promise.all(
    [...sides].map(async ([path, entries]) => {
      const areTexts = await Promise.all(entries.map((entry) => isText(repository, entry)));
      return {
        path,
        sides: entries,
        isBinary: attribute(path, 'merge') === 'unset' || !areTexts.every(Boolean),
        markerSize: Number(attribute(path, 'conflict-marker-size')) || 7,
      };
    }),
  );
}

export function conflictedFile(
  repository: Repository,
  { path, sides, isBinary }: Conflict,
): ConflictedFile {
  const letters = LETTERS[sides.map(({ stage }) => stage).join('')] ?? 'UU';
  return {
    path: pathInFolder(repository, path),
    isBinary,
    index: letters.charAt(0),
    working: letters.charAt(1),
  };
}

export const isSubmodule = ({ mode }: IndexEntry) => mode === SUBMODULE;
