import type { HqCompany, OfficeEvent, OfficeState, RecordScope, RunLogLine } from '../agents';
import type { StaffAgent } from '../hq-roles';
import type { Failure, Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

export interface HqSnapshot {
  /** The company could not be loaded. */
  readonly backendError?: string;
  /** A part of the office could not be restored. */
  readonly recoveryError?: string;
  /** The start of the company's time, in milliseconds since the Unix epoch. */
  readonly origin?: number;
  readonly company?: HqCompany;
  readonly agents: readonly StaffAgent[];
  /** The newest part of the log. */
  readonly events: readonly OfficeEvent[];
  /** Times relative to `origin`. */
  readonly office?: OfficeState;
  readonly lastSeq?: number;
  readonly oldestSeq?: number;
  readonly paused: boolean;
  readonly terminals?: Readonly<Record<string, readonly RunLogLine[]>>;
}
export interface NewTicket {
  readonly projectId: string;
  readonly title: string;
  readonly description: string;
  readonly urgent?: boolean;
  /** Who should build it. */
  readonly prefer?: readonly string[];
  readonly picked?: { readonly reviewer?: string; readonly tester?: string };
  /** The text that the user has added to a suggested one. */
  readonly typed?: string;
  /** The id of the agent to whom the request goes directly. */
  readonly direct?: string;
  readonly context?: string;
}
export interface PoolProvider {
  readonly providerId: string;
  readonly label?: string;
  readonly nearLimit: boolean;
  readonly windows: readonly { readonly label: string; readonly utilization?: number }[];
  /** The usage of this month. */
  readonly usage: {
    readonly turns: number;
    readonly tokens: number;
    readonly costUsd: number;
    readonly fallbacksTo: number;
    readonly fallbacksFrom: number;
    readonly crossReviews: number;
  };
  readonly models: readonly { readonly id: string; readonly tier?: string }[];
}
export interface SkillSource {
  readonly repo: string;
  readonly dir?: string;
  readonly sha: string;
}
export interface CustomSkill {
  readonly id: string;
  readonly name: string;
  readonly when: string;
  readonly source: SkillSource;
  readonly license?: string;
}
/** A skill that was downloaded and checked. `token` saves exactly this version. */
export interface SkillPreview extends CustomSkill {
  readonly token: string;
  readonly flags: readonly string[];
  readonly entry: string;
  readonly files: readonly { readonly path: string; readonly bytes: number }[];
  readonly changes?: {
    readonly added: readonly string[];
    readonly changed: readonly string[];
    readonly removed: readonly string[];
  };
}
export interface ImportableAgent {
  readonly file: string;
  readonly name: string;
  readonly description?: string;
  readonly projectId?: string;
}
export type HqEventNews =
  | readonly OfficeEvent[]
  /** The log was rewritten, so the state has to be read again. */
  | { readonly snapshot: { readonly origin: number; readonly lastSeq: number } }
  | { readonly error: string };

export interface HqRequests {
  /** With "records", only what no event contains: the company, its people and whether it is paused. */
  'hq:getState': (part?: 'records') => HqSnapshot;
  'hq:eventsSince': (seq: number, limit: number) => { readonly events: readonly OfficeEvent[] };
  'hq:terminal': (agentId: string) => readonly RunLogLine[];
  'hq:poolStatus': () =>
    | { readonly providers: readonly PoolProvider[] }
    | { readonly error: string };
  'hq:saveCompany': (company: HqCompany) => Result;
  'hq:saveAgent': (agent: StaffAgent) => Result;
  'hq:deleteAgent': (id: string) => Result;
  'hq:seedTeam': () => Result;
  'hq:createTicket': (ticket: NewTicket) => Result;
  'hq:decide': (input: {
    readonly itemId: string;
    readonly decision: 'applied' | 'declined';
  }) => Result;
  'hq:setPaused': (paused: boolean) => Result;
  'hq:clearLog': () => Result;
  'hq:reset': () => Result;
  /** An empty project id stands for a room that is not saved yet. */
  'hq:checkFolder': (
    projectId: string,
    folderPath: string,
  ) =>
    | { readonly ok: true; readonly path: string }
    | { readonly ok: false; readonly reason: string };
  'hq:describeProject': (projectPath: string) => Result<{ readonly text: string }>;
  /** The message is for one agent, for "all", or about a ticket. */
  'hq:chat': (message: {
    readonly to: string;
    readonly body: string;
    readonly projectId?: string;
    readonly ticketId?: string;
  }) => Result;
  /** Without a selection, the company decides which staff the work needs. */
  'hq:staffNow': (input: {
    readonly projectId: string;
    readonly people: readonly { readonly role: string; readonly skill?: string }[];
  }) => Result;
  'hq:runAgent': (input: { readonly agentId: string; readonly projectId?: string }) => Result;
  /** Without an agent, the project's own team does the work. */
  'hq:dispatch': (input: {
    readonly by: 'user';
    readonly agent?: string;
    readonly project: string;
    readonly task: string;
  }) => Result;
  'hq:endChat': (agentId: string) => Result;
  /** Without an agent, deletes the chat of the whole team. */
  'hq:clearChat': (agentId?: string | null) => Result;
  'hq:answer': (input: { readonly itemId: string; readonly text: string }) => Result;
  'hq:retryTicket': (ticketId: string) => Result;
  'hq:cancelTicket': (ticketId: string) => Result;
  'hq:stopAgent': (agentId: string) => Result;
  /** Null when the picture no longer exists. */
  'hq:shot': (file: string) => { readonly url: string } | null;
  'hq:saveToFolder': (input: {
    readonly itemId: string;
    readonly file: string;
    readonly folder: string;
  }) => Result<{ readonly path: string }>;
  /** Records that are still in progress are kept. The answer contains their number. */
  'hq:clearRecords': (input: {
    readonly scope: RecordScope;
    readonly ids: readonly string[];
    readonly forget: boolean;
  }) => Result<{ readonly kept?: number }>;
  'hq:requestChanges': (input: {
    readonly ticketId: string;
    readonly text?: string;
    /** What the change is called. Without it, the first line of the text. */
    readonly title?: string;
    readonly to?: string;
    /** Updates a change that has conflicts. */
    readonly sync?: boolean;
  }) => Result;
  'hq:importable': (projects: readonly string[]) => readonly ImportableAgent[];
  'hq:agentFile': (agentId: string) => { readonly dir: string; readonly file: string } | null;
  'hq:skillsFor': (input: {
    readonly agentId: string;
    readonly skills: readonly string[];
  }) => readonly { readonly name: string; readonly used: readonly string[] }[];
  'hq:detectStacks': (projectId: string) => { readonly stacks: readonly string[] };
  'hq:customSkills': () => readonly CustomSkill[];
  'hq:previewSkill': (url: string) => Result<{ readonly preview: SkillPreview }>;
  'hq:addSkill': (token: string) => Result<{ readonly skill: CustomSkill }>;
  'hq:removeSkill': (id: string) => Result;
  'hq:importAgent': (file: string) => { readonly success: true; readonly id: string } | Failure;
  'hq:exportAgent': (input: { readonly agentId: string; readonly projectId: string }) => Result;
}
export interface HqEvents {
  'hq:event': [news: HqEventNews];
  'hq:view': [events: readonly OfficeEvent[]];
}

export const hqArguments: ArgumentKinds<HqRequests> = {
  'hq:getState': ['text?'],
  'hq:eventsSince': ['number', 'number'],
  'hq:terminal': ['text'],
  'hq:poolStatus': [],
  'hq:saveCompany': ['record'],
  'hq:saveAgent': ['record'],
  'hq:deleteAgent': ['text'],
  'hq:seedTeam': [],
  'hq:createTicket': ['record'],
  'hq:decide': ['record'],
  'hq:setPaused': ['flag'],
  'hq:clearLog': [],
  'hq:reset': [],
  'hq:checkFolder': ['text', 'text'],
  'hq:describeProject': ['text'],
  'hq:chat': ['record'],
  'hq:staffNow': ['record'],
  'hq:runAgent': ['record'],
  'hq:dispatch': ['record'],
  'hq:endChat': ['text'],
  'hq:clearChat': ['text?'],
  'hq:answer': ['record'],
  'hq:retryTicket': ['text'],
  'hq:cancelTicket': ['text'],
  'hq:stopAgent': ['text'],
  'hq:shot': ['text'],
  'hq:saveToFolder': ['record'],
  'hq:clearRecords': ['record'],
  'hq:requestChanges': ['record'],
  'hq:importable': ['list'],
  'hq:agentFile': ['text'],
  'hq:skillsFor': ['record'],
  'hq:detectStacks': ['text'],
  'hq:customSkills': [],
  'hq:previewSkill': ['text'],
  'hq:addSkill': ['text'],
  'hq:removeSkill': ['text'],
  'hq:importAgent': ['text'],
  'hq:exportAgent': ['record'],
};
