import {
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeSync,
} from 'node:fs';
import { join } from 'node:path';
import {
  type ChatJournalEntry,
  type ChatSessionRecord,
  type ChatTurnEvent,
  fieldsOf,
  foldChatTurn,
  messageOf,
} from '@brenvik/shared-types';
import { PRIVATE_FILE, PRIVATE_FOLDER, writeFileWholeSync } from '@brenvik/state';
import type { Turn } from './turn';

interface Kept {
  readonly sessionId: string;
  readonly entry: ChatJournalEntry;
}
/** What is known of a turn besides its events. */
export type TurnFacts = Partial<
  Pick<Turn, 'checkpoint' | 'cliSessionId' | 'usage' | 'promptChars'>
>;
type LogLine = ChatTurnEvent | { readonly facts: TurnFacts };

/** Names of files come from pages. */
export const isRequestId = (id: unknown): id is string =>
  typeof id === 'string' && /^[\w-]{1,100}$/.test(id);

export const journalFolder = (stateDir: string) => join(stateDir, 'chat-turns');
const readKept = (path: string): Kept => JSON.parse(readFileSync(path, 'utf8'));

/**
 * Turns on disk. A running one writes down each event before anybody hears of it, so that a killed service loses
 * nothing that was shown. An ended one stays until a page has taken it over into its chat.
 */
export function openTurnJournal(stateDir: string) {
  const folder = journalFolder(stateDir);
  mkdirSync(folder, { recursive: true, mode: PRIVATE_FOLDER });
  const logOf = (requestId: string) => join(folder, `${requestId}.log`);
  const entryOf = (requestId: string) => join(folder, `${requestId}.json`);
  const kept = new Map<string, Kept>();
  /** Entries that no disk had room for. They live as long as the service. */
  const homeless = new Set<string>();
  const unfinished: Turn[] = [];

  const names = readdirSync(folder);
  for (const name of names) {
    const path = join(folder, name);
    try {
      if (name.endsWith('.json')) {
        const one = readKept(path);
        kept.set(one.entry.requestId, one);
      } else if (name.endsWith('.log')) {
        const turn = readLog(readFileSync(path, 'utf8'));
        // The service ended between the two steps of an end, or before anything was told of the turn.
        if (!turn || names.includes(`${turn.requestId}.json`)) rmSync(path, { force: true });
        else unfinished.push(turn);
      }
    } catch (error) {
      // One broken file must not hide the others.
      console.error(`[chat] ${path}: ${messageOf(error)}`);
    }
  }

  /** The desktop process releases entries, too, when it saves the chats of a window that closes. */
  function has(requestId: string): boolean {
    if (!kept.has(requestId)) return false;
    const isThere = homeless.has(requestId) || existsSync(entryOf(requestId));
    if (!isThere) kept.delete(requestId);
    return isThere;
  }
  const present = () => [...kept.values()].filter(({ entry }) => has(entry.requestId));

  return {
    /** Turns in the middle of which the service ended. */
    unfinished: unfinished as readonly Turn[],
    begin(turn: Turn) {
      let file: number | undefined;
      function attempt(act: () => void): void {
        try {
          act();
        } catch (error) {
          // On a full disk the turn goes on. Only a killed service would lose what follows.
          console.error(`[chat] ${turn.requestId}: ${messageOf(error)}`);
          close();
        }
      }
      function close(): void {
        if (file !== undefined) closeSync(file);
        file = undefined;
      }
      const write = (line: LogLine | Turn) =>
        attempt(() => {
          if (file !== undefined) writeSync(file, `${JSON.stringify(line)}\n`);
        });
      attempt(() => {
        file = openSync(logOf(turn.requestId), 'w', PRIVATE_FILE);
      });
      write(turn);
      return {
        write: (line: LogLine) => write(line),
        /** The end is on disk before the running record goes. */
        end(entry: ChatJournalEntry) {
          close();
          keep(turn.sessionId, entry);
          // Without its entry, the log is all that a restart finds.
          if (!homeless.has(turn.requestId)) rmSync(logOf(turn.requestId), { force: true });
        },
      };
    },
    keep,
    dropLog: (requestId: string) => rmSync(logOf(requestId), { force: true }),
    has,
    entries: (sessionId: string): readonly ChatJournalEntry[] =>
      present().flatMap((one) => (one.sessionId === sessionId ? [one.entry] : [])),
    /** Chats with something that no page has taken over. */
    sessions: (): readonly string[] => [
      ...new Set(present().flatMap((one) => (hasNews(one.entry) ? [one.sessionId] : []))),
    ],
    /** They are gone from the disk when this returns. */
    claim(requestIds: readonly string[]) {
      for (const requestId of requestIds) {
        if (!kept.delete(requestId)) continue;
        rmSync(entryOf(requestId), { force: true });
        if (homeless.delete(requestId)) rmSync(logOf(requestId), { force: true });
      }
    },
  };

  function keep(sessionId: string, entry: ChatJournalEntry): void {
    const one: Kept = { sessionId, entry };
    kept.set(entry.requestId, one);
    try {
      writeFileWholeSync(entryOf(entry.requestId), JSON.stringify(one), PRIVATE_FILE);
    } catch (error) {
      homeless.add(entry.requestId);
      console.error(`[chat] ${entry.requestId}: ${messageOf(error)}`);
    }
  }
}
export type TurnJournal = ReturnType<typeof openTurnJournal>;

const hasNews = ({ content, error, proposal, changed }: ChatJournalEntry) =>
  Boolean(content.trim() || error || proposal || changed?.length);

/** The last line may be cut off. Nothing when that is the first one. */
function readLog(text: string): Turn | undefined {
  const [first, ...lines] = text.split('\n').slice(0, -1);
  if (first === undefined) return undefined;
  let turn: Turn = JSON.parse(first);
  for (const line of lines) {
    const told: LogLine = JSON.parse(line);
    turn = 'facts' in told ? { ...turn, ...told.facts } : foldChatTurn(turn, told);
  }
  return turn;
}

/** Pages also save in the middle of a turn, so a message can hold less than the turn left. */
function holdsTurn(message: ReturnType<typeof fieldsOf>, entry: ChatJournalEntry): boolean {
  const isDecided = message.proposal || message.appliedChange || message.approved;
  return (
    message.content === entry.content &&
    (!entry.error || message.error !== undefined) &&
    (!entry.proposal || Boolean(isDecided)) &&
    (!entry.changed?.length || message.changed !== undefined) &&
    (!entry.requestedAction || message.requestedAction !== undefined)
  );
}

/** A chat that was saved with the whole of a turn has taken it over. Works beside a running service. */
export function releaseSavedTurns(
  stateDir: string,
  sessions: readonly Pick<ChatSessionRecord, 'messages'>[],
): void {
  const folder = journalFolder(stateDir);
  const names = new Set(existsSync(folder) ? readdirSync(folder) : []);
  for (const message of sessions.flatMap(({ messages }) => messages.map(fieldsOf))) {
    const name = `${message.requestId}.json`;
    if (!names.has(name)) continue;
    const path = join(folder, name);
    try {
      if (holdsTurn(message, readKept(path).entry)) rmSync(path, { force: true });
    } catch (error) {
      // It stays, and the next page that opens the chat merges it.
      console.error(`[chat] ${path}: ${messageOf(error)}`);
    }
  }
}
