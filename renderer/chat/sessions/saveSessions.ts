/*
 * Turns the difference between the page's chats and those booked as saved into batches, sends them
 * one after another and reports what the host took. Differences are found by object identity, so
 * an edited chat must be a new object. The maps passed in stay unchanged; the caller keeps the
 * returned ones as the booking for its next call. Which chat is shown is saved by a separate call,
 * and the report is also worded for the user here.
 */
import {
  type ChatSessionChanges,
  type ChatSessionRecord,
  messageOf,
  type SaveChatSessionsResult,
} from '@brenvik/shared-types';
import { bridge } from '../../app/bridge';
import type { Sessions } from './sessionList';

const MOST_CHANGES = 500;
const MOST_BYTES = 24 * 1024 * 1024;

type ById = ReadonlyMap<string, ChatSessionRecord>;
type Fault = Extract<SaveChatSessionsResult, { success: false }>;

/** `refused` are records that the host will never take. They are sent again only after a change. */
export const sessionDiff = (saved: ById, sessions: Sessions, refused: ById) => ({
  upsert: sessions.filter(
    (session) => session !== saved.get(session.id) && session !== refused.get(session.id),
  ),
  remove: [...saved.keys()].filter((id) => !sessions.some((session) => session.id === id)),
});

/** Removals come first. A record that is too large for any batch travels alone. */
export function batchSessionChanges(
  { upsert, remove }: ChatSessionChanges,
  { most = MOST_CHANGES, bytes = MOST_BYTES } = {},
): ChatSessionChanges[] {
  const batches: { upsert: ChatSessionRecord[]; remove: string[] }[] = [];
  // Starts at the limit, so the first change opens a batch and an empty diff gives none.
  let count = most;
  let size = 0;
  function batchFor(added: number) {
    // With `most` 2 and `bytes` 100, records of 60, 50 and 200 bytes give three batches: 60 + 50
    // is over 100, and so is 50 + 200. Removals count towards `most` but add no bytes.
    if (count >= most || (size > 0 && size + added > bytes)) {
      batches.push({ upsert: [], remove: [] });
      count = 0;
      size = 0;
    }
    count += 1;
    size += added;
    return batches.at(-1);
  }
  for (const id of remove) batchFor(0)?.remove.push(id);
  const encoder = new TextEncoder();
  for (const session of upsert)
    batchFor(encoder.encode(JSON.stringify(session)).length)?.upsert.push(session);
  return batches;
}

/** What the host made of the changes. */
interface SaveReport {
  readonly saved: Map<string, ChatSessionRecord>;
  readonly refused: Map<string, ChatSessionRecord>;
  /** Another window has deleted these. */
  readonly deleted: readonly string[];
  /** There was no room for so many new chats, or so many deletions. */
  readonly full: { readonly added: number; readonly removed: number };
  readonly malformed: number;
  readonly fault: Fault | undefined;
}

export async function sendSessions(
  projectPath: string,
  sessions: Sessions,
  booked: { readonly saved: ById; readonly refused: ById },
): Promise<SaveReport> {
  const saved = new Map(booked.saved);
  const refused = new Map(booked.refused);
  const deleted: string[] = [];
  const full = { added: 0, removed: 0 };
  let malformed = 0;
  let fault: Fault | undefined;
  for (const batch of batchSessionChanges(sessionDiff(saved, sessions, refused))) {
    const answer = await save(projectPath, batch);
    if (!answer.success) {
      fault = answer;
      // Batches already answered stay booked. The failed one and those after it still differ from
      // `saved`, so the next call sends them again.
      break;
    }
    const reasons = new Map(answer.rejected?.map(({ id, reason }) => [id, reason]));
    for (const session of batch.upsert) {
      const reason = reasons.get(session.id);
      // Books the object that was sent. A chat edited during the wait is another object by then
      // and goes out with the next save.
      if (reason === undefined) saved.set(session.id, session);
      else if (reason === 'full') full.added += 1;
      else if (reason === 'deleted') deleted.push(session.id);
      else {
        refused.set(session.id, session);
        malformed += 1;
      }
    }
    for (const id of batch.remove) {
      // Stays booked, so the next diff asks for the removal again.
      if (reasons.get(id) === 'full') full.removed += 1;
      else saved.delete(id);
    }
  }
  return { saved, refused, deleted, full, malformed, fault };
}

async function save(
  projectPath: string,
  batch: ChatSessionChanges,
): Promise<SaveChatSessionsResult> {
  const noAnswer = { success: false, error: 'the host did not answer' } as const;
  try {
    // A missing bridge and a thrown error both become a fault without `permanent`, which the
    // caller retries.
    return (await bridge.state?.saveChatSessions?.(projectPath, batch)) ?? noAnswer;
  } catch {
    return noAnswer;
  }
}

/** Which chat is shown is part of the project's state. Others' devices may not write that, and need not. */
export async function saveActiveChat(projectPath: string, activeChatId: string | null) {
  try {
    const answer = await bridge.state?.saveProject?.(projectPath, { projectPath, activeChatId });
    // Only an explicit false is a failure; without a bridge the answer is undefined and counts as
    // saved.
    return answer !== false;
  } catch (error) {
    // Counts as saved, or a remote page would retry without end.
    return messageOf(error).includes('not available for remote access');
  }
}

/** What the user should know about saving. `attempts` counts the failed ones in a row. */
export function saveNotice(report: SaveReport, attempts: number): string | undefined {
  const { fault, malformed, full } = report;
  const chats = (count: number, one: string, many: string) =>
    count === 1 ? one : `${count} ${many}`;
  // Shown at the first failure, since `attempts` matters only for faults that may pass.
  if (fault?.permanent)
    return `Chats are not saved: ${fault.error || "This project's chats cannot be saved here"}.`;
  if (fault) {
    if (attempts < 3) return undefined;
    return `Chats are not saved yet (${fault.error || 'the host did not answer'}); still trying.`;
  }
  // One notice at a time: with one malformed chat and three refused for room, only the malformed
  // one is told.
  if (malformed > 0)
    return `${chats(malformed, 'A chat is', 'chats are')} too large or malformed to save; it stays here until changed.`;
  if (full.added > 0)
    return `${chats(full.added, 'A new chat is', 'new chats are')} not saved: the project holds as many chats as the host keeps. Delete some to make room.`;
  if (full.removed > 0)
    return `${chats(full.removed, 'A chat was', 'chats were')} not deleted on the host: it holds as many recently deleted chats as it can. Try again later.`;
  return undefined;
}
