import type {
  ChangedFile,
  ChangeProposal,
  ChatAttachment,
  ChatErrorKind,
  ChatTrace,
  ChatTurnMode,
  ChatUsage,
  PatchReceipt,
  PlanStep,
  ProposalFile,
  ReplySegment,
  RequestedAction,
  RequestedActionStatus,
} from '@brenvik/shared-types';

export type PlanState =
  | 'pending'
  | 'running'
  | 'awaiting-approval'
  | 'paused'
  | 'failed'
  | 'completed'
  | 'discarded'
  /** The agent's own task list, which the user only watches. */
  | 'observing';

/** The part of a proposal that the user kept, with what is needed to undo it. */
export interface AppliedChange extends Partial<PatchReceipt> {
  readonly patch: string;
  readonly files: readonly ProposalFile[];
  readonly appliedAt: number;
  readonly appliedOperationIds?: readonly string[];
  readonly revertedAt?: number;
}

/** One line that says what became of a requested action. */
export interface ActionEvent {
  readonly status: RequestedActionStatus;
  readonly summary: string;
  readonly detail?: string;
}

/** One message of a thread. A change always makes a new record, and leaves all others as they are. */
export interface ChatMessageRecord {
  readonly id: string;
  readonly role: 'user' | 'assistant';
  readonly content: string;
  /** Milliseconds since the Unix epoch. */
  readonly createdAt: number;
  /** A message that the plan sends. It is never shown and never stored. */
  readonly hidden?: boolean;
  readonly attachments?: readonly ChatAttachment[];
  /** Files that the user referred to. */
  readonly contextPaths?: readonly string[];
  /** Only when the user chose a mode for this message alone. */
  readonly sentMode?: ChatTurnMode;
  /** Earlier messages in whose place it was sent. Another window may still have them. */
  readonly replaces?: readonly string[];

  // The rest belongs to replies.
  /** The mode in which the turn ran. */
  readonly mode?: ChatTurnMode;
  readonly requestId?: string;
  readonly providerId?: string;
  readonly modelId?: string;
  readonly segments?: readonly ReplySegment[];
  readonly trace?: ChatTrace;
  readonly plan?: readonly PlanStep[];
  /** The number of steps that were cut off. */
  readonly planOverflow?: number;
  readonly planState?: PlanState;
  /** The reply works on this step of the plan in message `planId`. */
  readonly planStep?: { readonly planId: string; readonly index: number };
  /** The plan keeps every change without asking. */
  readonly planKeepAll?: boolean;
  readonly proposal?: ChangeProposal;
  readonly appliedChange?: AppliedChange;
  /** The user has decided on the proposal or the action. */
  readonly approved?: boolean;
  readonly changed?: readonly (ChangedFile & { readonly id?: string })[];
  readonly changedPatch?: string;
  /** The folder in which the turn ran. */
  readonly worktreePath?: string;
  /** The state of the files before the turn. */
  readonly checkpoint?: string;
  readonly requestedAction?: RequestedAction;
  readonly actionEvent?: ActionEvent;
  readonly usage?: ChatUsage;
  readonly promptChars?: number;
  readonly error?: string;
  readonly errorKind?: ChatErrorKind;
}
