/*
 * Keeps accounts, sessions, computers and reports in one SQLite file and offers the queries on
 * them as a plain object. Opening creates the folder and the tables, sets a damaged file aside,
 * drops expired sessions and reads the signing key before any method can be called. The methods
 * share one connection and run synchronously, so none of them can interrupt another. Those that
 * change rows mostly return how many, and callers take 0 as "not found".
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { closeSync, existsSync, mkdirSync, openSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';

/**
 * This runs at every start and leaves existing tables as they are, so a column added here does not
 * reach a file that has the table already. Most inserts give their values by position and depend
 * on this column order. Deleting a user also deletes the sessions, computers and reports, and the
 * host keys by way of the computers.
 */
const TABLES = `
  CREATE TABLE IF NOT EXISTS signing_key (id INTEGER PRIMARY KEY CHECK (id = 1), key BLOB NOT NULL);
  CREATE TABLE IF NOT EXISTS users (
    id TEXT PRIMARY KEY, email TEXT NOT NULL UNIQUE COLLATE NOCASE, name TEXT,
    password TEXT NOT NULL, -- derived, never the password itself
    created_at INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS sessions (
    id TEXT PRIMARY KEY, user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    expires_at INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS hosts (
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE, host_id TEXT NOT NULL,
    name TEXT NOT NULL, kind TEXT NOT NULL,
    credential TEXT UNIQUE, -- a digest; null: revoked
    last_seen_at INTEGER NOT NULL,
    PRIMARY KEY (user_id, host_id)
  );
  CREATE TABLE IF NOT EXISTS host_keys (
    user_id TEXT NOT NULL, host_id TEXT NOT NULL, key TEXT NOT NULL,
    PRIMARY KEY (user_id, host_id),
    FOREIGN KEY (user_id, host_id) REFERENCES hosts ON DELETE CASCADE
  );
  CREATE TABLE IF NOT EXISTS reports (
    id INTEGER PRIMARY KEY, user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    at INTEGER NOT NULL, kind TEXT NOT NULL, report TEXT NOT NULL
  );
`;
/**
 * Counted over all users and both kinds together.
 */
const KEPT_REPORTS = 2000;

export interface User {
  readonly id: string;
  readonly email: string;
  readonly name: string | null;
  readonly password: string;
}
export interface Host {
  readonly hostId: string;
  readonly name: string;
  readonly kind: string;
}
type ReportKind = 'usage' | 'error';

/**
 * The same credential gives the same digest, so a computer can be found by comparing digests while
 * the file never holds the credential itself.
 */
const digest = (secret: string) => createHash('sha256').update(secret).digest('hex');

/**
 * The mode "a" creates a missing file and leaves the content of an existing one alone. A file that
 * is no database shows itself only in the statements after opening, so these are inside the try,
 * and the connection is closed before the caller renames the file.
 */
function openDatabase(path: string): Database.Database {
  // SQLite would create the file with default permissions. Its additional files get the permissions of this one.
  closeSync(openSync(path, 'a', 0o600));
  const database = new Database(path, { timeout: 10_000 });
  try {
    database.pragma('journal_mode = WAL');
    // The cascades in the tables work only with this setting, which belongs to the connection and
    // not to the file.
    database.pragma('foreign_keys = ON');
    database.exec(TABLES);
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

/** A damaged file is kept under another name, and its users have to register again. */
function openOrSetAside(path: string): Database.Database {
  try {
    return openDatabase(path);
  } catch (error) {
    const code = error instanceof Database.SqliteError ? error.code : '';
    // Other errors, such as a locked file or missing permissions, say nothing about the content.
    // They are passed on, so that readable accounts are not set aside.
    if (!/^SQLITE_(CORRUPT|NOTADB)/.test(code)) throw error;
    const kept = `${path}.unreadable-${Date.now()}`;
    // The additional files move along under matching names. They belong to the old database and
    // must not lie beside the new one.
    for (const part of ['', '-wal', '-shm']) {
      if (existsSync(path + part)) renameSync(path + part, kept + part);
    }
    console.warn(`[account] the accounts could not be read; the old file is kept as "${kept}"`);
    return openDatabase(path);
  }
}

export type AccountStore = ReturnType<typeof openAccountStore>;

/** All data of the service, in one file that only its owner can read. */
export function openAccountStore(folder: string) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const database = openOrSetAside(join(folder, 'accounts.db'));
  const run = (sql: string, ...values: unknown[]) => database.prepare(sql).run(...values).changes;
  const one = <Row>(sql: string, ...values: unknown[]) =>
    database.prepare(sql).get(...values) as Row | undefined;
  const all = <Row>(sql: string, ...values: unknown[]) =>
    database.prepare(sql).all(...values) as Row[];

  // The random key is stored at the first start only. Later the row with id 1 exists and the
  // insert is ignored, so tokens signed before a restart stay valid.
  run('INSERT OR IGNORE INTO signing_key VALUES (1, ?)', randomBytes(32));
  run('DELETE FROM sessions WHERE expires_at < ?', Date.now());
  const found = one<{ key: Buffer }>('SELECT key FROM signing_key');
  if (!found) throw new Error('The account service has no key to sign with.');

  return {
    signingKey: found.key,
    close(): void {
      database.close();
    },

    /** Undefined when the e-mail address is taken. */
    addUser(email: string, name: string | null, password: string): User | undefined {
      const user: User = { id: randomUUID(), email, name, password };
      // A taken e-mail, in whatever case its ASCII letters are written, makes the insert change 0
      // rows instead of throwing.
      const added = run(
        'INSERT OR IGNORE INTO users VALUES (?, ?, ?, ?, ?)',
        ...[user.id, email, name, password, Date.now()],
      );
      return added > 0 ? user : undefined;
    },
    countUsers: () => one<{ count: number }>('SELECT count(*) AS count FROM users')?.count ?? 0,
    // The row holds every column, the derived password among them, so callers pick the fields that
    // they send out.
    userById: (id: string) => one<User>('SELECT * FROM users WHERE id = ?', id),
    userByEmail: (email: string) => one<User>('SELECT * FROM users WHERE email = ?', email),
    removeUser: (id: string) => run('DELETE FROM users WHERE id = ?', id),

    /** A session keeps its id when its token is exchanged, so that signing out once ends all of its tokens. */
    keepSession(userId: string, expiresAt: number, id: string = randomUUID()): string {
      // For a known id only the expiry changes; the session stays with the user who has it.
      run(
        'INSERT INTO sessions VALUES (?, ?, ?) ON CONFLICT (id) DO UPDATE SET expires_at = excluded.expires_at',
        ...[id, userId, expiresAt],
      );
      return id;
    },
    hasSession: (id: string) => one('SELECT 1 FROM sessions WHERE id = ?', id) !== undefined,
    endSession: (id: string) => run('DELETE FROM sessions WHERE id = ?', id),
    /** A session that was handed on to another browser begins with the id of the first. */
    endSessionAndHandoffs: (userId: string, id: string) =>
      run(
        'DELETE FROM sessions WHERE user_id = ? AND (id = ? OR substr(id, 1, length(?) + 1) = ?)',
        ...[userId, id, id, `${id}.`],
      ),

    hosts: (userId: string) =>
      all<Host & { active: number; lastSeenAt: number }>(
        `SELECT host_id AS hostId, name, kind, credential IS NOT NULL AS active, last_seen_at AS lastSeenAt
         FROM hosts WHERE user_id = ? ORDER BY name`,
        userId,
      ).map((host) => ({ ...host, active: host.active === 1 })),
    /** A new credential replaces the previous one of this host. */
    keepHost(userId: string, { hostId, name, kind }: Host, credential: string): void {
      // Replacing deletes the old row first, and the cascade takes the stored host key with it.
      // The computer has to send its key again after it gets a new credential.
      run(
        'INSERT OR REPLACE INTO hosts VALUES (?, ?, ?, ?, ?, ?)',
        ...[userId, hostId, name, kind, digest(credential), Date.now()],
      );
    },
    hostOf(credential: string): (Host & { readonly userId: string }) | undefined {
      try {
        run(
          'UPDATE hosts SET last_seen_at = ? WHERE credential = ?',
          ...[Date.now(), digest(credential)],
        );
      } catch {
        // A full disk locks no computer out.
      }
      // A revoked computer has NULL here, which equals no digest, so it is not found.
      return one(
        'SELECT user_id AS userId, host_id AS hostId, name, kind FROM hosts WHERE credential = ?',
        digest(credential),
      );
    },
    /** With this key, a computer proves to the owner's devices who it is. */
    keepHostKey: (userId: string, hostId: string, key: string) =>
      run('INSERT OR REPLACE INTO host_keys VALUES (?, ?, ?)', userId, hostId, key),
    hostKey: (userId: string, hostId: string) =>
      one<{ key: string }>(
        'SELECT key FROM host_keys WHERE user_id = ? AND host_id = ?',
        ...[userId, hostId],
      )?.key,
    revokeCredential: (credential: string) =>
      run('UPDATE hosts SET credential = NULL WHERE credential = ?', digest(credential)),
    removeHost: (userId: string, hostId: string) =>
      run('DELETE FROM hosts WHERE user_id = ? AND host_id = ?', userId, hostId),

    addReport(userId: string, kind: ReportKind, report: object): void {
      const { lastInsertRowid } = database
        .prepare('INSERT INTO reports (user_id, at, kind, report) VALUES (?, ?, ?, ?)')
        .run(userId, Date.now(), kind, JSON.stringify(report));
      // The report with id 2001 removes id 1 and what is older. Up to id 2000 the bound is 0 or
      // less, and nothing is removed.
      run('DELETE FROM reports WHERE id <= ?', Number(lastInsertRowid) - KEPT_REPORTS);
    },
    reports: (userId: string, kind: ReportKind): unknown[] =>
      all<{ report: string }>(
        'SELECT report FROM reports WHERE user_id = ? AND kind = ? ORDER BY id',
        ...[userId, kind],
      ).map(({ report }) => JSON.parse(report)),
  };
}
