/*
 * Decides from a message's own fields whether it has anything to show and whether it gets the
 * actions of its turn. Text of mere white space counts as none.
 */
import type { ChatMessageRecord } from '../chatMessage';

const hasText = ({ content }: ChatMessageRecord) => content.trim() !== '';

/** The thread leaves out a message that would show nothing. */
export const isEmptyMessage = (message: ChatMessageRecord, isLive: boolean): boolean =>
  !isLive &&
  !hasText(message) &&
  !message.error &&
  !message.attachments?.length &&
  !message.contextPaths?.length &&
  !message.plan?.length &&
  !message.appliedChange &&
  !message.proposal &&
  !message.changed?.length &&
  !message.requestedAction;

export function showsTurnActions(message: ChatMessageRecord): boolean {
  if (hasText(message)) return true;
  if (message.role === 'user') return Boolean(message.attachments?.length);
  // Without text, an error rules the actions out even if a change is there too.
  if (message.error) return false;
  const { appliedChange, proposal, changed, requestedAction } = message;
  return Boolean(appliedChange || proposal || changed?.length || requestedAction);
}
