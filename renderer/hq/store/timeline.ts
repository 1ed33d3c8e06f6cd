import {
  deriveOffice,
  type InboxDecision,
  type OfficeEvent,
  type OfficeState,
  type StaffAgent,
} from '@brenvik/shared-types';
import { getHqState, type HqState } from './hqState';

/** Room after the last event, so that the cursor can stand behind it. */
const END_MARGIN_MS = 1500;

export function timelineEnd(events: readonly OfficeEvent[]): number {
  const last = events.at(-1);
  return Math.max(last ? last.ts + END_MARGIN_MS : 0, Date.now() - getHqState().origin);
}

/** Keeps the last result, for as long as it is asked about the same values. */
function remembered<Args extends readonly unknown[], Answer>(compute: (...args: Args) => Answer) {
  let last: { readonly args: Args; readonly answer: Answer } | undefined;
  return (...args: Args): Answer => {
    if (!last?.args.every((arg, index) => Object.is(arg, args[index]))) {
      last = { args, answer: compute(...args) };
    }
    return last.answer;
  };
}

const replayed = remembered(deriveOffice);

/** The office as it was at the cursor. That is the live one unless the user looks back. */
export function officeAtCursor(
  roster: readonly StaffAgent[],
  events: readonly OfficeEvent[],
  cursor: number,
): OfficeState {
  const { following, historyComplete, office } = getHqState();
  const isLive = following || cursor >= (events.at(-1)?.ts ?? 0);
  return isLive || !historyComplete ? office : replayed(roster, events, cursor);
}

/** Everyone, as the members of the team chat. */
export interface TeamCrew {
  readonly id: 'team';
  readonly name: string;
  readonly members: readonly { readonly agentId: string; readonly role: 'worker' }[];
  readonly pattern: 'lead-workers';
  readonly limits: {
    readonly maxMessages: number;
    readonly maxDepth: number;
    readonly maxRounds: number;
    readonly maxParallel: number;
    readonly budgetUsd: number;
    readonly maxMinutes: number;
  };
}

const crewOf = remembered(
  (roster: readonly StaffAgent[]): TeamCrew => ({
    id: 'team',
    name: 'Team chat',
    members: roster.map(({ id }) => ({ agentId: id, role: 'worker' })),
    pattern: 'lead-workers',
    limits: {
      maxMessages: 200,
      maxDepth: 3,
      maxRounds: 3,
      maxParallel: 4,
      budgetUsd: 10,
      maxMinutes: 60,
    },
  }),
);

type Decisions = Readonly<Record<string, InboxDecision>>;
const mergedDecisions = remembered((known: Decisions, own: Decisions) => ({ ...known, ...own }));
const countPending = remembered(
  (inbox: OfficeState['inbox'], decisions: Decisions) =>
    inbox.filter(({ id }) => !decisions[id]).length,
);

/** The company as the screens show it: at the cursor, with the user's newest decisions. */
export interface HqReading extends HqState {
  readonly pendingInbox: number;
  /** The end of the timeline. */
  readonly end: number;
  readonly crew: TeamCrew;
}

const readingOf = remembered((state: HqState): HqReading => {
  const { roster, events, cursor } = state;
  const office = officeAtCursor(roster, events, cursor);
  const decisions = mergedDecisions(office.decided, state.decisions);
  return {
    ...state,
    office,
    decisions,
    pendingInbox: countPending(office.inbox, decisions),
    end: timelineEnd(events),
    crew: crewOf(roster),
  };
});

/** Computed once for each record of the store, however many views read it. */
export const readHq = () => readingOf(getHqState());
