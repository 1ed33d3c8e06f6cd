import type { Result } from '../result';
import type { TraceActivityEvent, TraceActivityStep } from '../trace';
import type { ArgumentKinds } from './argumentKinds';
import type { ChatAttachment } from './fs';
import type { ChatPermissionMode } from './settings';

export type ChatTurnMode = ChatPermissionMode | 'plan';
export type ChatErrorKind =
  | 'rate-limit'
  | 'auth-expired'
  | 'auth-missing'
  | 'cli-missing'
  | 'cli-outdated'
  | 'network'
  | 'model-not-found'
  | 'timeout'
  | 'cancelled'
  | 'invalid-input'
  | 'worktree-unavailable'
  | 'invalid-context'
  | 'context-overflow'
  | 'killed'
  | 'unknown';

/** Text and groups of steps in the order in which they were streamed. */
export type ReplySegment =
  | { readonly kind: 'text'; readonly text: string }
  | { readonly kind: 'steps'; readonly stepIds: readonly string[] };
export interface PlanStep {
  readonly title: string;
  readonly status: 'pending' | 'active' | 'done' | 'skipped' | 'failed' | 'blocked';
  readonly note?: string;
  readonly detail?: string;
  readonly requestId?: string;
}
export interface ChangedFile {
  readonly path: string;
  readonly added: number;
  readonly removed: number;
}
export interface ProposalFile extends ChangedFile {
  readonly id: string;
}
/** A change that the turn has already written to the files, with their earlier content. */
export interface LiveChange {
  readonly before: Readonly<Record<string, string | null>>;
  readonly blobs?: Readonly<Record<string, string | null>>;
  readonly leftBy: Readonly<Record<string, string>>;
}
export interface ChangeProposal {
  readonly files: readonly ProposalFile[];
  /** One "diff --git" section for each file. */
  readonly patch: string;
  readonly live?: LiveChange;
}
/** The data for undoing an applied patch. Only the host reads it. */
export interface PatchReceipt {
  readonly preImages: Readonly<Record<string, string | null>>;
  readonly preImageBlobs?: Readonly<Record<string, string | null>>;
  readonly postHashes: Readonly<Record<string, string | null>>;
}
export type RequestedActionStatus = 'proposed' | 'executed' | 'rejected' | 'failed';
export interface RequestedAction {
  readonly requestId: string;
  readonly kind: 'delete' | 'file-write';
  /** Only for a deletion. */
  readonly mode?: 'file' | 'line';
  readonly targetPath: string;
  readonly lineNumber?: number;
  readonly summary: string;
  /** Only for a file-write: the content of the first entry is the new file. */
  readonly files?: readonly { readonly path?: string; readonly content: string }[];
  readonly status: RequestedActionStatus;
  readonly approvedAt?: number;
  readonly executedAt?: number;
  readonly error?: string;
}
export interface ChatUsage {
  readonly inputTokens?: number;
  readonly outputTokens?: number;
  readonly [figure: string]: unknown;
}
export interface HistoryMessage {
  readonly role: 'user' | 'assistant';
  readonly content: string;
  readonly attachments?: readonly ChatAttachment[];
}

export interface ChatTurnRequest {
  /** The action of the voice assistant that started this turn. */
  readonly assistantActionId?: string;
  readonly requestId: string;
  readonly sessionId: string;
  readonly providerId: string;
  readonly modelId: string;
  /** The chat's working folder. */
  readonly cwd: string;
  readonly projectPath: string;
  /** The provider's own conversation that this turn continues. */
  readonly resume?: { readonly sessionId: string };
  readonly contextPaths?: readonly string[];
  readonly permissionMode: ChatTurnMode;
  readonly messages: readonly HistoryMessage[];
}
interface TurnOutcome {
  readonly requestId: string;
  /** When it is empty, the streamed text is the answer. */
  readonly content: string;
  readonly proposal?: ChangeProposal;
  readonly changed?: readonly ProposalFile[];
  readonly changedPatch?: string;
  readonly worktreePath?: string;
  /** The state of the files before the turn. */
  readonly checkpoint?: string;
  readonly requestedAction?: RequestedAction;
  readonly providerId?: string;
  readonly modelId?: string;
  readonly usage?: ChatUsage;
  readonly promptChars?: number;
  readonly errorKind?: ChatErrorKind;
  readonly error?: string;
}
export interface ChatTurnResult extends TurnOutcome {
  readonly sessionId: string;
  readonly success: boolean;
  readonly cliSessionId?: string;
}
export interface ChatTrace {
  readonly startedAt: number;
  /** Missing while it runs. */
  readonly endedAt?: number;
  readonly steps: readonly TraceActivityStep[];
}
/** A turn that ended while no page showed its chat. */
export interface ChatJournalEntry extends TurnOutcome {
  readonly settledAt: number;
  readonly permissionMode?: ChatTurnMode;
  readonly segments?: readonly ReplySegment[];
  readonly trace?: ChatTrace;
}
export type ChatStage = 'waiting' | 'streaming' | 'done' | 'cancelled' | 'error';
export interface ChatQuestion {
  readonly questionId: string;
  readonly tool: string;
  readonly detail?: string;
}
/** For a page that connects later, or has missed an event. */
export interface ChatSnapshotTurn {
  readonly requestId: string;
  readonly stage: ChatStage;
  /** The number of the last event. */
  readonly seq: number;
  readonly content: string;
  readonly segments: readonly ReplySegment[];
  readonly steps: readonly TraceActivityStep[];
  readonly permissions: readonly ChatQuestion[];
  readonly plan?: readonly PlanStep[];
  readonly permissionMode?: ChatTurnMode;
  readonly providerId: string;
  readonly modelId: string;
  readonly startedAt: number;
  readonly settledAt?: number;
  readonly error?: string;
  readonly errorKind?: ChatErrorKind;
}
/** `seq` starts at 1 for each request and has no gaps. */
export type ChatStreamEvent = {
  readonly sessionId: string;
  readonly requestId: string;
  readonly seq: number;
} & (
  | { readonly kind: 'text'; readonly text: string }
  | ({ readonly kind: 'activity' } & TraceActivityEvent)
  | { readonly kind: 'plan'; readonly steps: readonly PlanStep[] }
  | { readonly kind: 'status'; readonly stage: ChatStage }
  | ({ readonly kind: 'permission' } & ChatQuestion)
  | { readonly kind: 'permission-closed'; readonly questionId: string }
  | {
      readonly kind: 'action';
      readonly status: RequestedActionStatus;
      readonly summary: string;
      readonly detail?: string;
    }
);
type PathRecord = { readonly path: string };

export interface ChatTurnRequests {
  /** Answers when the turn has ended, also when it was stopped. */
  'providers:chat': (request: ChatTurnRequest) => ChatTurnResult;
  'providers:cancelChat': (requestId: string) => void;
  'providers:chatSnapshot': (sessionId: string) => readonly ChatSnapshotTurn[];
  /** Writes only the chosen files. */
  'providers:applyChatPatch': (
    projectPath: string,
    patch: string,
    operations: readonly ProposalFile[],
  ) => Result<PatchReceipt & { readonly appliedOperationIds: readonly string[] }>;
  /** Skips files that have changed since the turn. */
  'providers:restoreChatBaseline': (
    projectPath: string,
    live: LiveChange,
    paths?: readonly string[],
  ) => Result<{
    readonly restored: readonly PathRecord[];
    readonly skipped: readonly PathRecord[];
  }>;
  'providers:undoChatPatch': (projectPath: string, record: PatchReceipt) => Result;
  'providers:resolveChatAction': (input: {
    readonly projectPath: string;
    readonly sessionId: string;
    readonly decision: 'approve' | 'reject';
    readonly action: RequestedAction;
  }) => Result<{ readonly confirmation?: string }>;
  'providers:restoreChatCheckpoint': (
    projectPath: string,
    tree: string,
  ) => Result<{
    readonly restored: readonly PathRecord[];
    readonly skipped: readonly PathRecord[];
    /** The state of the files just before. */
    readonly undoCheckpoint?: string;
  }>;
  'providers:answerChatPermission': (requestId: string, questionId: string, allow: boolean) => void;
}
export interface ChatTurnEvents {
  'providers:chatEvent': [event: ChatStreamEvent];
}

export const chatTurnArguments: ArgumentKinds<ChatTurnRequests> = {
  'providers:chat': ['record'],
  'providers:cancelChat': ['text'],
  'providers:chatSnapshot': ['text'],
  'providers:applyChatPatch': ['text', 'text', 'list'],
  'providers:restoreChatBaseline': ['text', 'record', 'list?'],
  'providers:undoChatPatch': ['text', 'record'],
  'providers:resolveChatAction': ['record'],
  'providers:restoreChatCheckpoint': ['text', 'text'],
  'providers:answerChatPermission': ['text', 'text', 'flag'],
};
