import type { AgentModelRef, StaffAgent, TicketQa } from '@brenvik/shared-types';
import type { AgentRights } from '../agents/agentOrder';

/** One turn of a person of the company. */
export interface AgentTask {
  readonly agent: StaffAgent;
  /**
   * A run that is open goes on, in the same conversation with the model if that is still there. `askAgent` begins a run,
   * and its end is written together with the outcome of the step. A run that has ended with a question to the user is
   * begun again with the same id and `userReply`, and its conversation goes on.
   */
  readonly runId: string;
  /** Contains the key of the ticket, and no other word of it. */
  readonly reason: string;
  readonly projectId?: string;
  /** The ticket's key. */
  readonly ticket?: string;
  /** The task and its facts, from `briefs/`. The person's own instructions are added to it. */
  readonly brief: string;
  /** What was said since the run asked: the user's answer to its question. */
  readonly userReply?: string;
  readonly folder: string;
  /**
   * Brings the folder into the state in which the task begins. Called before each conversation that begins anew, also
   * when another model takes over, and not before one that goes on.
   */
  readonly prepare?: () => Promise<void>;
  /** The most that this step allows. The person's mode and tools and the project's scope limit it further. */
  readonly may: AgentRights;
  /** A short reply beside the person's work. It writes its log and its costs, but no events of a run. */
  readonly isAside?: true;
  /** The person learns nothing of the project but what the brief says: no map, no notes, no memory. */
  readonly isOutsider?: true;
  /** The person uses the project's app, which is started for it. */
  readonly usesApp?: true;
  /** Why an answer cannot be used, for one more question. Undefined when it can. */
  readonly check?: (answer: AgentAnswer) => string | undefined;
  /** A summary or a short reply, for which a fast model is enough. */
  readonly isSmall?: true;
  /** The person whose work is looked at. A model of another provider finds other faults. */
  readonly author?: string;
  readonly signal: AbortSignal;
}

/** An action that a model has asked for. It is outside text: whoever carries it out checks it first. */
export interface AgentAction {
  readonly type: string;
  readonly [field: string]: unknown;
}
export interface AgentAnswer {
  /** For people. */
  readonly reply: string;
  readonly actions: readonly AgentAction[];
  /** Who has answered. */
  readonly model?: AgentModelRef;
  /** What was tried in the running app, and what could not be. */
  readonly tried?: Pick<TicketQa, 'app' | 'unverified'>;
}

/** The model cannot be had now. The step stays due, and begins again when it can. */
export class NotNow extends Error {
  constructor(
    message: string,
    readonly until: number,
  ) {
    super(message);
  }
}
/** Trying again would not help, or would cost again what is too much already. The user has to do something. */
export class NeedsUser extends Error {}

/** Asks the models of a person's chain, writes the run's events and its log, and counts the money. */
export type AskAgent = (task: AgentTask) => Promise<AgentAnswer>;
