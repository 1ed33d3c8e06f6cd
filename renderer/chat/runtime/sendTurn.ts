/*
 * Sends one chat message and sees its turn through to an outcome. sendTurn puts the user's message
 * and an empty reply into the thread, lets fittingHistory shorten the history where needed, calls
 * the provider through the bridge and settles the reply with the result. The request id is also
 * the reply's id, so later steps find the reply by it. The stop signal of the live turn is looked
 * at before the provider call and again after it. Whichever way the turn ends, the thread is told
 * to leave it.
 */
import { type ChatSnapshotTurn, messageOf } from '@brenvik/shared-types';
import { bridge } from '../../app/bridge';
import type { ChatMessageRecord } from '../chatMessage';
import type { ChatContext } from './chatContext';
import type { ChatTurnOutcome, SendOptions } from './chatRuntime';
import type { LiveTurn } from './createThread';
import { foldHistory } from './foldHistory';
import type { TurnFollower } from './followTurns';
import {
  cleanPaths,
  type OpenHistory,
  openHistory,
  requestMessages,
  reusableCliSession,
  splitFold,
} from './historyWindow';
import { outcomeOf, settledReply, stoppedReply } from './settledReply';

const FOLDING = "Summarising earlier turns so the thread fits the model's context…";

export interface TurnMessage extends Omit<SendOptions, 'queue'> {
  readonly text: string;
  readonly replaces?: readonly string[];
}

/** There is something to send, and a model to answer. */
export function isSendable({ setup }: ChatContext, message: TurnMessage): boolean {
  const { providerId, modelId } = setup();
  const { text, attachments, contextPaths } = message;
  // Text may be empty when there is an attachment, or a path that cleanPaths keeps.
  const hasContent = text || attachments?.length || cleanPaths(contextPaths).length;
  return Boolean(hasContent && providerId && modelId);
}

/** Sends a message and answers when its turn has ended. */
export async function sendTurn(
  chat: ChatContext,
  follower: TurnFollower,
  sent: TurnMessage,
): Promise<ChatTurnOutcome> {
  if (!isSendable(chat, sent)) return 'ignored';
  const { thread, sessionId, projectPath } = chat;
  const { text, mode: sentMode, hidden, replaces, planStep, assistantActionId } = sent;
  const setup = chat.setup();
  const { cwd, providerId, modelId, permissionMode } = setup;
  const attachments = sent.attachments?.length ? sent.attachments : undefined;
  const contextPaths = cleanPaths(sent.contextPaths);
  const mode = sentMode ?? permissionMode;
  const requestId = crypto.randomUUID();
  const startedAt = Date.now();
  // Taken before the thread grows. The session check below needs the history without this message,
  // and the request adds the message itself but not the empty reply.
  const before = thread.messages;
  const message: ChatMessageRecord = {
    ...{ id: crypto.randomUUID(), role: 'user', content: text, createdAt: startedAt },
    ...{ hidden, attachments, sentMode, replaces },
    contextPaths: contextPaths.length > 0 ? contextPaths : undefined,
  };
  const reply: ChatMessageRecord = {
    // All pages that follow the turn give its reply the same id.
    ...{ id: requestId, role: 'assistant', content: '', createdAt: startedAt },
    ...{ mode, requestId, planStep, trace: { startedAt, steps: [] } },
  };
  const turn: ChatSnapshotTurn = {
    ...{ requestId, permissionMode: mode, providerId, modelId, startedAt },
    ...{ stage: 'streaming', seq: 0, content: '', segments: [], steps: [], permissions: [] },
  };
  const live = thread.follow({ turn, replyId: requestId, hidesPlan: hidden === true });
  // The thread is stored when it grows. By then, a plan has noted which turn works on its step.
  sent.onStart?.(requestId);
  thread.change((messages) => [...messages, message, reply]);

  // With a session to resume, folding is skipped and the opened history is used as it stands.
  const resume = reusableCliSession(chat.cliSession.get(), setup, before);
  try {
    const history = openHistory([...before, message], chat.summary.get());
    const window = resume ? history : await fittingHistory(chat, history, live);
    // A stop can come while the summary is being made. Nothing has gone to the provider yet, so
    // the reply is closed here with an empty list of steps.
    if (live.stopping.signal.aborted) {
      thread.changeMessage(requestId, (unsent) =>
        stoppedReply({ ...unsent, trace: { startedAt, endedAt: Date.now(), steps: [] } }),
      );
      return 'cancelled';
    }
    const result = await bridge.providers.chat({
      ...{ requestId, sessionId, providerId, modelId, cwd, projectPath },
      ...(assistantActionId && { assistantActionId }),
      ...(resume && { resume: { sessionId: resume } }),
      ...{ contextPaths, permissionMode: mode, messages: requestMessages(window) },
    });
    // An answer that names another request or session must not settle this reply. An answer that
    // names none is accepted.
    if (
      (result.requestId && result.requestId !== requestId) ||
      (result.sessionId && result.sessionId !== sessionId)
    )
      return 'cancelled';

    const isStopped = live.stopping.signal.aborted || result.errorKind === 'cancelled';
    // The callback below fills this in, so changeMessage has to run it before it returns. If it
    // does not run, the turn counts as cancelled.
    let outcome: ChatTurnOutcome = 'cancelled';
    thread.changeMessage(requestId, (streamed) => {
      const end = { result, turn: live.turn, mode, isStopped, chat: setup };
      const settled = settledReply(streamed, end);
      outcome = settled.outcome;
      return settled.reply;
    });
    // Only a turn that succeeded and was not stopped leaves a session to resume. The request id is
    // kept with it to mark the turn it follows.
    if (!isStopped && result.success && result.cliSessionId) {
      const worktreePath = cwd;
      const session = { id: result.cliSessionId, providerId, modelId, worktreePath };
      chat.cliSession.set({ ...session, afterRequestId: requestId });
      chat.onCliSession({ ...session, afterRequestId: requestId });
    }
    return outcome;
  } catch (error) {
    // The call can fail while the turn is still to be had. Once the follower has regained it,
    // there is no result here, so the outcome is read from the reply in the thread.
    if (await follower.regain(live))
      return outcomeOf(thread.messages.find(({ id }) => id === requestId));
    thread.changeMessage(requestId, (unanswered) => ({
      ...unanswered,
      trace: { startedAt, endedAt: Date.now(), steps: live.turn.steps },
      error: messageOf(error) || 'Request failed',
    }));
    // When the host comes back and is still at work, the turn goes on.
    thread.forget(requestId);
    return 'failed';
  } finally {
    thread.leave(requestId);
  }
}

/** What is sent of a history: older messages are folded into a summary when the model's window needs it. */
async function fittingHistory(
  chat: ChatContext,
  history: OpenHistory,
  live: LiveTurn,
): Promise<OpenHistory> {
  const { folded, kept } = splitFold(history, chat.setup().contextWindow);
  if (folded.length === 0) return history;
  const { requestId } = live.turn;
  // The summary shows up as a step of the turn, with an id made from the request: request "r1"
  // gives "r1:fold".
  const step = { id: `${requestId}:fold`, tool: 'Thinking', detail: FOLDING, done: true };
  chat.thread.stream(live, { ...live.turn, steps: [step] });
  const { signal } = live.stopping;
  const stopped = new Promise<undefined>((resolve) =>
    signal.addEventListener('abort', () => resolve(undefined), { once: true }),
  );
  // A stop does not wait for the summary.
  const answer = await Promise.race([foldHistory(chat, history.summary, folded, signal), stopped]);
  // A stop and a failed summary both give back the full history. After a stop the caller sees the
  // aborted signal and sends nothing; after a failure the whole history is sent.
  return answer?.success ? { summary: answer.summary, open: kept } : history;
}
