import {
  type ChatSnapshotTurn,
  type ChatStreamEvent,
  foldChatTurn,
  isChatTurnLive,
} from '@brenvik/shared-types';
import { bridge } from '../../app/bridge';
import type { ChatMessageRecord } from '../chatMessage';
import type { ChatContext } from './chatContext';
import type { LiveTurn } from './createThread';
import { planFieldsFor } from './planReader';
import { journalFields, recoverableTurns, withSnapshotTurns } from './recoveredReplies';
import { stoppedReply } from './settledReply';

/** What an event means after the last one that was applied. A gap is applied, too, and the turn is read again. */
export function seqDecision(last: number, seq: number): 'apply' | 'duplicate' | 'gap' {
  if (seq <= last) return 'duplicate';
  return seq === last + 1 ? 'apply' : 'gap';
}

/** Longer than the host gives an agent to end. */
const STOP_PATIENCE_MS = 10_000;

/** Follows the turns of the host: their events, and those that were under way before this page showed the chat. */
export function followTurns({ thread, sessionId }: ChatContext) {
  /** Turns that are over for this page. Late events do not bring them back. */
  const over = new Set<string>();
  /** Recovered turns that were stopped here, with what happens at their end. */
  const stopped = new Map<string, () => void>();

  const readTurns = async (): Promise<readonly ChatSnapshotTurn[] | undefined> =>
    // Without an answer, the page goes on with what it has heard.
    bridge.providers.chatSnapshot?.(sessionId)?.catch(() => undefined);

  function hear(event: ChatStreamEvent): void {
    if (!sessionId || event.sessionId !== sessionId) return;
    const { requestId, seq } = event;
    if (event.kind === 'action') {
      const { status, summary, detail } = event;
      const target =
        thread.live.get(requestId)?.replyId ??
        thread.messages.find(({ requestedAction }) => requestedAction?.requestId === requestId)?.id;
      if (target)
        thread.changeMessage(target, (message) => ({
          ...message,
          actionEvent: { status, summary, detail },
        }));
      return;
    }
    const live = thread.live.get(requestId);
    if (!live) {
      if (event.kind === 'status' && !isChatTurnLive(event)) stopped.get(requestId)?.();
      return;
    }
    const decision = seqDecision(live.turn.seq, seq);
    if (decision === 'duplicate') return;
    thread.stream(live, { ...foldChatTurn(live.turn, event), seq });
    if (decision === 'gap') void readAgain(live);
    if (event.kind === 'status' || event.kind.startsWith('permission')) thread.publish();
    if (!isChatTurnLive(live.turn)) end(live);
  }

  async function readAgain(live: LiveTurn): Promise<void> {
    const { requestId } = live.turn;
    const turn = (await readTurns())?.find((one) => one.requestId === requestId);
    // It may be older than what came meanwhile.
    if (!turn || thread.live.get(requestId) !== live || turn.seq < live.turn.seq) return;
    thread.stream(live, turn);
  }

  function end(live: LiveTurn): void {
    const { requestId, stage, permissions } = live.turn;
    if (permissions.length > 0) thread.stream(live, { ...live.turn, permissions: [] });
    thread.changeMessage(live.replyId, (reply) =>
      reply.planState === 'observing'
        ? { ...reply, planState: stage === 'done' ? 'completed' : 'discarded' }
        : reply,
    );
    if (live.isRecovered) void settle(live).finally(() => leave(requestId));
  }
  function leave(requestId: string): void {
    over.add(requestId);
    thread.leave(requestId);
  }

  /** No call of this page gets the result of a recovered turn. The journal has it. */
  async function settle({ turn, replyId, stopping }: LiveTurn): Promise<void> {
    const journal = await bridge.providers.chatJournal?.(sessionId)?.catch(() => []);
    const entry = journal?.find(({ requestId }) => requestId === turn.requestId);
    thread.changeMessage(replyId, (reply) => {
      const { startedAt, steps } = turn;
      const ended: ChatMessageRecord = {
        ...reply,
        trace: { startedAt, steps, endedAt: Date.now() },
        ...(entry && journalFields(entry)),
      };
      if (stopping.signal.aborted || turn.stage === 'cancelled') return stoppedReply(ended);
      if (ended.planStep) return ended;
      const written = planFieldsFor({ ...ended, mode: turn.permissionMode });
      const { planState } = reply;
      const keepsState = planState && planState !== 'observing';
      return { ...ended, ...written, ...(written.plan && keepsState && { planState }) };
    });
  }

  /** The host ends a stopped turn a little later, and then knows what the turn has changed. */
  function stopRecovered(live: LiveTurn): void {
    const { requestId } = live.turn;
    thread.changeMessage(live.replyId, stoppedReply);
    const finish = () => {
      clearTimeout(patience);
      if (!stopped.delete(requestId)) return;
      void settle(live).finally(() => leave(requestId));
    };
    const patience = setTimeout(finish, STOP_PATIENCE_MS);
    stopped.set(requestId, finish);
  }

  /** Takes up the turns that the host works on or has just ended. */
  async function recover(signal: AbortSignal): Promise<void> {
    const turns = await readTurns();
    if (!turns?.length || signal.aborted) return;
    const known = { has: (id: string) => thread.live.has(id) || over.has(id) };
    const found = recoverableTurns(thread.messages, turns, known);
    if (found.length === 0) return;
    thread.change((messages) => withSnapshotTurns(messages, found));
    const live = found.filter(isChatTurnLive);
    for (const turn of found)
      if (!isChatTurnLive(turn) && turn.steps.length > 0)
        thread.keepSteps(turn.requestId, turn.steps);
    for (const turn of live) {
      const reply = thread.messages.find(({ requestId }) => requestId === turn.requestId);
      if (!reply) continue;
      thread.follow({
        ...{ turn, replyId: reply.id, isRecovered: true, stopping: new AbortController() },
        hidesPlan: reply.planStep !== undefined,
      });
    }
    thread.publish();
    if (live.length === 0) return;
    // Some may have ended before their events could be followed.
    const later = await readTurns();
    if (!later) return;
    for (const { requestId } of live) {
      const followed = thread.live.get(requestId);
      const now = later.find((turn) => turn.requestId === requestId);
      if (!followed?.isRecovered || (now && isChatTurnLive(now))) continue;
      if (isChatTurnLive(followed.turn)) {
        await settle(followed);
        leave(requestId);
      }
    }
  }

  function answer(questionId: string, allow: boolean): void {
    for (const live of thread.live.values()) {
      const { requestId, permissions } = live.turn;
      const left = permissions.filter((question) => question.questionId !== questionId);
      if (left.length === permissions.length) continue;
      thread.stream(live, { ...live.turn, permissions: left });
      thread.publish();
      bridge.providers.answerChatPermission(requestId, questionId, allow).catch(() => {});
    }
  }

  return { hear, recover, stopRecovered, answer };
}
export type TurnFollower = ReturnType<typeof followTurns>;
