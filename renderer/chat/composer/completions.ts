/*
 * Turns the text before the caret into rows that can complete it. completionTrigger finds the open
 * "@" or "/" word, and completionRows answers its query from slash commands, terminals, Git
 * changes and a FileIndex. indexFiles builds that index from a file list, and searches only read
 * it, so a changed list needs a new index. Paths are compared in the form that plain gives to both
 * sides, while the rows keep the original spelling.
 */
import type { FileStatus, ProjectFile } from '@brenvik/shared-types';
import type { IconKind } from '../../app/controls/Icon';
import { basename } from '../../app/format';
import type { listTerminalRefs } from '../../app/terminalRefs';
import { gitStatusWord, matchingSlashCommands, parseFileQuery } from './composerText';

/** The word at the caret that asks for a file or a command. */
interface CompletionTrigger {
  readonly kind: 'file' | 'command';
  readonly start: number;
  readonly end: number;
  readonly query: string;
}

/** A path is never longer, and the whole of a long draft is not searched with every key. */
const LONGEST_QUERY = 1000;
/**
 * The first match wins, so the quoted form has to stand before the plain one, which would also
 * take @"my and keep the quotation mark in the query. A blank or the start must come before the
 * sign, which rules out "robin@example"; a second "/" rules out "/usr/bin".
 */
const TRIGGERS = [
  { kind: 'file', pattern: /(?:^|\s)@"([^"]*)$/ },
  { kind: 'file', pattern: /(?:^|\s)@([^\s@]*)$/ },
  { kind: 'command', pattern: /(?:^|\s)\/([^\s/]*)$/ },
] as const;

export function completionTrigger(text: string, caret: number): CompletionTrigger | undefined {
  const end = Math.min(caret, text.length);
  const from = Math.max(0, end - LONGEST_QUERY);
  const before = text.slice(from, end);
  for (const { kind, pattern } of TRIGGERS) {
    const found = pattern.exec(before);
    if (!found) continue;
    const start = from + found.index + (/^\s/.test(found[0]) ? 1 : 0);
    return { kind, start, end, query: found[1] ?? '' };
  }
  return undefined;
}

interface Entry {
  readonly path: string;
  readonly name: string;
  /** What is compared: "Ä" may be written with one character or two, and its case does not count. */
  readonly plainPath: string;
  readonly plainName: string;
  /** How many folders lie above it. */
  readonly depth: number;
}
/** The files of a project and their folders, prepared for many searches. */
export interface FileIndex {
  readonly files: readonly Entry[];
  /** Their paths end with "/". */
  readonly folders: readonly Entry[];
}

const plain = (text: string) => text.normalize('NFC').toLowerCase();
/**
 * The depth counts the pieces between slashes: 1 for "notes.md", 2 for both "src/tides.ts" and
 * "src/". Files and folders are ranked apart, so the two are not weighed against each other.
 */
const entryOf = (path: string, name: string): Entry => ({
  path,
  name,
  plainPath: plain(path),
  plainName: plain(name),
  depth: path.split('/').length,
});

export function indexFiles(found: readonly ProjectFile[]): FileIndex {
  const folders = new Map<string, Entry>();
  for (const { relativePath } of found) {
    let end = relativePath.lastIndexOf('/');
    // Walks upwards: "src/chart/TideChart.tsx" adds "src/chart/" and then "src/". A folder is
    // added together with those above it, which is why a known one can end the walk.
    while (end > 0) {
      const path = relativePath.slice(0, end + 1);
      // Its own folders are known, too.
      if (folders.has(path)) break;
      const start = relativePath.lastIndexOf('/', end - 1);
      folders.set(path, entryOf(path, path.slice(start + 1, -1)));
      end = start;
    }
  }
  return {
    files: found.map(({ relativePath, name }) => entryOf(relativePath, name)),
    folders: [...folders.values()],
  };
}

/** Lower is better; undefined is no match. */
type Score = (entry: Entry) => number | undefined;

/** The best ones, in one pass: a project may have a hundred thousand files, and this runs with every key. */
function bestOf(entries: readonly Entry[], limit: number, scoreOf: Score): readonly Entry[] {
  const best: { readonly entry: Entry; readonly score: number }[] = [];
  for (const entry of entries) {
    const score = scoreOf(entry);
    if (score === undefined) continue;
    // The score decides, then the smaller depth, then the path. An entry equal in all three does
    // not go before the one already there.
    const isBefore = (other: (typeof best)[number]) =>
      (score - other.score || entry.depth - other.entry.depth) < 0 ||
      (score === other.score &&
        entry.depth === other.entry.depth &&
        entry.plainPath < other.entry.plainPath);
    const last = best.at(-1);
    // Once the list is full, most entries of a large project need no more than this comparison
    // with the worst one kept.
    if (best.length === limit && last && !isBefore(last)) continue;
    const position = best.findIndex(isBefore);
    best.splice(position < 0 ? best.length : position, 0, { entry, score });
    if (best.length > limit) best.pop();
  }
  return best.map(({ entry }) => entry);
}

/**
 * A name that starts with the query is best (0), then a path that starts with it (1), a name that
 * holds it (2), and last a match that needs the folders (3).
 */
const anywhere =
  (query: string): Score =>
  ({ plainName, plainPath }) => {
    if (!plainPath.includes(query)) return undefined;
    if (plainName.startsWith(query)) return 0;
    if (plainPath.startsWith(query)) return 1;
    return plainName.includes(query) ? 2 : 3;
  };
/** What a folder itself holds: "src/ti" is looked for in "src/". */
function inFolder(query: string): Score {
  // "src/ti" splits into the folder "src/" and the name "ti". An empty query leaves both empty and
  // so lists the top level. The length check keeps a folder from listing itself, and the slice to
  // -1 drops the final "/" of a child folder, so that only deeper entries still contain one.
  const start = query.lastIndexOf('/') + 1;
  const folder = query.slice(0, start);
  const name = query.slice(start);
  return ({ plainName, plainPath }) =>
    plainPath.length > start &&
    plainPath.startsWith(folder) &&
    plainName.includes(name) &&
    !plainPath.slice(start, -1).includes('/')
      ? 0
      : undefined;
}

const order = new Intl.Collator(undefined, { sensitivity: 'base' });
const byPath = (one: { path: string }, other: { path: string }) =>
  order.compare(one.path, other.path);

/** Folders come first. They leave half of the rows to the files that match. */
export function listFileCompletions({ files, folders }: FileIndex, query: string, limit = 10) {
  const wanted = plain(query.replace(/^\/+/, ''));
  const search = (scoreOf: Score) => {
    // With a limit of 10, ten files and forty folders found give five of each; two files leave
    // room for eight folders, and one folder leaves room for nine files. Ranking picks the rows
    // first, and byPath only arranges those picked.
    const foundFiles = bestOf(files, limit, scoreOf);
    const filesKept = Math.min(foundFiles.length, Math.floor(limit / 2));
    const foundFolders = bestOf(folders, limit, scoreOf).slice(0, limit - filesKept);
    return {
      folders: [...foundFolders].sort(byPath),
      files: foundFiles.slice(0, limit - foundFolders.length).sort(byPath),
    };
  };
  if (wanted && !wanted.includes('/')) return search(anywhere(wanted));
  const inside = search(inFolder(wanted));
  // The folder may be written without those above it.
  return inside.files.length + inside.folders.length > 0 ? inside : search(anywhere(wanted));
}

export interface CompletionRow {
  readonly id: string;
  readonly kind: 'command' | 'diff' | 'terminal' | 'folder' | 'file' | 'source';
  readonly label: string;
  readonly description: string;
  /**
   * Empty for a terminal, which is identified by terminalId instead.
   */
  readonly insertText: string;
  readonly path?: string;
  readonly terminalId?: string;
}
/**
 * Rows of the kinds "diff" and "file" have no icon here, so a lookup can give undefined.
 */
export const COMPLETION_ICONS: Readonly<Partial<Record<CompletionRow['kind'], IconKind>>> = {
  command: 'command',
  terminal: 'terminal',
  folder: 'folder',
  source: 'commit',
};

const MOST_ROWS = 12;
const MOST_TERMINALS = 4;
/**
 * Only a path with a blank is quoted. An empty `end` leaves the quotation mark open, so the quoted
 * trigger still matches while the user types on below the folder.
 */
const mention = (path: string, end = '"') => (/\s/.test(path) ? `@"${path}${end}` : `@${path}`);

function changedFileRows(changes: readonly FileStatus[], query: string): readonly CompletionRow[] {
  const wanted = plain(query);
  // The filter makes a new array, so sorting does not reorder the caller's changes.
  return changes
    .filter(({ path }) => plain(path).includes(wanted))
    .sort(byPath)
    .slice(0, MOST_ROWS)
    .map((file) => ({
      id: `diff:${file.path}`,
      kind: 'diff',
      label: basename(file.path),
      description: `${gitStatusWord(file)} · ${file.path}`,
      insertText: mention(file.path),
      path: file.path,
    }));
}

interface CompletionSources {
  readonly index: FileIndex | undefined;
  readonly changes: readonly FileStatus[];
  /** Those that are not attached yet. */
  readonly terminals: ReturnType<typeof listTerminalRefs>;
}

export function completionRows(
  { kind, query }: Pick<CompletionTrigger, 'kind' | 'query'>,
  { index, changes, terminals }: CompletionSources,
): readonly CompletionRow[] {
  if (kind === 'command')
    return matchingSlashCommands(query).map((command) => ({ ...command, kind: 'command' }));
  const wanted = parseFileQuery(query);
  if (wanted.source === 'diff') return changedFileRows(changes, wanted.query);

  // Terminals and the "Changed files" row are matched against the whole typed query. "ter" offers
  // terminals whatever their title, and "di" offers the diff row; the full word "diff" has already
  // returned above.
  const typed = plain(query);
  // Until there is an index, the search runs on an empty one, and the terminals and the diff row
  // still appear.
  const found = listFileCompletions(index ?? { files: [], folders: [] }, wanted.query);
  const rows: readonly CompletionRow[] = [
    ...terminals
      .filter(({ title }) => plain(title).includes(typed) || 'terminal'.startsWith(typed))
      .slice(0, MOST_TERMINALS)
      .map(({ id, title, cwd }) => ({
        id: `terminal:${id}`,
        kind: 'terminal' as const,
        label: title,
        description: `terminal · ${basename(cwd)}`,
        insertText: '',
        terminalId: id,
      })),
    ...('diff'.startsWith(typed)
      ? [
          {
            id: 'source:diff',
            kind: 'source' as const,
            label: 'Changed files',
            description: 'Files in the current Git diff',
            insertText: '@diff:',
          },
        ]
      : []),
    ...found.folders.map(({ path, name }) => ({
      id: `folder:${path}`,
      kind: 'folder' as const,
      label: name,
      description: path,
      // The quotation mark stays open: the path goes on.
      insertText: mention(path, ''),
    })),
    ...found.files.map(({ path, name }) => ({
      id: `file:${path}`,
      kind: 'file' as const,
      label: name,
      description: `file · ${path}`,
      insertText: mention(path),
      path,
    })),
  ];
  // The cut falls on the end of the list: four terminals, the diff row and ten files make 15 rows,
  // of which the last three files go.
  return rows.slice(0, MOST_ROWS);
}
