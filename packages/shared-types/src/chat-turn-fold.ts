import type { ChatSnapshotTurn, ChatStreamEvent, ReplySegment } from './requests/chatTurn';
import { reduceTraceActivity } from './trace';

type Named = 'sessionId' | 'requestId' | 'seq';
type WithoutNames<Event> = Event extends unknown ? Omit<Event, Named> : never;
/** What a turn tells, before it gets its number. */
export type ChatTurnEvent = WithoutNames<ChatStreamEvent>;

const ENDS: readonly string[] = ['done', 'cancelled', 'error'];
export const isChatTurnLive = ({ stage }: Pick<ChatSnapshotTurn, 'stage'>) => !ENDS.includes(stage);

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

/** The turn as it stands after the event. The host and the pages fold alike, so a page can go on from a snapshot. */
export function foldChatTurn<Turn extends ChatSnapshotTurn>(
  turn: Turn,
  event: ChatTurnEvent,
): Turn {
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
    default:
      return next; // a newer host may send other kinds
  }
}
