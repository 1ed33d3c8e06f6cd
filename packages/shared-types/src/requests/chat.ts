import type { ArgumentKinds } from './argumentKinds';

/** The provider's own id of a conversation, with which a later turn continues it. */
export interface CliSession {
  readonly id: string;
  readonly providerId: string;
  readonly modelId: string;
  readonly worktreePath: string;
  readonly afterRequestId: string;
}
export interface ChatSummary {
  readonly text: string;
  readonly coversUntilMessageId: string;
  readonly foldedCount: number;
  readonly createdAt: number;
}
/** One stored chat of a project. Times are milliseconds since the Unix epoch. */
export interface ChatSessionRecord {
  readonly id: string;
  readonly title: string;
  readonly providerId: string;
  readonly modelId: string;
  readonly worktreePath: string;
  readonly permissionMode: string;
  readonly messages: readonly unknown[];
  readonly createdAt: number;
  readonly updatedAt: number;
  readonly pinnedAt?: number;
  readonly archivedAt?: number;
  readonly deletedAt?: number;
  readonly parentSessionId?: string;
  readonly branchedFromMessageId?: string;
  readonly cliSession?: CliSession;
  readonly summary?: ChatSummary;
}
export interface ChatSessionChanges {
  readonly upsert: readonly ChatSessionRecord[];
  readonly remove: readonly string[];
}
/** `reason` is "full" or "deleted", or describes what is wrong with the record. */
export interface RejectedChatSession {
  readonly id: string;
  readonly reason: string;
}
export type SaveChatSessionsResult =
  | { readonly success: true; readonly rejected?: readonly RejectedChatSession[] }
  | {
      readonly success: false;
      readonly error: string;
      /** True when this client can never save them. */
      readonly permanent?: boolean;
      readonly rejected?: readonly RejectedChatSession[];
    };
export interface ChatSessionsChange {
  readonly projectPath: string;
  readonly upserted: readonly string[];
  readonly removed: readonly string[];
}
/** A working copy that was created for chats. */
export interface ChatWorkingCopy {
  readonly path: string;
  readonly kind: string;
  readonly branch?: string;
  readonly projectPath?: string;
  readonly lastUsedAt?: number;
  readonly reason: string;
  readonly bytes: number;
  /** False when counting stopped early. The real size is larger. */
  readonly sizeComplete: boolean;
  readonly removable: boolean;
}

export interface ChatRequests {
  'chat:previewSound': (sound: string) => void;
  /** Removes the working copy only when no chat uses it and it contains no unsaved work. */
  'chat:releaseWorktree': (worktreePath: string) => void;
  'chat:storageReport': () => readonly ChatWorkingCopy[];
  'chat:sweepStorage': () => { readonly removed: readonly string[] };
  'chat:saveSessions': (projectPath: string, changes: ChatSessionChanges) => SaveChatSessionsResult;
}
export interface ChatSyncMessages {
  'chat:saveSessionsSync': (projectPath: string, changes: ChatSessionChanges) => boolean;
}
export interface ChatEvents {
  'chat:sessionsChanged': [change: ChatSessionsChange];
}

export const chatArguments: ArgumentKinds<ChatRequests & ChatSyncMessages> = {
  'chat:previewSound': ['text'],
  'chat:releaseWorktree': ['text'],
  'chat:storageReport': [],
  'chat:sweepStorage': [],
  'chat:saveSessions': ['text', 'record'],
  'chat:saveSessionsSync': ['text', 'record'],
};
