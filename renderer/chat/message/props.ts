import type { PlanStep, TraceActivityStep } from '@brenvik/shared-types';
import type { ChatMessageRecord, PlanState } from '../chatMessage';

/** What a message asks of its thread. The record stays the same while the thread is shown. */
export interface ChatMessageActions {
  readonly stop: (requestId: string) => void;
  readonly openProviders: () => void;
  readonly chooseModel: () => void;
  /** Lets the chat work in the project's folder again. */
  readonly repairWorktree: () => void;
  readonly retry: () => void;
  readonly startEdit: (messageId: string, text: string) => void;
  readonly setEditDraft: (text: string) => void;
  readonly cancelEdit: () => void;
  readonly submitEdit: (messageId: string, text: string) => void;
  readonly reask: (messageId: string) => void;
  readonly undo: (messageId: string) => void;
  readonly branch: (messageId: string) => void;
  readonly rewind: (messageId: string) => void;
}

export interface ChangeTotals {
  readonly fileCount: number;
  readonly added: number;
  readonly removed: number;
}

/** One message with everything that belongs to its turn. It renders again only when a property changes. */
export interface ChatMessageProps {
  message: ChatMessageRecord;
  /** Its turn is running. */
  live: boolean;
  steps: readonly TraceActivityStep[];
  /** Its turn waits behind another one. */
  queuedBehind: boolean;
  /** Its turn has asked the user something, and waits for the answer. */
  asking: boolean;
  isLast: boolean;
  canRetry: boolean;
  /** Some turn of the chat is running. */
  turnBusy: boolean;
  canBranch: boolean;
  /** The user can change it or send it anew: nothing runs, and no reply since then has changed files. */
  canAskAgain: boolean;
  editing: boolean;
  editDraft: string;
  /** The model, when it is another than the chat's. */
  badge: string | undefined;
  /** The folder in which the chat works. */
  worktreePath: string;
  /** The project's folder. */
  cwd: string;
  /** The earlier turns are summarised up to here. */
  fold: { readonly count: number; readonly text: string } | undefined;
  /** A completed plan that ended before this message. */
  archivedPlan: readonly PlanStep[] | undefined;
  archivedChanges: ChangeTotals | undefined;
  /** The search shows it. */
  found: boolean;
  actions: ChatMessageActions;
}

export interface ApprovalCardProps {
  pending: ChatMessageRecord;
  branch: string | undefined;
  approvalInFlight: boolean;
  onReject: (messageId: string) => void;
  /** Without file ids, the requested action is meant. */
  onApprove: (fileIds: readonly string[] | undefined, messageId: string) => void;
  onAlwaysAllow: (fileIds: readonly string[] | undefined, messageId: string) => void;
}

export interface PlanCardProps {
  steps: readonly PlanStep[];
  state: PlanState;
  overflow: number | undefined;
  changes: ChangeTotals;
  /** Why the plan cannot run now. */
  blocker: string | undefined;
  /** The reply with the plan is still being written. */
  live: boolean;
  /** A turn of the plan runs, or its change waits for the user. */
  running: boolean;
  collapsed: boolean;
  onToggle: () => void;
  onStart: () => void;
  onStartKeepAll: () => void;
  onStop: () => void;
  onDiscard: () => void;
  onReplan: () => void;
  onEdit: (steps: readonly PlanStep[]) => void;
}
