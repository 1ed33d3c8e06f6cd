import {
  closeSync,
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
  type ChatTurnEvent,
  foldChatTurn,
  messageOf,
} from '@brenvik/shared-types';
import { PRIVATE_FILE, PRIVATE_FOLDER, writeFileWholeSync } from '@brenvik/state';
import type { Turn } from './turn';

interface Kept {
  readonly sessionId: string;
  readonly entry: ChatJournalEntry;
}

/** Names of files come from pages. */
export const isRequestId = (id: unknown): id is string =>
  typeof id === 'string' && /^[\w-]{1,100}$/.test(id);

/**
 * Turns on disk. A running one writes down each event before anybody hears of it, so that a killed service loses
 * nothing that was shown. An ended one stays until a page has taken it over into its chat.
 */
export function openTurnJournal(stateDir: string) {
  const folder = join(stateDir, 'chat-turns');
  mkdirSync(folder, { recursive: true, mode: PRIVATE_FOLDER });
  const logOf = (requestId: string) => join(folder, `${requestId}.log`);
  const entryOf = (requestId: string) => join(folder, `${requestId}.json`);
  const kept = new Map<string, Kept>();
  const unfinished: Turn[] = [];

  for (const name of readdirSync(folder)) {
    const path = join(folder, name);
    try {
      if (name.endsWith('.json')) {
        const one: Kept = JSON.parse(readFileSync(path, 'utf8'));
        kept.set(one.entry.requestId, one);
      } else if (name.endsWith('.log')) unfinished.push(readLog(readFileSync(path, 'utf8')));
    } catch (error) {
      // One broken file must not hide the others.
      console.error(`[chat] ${path}: ${messageOf(error)}`);
    }
  }

  return {
    /** Turns in the middle of which the service ended. */
    unfinished: unfinished.filter(({ requestId }) => !kept.has(requestId)),
    begin(turn: Turn) {
      const file = openSync(logOf(turn.requestId), 'w', PRIVATE_FILE);
      const write = (line: object) => writeSync(file, `${JSON.stringify(line)}\n`);
      write(turn);
      return {
        write,
        /** The end is on disk before the running record goes. */
        end(entry: ChatJournalEntry) {
          this.keep(entry);
          closeSync(file);
          rmSync(logOf(turn.requestId), { force: true });
        },
        keep: (entry: ChatJournalEntry) => keep(turn.sessionId, entry),
      };
    },
    keep,
    dropLog: (requestId: string) => rmSync(logOf(requestId), { force: true }),
    entries: (sessionId: string): readonly ChatJournalEntry[] =>
      [...kept.values()].flatMap((one) => (one.sessionId === sessionId ? [one.entry] : [])),
    sessions: (): readonly string[] => [...new Set([...kept.values()].map((one) => one.sessionId))],
    /** They are gone from the disk when this returns. */
    claim(requestIds: readonly string[]) {
      for (const requestId of requestIds) {
        if (!kept.delete(requestId)) continue;
        rmSync(entryOf(requestId), { force: true });
      }
    },
  };

  function keep(sessionId: string, entry: ChatJournalEntry): void {
    const one: Kept = { sessionId, entry };
    writeFileWholeSync(entryOf(entry.requestId), JSON.stringify(one), PRIVATE_FILE);
    kept.set(entry.requestId, one);
  }
}
export type TurnJournal = ReturnType<typeof openTurnJournal>;

/** The last line may be cut off. */
function readLog(text: string): Turn {
  const [first = '', ...lines] = text.split('\n').slice(0, -1);
  const begun: Turn = JSON.parse(first);
  return lines.reduce((turn, line) => foldChatTurn(turn, JSON.parse(line) as ChatTurnEvent), begun);
}
