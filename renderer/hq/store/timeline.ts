import {
  createReplay,
  type InboxDecision,
  type OfficeEvent,
  type OfficeState,
  type StaffAgent,
} from '@brenvik/shared-types';
import { lastOf } from '@brenvik/shared-types/growing-list';
import { getHqState, type HqState, withEvents } from './hqState';
import { replacedReports } from './waiting';

/** Room after the last event, so that the cursor can stand behind it. */
const END_MARGIN_MS = 1500;

export function timelineEnd({ log, origin }: Pick<HqState, 'log' | 'origin'>): number {
  const last = lastOf(log);
  return Math.max(last ? last.ts + END_MARGIN_MS : 0, Date.now() - origin);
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

const replayOf = remembered(createReplay);
const replayed = remembered(
  (roster: readonly StaffAgent[], events: readonly OfficeEvent[], cursor: number) =>
    replayOf(roster)(events, cursor),
);

/** The office as it was at the cursor. That is the live one unless the user looks back. */
function officeAtCursor(hq: HqState): OfficeState {
  const { following, historyComplete, office, log, roster, cursor } = hq;
  const isLive = following || cursor >= (lastOf(log)?.ts ?? 0);
  // New events are added behind those that are replayed, so the list may be the shared one.
  return isLive || !historyComplete ? office : replayed(roster, log.shared, cursor);
}

/** Everyone, as the members of the team chat. */
interface TeamCrew {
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
const countPending = remembered((inbox: OfficeState['inbox'], decisions: Decisions) => {
  const replaced = replacedReports(inbox.toReversed(), ({ id }) => id in decisions);
  return inbox.filter(({ id }) => !(id in decisions) && !replaced.has(id)).length;
});

/** The company as the screens show it: at the cursor, with the user's newest decisions. */
export interface HqReading extends HqState {
  /** The inbox items that wait for the user. */
  readonly pendingInbox: number;
  /** The end of the timeline. */
  readonly end: number;
  readonly crew: TeamCrew;
}

const readingOf = remembered((state: HqState): HqReading => {
  const office = officeAtCursor(state);
  const decisions = mergedDecisions(office.decided, state.decisions);
  return withEvents({
    ...state,
    office,
    decisions,
    pendingInbox: countPending(office.inbox, decisions),
    end: timelineEnd(state),
    crew: crewOf(state.roster),
  });
});

/** Computed once for each record of the store, however many views read it. */
export const readHq = () => readingOf(getHqState());
