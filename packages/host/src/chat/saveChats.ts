/*
 * Writes chats to the store first and touches the journal and actions folders only once that has
 * succeeded, so a failed save leaves their files for a later attempt.
 */
import type {
  ChatSessionChanges,
  ChatSessionRecord,
  SaveChatSessionsResult,
} from '@brenvik/shared-types';
import { saveChatSessions } from '@brenvik/state';
import { forgetChats } from './forgetChats';
import { actionsFolder } from './requestedActions';
import { journalFolder, releaseSavedTurns } from './turnJournal';

interface SavedChats {
  readonly answer: SaveChatSessionsResult;
  readonly saved: readonly ChatSessionRecord[];
}

/** Stores chats, and lets go of the turns that they have taken over. The desktop process does so, too. */
export function saveChats(
  projectPath: string,
  { upsert = [], remove = [] }: Partial<ChatSessionChanges>,
  stateDir: string,
): SavedChats {
  const answer = saveChatSessions(projectPath, { upsert, remove }, stateDir);
  if (!answer.success) return { answer, saved: [] };
  // Releasing the turns of a rejected chat could delete words that no saved chat holds. With `a`
  // and `b` in `upsert` and `b` rejected, `saved` is `a` alone.
  const rejected = new Set(answer.rejected?.map(({ id }) => id));
  const saved = upsert.filter(({ id }) => !rejected.has(id));
  releaseSavedTurns(stateDir, saved);
  forgetChats([journalFolder(stateDir), actionsFolder(stateDir)], remove);
  return { answer, saved };
}
