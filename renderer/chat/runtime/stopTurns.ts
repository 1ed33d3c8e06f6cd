import { bridge } from '../../app/bridge';
import type { ChatContext } from './chatContext';
import { changeChatDraft, chatDraft, joinWaiting, type QueuedChatMessage } from './chatDrafts';
import { stoppedReply } from './settledReply';

const isPlain = ({ attachments, contextPaths, mode }: QueuedChatMessage) =>
  !attachments?.length && !contextPaths?.length && !mode;

/** The user gets back what was waiting, as far as a text can hold it. The rest stays in the queue. */
function returnQueue({ sessionId, thread }: ChatContext): void {
  const { text, queue } = chatDraft(sessionId).snapshot();
  if (queue.length === 0) return;
  const waiting = queue.filter(isPlain);
  const left = queue.filter((message) => !isPlain(message));
  changeChatDraft(sessionId, {
    queue: left,
    ...(waiting.length > 0 && { text: joinWaiting(text.trim(), waiting) }),
  });
  if (left.length > 0) thread.setFlags({ queuePaused: true });
}

/** Without a request, all turns are stopped. */
export function stopTurns(chat: ChatContext, requestId?: string): void {
  const { thread } = chat;
  const targets = [...thread.live.values()].filter(
    ({ turn }) => requestId === undefined || turn.requestId === requestId,
  );
  if (targets.length === 0) return;
  if (requestId === undefined) returnQueue(chat);
  for (const target of targets) {
    const { requestId: stopped } = target.turn;
    target.stopping.abort();
    // Its later events are dropped. It counts as busy until the host has ended it.
    thread.leave(stopped, true);
    thread.changeMessage(target.replyId, stoppedReply);
    // The turn is treated as stopped all the same.
    bridge.providers.cancelChat(stopped).catch(() => {});
  }
}
