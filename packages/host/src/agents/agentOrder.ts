import type {
  ChatErrorKind,
  HistoryMessage,
  ModelParameterValues,
  PlanStep,
  TraceActivityEvent,
} from '@brenvik/shared-types';
import type { HostTool } from './hostTool';

/** What an agent may do in its folder. */
export interface AgentRights {
  /** Files inside the folder are then changed without a question. */
  readonly edit: boolean;
  /**
   * "ask" puts commands to `AgentOrder.ask`, and "freely" runs them in a sandbox without a question. What cannot run in
   * the sandbox is asked in both cases. Codex has a sandbox of its own, and uses it for "ask", too.
   */
  readonly run: 'never' | 'ask' | 'freely';
  /**
   * The user has allowed everything in this chat. Claude Code and Codex then run commands as in a terminal, outside of a
   * sandbox. The commands of our own loop stay in it.
   */
  readonly isTrusted?: true;
  /** Whether commands in the sandbox reach the network. */
  readonly network: boolean;
  /** Commands in the sandbox reach package registries, also without the network. */
  readonly registries?: true;
  /**
   * With a list, commands in the sandbox see nothing of the user's files but the order's folder, these folders and
   * installed programs. Without one, they see everything but keys.
   */
  readonly sees?: readonly string[];
  /** What commands change in the folder is thrown away afterwards, so they may change it also without `edit`. */
  readonly isScratch?: true;
  /** The agent may search and read web pages, also where its commands have no network. */
  readonly web?: true;
  /**
   * False for a model that only writes a text. It gets no tools, but for Codex, which always has those for reading. The
   * provider keeps no conversation.
   */
  readonly read?: false;
}

/** How to reach a provider that does not sign in by itself. */
export interface ProviderAccess {
  /** It never appears in events, errors or argument lists. */
  readonly apiKey?: string;
  /** The address of the interface: "http://127.0.0.1:11434/v1". */
  readonly url?: string;
  /** The model cannot call tools. It answers in text, and suggests changes. */
  readonly isTextOnly?: boolean;
}

/** What a model without tools would change. Nothing is written yet. */
export interface SuggestedChange {
  /** From the order's folder, with "/". */
  readonly path: string;
  /** The new content of the file. Without it, the file or the line is deleted. */
  readonly content?: string;
  /** Counted from 1. */
  readonly line?: number;
  /** The content that the model knew. Missing for a file that it was not given. */
  readonly seen?: string;
}

export interface ToolQuestion {
  /** Ends the question when the program withdraws it. */
  readonly signal: AbortSignal;
  /** "Bash" */
  readonly tool: string;
  /** The command, or what else the tool would do. */
  readonly detail: string;
}

/** A program that speaks MCP on its standard input and output. */
export interface ToolServer {
  readonly name: string;
  readonly command: string;
  readonly args: readonly string[];
  readonly env: Readonly<Record<string, string>>;
  /** The tools that change nothing, for agents that only read. */
  readonly readingTools: readonly string[];
}

/** One piece of work for a model: a chat turn, a run of the company, or a single text. */
export interface AgentOrder {
  readonly providerId: string;
  readonly modelId: string;
  /** "effort" is known to the agent programs and to servers. */
  readonly parameters: ModelParameterValues;
  /** Without it, the provider's program uses its own sign-in. A server on this machine needs the address. */
  readonly access?: ProviderAccess;
  /** Everything that the agent writes stays inside. */
  readonly folder: string;
  /** Other folders whose files it may read. */
  readonly reads?: readonly string[];
  /** The newest one is the request. */
  readonly messages: readonly HistoryMessage[];
  /** The provider's own conversation. When it is unknown there, the agent starts again with all messages. */
  readonly resume?: string;
  /** What that conversation has cost before. Some providers tell only its sum. */
  readonly resumedUsd?: number;
  /** What this order may cost. Claude Code ends the turn there. The others tell their cost late, or never. */
  readonly mostUsd?: number;
  readonly instructions?: string;
  /** What the agent should know from the start. The provider's own conversation keeps it. */
  readonly knowledge?: string;
  /** Programs with tools of ours that need no permission. Our own loop does not use them. */
  readonly toolServers?: readonly ToolServer[];
  /** Tools of ours that run in this process. Every agent gets them, also one that may not read. */
  readonly tools?: readonly HostTool[];
  readonly may: AgentRights;
  readonly ask: (question: ToolQuestion) => Promise<boolean>;
  /**
   * Nobody watches this agent. So its program reads no settings of the user or the project, which could allow commands
   * outside of the sandbox, or start other programs.
   */
  readonly isUnattended?: true;
  /** Stops the work. It has ended when no process is left that could still write. */
  readonly signal: AbortSignal;
}

export type AgentEvent =
  | { readonly kind: 'text'; readonly text: string }
  | ({ readonly kind: 'activity' } & TraceActivityEvent)
  /** The agent's own list of tasks, each time the whole list. */
  | { readonly kind: 'tasks'; readonly steps: readonly PlanStep[] }
  /** How much of the model's window the last prompt filled, and what was written since the last such event. */
  | {
      readonly kind: 'usage';
      readonly promptTokens: number;
      readonly inputTokens: number;
      readonly outputTokens: number;
      /** What the provider says that it costs, since the last such event. Most do not tell. */
      readonly costUsd?: number;
      /** The length of that prompt, where we have written all of it. */
      readonly promptChars?: number;
    }
  | { readonly kind: 'session'; readonly id: string }
  /** The model has no tools, so whatever changes in the folder is not its work. Each time the whole list. */
  | { readonly kind: 'suggested'; readonly changes: readonly SuggestedChange[] };

export interface AgentFailure {
  readonly success: false;
  readonly errorKind: ChatErrorKind;
  readonly error: string;
}
export type AgentEnd = { readonly success: true } | AgentFailure;

/** Never throws: what goes wrong is its end. */
export type AgentRun = AsyncGenerator<AgentEvent, AgentEnd, void>;

/** Translates one provider's program or interface. It keeps no state between orders. */
export type AgentAdapter = (order: AgentOrder) => AgentRun;
