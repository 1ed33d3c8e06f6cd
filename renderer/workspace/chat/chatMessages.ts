import type { ChatPermissionMode, ChatSessionRecord } from '@brenvik/shared-types';

/** What these rules read of a message. */
interface MessageFacts {
  readonly role: string;
  readonly providerId?: string;
  readonly modelId?: string;
  readonly error?: string;
  readonly requestedAction?: { readonly status: string };
  readonly proposal?: { readonly files?: readonly unknown[] };
  readonly approved?: boolean;
}

/** On a reply that another model gave than the one the chat uses now. */
export function otherModelLabel(
  { role, providerId, modelId }: MessageFacts,
  chat: Pick<ChatSessionRecord, 'providerId' | 'modelId'>,
  labelOf?: (providerId: string, modelId: string) => string,
): string | undefined {
  if (role !== 'assistant' || !providerId || !modelId) return undefined;
  if (providerId === chat.providerId && modelId === chat.modelId) return undefined;
  return labelOf ? labelOf(providerId, modelId) : `${providerId} · ${modelId}`;
}

/** A chat may work in a copy of the project. */
export const chatCwd = (
  projectPath: string,
  session: Partial<Pick<ChatSessionRecord, 'worktreePath'>> | undefined,
) => session?.worktreePath || projectPath;

/** The newest message that wants a yes or a no. */
export const findPendingApproval = <Message extends MessageFacts>(
  messages: readonly Message[],
): Message | undefined =>
  messages.findLast(
    ({ requestedAction, proposal, approved }) =>
      requestedAction?.status === 'proposed' || (Boolean(proposal?.files?.length) && !approved),
  );

/** A chat that may do everything asks only after something went wrong. */
export const showsInlineApproval = (
  mode: ChatPermissionMode,
  pending: MessageFacts | undefined,
): boolean => pending !== undefined && (mode !== 'allow-session' || Boolean(pending.error));

export const branchSwitchNotice =
  'Finish the running turn and keep or put back its change before switching branch.';

let taskChatId: string | undefined;
/** The fresh chat that the voice assistant's task was made for; nothing once a chat has taken it. */
export const markAssistantTaskChat = (sessionId: string | undefined): void => {
  taskChatId = sessionId;
};
export const isAssistantTaskChat = (sessionId: string) => sessionId === taskChatId;
