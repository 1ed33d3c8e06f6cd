import { resolve } from 'node:path';
import {
  type ChatSessionChanges,
  type ChatSessionRecord,
  failure,
  messageOf,
  type RejectedChatSession,
  type SaveChatSessionsResult,
} from '@brenvik/shared-types';
import type { Database } from 'better-sqlite3';
import { BrokenText, changeDatabase, readDatabase } from './database';

const CHATS_PER_PROJECT = 10_000;
const SESSION_LENGTH = 64 * 1024 * 1024;
/** A client may have been asleep this long and still have the deleted chat in its list. */
const DELETED_KEPT_MS = 90 * 24 * 60 * 60 * 1000;

/** The JSON of each chat. The newest one comes first, as in the lists of the clients. */
export function readChatTexts(projectPath: string, stateDir: string): readonly Buffer[] {
  const query = `SELECT CAST(session AS BLOB) AS text, json_valid(session) AS isWhole FROM chats
    WHERE project = ? AND session NOT NULL ORDER BY rowid DESC`;
  return readDatabase(stateDir, (database) => {
    const rows = database.prepare(query).all(resolve(projectPath)) as readonly ChatRow[];
    if (rows.some(({ isWhole }) => !isWhole)) throw new BrokenText();
    return rows.map(({ text }) => text);
  });
}
interface ChatRow {
  readonly text: Buffer;
  readonly isWhole: number;
}

/** Chats are stored one by one, so two windows that save at the same time both keep their changes. */
export function saveChatSessions(
  projectPath: string,
  { upsert = [], remove = [] }: Partial<ChatSessionChanges>,
  stateDir: string,
): SaveChatSessionsResult {
  try {
    const rejected = changeDatabase(stateDir, (database) =>
      storeSessions(database, resolve(projectPath), { upsert, remove }),
    );
    return rejected.length > 0 ? { success: true, rejected } : { success: true };
  } catch (error) {
    return failure(messageOf(error));
  }
}

function storeSessions(
  database: Database,
  project: string,
  { upsert, remove }: ChatSessionChanges,
): RejectedChatSession[] {
  const now = Date.now();
  const rejected: RejectedChatSession[] = [];
  const isDeleted = database
    .prepare('SELECT session IS NULL FROM chats WHERE project = ? AND id = ?')
    .pluck();
  const count = database.prepare('SELECT count(session) FROM chats WHERE project = ?').pluck();
  const write = database.prepare(
    `INSERT INTO chats VALUES (?, ?, ?, ?) ON CONFLICT (project, id)
     DO UPDATE SET session = excluded.session, changed_at = excluded.changed_at`,
  );
  function reasonAgainst(session: ChatSessionRecord): string | undefined {
    if (typeof session?.id !== 'string' || !Array.isArray(session.messages)) return 'malformed';
    const deleted = isDeleted.get(project, session.id);
    if (deleted === 1) return 'deleted';
    if (deleted === undefined && Number(count.get(project)) >= CHATS_PER_PROJECT) return 'full';
    return undefined;
  }

  for (const id of remove) write.run(project, String(id), null, now);
  // The newest chat comes first in the list, and has to be written last.
  for (const session of [...upsert].reverse()) {
    const text = JSON.stringify(session);
    const reason = text.length > SESSION_LENGTH ? 'too large' : reasonAgainst(session);
    if (reason) rejected.push({ id: String(session?.id), reason });
    else write.run(project, session.id, text, now);
  }
  database
    .prepare('DELETE FROM chats WHERE session IS NULL AND changed_at < ?')
    .run(now - DELETED_KEPT_MS);
  return rejected;
}
