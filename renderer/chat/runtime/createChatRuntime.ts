/*
 * Ties one thread, the turn follower, the plan runner, the decisions and the stored draft together
 * over a shared context, and hands the view the object it acts through. A message goes out at
 * once, or into the draft's queue if it may wait while the thread is busy. While connected,
 * changes of the thread or the draft ask anew whether the first queued message may go. That starts
 * only after `connect` has recovered the host's turns and waited for the stored ones. Repeating a
 * message cuts the thread before it and sends it with the ids that it replaces.
 */
import { type Stop, stopAll } from '@brenvik/shared-types';
import { bridge } from '../../app/bridge';
import { joinStored } from '../joinThreads';
import type { ChatContext } from './chatContext';
import { changeChatDraft, chatDraft } from './chatDrafts';
import type { ChatRuntime, ChatRuntimeOptions, ChatTurnOutcome, SendOptions } from './chatRuntime';
import { createThread } from './createThread';
import { decideChanges } from './decideChanges';
import { compactChat } from './foldHistory';
import { followTurns } from './followTurns';
import { heldValue } from './heldValue';
import { pendingMessage } from './pendingChanges';
import { adoptReplies, isUnadopted } from './recoveredReplies';
import { type Cut, editTarget, lastReply, lastUserTurn } from './repeatableTurns';
import { runPlans } from './runPlan';
import { isSendable, sendTurn } from './sendTurn';
import { stopTurns } from './stopTurns';
import { restoreCheckpoint, undoApplied } from './undoChanges';

/** The chat's view takes turns from the journal into the stored thread. Queued messages wait for it this long. */
const ADOPTION_PATIENCE_MS = 1500;

export function createChatRuntime(options: ChatRuntimeOptions): ChatRuntime {
  const { sessionId, setup } = options;
  const thread = createThread(options.messages);
  const chat: ChatContext = {
    ...options,
    thread,
    summary: heldValue(() => setup().summary),
    cliSession: heldValue(() => setup().cliSession),
  };
  const draft = chatDraft(sessionId);
  const follower = followTurns(chat);
  const decisions = decideChanges(chat);
  const cancel = (requestId?: string) => stopTurns(chat, requestId);
  const plans = runPlans(chat, {
    send: (message) => sendTurn(chat, follower, message),
    stop: cancel,
    keep: decisions.keep,
  });
  /** Set while a view shows the chat and its turns are known. */
  let isReady = false;
  // Ends the wait in `waitForAdoption`. A call before or after that wait has no effect, as a
  // promise settles once.
  let onAdopted = () => {};

  async function send(text?: string, options: SendOptions = {}): Promise<ChatTurnOutcome> {
    const { queue: canWait, ...rest } = options;
    const message = { ...rest, text: (text ?? draft.snapshot().text).trim() };
    const waits = canWait && thread.isBusy;
    // A queued entry carries no `hidden`, so a hidden message that had to wait would later go out
    // as a visible one. It is ignored instead.
    if (!isSendable(chat, message) || (waits && message.hidden)) return 'ignored';
    if (message.hidden) return sendTurn(chat, follower, message);
    // A visible message lifts the pause of the queue, even if it only joins the queue. Hidden ones
    // have returned above and leave the pause as it is.
    thread.setFlags({ queuePaused: false });
    if (!waits) {
      changeChatDraft(sessionId, { text: '' });
      return sendTurn(chat, follower, message);
    }
    const { mode, attachments, contextPaths } = message;
    const queued = { id: crypto.randomUUID(), text: message.text, mode, attachments, contextPaths };
    changeChatDraft(sessionId, { text: '', queue: [...draft.snapshot().queue, queued] });
    return 'queued';
  }

  /** Sends a waiting message. What the user is writing meanwhile stays. */
  function sendQueued(queuedId: string): void {
    const { queue } = draft.snapshot();
    const message = queue.find(({ id }) => id === queuedId);
    if (!message) return;
    const { id: _id, ...content } = message;
    // It leaves the queue before it is sent, so the drain that this change sets off cannot find it
    // and send it twice.
    changeChatDraft(sessionId, { queue: queue.filter((one) => one !== message) });
    void sendTurn(chat, follower, content);
  }
  let drain: ReturnType<typeof setTimeout> | undefined;
  /** A plan goes on as soon as its step has ended. The queue lets it go first. */
  function drainQueue(): void {
    // Several changes in a row end in one timer. The timer also lets everything that reacts to the
    // same change run first.
    clearTimeout(drain);
    if (isReady && draft.snapshot().queue.length > 0) drain = setTimeout(sendNextQueued);
  }
  /** The first waiting message follows when nothing runs and nothing waits for the user. */
  function sendNextQueued(): void {
    const [next] = draft.snapshot().queue;
    const { queuePaused, approvalInFlight, messages } = thread.state.snapshot();
    // All of this is read when the timer fires, since a turn or a decision may have begun after it
    // was set. Giving up loses nothing: the message stays queued, and the next change asks again.
    if (!next || !isReady || queuePaused || approvalInFlight || thread.isBusy) return;
    if (isSendable(chat, next) && !pendingMessage(messages)) sendQueued(next.id);
  }

  /** Sends a message anew in place of it and of all that followed. */
  async function sendAgain({ before, target }: Cut, text = target.content): Promise<void> {
    const { sentMode: mode, hidden, attachments, contextPaths } = target;
    // `before` has to be the front part of the thread. With messages u1, a1, u2, a2 and a cut at
    // u2, `before` has length 2 and u2, a2 are dropped. If u2 had itself replaced u0, `replaces`
    // becomes u2, u0, a2.
    const dropped = thread.messages.slice(before.length);
    const message = {
      ...{ text: text.trim(), mode, hidden, attachments, contextPaths },
      replaces: dropped.flatMap(({ id, replaces = [] }) => [id, ...replaces]),
    };
    // Checked before the thread is cut, so a message that cannot be sent leaves the old replies in
    // place.
    if (!isSendable(chat, message)) return;
    thread.change(() => before);
    // The host would bring the replies back with the next opening of the chat.
    const requests = dropped.flatMap(({ requestId }) => requestId ?? []);
    bridge.providers.claimChatJournal?.(sessionId, requests)?.catch(() => {});
    await sendTurn(chat, follower, message);
  }
  // A cut during a turn could remove the reply that the turn writes into, and its text would then
  // find no message.
  const canSendAgain = () => !thread.isBusy && Boolean(setup().providerId && setup().modelId);

  /** Turns that ended unseen come into the thread by way of the stored one. */
  async function waitForAdoption(signal: AbortSignal): Promise<void> {
    // A journal that cannot be read counts as empty, so the queue does not wait for it.
    const journal = await bridge.providers.chatJournal?.(sessionId)?.catch(() => []);
    if (signal.aborted || !journal?.some((entry) => isUnadopted(thread.messages, entry))) return;
    await new Promise<void>((resolve) => {
      onAdopted = resolve;
      setTimeout(resolve, ADOPTION_PATIENCE_MS);
    });
  }

  function connect(): Stop {
    const visit = follower.connect();
    const begin = async () => {
      // A chat without a session has nothing to recover and is ready at once.
      if (sessionId) await Promise.all([follower.recover(), waitForAdoption(visit.signal)]);
      if (visit.signal.aborted) return;
      isReady = true;
      // Changes that came before `isReady` was set have started no timer, so the queue is looked
      // at once here.
      drainQueue();
    };
    const stops = [
      visit.stop,
      thread.state.subscribe(drainQueue),
      draft.subscribe(drainQueue),
      () => {
        // A drain timer that is already set still fires, but `sendNextQueued` stops at this flag.
        isReady = false;
        plans.leave();
        thread.pause();
      },
    ];
    void begin();
    return stopAll(stops);
  }

  return {
    state: thread.state,
    connect,
    send,
    cancel,
    unqueue(queuedId) {
      const queue = draft.snapshot().queue.filter(({ id }) => id !== queuedId);
      changeChatDraft(sessionId, { queue });
    },
    resumeQueue: () => thread.setFlags({ queuePaused: false }),
    sendQueuedNow: sendQueued,
    answerPermission: (questionId, allow) => follower.answer(questionId, allow),

    adoptTurns(messages) {
      // The waiting code goes on in a later microtask, so the messages are in the thread by then
      // although this call comes first.
      onAdopted();
      thread.change((known) => adoptReplies(known, messages));
    },
    joinStored(before, now) {
      thread.change((ours) => joinStored(ours, before, now, thread.live));
      // The message that a turn of another window answers may have just come in, so the rest of
      // the patience is not needed.
      follower.takeUpNewcomers();
    },
    async approveLast(fileIds, messageId) {
      const decision = await decisions.keep(fileIds, messageId);
      // Runs once `keep` has returned and `approvalInFlight` is cleared. Without a decision,
      // nothing follows.
      await (decision && plans.afterKeep(decision))?.();
    },
    async rejectLast(messageId) {
      const decision = await decisions.putBack(messageId);
      if (decision) plans.afterPutBack(decision);
    },
    undoApplied: (messageId) => undoApplied(chat, messageId),
    restoreCheckpoint: (messageId) => restoreCheckpoint(chat, messageId),
    compactNow: () => compactChat(chat),
    async reask(messageId, text) {
      const cut = canSendAgain() ? editTarget(thread.messages, messageId) : undefined;
      if (cut) await sendAgain(cut, text);
    },
    async retryLast() {
      if (!canSendAgain()) return;
      // A step of a plan is not repeated by itself: the plan is started, and its runner takes
      // over.
      if (lastReply(thread.messages)?.planStep) return plans.start();
      const cut = lastUserTurn(thread.messages);
      if (cut) await sendAgain(cut);
    },

    startPlan: plans.start,
    stopPlan: plans.stop,
    discardPlan: plans.discard,
    replanRest: plans.replanRest,
    editPlan: plans.edit,
  };
}
