/** What an agent is to the company: its duties, its reviews and its default instructions follow. */
export type StaffPosition =
  | 'product-manager'
  | 'team-lead'
  | 'developer'
  | 'qa'
  | 'security'
  | 'specialist'
  | 'automation'
  | 'assistant';

export interface AgentModelRef {
  readonly provider: string;
  readonly model: string;
}

/** What wakes an agent. */
export type AgentTrigger =
  | { readonly kind: 'manual' }
  /** `spec` is a five-field schedule in local time. */
  | { readonly kind: 'cron'; readonly spec: string; readonly task?: string }
  /** `match` is the id of a feed event, or a condition in plain language. */
  | { readonly kind: 'feed'; readonly match: string }
  | { readonly kind: 'git'; readonly event: string }
  | { readonly kind: 'file'; readonly glob: string }
  | { readonly kind: 'webhook' }
  /** `from` is the id of the agent whose crew hands over work, or "review". */
  | { readonly kind: 'crew'; readonly crewRunId?: string; readonly from: string };

/** The 3D figure. Colours are written "#rrggbb"; a missing one is the character's own. */
export interface AgentAppearance {
  readonly character: string;
  readonly colors?: { readonly hair?: string; readonly skin?: string; readonly top?: string };
  readonly accessory?: string;
}

/** What the agent's model must support. */
export interface AgentRequirements {
  readonly tools?: boolean;
  readonly write?: boolean;
  readonly bash?: boolean;
  readonly mcp?: boolean;
  /** The least context window, in tokens. */
  readonly minContext?: number;
}

/** What an agent wrote down about one project. */
export interface ProjectMap {
  readonly text: string;
  readonly updatedAt: number;
  readonly lessons?: readonly string[];
}

/** The company's definition of one agent. The roster is a list of them. */
export interface StaffAgent {
  readonly id: string;
  readonly name: string;
  /** The job title that the user sees. */
  readonly role: string;
  readonly position: StaffPosition;
  readonly department: string;
  readonly description: string;
  /** A developer's areas; the first one decides its track when it has no `focus`. */
  readonly specialties?: readonly string[];
  readonly focus?: string;
  readonly stack?: string;
  /** The hiring template that the agent was made from. */
  readonly template?: string;
  /** A specialist's line of work, in the user's words. */
  readonly skill?: string;
  /** Goes over the others' work in its room. */
  readonly reviews?: boolean;
  /** Absent means the default skills of its position. */
  readonly skills?: readonly string[];
  /** Colour angle in degrees. */
  readonly hue: number;
  readonly appearance?: AgentAppearance;
  readonly model: AgentModelRef;
  readonly fallbacks?: readonly AgentModelRef[];
  /** The instructions added to every turn. */
  readonly prompt: string;
  readonly tools: readonly string[];
  readonly mcp?: readonly string[];
  /** "plan" reads and reports, "ask" asks before each change, "edit" makes changes for approval. */
  readonly mode: 'plan' | 'ask' | 'edit';
  readonly memory: 'project';
  readonly requires: AgentRequirements;
  /** Without `perRunUsd` a run has no spending limit. */
  readonly budget: { readonly perRunUsd?: number };
  readonly triggers: readonly AgentTrigger[];
  readonly homeProject?: string;
  /** What the user told it about its home project. */
  readonly knowledge?: string;
  /** By project id. */
  readonly maps?: Readonly<Record<string, ProjectMap>>;
  /** Learned in one-to-ones with its lead, for every project. */
  readonly lessons?: readonly string[];
}
