import type { AgentModelRef } from './hq-roles';
import type {
  AgentPhase,
  CrewMessage,
  InboxDecision,
  InboxItem,
  OfficeFeedback,
  RecordScope,
  RunLogLine,
  TicketDetail,
  TicketRef,
  TicketStage,
} from './office-records';

/** The fields of each kind of event. `by` and `actor` are "user", "system" or an agent id. */
interface EventFields {
  'run.started': {
    agentId: string;
    projectId?: string;
    /** Contains the key of the ticket when the run works on one. */
    reason: string;
    model: AgentModelRef;
  };
  'run.phase': {
    agentId: string;
    phase: AgentPhase;
    detail?: string;
    /** The other agent that takes part in this step. */
    peer?: string;
    tool?: string;
    place?: string;
  };
  'run.stalled': { agentId: string; reason: string; model: AgentModelRef; ticket?: string };
  /** The usage of a single turn, not a total. */
  'run.usage': {
    agentId: string;
    tokens: number;
    costUsd?: number;
    projectId?: string;
    ticket?: string;
  };
  'run.fallback': { agentId: string; from: AgentModelRef; to: AgentModelRef; reason: string };
  'crew.message': { message: Omit<CrewMessage, 'ts'> };
  /** `to` is a project id, "lounge" or "office". Null sends the agent back to its own desk. */
  'agent.moved': { agentId: string; to: string | null; by: string };
  'chat.closed': { agentId: string };
  /** Without an agent, the whole team chat was deleted. */
  'chat.cleared': { agentId?: string | null };
  /** `forgotten`: deleted permanently and not archived. */
  'records.cleared': { scope: RecordScope; ids: readonly string[]; forgotten?: boolean };
  'staff.dispatched': { agentId: string; projectId: string; by: string; task: string };
  'staff.returned': { agentId: string; projectId: string };
  'inbox.added': { item: InboxItem };
  'inbox.decided': {
    itemId: string;
    decision: InboxDecision;
    /** True when the decision was carried out. */
    ok: boolean;
    error?: string;
    /** The files because of which a change could not be applied. */
    conflict?: readonly unknown[];
  };
  'agent.feedback': Omit<OfficeFeedback, 'ts'>;
  'ticket.created': { ticket: TicketRef };
  'ticket.moved': {
    ticketId: string;
    stage: TicketStage;
    actor: string;
    note?: string;
    assignee?: string;
    reviewer?: string;
    tester?: string;
  };
  'ticket.detail': { ticketId: string; detail: TicketDetail };

  // The other events change nothing in the office. Screens read them from the list of events.
  'agent.learned': { agentId: string; projectId: string; lesson: string; mapLines?: number };
  'agent.hired': { agentId: string; projectId?: string; by: string };
  'agent.left': { agentId: string; name: string; by: string };
  'agent.updated': { agentId?: string };
  'room.opened': { projectId: string; name: string; by: string };
  'desks.changed': { projectId: string; extra: number; spare: number; by: string };
  'duties.changed': { projectId?: string };
  'duty.finding': {
    projectId: string;
    by: string;
    /** "bug", "idea" or another text. */
    type: string;
    title: string;
    /** "ticket", "idea", or another text for a finding that was dropped. */
    decision: string;
    /** The key of the ticket that was filed. */
    ticket?: string;
  };
  'duty.suggested': { projectId: string; findingIds: readonly string[] };
  'audit.ran': {
    projectId: string;
    by: string;
    run: number;
    confirmed: number;
    needsValidation: number;
    rejected: number;
    /** "incomplete" or another text. */
    status: string;
  };
  /** Without a mode, finished work waits for the approval of the user. */
  'landing.standing': { projectId: string; mode?: string };
  /** `frame` is a JPEG picture in Base64. */
  'run.view': { agentId: string; ended?: boolean; frame?: string; url?: string };
  'run.log': { agentId: string; line: Omit<RunLogLine, 'ts'> };
}

interface EventEnvelope<Kind> {
  readonly kind: Kind;
  readonly ts: number;
  /** The run that wrote the event. Run, number and kind together identify an event. */
  readonly runId: string;
  readonly seq: number;
}

export type OfficeEventKind = keyof EventFields;
export type OfficeEventOf<Kind extends OfficeEventKind> = EventEnvelope<Kind> &
  Readonly<EventFields[Kind]>;

/** One line of the company's log. A newer version may write further kinds. */
export type OfficeEvent = { [Kind in OfficeEventKind]: OfficeEventOf<Kind> }[OfficeEventKind];
