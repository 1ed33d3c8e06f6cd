import type { ChatAttachment } from '@brenvik/shared-types';
import { readStorage, writeStorage } from '../../app/storage';
import type { TerminalRef } from '../../app/terminalRefs';

/** What the user has prepared in a chat and not sent. */
interface ChatDraft<Queued = unknown> {
  readonly draft?: string;
  /** Messages that wait for the running turn. */
  readonly queue?: readonly Queued[];
  readonly attachments?: readonly ChatAttachment[];
  /** Paths of files. */
  readonly references?: readonly string[];
  readonly terminals?: readonly TerminalRef[];
}

/** By chat, as long as the page lives. After a reload only the text is left. */
const drafts = new Map<string, ChatDraft>();
const keyOf = (sessionId: string) => `brenvik.chatDraft.${sessionId}`;
const written = (text: string | undefined) => (text?.trim() ? text : undefined);

export function saveChatDraft(sessionId: string, patch: ChatDraft): void {
  if (!sessionId) return;
  const next = { ...drafts.get(sessionId), ...patch };
  const lists = [next.queue, next.attachments, next.references, next.terminals];
  if (written(next.draft) || lists.some((list) => list?.length)) drafts.set(sessionId, next);
  else drafts.delete(sessionId);
  if ('draft' in patch) writeStorage(keyOf(sessionId), written(patch.draft));
}

export function loadChatDraft(sessionId: string): ChatDraft {
  if (!sessionId) return {};
  const stored = readStorage(keyOf(sessionId));
  return drafts.get(sessionId) ?? (stored ? { draft: stored } : {});
}

/** Called when a chat is deleted. */
export function clearChatDraft(sessionId: string): void {
  if (!sessionId) return;
  drafts.delete(sessionId);
  writeStorage(keyOf(sessionId), undefined);
}
