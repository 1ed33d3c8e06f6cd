/*
 * Stores the conversation as database rows, and the answer in progress as a single draft record
 * beside them. Opening is itself a write: a draft that is still there is taken for a broken answer
 * and moved into the messages, so do not open this while an answer is being drafted.
 */
import type { AssistantAttachment, AssistantMessage } from '@brenvik/shared-types';
import { changeDatabase, loadRecord, readDatabase, updateRecord } from '@brenvik/state';

export interface StoredMessage extends AssistantMessage {
  readonly attachments?: readonly AssistantAttachment[];
}
type Draft = Pick<AssistantMessage, 'content' | 'at'> | null;

const DRAFT = 'assistantDraft';
const BROKEN_OFF = '_Brenvik ended before this answer did._';

/** The conversation on disk. What a killed service had said of an answer becomes a message of its own. */
export function openMessages(stateDir: string) {
  function add({ role, content, at, attachments }: StoredMessage): void {
    // The values go in by position, so their order must match the table's columns. An empty list
    // of attachments is stored as null.
    changeDatabase(stateDir, (database) =>
      database
        .prepare('INSERT INTO assistant_messages VALUES (?, ?, ?, ?)')
        .run(role, content, at, attachments?.length ? JSON.stringify(attachments) : null),
    );
  }
  const keepDraft = (draft: Draft) => updateRecord<Draft>(stateDir, DRAFT, () => draft);

  const left = loadRecord<Draft>(stateDir, DRAFT);
  if (left) {
    // The words may end in the middle of a table or a piece of code.
    for (const content of [left.content.trim(), BROKEN_OFF]) {
      // A draft of nothing but spaces leaves only the notice.
      if (content) add({ role: 'assistant', content, at: left.at });
    }
    // Cleared last, so that a crash in between repeats the words instead of losing them.
    keepDraft(null);
  }

  return {
    add,
    keepDraft,
    /** Oldest first. */
    latest(count: number): StoredMessage[] {
      // Takes the newest rows and then turns them round: of five rows, a count of 2 reads 5 and 4
      // and returns 4 and 5.
      const rows = readDatabase(stateDir, (database) =>
        database.prepare('SELECT * FROM assistant_messages ORDER BY rowid DESC LIMIT ?').all(count),
      ) as (AssistantMessage & { readonly attachments: string | null })[];
      return rows.reverse().map(({ attachments, ...message }) => ({
        ...message,
        ...(attachments && { attachments: JSON.parse(attachments) }),
      }));
    },
    clear(): void {
      changeDatabase(stateDir, (database) =>
        database.prepare('DELETE FROM assistant_messages').run(),
      );
      // Otherwise a remaining draft would reappear in the emptied conversation at the next
      // opening.
      keepDraft(null);
    },
  };
}
export type Messages = ReturnType<typeof openMessages>;
