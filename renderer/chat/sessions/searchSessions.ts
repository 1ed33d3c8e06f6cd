import type { ChatSessionRecord } from '@brenvik/shared-types';
import { findQueryMatch, matchSnippet } from '../../workspace/terminal/pickerSearch';
import type { ChatMessageRecord } from '../chatMessage';

interface FoundSession {
  readonly session: ChatSessionRecord;
  /** The words around the match, when it is in a message and not in the title. */
  readonly snippet?: string;
}

/** The latest chats first; with a query, those with a matching title before those with a matching message. */
export function searchSessions(
  sessions: readonly ChatSessionRecord[],
  text: string,
): readonly FoundSession[] {
  const latest = sessions.toSorted((one, other) => other.updatedAt - one.updatedAt);
  const query = text.trim().toLowerCase();
  if (!query) return latest.map((session) => ({ session }));
  const titled: FoundSession[] = [];
  const told: FoundSession[] = [];
  for (const session of latest) {
    if (session.title.toLowerCase().includes(query)) titled.push({ session });
    else {
      const snippet = snippetIn(session.messages as readonly ChatMessageRecord[], query);
      if (snippet !== undefined) told.push({ session, snippet });
    }
  }
  return [...titled, ...told];
}

function snippetIn(messages: readonly ChatMessageRecord[], query: string): string | undefined {
  for (const { content = '' } of messages) {
    const match = findQueryMatch(content, query);
    if (match) return matchSnippet(content, match.at, match.length);
  }
  return undefined;
}
