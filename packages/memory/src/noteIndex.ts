import { mkdirSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { type MemoryGraph, type NoteSummary, noteFinder } from '@brenvik/shared-types';
import Database from 'better-sqlite3';
import { linksIn, type NoteText } from './noteText';

/** Another number makes older indexes start again. */
const VERSION = 1;
const TABLES = `
  CREATE TABLE notes (
    id INTEGER PRIMARY KEY, slug TEXT NOT NULL UNIQUE,
    stamp TEXT NOT NULL, -- tells whether the file has changed
    title TEXT NOT NULL, type TEXT NOT NULL, sourceAgent TEXT NOT NULL,
    updatedAt TEXT NOT NULL, supersededBy TEXT
  );
  CREATE TABLE links (note INTEGER NOT NULL, target TEXT NOT NULL, UNIQUE (note, target));
  CREATE VIRTUAL TABLE words USING fts5 (
    title, tags, body, tokenize = "unicode61 remove_diacritics 2", prefix = '1 2 3'
  );
  PRAGMA user_version = ${VERSION};
`;
const SUMMARY =
  'notes.slug, notes.title, notes.type, notes.sourceAgent, notes.updatedAt, notes.supersededBy';

interface Row extends Omit<NoteSummary, 'supersededBy'> {
  readonly supersededBy: string | null;
}
const summaryOf = ({ supersededBy, ...row }: Row): NoteSummary =>
  supersededBy ? { ...row, supersededBy } : row;

function connect(file: string): Database.Database {
  const database = new Database(file, { timeout: 10_000 });
  try {
    database.pragma('journal_mode = WAL');
    // After a power cut the index may be damaged, and is then made again.
    database.pragma('synchronous = OFF');
    database
      .transaction(() => {
        const version = database.pragma('user_version', { simple: true });
        if (version === VERSION) return;
        if (version !== 0) throw new Error('This index was made by another version.');
        database.exec(TABLES);
      })
      .immediate();
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

/** The index holds nothing that is not in the notes, so whatever is wrong with it, a new one is made. */
function connectAnew(file: string): Database.Database {
  try {
    mkdirSync(dirname(file), { recursive: true });
    return connect(file);
  } catch {
    for (const part of ['', '-wal', '-shm']) rmSync(file + part, { force: true });
  }
  try {
    return connect(file);
  } catch {
    return connect(':memory:'); // the disk is full, or read-only
  }
}

/** A word counts when it begins like one of the query's. Quotes keep FTS from reading operators. */
const wordsOf = (query: string) =>
  (query.match(/[\p{L}\p{N}\p{M}]+/gu) ?? []).slice(0, 30).map((word) => `"${word}"*`);

/** The notes of one vault, as lists, graph and search need them. */
export function openNoteIndex(file: string) {
  const database = connectAnew(file);
  const sql = {
    stamps: database.prepare<[], { slug: string; stamp: string }>('SELECT slug, stamp FROM notes'),
    find: database.prepare<[string], { id: number }>('SELECT id FROM notes WHERE slug = ?'),
    insert: database.prepare(
      `INSERT INTO notes (slug, stamp, title, type, sourceAgent, updatedAt, supersededBy)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
    ),
    insertLink: database.prepare('INSERT INTO links VALUES (?, ?)'),
    insertWords: database.prepare(
      'INSERT INTO words (rowid, title, tags, body) VALUES (?, ?, ?, ?)',
    ),
    removeNote: database.prepare('DELETE FROM notes WHERE id = ?'),
    removeLinks: database.prepare('DELETE FROM links WHERE note = ?'),
    removeWords: database.prepare('DELETE FROM words WHERE rowid = ?'),
    list: database.prepare<[], Row>(`SELECT ${SUMMARY} FROM notes ORDER BY updatedAt DESC, slug`),
    summary: database.prepare<[string], Row>(`SELECT ${SUMMARY} FROM notes WHERE slug = ?`),
    // A word in the title says more about a note than one in its text. The best are found before notes are looked up.
    search: database.prepare<[string, number, number], Row>(
      `SELECT ${SUMMARY} FROM (
         SELECT rowid AS id, rank AS weight FROM words
         WHERE words MATCH ? AND rank MATCH 'bm25(8.0, 4.0, 1.0)' ORDER BY rank LIMIT ? * 2
       ) JOIN notes USING (id) ORDER BY supersededBy IS NOT NULL, weight LIMIT ?`,
    ),
    linking: database.prepare<[string], { slug: string }>(
      'SELECT slug FROM links JOIN notes ON notes.id = note WHERE target = ?',
    ),
    links: database.prepare<[], { source: string; target: string }>(
      'SELECT slug AS source, target FROM links JOIN notes ON notes.id = note',
    ),
  };

  const ownChanges = database.prepare('SELECT total_changes()').pluck();
  /** Screens ask for the same lists again and again, and large vaults take long to list. */
  function whileUnchanged<T>(make: () => T): () => T {
    let known: { readonly revision: string; readonly value: T } | undefined;
    return () => {
      // The first number counts the changes of other processes.
      const revision = `${database.pragma('data_version', { simple: true })} ${ownChanges.get()}`;
      if (known?.revision !== revision) known = { revision, value: make() };
      return known.value;
    };
  }
  const list = whileUnchanged((): readonly NoteSummary[] => sql.list.all().map(summaryOf));

  function remove(slug: string): void {
    const note = sql.find.get(slug);
    if (!note) return;
    sql.removeNote.run(note.id);
    sql.removeLinks.run(note.id);
    sql.removeWords.run(note.id);
  }
  function put(slug: string, stamp: string, note: NoteText & { readonly updatedAt: string }) {
    remove(slug);
    const { title, type, sourceAgent, updatedAt, supersededBy = null, tags, body } = note;
    const added = sql.insert.run(slug, stamp, title, type, sourceAgent, updatedAt, supersededBy);
    const id = added.lastInsertRowid;
    for (const target of linksIn(body)) sql.insertLink.run(id, target);
    sql.insertWords.run(id, `${title} ${slug}`, tags.join(' '), body);
  }
  function search(query: string, limit: number): NoteSummary[] {
    const words = wordsOf(query);
    if (words.length === 0) return [];
    const found = sql.search.all(words.join(' '), limit, limit);
    if (found.length > 0 || words.length === 1) return found.map(summaryOf);
    return sql.search.all(words.join(' OR '), limit, limit).map(summaryOf);
  }

  const links = whileUnchanged((): MemoryGraph['edges'] => {
    const find = noteFinder(list());
    return sql.links.all().flatMap(({ source, target: name }) => {
      const target = find(name);
      return target === undefined || target === source ? [] : [{ source, target }];
    });
  });

  return {
    stamps: () => new Map(sql.stamps.all().map(({ slug, stamp }) => [slug, stamp])),
    change: (act: () => void): void => database.transaction(act).immediate(),
    put,
    remove,
    list,
    summary: (slug: string) => {
      const row = sql.summary.get(slug);
      return row && summaryOf(row);
    },
    /** Best first. Without a note that has all words, those with some of them. */
    search,
    links,
    /** The notes whose text names one of these. */
    linking: (names: ReadonlySet<string>) =>
      [...names].flatMap((name) => sql.linking.all(name).map(({ slug }) => slug)),
    /** Notes that were replaced come last, and the best connected first: a large graph is not drawn whole. */
    graph: whileUnchanged((): MemoryGraph => {
      const edges = links();
      const degrees = new Map<string, number>();
      for (const slug of edges.flatMap(({ source, target }) => [source, target])) {
        degrees.set(slug, (degrees.get(slug) ?? 0) + 1);
      }
      const nodes = list().map(({ slug, title, type, sourceAgent, supersededBy }) => ({
        ...{ slug, title, type, sourceAgent },
        ...{ degree: degrees.get(slug) ?? 0, superseded: supersededBy !== undefined },
      }));
      const order = (node: (typeof nodes)[number]) => (node.superseded ? -1 : node.degree);
      return { nodes: nodes.sort((one, other) => order(other) - order(one)), edges };
    }),
    close: (): void => void database.close(),
  };
}
export type NoteIndex = ReturnType<typeof openNoteIndex>;
