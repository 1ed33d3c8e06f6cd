import type { ChatAttachment, ChatTurnMode } from '@brenvik/shared-types';
import { readStorage, writeStorage } from '../../app/storage';
import { createStore, type Store } from '../../app/store';
import type { TerminalRef } from '../../app/terminalRefs';

/** A message that waits for the running turn. */
export interface QueuedChatMessage {
  readonly id: string;
  readonly text: string;
  readonly mode?: ChatTurnMode;
  readonly attachments?: readonly ChatAttachment[];
  readonly contextPaths?: readonly string[];
}

/** A picture in a draft, from the moment when the user chose it. */
export type DraftAttachment =
  | { readonly status: 'reading'; readonly id: string; readonly name: string }
  | {
      readonly status: 'failed';
      readonly id: string;
      readonly name: string;
      readonly error: string;
    }
  | (ChatAttachment & { readonly status: 'ready'; readonly previewUrl: string });

/** A text that is too long for the message box. It stands beside the message until both are sent as one. */
interface PastedText {
  readonly id: string;
  readonly text: string;
}

/** What the user has prepared in a chat and not sent. */
export interface ChatDraft {
  readonly text: string;
  readonly queue: readonly QueuedChatMessage[];
  readonly attachments: readonly DraftAttachment[];
  /** Paths of files. */
  readonly references: readonly string[];
  readonly terminals: readonly TerminalRef[];
  readonly pasted: readonly PastedText[];
}

const EMPTY: ChatDraft = {
  ...{ text: '', queue: [], attachments: [], references: [], terminals: [], pasted: [] },
};

/** By chat, as long as the page lives. After a reload only the text is left. */
const drafts = new Map<string, Store<ChatDraft>>();
const keyOf = (sessionId: string) => `brenvik.chatDraft.${sessionId}`;

export function chatDraft(sessionId: string): Store<ChatDraft> {
  const known = drafts.get(sessionId);
  if (known) return known;
  const text = readStorage(keyOf(sessionId)) ?? '';
  const draft = createStore<ChatDraft>({ ...EMPTY, text });
  drafts.set(sessionId, draft);
  return draft;
}

const SAVE_DELAY_MS = 300;
/** The chats whose text is to be stored. Storage is too slow for every key. */
const unsaved = new Set<string>();

function saveTexts(): void {
  for (const sessionId of unsaved) {
    const { text } = chatDraft(sessionId).snapshot();
    writeStorage(keyOf(sessionId), text.trim() ? text : undefined);
  }
  unsaved.clear();
}
/** What the user writes, and below it what waits to be sent. */
export const joinWaiting = (text: string, queue: readonly QueuedChatMessage[]): string =>
  [text, ...queue.map((message) => message.text)].filter((one) => one.trim()).join('\n\n');

globalThis.addEventListener?.('pagehide', () => {
  // Nobody would send the waiting messages. The next page has them in its message box.
  for (const [sessionId, draft] of drafts) {
    const { text, queue } = draft.snapshot();
    if (queue.length > 0) changeChatDraft(sessionId, { text: joinWaiting(text, queue), queue: [] });
  }
  saveTexts();
});

export function changeChatDraft(sessionId: string, patch: Partial<ChatDraft>): void {
  const draft = chatDraft(sessionId);
  if (patch.text !== undefined) {
    if (unsaved.size === 0) setTimeout(saveTexts, SAVE_DELAY_MS);
    unsaved.add(sessionId);
  }
  draft.set({ ...draft.snapshot(), ...patch });
}

/** Called when a chat is deleted. */
export function clearChatDraft(sessionId: string): void {
  drafts.delete(sessionId);
  unsaved.delete(sessionId);
  writeStorage(keyOf(sessionId), undefined);
}
