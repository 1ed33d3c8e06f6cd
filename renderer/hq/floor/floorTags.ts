/*
 * Decides what stands above each person's head, if anything. Something that waits for the user
 * goes first; after that, people at rest can have a tag for their talk with the user, and people
 * at work get one with phase, duration and detail. Who fits none of these has no tag and is left
 * out of the list.
 */
import {
  type InboxItem,
  isResting,
  type OfficeState,
  type StaffAgent,
} from '@brenvik/shared-types';
import { blockerLine, isWorking } from '../status/agentStatus';
import { AGENT_PHASE_LABELS, plainLine } from '../store/labels';

/** What stands above somebody's head. */
export interface FloorTag {
  readonly id: string;
  /** They need the user, talk with the user, or work. */
  readonly kind: 'you' | 'talk' | 'work';
  readonly name: string;
  readonly state: string;
  readonly text: string;
}

interface TagSource {
  readonly roster: readonly StaffAgent[];
  readonly office: OfficeState;
  /**
   * The moment up to which durations are counted, in milliseconds like the since times of the
   * views.
   */
  readonly cursor: number;
  /** By agent, the title of what waits for the user. */
  readonly waiting: ReadonlyMap<string, string>;
}

/** By agent, the title of the newest item that the user has not decided. */
export const waitingTitles = (
  inbox: readonly InboxItem[],
  decisions: Readonly<Record<string, unknown>>,
): ReadonlyMap<string, string> =>
  new Map(
    inbox.filter(({ id }) => !(id in decisions)).map(({ agentId, title }) => [agentId, title]),
  );

/**
 * An agent without a tag becomes an empty list, which flatMap drops.
 */
export const floorTags = (source: TagSource): readonly FloorTag[] =>
  source.roster.flatMap((agent) => floorTagFor(agent, source) ?? []);

function floorTagFor(
  { id, name }: StaffAgent,
  { roster, office, cursor, waiting }: TagSource,
): FloorTag | undefined {
  const view = office.agents[id];
  const title = waiting.get(id);
  if (title !== undefined) return { id, name, kind: 'you', state: 'Needs you', text: title };

  // Somebody without a view is treated as resting, so a message from the user still gets its tag.
  if (!view || isResting(view.phase)) {
    const said = office.messages.filter(
      ({ from, to }) => (from === id && to === 'user') || (from === 'user' && to === id),
    );
    if (view?.talking) {
      // Counts what the agent has said since the user last wrote: with 7 messages and the user's
      // last at index 3 it is 7 - 1 - 3 = 3. If the user never wrote, findLastIndex gives -1 and
      // all messages count.
      const count = said.length - 1 - said.findLastIndex(({ from }) => from === 'user');
      const state = count > 1 ? `💬 ${count}` : '💬';
      return { id, name, kind: 'talk', state, text: plainSnippet(view.talking.text) };
    }
    const last = said.at(-1);
    return last?.from === 'user'
      ? { id, name, kind: 'talk', state: 'Writing to you…', text: plainSnippet(last.body) }
      : undefined;
  }

  // A phase can be neither resting nor working, such as a failed one; then there is no tag.
  if (!isWorking(view)) return undefined;
  const { phase, runSince, since, fallback } = view;
  // The start of the run is preferred, so the time does not start over with each new phase.
  const lasted = `${AGENT_PHASE_LABELS[phase]} · ${formatDurationWords(cursor - (runSince ?? since))}`;
  return {
    ...{ id, name, kind: 'work' },
    state: fallback ? `${lasted} · on ${fallback.to.model}` : lasted,
    text: blockerLine(office, roster, { agentId: id })?.text ?? '',
  };
}

/** "40 s", "6 min", "1 h 5 min". */
export function formatDurationWords(ms: number): string {
  // A start after the cursor would give a negative time, so it is held at zero.
  const seconds = Math.max(0, Math.floor(ms / 1000));
  if (seconds < 60) return `${seconds} s`;
  const minutes = Math.floor(seconds / 60);
  return minutes < 60 ? `${minutes} min` : `${Math.floor(minutes / 60)} h ${minutes % 60} min`;
}

const SNIPPET_LENGTH = 80;
/**
 * The marks are removed before the cut, so they take up none of the 80 characters.
 */
const plainSnippet = (text: string) => plainLine(text).slice(0, SNIPPET_LENGTH);
