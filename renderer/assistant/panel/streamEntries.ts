import type {
  AssistantActivity,
  AssistantMessage,
  WorkspaceFeedEvent,
} from '@brenvik/shared-types';
import type { ChatCopy } from './assistantChat';

const MOST = 160;

/** Where the answer that is being streamed will stand. It keeps its element when it is complete. */
export const answerKey = ({ messages, leftOut }: Pick<ChatCopy, 'messages' | 'leftOut'>) =>
  `message ${leftOut + messages.length}`;

export type StreamEntry = { readonly key: string; readonly at: number } & (
  | { readonly kind: 'message'; readonly message: AssistantMessage }
  | { readonly kind: 'tool'; readonly tool: AssistantActivity }
  | { readonly kind: 'event'; readonly event: WorkspaceFeedEvent }
);

/** The latest entries of the conversation, oldest first. The feed begins with its newest event. */
export function streamEntries(
  { messages, leftOut }: Pick<ChatCopy, 'messages' | 'leftOut'>,
  tools: readonly AssistantActivity[],
  feed: readonly WorkspaceFeedEvent[],
  most = MOST,
): readonly StreamEntry[] {
  const before = Math.max(messages.length - most, 0);
  return [
    ...messages.slice(before).map((message, index) => ({
      ...{
        kind: 'message' as const,
        message,
        at: message.at,
        key: `message ${leftOut + before + index}`,
      },
    })),
    ...tools.map((tool) => ({ kind: 'tool' as const, tool, at: tool.at, key: `tool ${tool.id}` })),
    ...feed
      .slice(0, most)
      .reverse()
      .map((event) => ({ kind: 'event' as const, event, at: event.at, key: `event ${event.id}` })),
  ]
    .sort((one, other) => one.at - other.at)
    .slice(-most);
}
