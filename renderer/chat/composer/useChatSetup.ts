import type { ChatPermissionMode, ChatSessionRecord } from '@brenvik/shared-types';
import { useEffect, useEffectEvent, useState } from 'react';
import { bridge } from '../../app/bridge';
import { type ChatModel, modelKey } from '../../app/connectedModels';
import { useChatModels } from '../../app/useChatModels';
import { useFilesWatcher } from '../../app/useFilesWatcher';
import { chatCwd } from '../thread/chatMessages';

type SessionPatch = Partial<ChatSessionRecord>;

interface ChatSetupOptions {
  /** Undefined for a new chat that is not stored yet. */
  session: ChatSessionRecord | undefined;
  projectPath: string;
  defaultPermission: ChatPermissionMode;
  onUpdateSession: (patch: SessionPatch) => void;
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
  readonly selectModel: (model: ChatModel) => void;
  readonly permission: ChatPermissionMode;
  readonly selectPermission: (mode: ChatPermissionMode) => void;
  /** The branch of `cwd`. */
  readonly branch: string | undefined;
  /** Lets the chat work on a branch, in the folder that has it. */
  readonly moveTo: (target: { readonly branch: string; readonly path: string }) => void;
  /** Before the chat is stored, the changes are kept for it. */
  readonly updateSession: (patch: SessionPatch) => void;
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
const normalizePermissionMode = (stored: string | undefined): ChatPermissionMode =>
  (stored !== undefined && Object.hasOwn(MODES, stored) && MODES[stored]) || 'ask-before-change';

function useBranch(cwd: string) {
  const [known, setKnown] = useState<{ cwd: string; branch: string | undefined }>();
  async function read(signal?: AbortSignal) {
    const answer = await bridge.git?.branchAtPath?.(cwd).catch(() => undefined);
    if (answer && !signal?.aborted) setKnown({ cwd, branch: answer.branch ?? undefined });
  }
  const readNow = useEffectEvent(read);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another folder has another branch
  useEffect(() => {
    const visit = new AbortController();
    void readNow(visit.signal);
    return () => visit.abort();
  }, [cwd]);
  // A branch that is checked out elsewhere changes files.
  useFilesWatcher(cwd, () => void read());
  return { branch: known?.cwd === cwd ? known.branch : undefined, setKnown };
}

export function useChatSetup({
  session,
  projectPath,
  defaultPermission,
  onUpdateSession,
}: ChatSetupOptions): ChatSetup {
  /** What the user has chosen for a chat that is not stored yet. */
  const [chosen, setChosen] = useState<SessionPatch>({});
  const chat: SessionPatch = session ? { ...session, ...chosen } : chosen;
  const pinned =
    chat.providerId && chat.modelId
      ? { providerId: chat.providerId, modelId: chat.modelId }
      : undefined;
  const models = useChatModels(pinned && modelKey(pinned));
  const { providerId = '', modelId = '' } = pinned ?? models.selected ?? {};
  const permission = chat.permissionMode
    ? normalizePermissionMode(chat.permissionMode)
    : defaultPermission;
  const cwd = chatCwd(projectPath, chat);
  const { branch, setKnown } = useBranch(cwd);

  const updateSession = (patch: SessionPatch) =>
    session ? onUpdateSession(patch) : setChosen({ ...chosen, ...patch });

  const complete = useEffectEvent((stored: ChatSessionRecord) => {
    const model = stored.providerId && stored.modelId ? undefined : { providerId, modelId };
    const patch = { ...chosen, ...(providerId ? model : undefined) };
    // Older versions had other names for the permissions.
    if (stored.permissionMode !== permission) patch.permissionMode = permission;
    if (Object.keys(patch).length > 0) onUpdateSession(patch);
    setChosen({});
  });
  const isStored = session !== undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: when the chat is stored, and when its first model is known
  useEffect(() => {
    if (session) complete(session);
  }, [isStored, providerId]);

  return {
    cwd,
    providerId,
    modelId,
    model: models.models.find(
      (model) => model.providerId === providerId && model.modelId === modelId,
    ),
    models,
    selectModel(model) {
      models.selectModel(model);
      updateSession({ providerId: model.providerId, modelId: model.modelId });
    },
    permission,
    selectPermission: (permissionMode) => updateSession({ permissionMode }),
    branch,
    moveTo(target) {
      setKnown({ cwd: target.path, branch: target.branch });
      updateSession({ worktreePath: target.path });
    },
    updateSession,
  };
}
