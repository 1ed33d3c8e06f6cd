import {
  type ChatSnapshotTurn,
  type ChatStreamEvent,
  type ChatUsage,
  type ReplySegment,
  reduceTraceActivity,
} from '@brenvik/shared-types';

type Named = 'sessionId' | 'requestId' | 'seq';
type WithoutNames<Event> = Event extends unknown ? Omit<Event, Named> : never;
/** What a turn tells, before it gets its number. */
export type TurnEvent = WithoutNames<ChatStreamEvent>;

export interface Turn extends ChatSnapshotTurn {
  readonly sessionId: string;
  readonly projectPath: string;
  /** The folder in which the agent works. */
  readonly cwd: string;
  /** The state of the files before the turn. */
  readonly checkpoint?: string;
  readonly usage?: ChatUsage;
  readonly cliSessionId?: string;
}

const ENDS: readonly string[] = ['done', 'cancelled', 'error'];
export const isLive = ({ stage }: Pick<Turn, 'stage'>) => !ENDS.includes(stage);

function withText(segments: readonly ReplySegment[], text: string): readonly ReplySegment[] {
  const last = segments.at(-1);
  return last?.kind === 'text'
    ? segments.with(-1, { kind: 'text', text: last.text + text })
    : [...segments, { kind: 'text', text }];
}
function withStep(segments: readonly ReplySegment[], id: string): readonly ReplySegment[] {
  const last = segments.at(-1);
  return last?.kind === 'steps'
    ? segments.with(-1, { kind: 'steps', stepIds: [...last.stepIds, id] })
    : [...segments, { kind: 'steps', stepIds: [id] }];
}

/** The turn as it stands after the event. Pages do the same with what they hear. */
export function foldTurn(turn: Turn, event: TurnEvent): Turn {
  const next = { ...turn, seq: turn.seq + 1 };
  switch (event.kind) {
    case 'text':
      return {
        ...next,
        content: turn.content + event.text,
        segments: withText(turn.segments, event.text),
      };
    case 'activity': {
      const makeId = () => `${turn.requestId}:${turn.steps.length}`;
      const { steps, appended } = reduceTraceActivity(turn.steps, event, makeId, {
        keepEdit: true,
      });
      return {
        ...next,
        steps,
        segments: appended ? withStep(turn.segments, appended.id) : turn.segments,
      };
    }
    case 'plan':
      return { ...next, plan: event.steps };
    case 'status':
      return { ...next, stage: event.stage };
    case 'permission': {
      const { questionId, tool, detail } = event;
      return { ...next, permissions: [...turn.permissions, { questionId, tool, detail }] };
    }
    case 'permission-closed':
      return {
        ...next,
        permissions: turn.permissions.filter(({ questionId }) => questionId !== event.questionId),
      };
    case 'action':
      return turn; // it comes long after the turn, too, and has no number of its own
  }
}
