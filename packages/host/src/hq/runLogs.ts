import { closeSync, openSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { type HistoryMessage, IPC, type OfficeEvent, type RunLogLine } from '@brenvik/shared-types';
import { PRIVATE_FILE } from '@brenvik/state';
import Database from 'better-sqlite3';
import type { HostCore } from '../hostCore';

/** Pages keep as many. */
const KEPT = 2000;
const PAUSE_MS = 50;
const CONVERSATIONS_KEPT = 200;
const TABLES = `
  CREATE TABLE IF NOT EXISTS lines (id INTEGER PRIMARY KEY AUTOINCREMENT, agent TEXT NOT NULL, line TEXT NOT NULL);
  CREATE INDEX IF NOT EXISTS lines_by_agent ON lines (agent, id);
  CREATE TABLE IF NOT EXISTS conversations (run TEXT PRIMARY KEY, value TEXT NOT NULL);
`;

/** What was said with a model, so that a run can go on after a pause or a question. */
export interface Conversation {
  readonly providerId: string;
  readonly modelId: string;
  readonly messages: readonly HistoryMessage[];
  /** The provider's own name for it. */
  readonly session?: string;
  readonly costUsd?: number;
}

/** Nothing in it is missed when it is lost, so an unreadable file is made anew. */
function open(file: string): Database.Database {
  for (let isNew = false; ; isNew = true) {
    if (isNew) for (const end of ['', '-wal', '-shm']) rmSync(file + end, { force: true });
    // SQLite would create it readable for everyone.
    closeSync(openSync(file, 'a', PRIVATE_FILE));
    const database = new Database(file);
    try {
      database.pragma('journal_mode = WAL');
      database.pragma('synchronous = OFF');
      database.exec(TABLES);
      return database;
    } catch (error) {
      database.close();
      if (isNew) throw error;
    }
  }
}

/** What people do, line by line, as pages show it in their terminals. */
export function openRunLogs({ events, router }: HostCore, folder: string) {
  const database = open(join(folder, 'run-logs.db'));
  const insert = database.prepare('INSERT INTO lines (agent, line) VALUES (?, ?)');
  const newest = database
    .prepare('SELECT line FROM lines WHERE agent = ? ORDER BY id DESC LIMIT ?')
    .pluck();
  const prune = database.prepare(
    `DELETE FROM lines WHERE agent = ? AND id <= (SELECT id FROM lines WHERE agent = ? ORDER BY id DESC LIMIT 1 OFFSET ${KEPT})`,
  );
  const conversation = database.prepare('SELECT value FROM conversations WHERE run = ?').pluck();
  const keep = database.prepare('INSERT OR REPLACE INTO conversations VALUES (?, ?)');
  const forget = database.prepare(
    `DELETE FROM conversations WHERE rowid <= (SELECT max(rowid) FROM conversations) - ${CONVERSATIONS_KEPT}`,
  );

  let waiting: Extract<OfficeEvent, { kind: 'run.log' }>[] = [];
  let timer: NodeJS.Timeout | undefined;

  const flush = () => {
    clearTimeout(timer);
    timer = undefined;
    if (waiting.length === 0) return;
    const news = waiting;
    waiting = [];
    store(news);
    events.emit(IPC.hq.event, news);
  };
  const store = database.transaction((news: typeof waiting) => {
    for (const { agentId, line, ts } of news) insert.run(agentId, JSON.stringify({ ...line, ts }));
    for (const agentId of new Set(news.map((one) => one.agentId))) prune.run(agentId, agentId);
  });
  const stopChannel = router.register(IPC.hq.terminal, (_, agentId) => {
    flush();
    return (newest.all(agentId, KEPT) as string[])
      .reverse()
      .map((line): RunLogLine => JSON.parse(line));
  });

  let seq = 0;
  let isClosed = false;
  return {
    /** It reaches the pages in a moment, together with the lines that follow. */
    add(agentId: string, runId: string, line: Omit<RunLogLine, 'ts'>): void {
      // Agents that are stopped with the service still say a word.
      if (isClosed) return;
      seq += 1;
      waiting.push({ kind: 'run.log', ts: Date.now(), seq, runId, agentId, line });
      timer ??= setTimeout(flush, PAUSE_MS);
    },
    conversation(runId: string): Conversation | undefined {
      const value = conversation.get(runId);
      return typeof value === 'string' ? JSON.parse(value) : undefined;
    },
    keepConversation(runId: string, value: Conversation): void {
      keep.run(runId, JSON.stringify(value));
      forget.run();
    },
    stop(): void {
      flush();
      isClosed = true;
      stopChannel();
      database.close();
    },
  };
}
export type RunLogs = ReturnType<typeof openRunLogs>;
