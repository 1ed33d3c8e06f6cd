import {
  type ChatSnapshotTurn,
  isChatTurnLive,
  type Stop,
  type TraceActivityStep,
} from '@brenvik/shared-types';
import { createStore } from '../../app/store';
import type { ChatMessageRecord } from '../chatMessage';
import type { ChatRuntimeState } from './chatRuntime';
import { onNextFrame } from './onNextFrame';
import { canRepeatLast } from './repeatableTurns';

type Messages = readonly ChatMessageRecord[];
type Steps = readonly TraceActivityStep[];

/** A turn that this page follows. */
export interface LiveTurn {
  /** As its events have left it. */
  turn: ChatSnapshotTurn;
  readonly replyId: string;
  /** The agent's own task list is not shown while the turn works on a step of a plan. */
  readonly hidesPlan: boolean;
  readonly stopping: AbortController;
}

type Flags = Pick<ChatRuntimeState, 'approvalInFlight' | 'queuePaused' | 'planRunning'>;

/** The steps of this many replies stay with all their details. */
const ACTIVITY_KEPT = 20;

/**
 * The messages of a chat and the turns that write into them. Streamed events change only the turn. The messages and the
 * published state follow with the next frame, or as soon as anybody reads or changes the messages.
 */
export function createThread(stored: Messages) {
  let messages = stored;
  const live = new Map<string, LiveTurn>();
  /** For each live turn, what of it the messages show. */
  const shown = new Map<string, ChatSnapshotTurn>();
  /** Stopped turns whose call has not returned. */
  const stopping = new Set<string>();
  const endedSteps = new Map<string, Steps>();
  /** Requests that this page has followed. Their turns are not taken up again. */
  const known = new Set<string>();
  let flags: Flags = { approvalInFlight: false, queuePaused: false, planRunning: false };
  let cancelFrame: Stop | undefined;
  const state = createStore<ChatRuntimeState>({
    ...flags,
    messages,
    stage: 'idle',
    activity: new Map(),
    liveRequests: new Set(),
    waitingRequests: new Set(),
    permissions: [],
    isBusy: false,
    canRetry: canRepeatLast(messages),
  });

  function showStreamed(): void {
    for (const [requestId, { turn, replyId, hidesPlan }] of live) {
      const before = shown.get(requestId);
      if (turn === before) continue;
      shown.set(requestId, turn);
      const { content, segments, plan } = turn;
      const hasText = content !== before?.content || segments !== before.segments;
      const hasPlan = plan !== undefined && plan !== before?.plan && !hidesPlan;
      if (!hasText && !hasPlan) continue;
      messages = withMessage(messages, replyId, (reply) => ({
        ...reply,
        ...(hasText && { content, segments }),
        ...(hasPlan && { plan }),
        ...(hasPlan && turn.permissionMode !== 'plan' && { planState: 'observing' }),
      }));
    }
  }

  function publish(): void {
    cancelFrame?.();
    cancelFrame = undefined;
    showStreamed();
    const before = state.snapshot();
    const turns = [...live.values()].map(({ turn }) => turn);
    const running = turns.filter(isChatTurnLive);
    const isBusy = live.size + stopping.size > 0;
    const activity = new Map([
      ...endedSteps,
      ...turns.map(({ requestId, steps }) => [requestId, steps] as const),
    ]);
    const waiting = turns.filter(({ stage }) => stage === 'waiting');
    const permissions = turns.flatMap(({ requestId, permissions: questions }) =>
      questions.map((question) => ({ ...question, requestId })),
    );
    const next: ChatRuntimeState = {
      ...flags,
      messages,
      stage: stageOf(running),
      activity: sameMap(before.activity, activity) ? before.activity : activity,
      liveRequests: keptSet(before.liveRequests, [...live.keys()]),
      waitingRequests: keptSet(
        before.waitingRequests,
        waiting.map(({ requestId }) => requestId),
      ),
      permissions: hasSameIds(before.permissions, permissions) ? before.permissions : permissions,
      isBusy,
      canRetry: !isBusy && !flags.approvalInFlight && canRepeatLast(messages),
    };
    const keys = Object.keys(next) as (keyof ChatRuntimeState)[];
    if (keys.some((key) => next[key] !== before[key])) state.set(next);
  }

  const thread = {
    state,
    live: live as ReadonlyMap<string, LiveTurn>,
    get isBusy(): boolean {
      return live.size + stopping.size > 0;
    },
    /** With all text that has arrived. */
    get messages(): Messages {
      showStreamed();
      return messages;
    },
    change(edit: (messages: Messages) => Messages): void {
      showStreamed();
      messages = edit(messages);
      publish();
    },
    changeMessage(id: string, edit: (message: ChatMessageRecord) => ChatMessageRecord): void {
      thread.change((all) => withMessage(all, id, edit));
    },
    setFlags(changes: Partial<Flags>): void {
      flags = { ...flags, ...changes };
      publish();
    },
    knows: (requestId: string): boolean => known.has(requestId),
    forget: (requestId: string): boolean => known.delete(requestId),
    /** From a moment at which the messages show all of the turn. */
    follow(followed: Omit<LiveTurn, 'stopping'>): LiveTurn {
      const { requestId } = followed.turn;
      const turn = { ...followed, stopping: new AbortController() };
      known.add(requestId);
      live.set(requestId, turn);
      shown.set(requestId, turn.turn);
      publish();
      return turn;
    },
    /** Takes what an event has made of a turn. It is shown with the next frame. */
    stream(followed: LiveTurn, turn: ChatSnapshotTurn): void {
      if (turn === followed.turn) return;
      followed.turn = turn;
      cancelFrame ??= onNextFrame(publish);
    },
    /** `isStopping`: the call that runs the turn has not returned. */
    leave(requestId: string, isStopping = false): void {
      showStreamed();
      const steps = live.get(requestId)?.turn.steps;
      live.delete(requestId);
      shown.delete(requestId);
      if (isStopping) stopping.add(requestId);
      else stopping.delete(requestId);
      if (steps?.length) thread.keepSteps(requestId, steps);
      publish();
    },
    keepSteps(requestId: string, steps: Steps): void {
      endedSteps.set(requestId, steps);
      const replies = messages.flatMap((message) => message.requestId ?? []);
      const latest = new Set(replies.slice(-ACTIVITY_KEPT));
      for (const id of endedSteps.keys()) if (!latest.has(id)) endedSteps.delete(id);
    },
    publish,
    /** Streamed text that has not been shown is still read by `messages`. */
    pause(): void {
      cancelFrame?.();
      cancelFrame = undefined;
    },
  };
  return thread;
}
export type Thread = ReturnType<typeof createThread>;

function withMessage(
  messages: Messages,
  id: string,
  edit: (message: ChatMessageRecord) => ChatMessageRecord,
): Messages {
  // Replies that change are nearly always near the end.
  const index = messages.findLastIndex((message) => message.id === id);
  const message = messages[index];
  const edited = message && edit(message);
  return edited && edited !== message ? messages.with(index, edited) : messages;
}

function stageOf(running: readonly ChatSnapshotTurn[]): ChatRuntimeState['stage'] {
  if (running.length === 0) return 'idle';
  // A turn without events has only been sent.
  return running.some(({ stage, seq }) => stage === 'streaming' && seq > 0)
    ? 'streaming'
    : 'started';
}

const sameMap = <Value>(one: ReadonlyMap<string, Value>, other: ReadonlyMap<string, Value>) =>
  one.size === other.size && [...other].every(([key, value]) => one.get(key) === value);
const keptSet = (before: ReadonlySet<string>, next: readonly string[]): ReadonlySet<string> =>
  before.size === next.length && next.every((one) => before.has(one)) ? before : new Set(next);
const hasSameIds = (
  one: ChatRuntimeState['permissions'],
  other: ChatRuntimeState['permissions'],
): boolean =>
  one.length === other.length &&
  one.every(({ questionId }, index) => questionId === other[index]?.questionId);
