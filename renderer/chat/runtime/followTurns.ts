import {
  type ChatSnapshotTurn,
  type ChatStreamEvent,
  foldChatTurn,
  isChatTurnLive,
} from '@brenvik/shared-types';
import { bridge } from '../../app/bridge';
import { onEvent } from '../../app/windowEvents';
import type { ChatContext } from './chatContext';
import type { LiveTurn } from './createThread';
import { recoverableTurns, withSnapshotTurns } from './recoveredReplies';
import { journalReply, traceOf } from './settledReply';

/** What an event means after the last one that was applied. A gap is applied, too, and the turn is read again. */
function seqDecision(last: number, seq: number): 'apply' | 'duplicate' | 'gap' {
  if (seq <= last) return 'duplicate';
  return seq === last + 1 ? 'apply' : 'gap';
}

/** The end of a turn can be lost with the connection to the host. */
const LOOK_AGAIN_MS = 10_000;
/** A turn of another window waits this long for the message that it answers. */
const QUESTION_PATIENCE_MS = 1500;

/** Follows the turns of the host: their events, and those that were under way before this page showed the chat. */
export function followTurns({ thread, sessionId, setup }: ChatContext) {
  /** By request, what is to happen when a turn ends whose result comes to no call of this page. */
  const endings = new Map<string, () => void>();
  let newcomer: ReturnType<typeof setTimeout> | undefined;
  let visit = new AbortController();

  const readTurns = async (): Promise<readonly ChatSnapshotTurn[] | undefined> =>
    // Without an answer, the page goes on with what it has heard.
    bridge.providers.chatSnapshot?.(sessionId)?.catch(() => undefined);

  function hear(event: ChatStreamEvent): void {
    if (!sessionId || event.sessionId !== sessionId) return;
    if (event.kind === 'action') {
      noteAction(event);
      return;
    }
    const { requestId, seq } = event;
    const isEnd = event.kind === 'status' && !isChatTurnLive(event);
    const live = thread.live.get(requestId);
    if (live) {
      const decision = seqDecision(live.turn.seq, seq);
      if (decision === 'duplicate') return;
      thread.stream(live, { ...foldChatTurn(live.turn, event), seq });
      if (decision === 'gap') void readAgain(live);
      if (isEnd) closeTurn(live);
      else if (event.kind !== 'text' && event.kind !== 'activity') thread.publish();
    } else if (!isEnd && !thread.knows(requestId)) {
      // Another window has sent a message. It arrives with the stored thread.
      newcomer ??= setTimeout(takeUpNewcomers, QUESTION_PATIENCE_MS);
    }
    if (isEnd) endings.get(requestId)?.();
  }
  function takeUpNewcomers(): void {
    if (newcomer === undefined) return;
    clearTimeout(newcomer);
    newcomer = undefined;
    void recover();
  }

  function noteAction(event: ChatStreamEvent & { readonly kind: 'action' }): void {
    const { requestId, status, summary, detail } = event;
    const target =
      thread.live.get(requestId)?.replyId ??
      thread.messages.find(({ requestedAction }) => requestedAction?.requestId === requestId)?.id;
    if (!target) return;
    const actionEvent = { status, summary, detail };
    thread.changeMessage(target, (message) => ({ ...message, actionEvent }));
  }

  async function readAgain(live: LiveTurn): Promise<void> {
    const { requestId } = live.turn;
    const turn = (await readTurns())?.find((one) => one.requestId === requestId);
    // It may be older than what came meanwhile.
    if (!turn || thread.live.get(requestId) !== live || turn.seq < live.turn.seq) return;
    thread.stream(live, turn);
    if (!isChatTurnLive(turn)) closeTurn(live);
  }

  function catchUp(): void {
    for (const live of thread.live.values()) void readAgain(live);
    void recover();
  }

  /** Nothing in the turn is open any more. */
  function closeTurn(live: LiveTurn): void {
    thread.stream(live, { ...live.turn, permissions: [] });
    const planState = live.turn.stage === 'done' ? 'completed' : 'discarded';
    thread.changeMessage(live.replyId, (reply) =>
      reply.planState === 'observing' ? { ...reply, planState } : reply,
    );
  }

  function untilEnded(requestId: string): Promise<void> {
    return new Promise((resolve) => {
      const end = () => {
        clearInterval(watch);
        endings.delete(requestId);
        resolve();
      };
      async function look(): Promise<void> {
        const turns = await readTurns();
        const turn = turns?.find((one) => one.requestId === requestId);
        if (turns && !(turn && isChatTurnLive(turn))) end();
      }
      const watch = setInterval(look, LOOK_AGAIN_MS);
      endings.set(requestId, end);
      visit.signal.addEventListener('abort', () => clearInterval(watch), { once: true });
      void look();
    });
  }

  /** Takes the end of a turn from the journal. False when the host knows nothing of it. */
  async function settle(live: LiveTurn): Promise<boolean> {
    const { turn, replyId, stopping } = live;
    const journal = await bridge.providers.chatJournal?.(sessionId)?.catch(() => []);
    const entry = journal?.find(({ requestId }) => requestId === turn.requestId);
    thread.changeMessage(replyId, (reply) =>
      entry
        ? journalReply(reply, { entry, turn, isStopped: stopping.signal.aborted, chat: setup() })
        : { ...reply, trace: traceOf(turn) },
    );
    return entry !== undefined;
  }

  /** Takes up the turns that the host works on, and those that have ended lately. */
  async function recover(): Promise<void> {
    const { signal } = visit;
    const turns = await readTurns();
    if (!turns || signal.aborted) return;
    const found = recoverableTurns(thread.messages, turns, thread.knows);
    if (found.length === 0) return;
    thread.change((messages) => withSnapshotTurns(messages, found));
    for (const turn of found) {
      const reply = thread.messages.find(({ requestId }) => requestId === turn.requestId);
      if (!reply) continue;
      if (!isChatTurnLive(turn)) {
        thread.keepSteps(turn.requestId, turn.steps);
        continue;
      }
      const live = { turn, replyId: reply.id, hidesPlan: reply.planStep !== undefined };
      void finish(thread.follow(live));
    }
    thread.publish();
  }
  async function finish(live: LiveTurn): Promise<void> {
    const { requestId } = live.turn;
    await untilEnded(requestId);
    await settle(live);
    thread.leave(requestId);
  }

  return {
    recover,
    takeUpNewcomers,
    connect() {
      visit = new AbortController();
      const { signal } = visit;
      const stop = bridge.providers.onChatEvent?.(hear);
      const stopWaiting = onEvent('brenvik:host-back', catchUp);
      return {
        signal,
        stop() {
          visit.abort();
          clearTimeout(newcomer);
          newcomer = undefined;
          stopWaiting();
          stop?.();
        },
      };
    },
    /**
     * The connection was lost while a turn ran. The host goes on with it, or has its end in the journal. False when it
     * knows nothing of the turn.
     */
    async regain(live: LiveTurn): Promise<boolean> {
      const { requestId } = live.turn;
      const turn = (await readTurns())?.find((one) => one.requestId === requestId);
      if (turn && isChatTurnLive(turn)) {
        if (live.stopping.signal.aborted) bridge.providers.cancelChat(requestId).catch(() => {});
        else thread.stream(live, turn);
        await untilEnded(requestId);
      }
      return settle(live);
    },
    answer(questionId: string, allow: boolean): void {
      for (const live of thread.live.values()) {
        const { requestId, permissions } = live.turn;
        const left = permissions.filter((question) => question.questionId !== questionId);
        if (left.length === permissions.length) continue;
        thread.stream(live, { ...live.turn, permissions: left });
        thread.publish();
        bridge.providers.answerChatPermission(requestId, questionId, allow).catch(() => {});
      }
    },
  };
}
export type TurnFollower = ReturnType<typeof followTurns>;
