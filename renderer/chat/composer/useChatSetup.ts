import type { ChatPermissionMode, ChatSessionRecord } from '@brenvik/shared-types';
import { useState } from 'react';
import { type ChatModel, modelKey } from '../../app/connectedModels';
import { useChatModels } from '../../app/useChatModels';
import { chatCwd } from '../thread/chatMessages';

interface ChatSetupOptions {
  session: ChatSessionRecord | undefined;
  projectPath: string;
  defaultPermission: ChatPermissionMode;
  onUpdateSession: (patch: Partial<ChatSessionRecord>) => void;
}

/** The model, the permissions and the folder with which a chat works, and what changes them. */
export interface ChatSetup {
  /** The project's folder, or the copy of it in which the chat works. */
  readonly cwd: string;
  /** Empty while no model is connected. */
  readonly providerId: string;
  readonly modelId: string;
  /** Undefined when the chat's model is not connected. */
  readonly model: ChatModel | undefined;
  readonly models: ReturnType<typeof useChatModels>;
  readonly permission: ChatPermissionMode;
  readonly selectPermission: (mode: ChatPermissionMode) => void;
  /** The branch of `cwd`. */
  readonly branch: string | undefined;
  readonly setBranch: (branch: string) => void;
  readonly updateSession: (patch: Partial<ChatSessionRecord>) => void;
}

const MODES: Readonly<Record<string, ChatPermissionMode>> = {
  'suggestion-only': 'suggestion-only',
  'ask-before-change': 'ask-before-change',
  'allow-session': 'allow-session',
  ask: 'ask-before-change',
  edit: 'allow-session',
  full: 'allow-session',
};
/** Also reads the names that older versions stored. */
export const normalizePermissionMode = (stored: string | undefined): ChatPermissionMode =>
  (stored !== undefined && Object.hasOwn(MODES, stored) && MODES[stored]) || 'ask-before-change';

export function useChatSetup({
  session,
  projectPath,
  defaultPermission,
  onUpdateSession,
}: ChatSetupOptions): ChatSetup {
  const pinned = session?.providerId && session.modelId ? session : undefined;
  const models = useChatModels(pinned && modelKey(pinned));
  const [picked, setPicked] = useState<ChatPermissionMode>();
  const [branch, setBranch] = useState<string>();
  const permission =
    picked ?? (session ? normalizePermissionMode(session.permissionMode) : defaultPermission);
  const { providerId = '', modelId = '' } = pinned ?? models.selected ?? {};
  return {
    cwd: chatCwd(projectPath, session),
    providerId,
    modelId,
    model: models.models.find(
      (model) => model.providerId === providerId && model.modelId === modelId,
    ),
    models,
    permission,
    selectPermission(mode) {
      setPicked(mode);
      onUpdateSession({ permissionMode: mode });
    },
    branch,
    setBranch,
    updateSession: onUpdateSession,
  };
}
