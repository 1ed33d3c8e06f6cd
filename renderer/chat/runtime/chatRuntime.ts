import type {
  ChatAttachment,
  ChatPermissionMode,
  ChatQuestion,
  ChatSummary,
  ChatTurnMode,
  CliSession,
  PlanStep,
  Stop,
  TraceActivityStep,
} from '@brenvik/shared-types';
import type { Store } from '../../app/store';
import type { ChatMessageRecord } from '../chatMessage';

/** What the next turn runs with. */
export interface ChatTurnSetup {
  /** The project's folder, or the copy of it in which the chat works. */
  readonly cwd: string;
  /** Empty while no model is connected. */
  readonly providerId: string;
  readonly modelId: string;
  readonly permissionMode: ChatPermissionMode;
  /** In tokens. Undefined when it is not known. */
  readonly contextWindow: number | undefined;
  readonly summary: ChatSummary | undefined;
  readonly cliSession: CliSession | undefined;
}

export interface ChatRuntimeOptions {
  /** A new chat has its id before it is stored. */
  readonly sessionId: string;
  readonly projectPath: string;
  /** The thread as it was stored. */
  readonly messages: readonly ChatMessageRecord[];
  /** It is called whenever the runtime needs the values of that moment. */
  readonly setup: () => ChatTurnSetup;
  readonly onSummary: (summary: ChatSummary) => void;
  readonly onCliSession: (session: CliSession) => void;
}

/** How sending a message ended. */
export type ChatTurnOutcome =
  | 'completed'
  | 'awaiting-approval'
  | 'failed'
  | 'cancelled'
  /** There was nothing to send, or no model. */
  | 'ignored'
  | 'queued';

export interface SendOptions {
  /** Without it, the chat's permission mode applies. */
  readonly mode?: ChatTurnMode;
  readonly hidden?: boolean;
  /** Waits for the running turn instead of running beside it. */
  readonly queue?: boolean;
  readonly attachments?: readonly ChatAttachment[];
  readonly contextPaths?: readonly string[];
  readonly planStep?: { readonly planId: string; readonly index: number };
  readonly onStart?: (requestId: string) => void;
  readonly assistantActionId?: string;
}

export interface PermissionQuestion extends ChatQuestion {
  readonly requestId: string;
}

/** Each part is replaced only when it changes. Streamed text arrives at most once per frame. */
export interface ChatRuntimeState {
  readonly messages: readonly ChatMessageRecord[];
  readonly stage: 'idle' | 'started' | 'streaming';
  /** The steps of live turns and of the latest replies, by request. */
  readonly activity: ReadonlyMap<string, readonly TraceActivityStep[]>;
  readonly liveRequests: ReadonlySet<string>;
  /** Turns that wait behind another one. */
  readonly waitingRequests: ReadonlySet<string>;
  readonly permissions: readonly PermissionQuestion[];
  /** A turn runs, or is still stopping. */
  readonly isBusy: boolean;
  readonly approvalInFlight: boolean;
  readonly queuePaused: boolean;
  readonly planRunning: boolean;
  readonly canRetry: boolean;
}

/**
 * The turns of one chat on one page. The object stays the same while its view lives; components read `state` through
 * `useChatState`. The unsent text and the waiting messages are in `chatDraft(sessionId)`.
 */
export interface ChatRuntime {
  readonly state: Store<ChatRuntimeState>;
  /** Hears the host's events and takes up the turns that are under way there. */
  readonly connect: () => Stop;

  /** Without a text, that of the draft is sent. Attachments and paths come only with the options. */
  readonly send: (text?: string, options?: SendOptions) => Promise<ChatTurnOutcome>;
  /** Without a request, all turns are stopped. */
  readonly cancel: (requestId?: string) => void;
  readonly unqueue: (queuedId: string) => void;
  readonly resumeQueue: () => void;
  /** Takes a message out of the queue and sends it beside the running turn. */
  readonly sendQueuedNow: (queuedId: string) => void;
  readonly answerPermission: (questionId: string, allow: boolean) => void;

  /** The stored thread, joined with the turns that ended while no page showed the chat. */
  readonly adoptTurns: (messages: readonly ChatMessageRecord[]) => void;
  /** Takes over what another window has stored. `before` is the stored thread as this window knew it. */
  readonly joinStored: (
    before: readonly ChatMessageRecord[],
    now: readonly ChatMessageRecord[],
  ) => void;
  /** Without file ids, all files are kept. Without a message id, the latest pending change is meant. */
  readonly approveLast: (fileIds?: readonly string[], messageId?: string) => Promise<void>;
  readonly rejectLast: (messageId?: string) => Promise<void>;
  readonly undoApplied: (messageId: string) => Promise<void>;
  /** Puts the project's files back to before the turn. */
  readonly restoreCheckpoint: (messageId: string) => Promise<void>;
  /** Summarises earlier turns. Answers with a sentence for the user. */
  readonly compactNow: () => Promise<string>;
  /** Sends an earlier message again; what followed it is dropped. */
  readonly reask: (messageId: string, text?: string) => Promise<void>;
  readonly retryLast: () => Promise<void>;

  readonly startPlan: (options?: { readonly keepAll?: boolean }) => Promise<void>;
  readonly stopPlan: () => void;
  readonly discardPlan: () => void;
  readonly replanRest: () => Promise<void>;
  readonly editPlan: (messageId: string, steps: readonly PlanStep[]) => void;
}
