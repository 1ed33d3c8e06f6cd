import type { AgentModelRef } from './hq-roles';
import type { ChangedFile } from './requests/chatTurn';

/** Times are in milliseconds. A reader may count all times of a log from another start. */

export type AgentPhase =
  | 'idle'
  | 'queued'
  | 'waking'
  | 'thinking'
  | 'reading'
  | 'editing'
  | 'running-cmd'
  | 'waiting-approval'
  | 'asking'
  | 'handing-off'
  | 'meeting'
  | 'done'
  | 'failed'
  | 'paused';

export type TicketStage =
  | 'intake'
  | 'planning'
  | 'ready'
  | 'in-progress'
  | 'in-review'
  | 'changes-requested'
  | 'in-qa'
  | 'qa-failed'
  | 'awaiting-approval'
  | 'done'
  | 'declined'
  | 'stopped';

export type RecordScope = 'tickets' | 'inbox';

export interface RecordRef {
  readonly scope: RecordScope;
  readonly id: string;
}

export interface CrewAttachment {
  readonly kind: string;
  readonly ref: string;
}

export interface CrewMessage {
  readonly id: string;
  /** "user", "system" or an agent id. */
  readonly from: string;
  /** "user", "all" or an agent id. */
  readonly to: string;
  readonly kind: 'message' | 'ask' | 'answer' | 'handoff' | 'claim' | 'status';
  /** Markdown. */
  readonly body: string;
  /** A message to the user that does not start a conversation. */
  readonly aside?: boolean;
  readonly ticketId?: string;
  /** A project's crew runs under "crew-" and the project id. */
  readonly crewRunId?: string;
  readonly attachments?: readonly CrewAttachment[];
  readonly ts: number;
}

export type TicketFile = ChangedFile;

export interface InboxIdea {
  readonly id: string;
  readonly title: string;
  readonly detail: string;
}

export interface InboxAttachment {
  /** A relative path that may contain folders, separated by "/". */
  readonly name: string;
  readonly path: string;
  readonly bytes: number;
}

export interface InboxItem {
  /**
   * The prefix tells the kind of item: "inbox-hire-", "inbox-fire-", "inbox-staff-", "inbox-duties-", "inbox-space-" or
   * "inbox-auto-". Otherwise it is "inbox-" and a ticket id, with "-r2" for a second round.
   */
  readonly id: string;
  readonly kind: 'patch' | 'question' | 'review' | 'report';
  readonly agentId: string;
  readonly projectId?: string;
  readonly title: string;
  /** A question, a unified diff for a patch, or Markdown. */
  readonly body: string;
  readonly summary?: string;
  readonly files?: readonly TicketFile[];
  /** The task of a report, so that the user can repeat it. */
  readonly task?: { readonly title: string; readonly description: string };
  readonly ideas?: readonly InboxIdea[];
  readonly attachments?: readonly InboxAttachment[];
}

export type InboxDecision = 'applied' | 'declined' | 'changes';

/** A decision that could not be applied, with the files that prevented it. */
export interface UnappliedItem {
  readonly error: string;
  readonly files: readonly unknown[];
}

export interface TicketRef {
  readonly id: string;
  /** The key that the user sees. A part's key starts with the key of its parent and a dot. */
  readonly key: string;
  readonly title: string;
  readonly description?: string;
  readonly projectId: string;
  /** Only parts have a parent. */
  readonly parentId?: string;
  /** The area of work that the ticket needs. */
  readonly specialty?: string;
}

export interface TicketTests {
  /** Missing when the checks did not run. `note` then contains the reason. */
  readonly command?: string;
  readonly ok?: boolean;
  readonly output?: string;
  readonly note?: string;
}

export interface TicketReview {
  /** "approve", "skipped", or another word when changes are needed. */
  readonly verdict: string;
  readonly by?: string;
  /** When the review was skipped, the first comment contains the reason. */
  readonly comments?: readonly string[];
  readonly reviewedOn?: AgentModelRef;
}

export interface TicketQa {
  /** "pass", "skipped", or another word for a failure. */
  readonly verdict: string;
  readonly by?: string;
  readonly note?: string;
  /** What could not be tested. */
  readonly unverified?: string;
  readonly checks?: readonly { readonly command: string; readonly ok: boolean }[];
  readonly projectChecks?: 'reused' | 'rerun';
  readonly app?: {
    readonly started?: boolean;
    readonly actions?: { readonly clicked: number; readonly typed: number };
    readonly screenshots?: readonly string[];
  };
}

export interface TicketSignOff {
  readonly verdict: string;
  readonly by?: string;
  readonly notes?: readonly string[];
}

export interface TicketDetail {
  readonly files?: readonly TicketFile[];
  /** A unified diff. */
  readonly patch?: string;
  /** The branch and the folder with the work that is not approved yet. */
  readonly branch?: string;
  readonly worktree?: string;
  /** The commit the work started from. */
  readonly base?: string;
  readonly tests?: TicketTests;
  readonly review?: TicketReview;
  readonly qa?: TicketQa;
  /** The approval of a whole ticket by the lead. */
  readonly signOff?: TicketSignOff;
  readonly urgent?: boolean;
  readonly lead?: string;
  /** The inbox item with the change. */
  readonly inboxItemId?: string;
}

export interface TicketHistoryEntry {
  readonly ts: number;
  readonly stage: TicketStage;
  /** "user", "system" or an agent id. */
  readonly actor: string;
  readonly note?: string;
}

export interface OfficeTicket {
  readonly ref: TicketRef;
  readonly stage: TicketStage;
  /** How often it went to "changes-requested" and to "qa-failed". */
  readonly reviewRounds: number;
  readonly qaRounds: number;
  /** One entry for each change of status, the oldest first. Creating the ticket adds none. */
  readonly history: readonly TicketHistoryEntry[];
  readonly updatedAt: number;
  readonly detail: TicketDetail;
  readonly assignee?: string;
  readonly reviewer?: string;
  readonly tester?: string;
  /** For a stopped ticket: the key of the ticket that replaced it. */
  readonly startedAgainAs?: string;
}

export interface OfficeFeedback {
  readonly ts: number;
  readonly agentId: string;
  /** The agent or user who gave it. */
  readonly from: string;
  readonly tone: 'praise' | 'improve';
  readonly note: string;
  readonly tickets: readonly string[];
}

export interface OfficeUsageEntry {
  readonly ts: number;
  readonly projectId: string;
  readonly agentId: string;
  readonly usd: number;
}

/** An open conversation with the user. */
export interface AgentTalk {
  readonly projectId?: string;
  readonly text: string;
  readonly since: number;
}

export interface ModelFallback {
  readonly from: AgentModelRef;
  readonly to: AgentModelRef;
  readonly reason: string;
}

export interface OfficeAgentView {
  readonly id: string;
  readonly phase: AgentPhase;
  readonly tokens: number;
  readonly costUsd: number;
  /** The time of the last step, or of the start of the run. */
  readonly since: number;
  readonly model: AgentModelRef;
  /** The current step. While the agent starts, it is the reason for the run. */
  readonly detail?: string;
  readonly peer?: string;
  readonly tool?: string;
  readonly place?: string;
  /** The run, its project and its reason are kept after the run has ended. */
  readonly runId?: string;
  readonly projectId?: string;
  readonly reason?: string;
  readonly runSince?: number;
  readonly talking?: AgentTalk;
  readonly fallback?: ModelFallback;
  /** Why the turn has stopped, while it is being retried. */
  readonly stalled?: string;
  /** Where the agent was sent: a project id, "lounge" or "office". */
  readonly goTo?: string;
  /** The project for which the agent works temporarily. */
  readonly visiting?: string;
  /** The project of the agent's open work, also between two runs. */
  readonly engaged?: string;
}

export interface RunLogLine {
  readonly k:
    | 'start'
    | 'you'
    | 'from'
    | 'prompt'
    | 'think'
    | 'tool'
    | 'out'
    | 'edit'
    | 'say'
    | 'end';
  readonly text: string;
  readonly who?: string;
  readonly tool?: string;
  readonly error?: boolean;
  readonly path?: string;
  readonly ts: number;
}
