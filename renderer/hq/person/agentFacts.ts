import type {
  CrewMessage,
  HqCompany,
  OfficeAgentView,
  OfficeEvent,
  OfficeEventOf,
  OfficeState,
  OfficeTicket,
  StaffAgent,
} from '@brenvik/shared-types';
import { statusKindOf } from '../controls/agentStatusKind';
import type { StatusLine } from '../status/agentStatus';
import { AGENT_PHASE_LABELS, hasWord } from '../store/labels';
import { FINISHED_STAGES } from '../store/stages';

/** The events of the agent's current or last run. */
export const runEventsOf = (
  seen: readonly OfficeEvent[],
  agentId: string,
  runId: string | undefined,
): OfficeEvent[] =>
  seen.filter((event) => 'agentId' in event && event.agentId === agentId && event.runId === runId);

/** What the run has used. The office's view of an agent adds up all of its runs. */
export function runUsage(runEvents: readonly OfficeEvent[]) {
  const entries = runEvents.filter(
    (event): event is OfficeEventOf<'run.usage'> => event.kind === 'run.usage',
  );
  return {
    tokens: entries.reduce((sum, { tokens }) => sum + tokens, 0),
    costUsd: entries.reduce((sum, { costUsd = 0 }) => sum + costUsd, 0),
  };
}

/** The conversation with the user, and what colleagues have written to the agent. */
export const chatThreadOf = (
  messages: readonly CrewMessage[],
  agentId: string,
  roster: readonly StaffAgent[],
): CrewMessage[] => {
  const staff = new Set(roster.map(({ id }) => id));
  return messages.filter(
    ({ from, to, kind }) =>
      (from === agentId && to === 'user') ||
      (to === agentId && (from === 'user' || (kind === 'message' && staff.has(from)))),
  );
};

/** The parts of tickets in which the agent has a role. Whole tickets belong to the company. */
export function agentWork(tickets: readonly OfficeTicket[], agentId: string) {
  const own = tickets.filter(
    ({ ref, assignee, reviewer, tester }) =>
      ref.parentId && [assignee, reviewer, tester].includes(agentId),
  );
  const finished = own.filter(({ stage }) => stage === 'done');
  const built = finished.filter(({ assignee }) => assignee === agentId);
  const clean = built.filter(({ reviewRounds, qaRounds }) => reviewRounds + qaRounds === 0);
  return {
    open: own.filter(({ stage }) => !FINISHED_STAGES.has(stage)),
    finished,
    /** In percent: built and accepted at the first try. */
    firstPass: built.length > 0 ? Math.round((100 * clean.length) / built.length) : undefined,
  };
}

export function ticketRoleWord(
  { assignee, reviewer }: Pick<OfficeTicket, 'assignee' | 'reviewer'>,
  agentId: string,
  isPast = false,
): string {
  if (assignee === agentId) return isPast ? 'Built' : 'Builds';
  if (reviewer === agentId) return isPast ? 'Reviewed' : 'Reviews';
  return isPast ? 'Tested' : 'Tests';
}

/** The ticket that a run is for. The key of a part begins with the key of its whole ticket, so the longest one counts. */
export const ticketInReason = (
  tickets: readonly OfficeTicket[],
  reason = '',
): OfficeTicket | undefined =>
  tickets
    .filter(({ ref: { key } }) => key && reason.includes(key) && hasWord(reason, key))
    .sort((a, b) => b.ref.key.length - a.ref.key.length)[0];

interface StatusSource {
  readonly agent: StaffAgent;
  readonly view: OfficeAgentView | undefined;
  readonly runEvents: readonly OfficeEvent[];
  readonly blocker: StatusLine | undefined;
  readonly backendError: string | null;
}

const RESTORED_IN_PART = 'Some of the office';
export const isRestoredInPart = (backendError: string | null) =>
  backendError?.startsWith(RESTORED_IN_PART) ?? false;

/** What the agent does right now, in a few words and a line below them. */
export function statusWords(source: StatusSource): { headline: string; detail?: string } {
  const { blocker, backendError } = source;
  const words = wordsByKind(source);
  return blocker?.kind === 'backend' && isRestoredInPart(backendError)
    ? { ...words, detail: blocker.text }
    : words;
}

function wordsByKind({ agent, view, runEvents, blocker }: StatusSource) {
  switch (statusKindOf(view)) {
    case 'busy': {
      const headline = AGENT_PHASE_LABELS[view?.phase ?? 'idle'];
      const step = view?.detail === headline ? undefined : view?.detail;
      return { headline, detail: blocker?.text ?? step };
    }
    case 'failed': {
      const last = runEvents.findLast(
        (event) => event.kind === 'run.phase' && event.phase === 'failed',
      );
      const reason = last?.kind === 'run.phase' ? last.detail : undefined;
      return {
        headline: 'Last turn failed',
        detail: blocker?.text ?? (reason || 'No reason was given.'),
      };
    }
    case 'you':
      return {
        headline: view?.talking ? 'Answered you — waiting for your OK' : 'Needs your approval',
      };
    case 'idle':
      if (view?.engaged)
        return {
          headline: 'At their desk',
          detail: blocker?.text ?? 'Waiting for the next step of the ticket.',
        };
      return {
        headline: 'Free',
        detail:
          agent.position === 'assistant'
            ? 'Ask anything, or say what you want done — any project, any room.'
            : undefined,
      };
  }
}

/** Where the agent is: at work, on a visit, or at home. */
export function whereIs(
  view: OfficeAgentView | undefined,
  homeProject: string | null,
  { grants }: Pick<HqCompany, 'grants'>,
): string {
  const place = view?.projectId ?? view?.visiting ?? view?.engaged ?? homeProject;
  return place ? placeName(grants, place) : 'the lounge';
}
export const placeName = (grants: HqCompany['grants'], projectId: string) =>
  grants.find((grant) => grant.projectId === projectId)?.name ?? projectId;

export const spentToday = ({ usage }: OfficeState, agentId: string, today: number): number =>
  usage.reduce(
    (sum, entry) => (entry.agentId === agentId && entry.ts >= today ? sum + entry.usd : sum),
    0,
  );
