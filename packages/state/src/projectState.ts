import { resolve } from 'node:path';
import {
  EncodedAnswer,
  messageOf,
  normalizeEditorTabState,
  type ProjectState,
  type TerminalPanes,
} from '@brenvik/shared-types';
import { readChatTexts } from './chatSessions';
import { changeDatabase, parseStored, readDatabase } from './database';

export const DEFAULT_TERMINAL_PANES: TerminalPanes = { terminals: [], activeTerminalId: null };

type StoredState = Partial<ProjectState>;

const READ = 'SELECT state FROM projects WHERE path = ?';
const WRITE =
  'INSERT INTO projects VALUES (?, ?) ON CONFLICT (path) DO UPDATE SET state = excluded.state';

/** The stored fields of a project, without its chats. */
export function loadProjectFields(stateDir: string, projectPath: string): StoredState | null {
  const key = resolve(projectPath);
  return readDatabase(stateDir, (database) => {
    const state = database.prepare(READ).pluck().get(key);
    return typeof state === 'string' ? parseStored<StoredState>(state) : null;
  });
}

/**
 * A project with its chats, or null when nothing has been stored for that folder yet. Chats can be large, so they are
 * passed on as they are stored.
 */
export function encodeProjectState(
  projectPath: string,
  stateDir: string,
): EncodedAnswer<ProjectState | null> {
  const fields = loadProjectFields(stateDir, projectPath);
  const chats = readChatTexts(projectPath, stateDir);
  if (!fields && chats.length === 0) return new EncodedAnswer([Buffer.from('null')]);
  const known = JSON.stringify({ ...fields, ...normalizeEditorTabState(fields), projectPath });
  const parts = chats.flatMap((chat, index) => (index > 0 ? [COMMA, chat] : [chat]));
  const start = Buffer.from(`${known.slice(0, -1)},"chats":[`);
  return new EncodedAnswer([start, ...parts, Buffer.from(']}')]);
}
const COMMA = Buffer.from(',');

/**
 * Fields that `change` leaves out keep their stored values: a page that failed to load them must not delete them. Chats
 * are saved one by one through `saveChatSessions`, because the whole list of one window would undo the changes of
 * another.
 */
export function updateProjectState(
  projectPath: string,
  change: (stored: StoredState) => StoredState,
  stateDir: string,
): void {
  const key = resolve(projectPath);
  changeDatabase(stateDir, (database) => {
    const state = database.prepare(READ).pluck().get(key);
    const stored: StoredState = typeof state === 'string' ? parseStored(state) : {};
    const { chats: _, ...sent } = change(stored);
    const lastAccessed = Math.max(stored.lastAccessed ?? 0, sent.lastAccessed ?? 0) || undefined;
    database.prepare(WRITE).run(key, JSON.stringify({ ...stored, ...sent, lastAccessed }));
  });
}

/** The launcher sorts projects by their last use. */
export function noteProjectUse(projectPath: string, stateDir: string): void {
  updateProjectState(projectPath, () => ({ lastAccessed: Date.now() }), stateDir);
}

/** False when it could not be saved. */
export function saveProjectState(
  projectPath: string,
  state: StoredState,
  stateDir: string,
): boolean {
  try {
    updateProjectState(projectPath, () => state, stateDir);
    return true;
  } catch (error) {
    console.error(`[state] ${messageOf(error)}`);
    return false;
  }
}
