import type {
  AssistantActivity,
  AssistantMessage,
  WorkspaceFeedEvent,
} from '@brenvik/shared-types';

const MOST = 160;

export type StreamEntry = { readonly key: string; readonly at: number } & (
  | { readonly kind: 'message'; readonly message: AssistantMessage }
  | { readonly kind: 'tool'; readonly tool: AssistantActivity }
  | { readonly kind: 'event'; readonly event: WorkspaceFeedEvent }
);

/** The key of a message is its position: the answer keeps its element when it is complete. */
export const messageKey = (index: number) => `message ${index}`;

/** The latest entries of the conversation, oldest first. The feed begins with its newest event. */
export function streamEntries(
  messages: readonly AssistantMessage[],
  tools: readonly AssistantActivity[],
  feed: readonly WorkspaceFeedEvent[],
  most = MOST,
): readonly StreamEntry[] {
  const before = Math.max(messages.length - most, 0);
  return [
    ...messages.slice(before).map((message, index) => ({
      ...{ kind: 'message' as const, message, at: message.at, key: messageKey(before + index) },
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
