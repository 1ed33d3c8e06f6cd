/*
 * Declares how a page follows chats beyond a single turn: which are running, which have unseen
 * answers and which ended turns the journal holds. The events announce changes to this state. One
 * table at the end covers the arguments of requests and messages together.
 */
import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';
import type { ChatJournalEntry } from './chatTurn';

/** A chat with a running turn, in any project. */
export interface ActiveChat {
  readonly sessionId: string;
  readonly requestId: string;
  readonly projectPath: string;
  readonly startedAt: number;
}

export interface ChatRuntimeRequests {
  'providers:activeChats': () => readonly ActiveChat[];
  'providers:chatJournal': (sessionId: string) => readonly ChatJournalEntry[];
  'providers:chatJournalClaim': (sessionId: string, requestIds: readonly string[]) => void;
  /** The chats with an answer that the user has not seen. */
  'providers:chatPending': () => readonly string[];
  'providers:chatSummarize': (input: {
    readonly providerId: string;
    readonly modelId: string;
    readonly cwd: string;
    readonly transcript: string;
  }) => Result<{ readonly text: string }>;
  'providers:chatTitle': (input: {
    readonly providerId: string;
    readonly modelId: string;
    readonly cwd: string;
    readonly exchange: string;
  }) => Result<{ readonly title: string }>;
}
export interface ChatRuntimeMessages {
  /** The chat that this window shows, or null. */
  'providers:chatVisible': (sessionId: string | null) => void;
}
/**
 * `activeChatsChanged` carries the whole list, so a listener can replace its copy instead of
 * merging; `chatFinished` carries only a session id, not the outcome.
 */
export interface ChatRuntimeEvents {
  'providers:activeChatsChanged': [active: readonly ActiveChat[]];
  'providers:chatFinished': [sessionId: string];
}

/**
 * Kinds follow parameter order: `chatJournalClaim` takes a session id (`text`), then request ids
 * (`list`). `record` names none of the input's fields.
 */
export const chatRuntimeArguments: ArgumentKinds<ChatRuntimeRequests & ChatRuntimeMessages> = {
  'providers:activeChats': [],
  'providers:chatJournal': ['text'],
  'providers:chatJournalClaim': ['text', 'list'],
  'providers:chatPending': [],
  'providers:chatSummarize': ['record'],
  'providers:chatTitle': ['record'],
  'providers:chatVisible': ['text|null'],
};
