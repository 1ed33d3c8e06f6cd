import type { AssistantAction, AssistantMessage } from '@brenvik/shared-types';
import type { HostTool } from '../agents/hostTool';

/** A tool as a model of the conversation gets it. */
export interface ConversationTool extends HostTool {
  /** A call may wait until the user has decided. */
  readonly isProposed?: boolean;
}

/** The assistant's one conversation, in which the user writes or speaks. */
export interface Conversation {
  /** What a model is told first: who it is, what the user has noted, and what was said before. */
  readonly instructions: (projectPath: string | undefined) => Promise<string>;
  /** Each call appears as an activity, and is proposed to the user where it has to be. */
  readonly tools: (projectPath: string | undefined) => readonly ConversationTool[];
  /** Adds what was said aloud. */
  readonly note: (role: AssistantMessage['role'], content: string) => void;
}

/** Follows what the assistant has started, to its end. */
export interface WorkFollower {
  /** "approved": the user has read the whole proposal. */
  readonly began: (action: AssistantAction, consent: 'approved' | 'auto') => void;
  readonly ended: (actionId: string, how: 'failed' | 'undone', reason: string) => void;
}
