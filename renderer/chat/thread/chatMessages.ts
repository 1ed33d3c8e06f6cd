import type { ChatPermissionMode, ChatSessionRecord } from '@brenvik/shared-types';

/** The parts of a message that these rules use. */
interface MessageFacts {
  readonly role: string;
  readonly providerId?: string;
  readonly modelId?: string;
  readonly error?: string;
  readonly requestedAction?: { readonly status: string };
  readonly proposal?: { readonly files?: readonly unknown[] };
  readonly approved?: boolean;
}

/** The label of a reply that came from another model than the chat uses now. */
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

/** The latest message that waits for a yes or a no. */
export const findPendingApproval = <Message extends MessageFacts>(
  messages: readonly Message[],
): Message | undefined =>
  messages.findLast(
    ({ requestedAction, proposal, approved }) =>
      requestedAction?.status === 'proposed' || (Boolean(proposal?.files?.length) && !approved),
  );

/** A chat with all permissions asks only after a failure. */
export const showsInlineApproval = (
  mode: ChatPermissionMode,
  pending: MessageFacts | undefined,
): boolean => pending !== undefined && (mode !== 'allow-session' || Boolean(pending.error));

export const branchSwitchNotice =
  'Finish the running turn and keep or put back its change before switching branch.';
