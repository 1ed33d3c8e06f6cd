/*
 * Lets tests run the real composer and the real `useChatSetup` against a chat that only records
 * its calls. `createTestChat` gives the chat, the list of calls and a way to change its state, and
 * `TestThread` keeps the session in React state as the owner of a thread would. A test can thus
 * begin with a stored chat or follow a new one as it becomes stored.
 */
import type { ChatSessionRecord } from '@brenvik/shared-types';
import { createRef, useState } from 'react';
import { createStore } from '../../app/store';
import type { ChatRuntime, ChatRuntimeState } from '../runtime/chatRuntime';
import { Composer } from './Composer';
import type { ComposerHandle, ComposerProps } from './props';
import { useChatSetup } from './useChatSetup';

/**
 * Copied shallowly for each chat, so the map, the sets and the arrays are shared by all of them.
 * Replace them through `change` and do not mutate them.
 */
const IDLE: ChatRuntimeState = {
  messages: [],
  stage: 'idle',
  activity: new Map(),
  liveRequests: new Set(),
  waitingRequests: new Set(),
  permissions: [],
  isBusy: false,
  approvalInFlight: false,
  queuePaused: false,
  planRunning: false,
  canRetry: false,
};

/**
 * Each row reads provider id, provider label, model id, model label, tier. One provider has two
 * models, the other has one.
 */
export const MODELS = [
  ['anthropic', 'Claude', 'opus', 'Opus', 'max'],
  ['anthropic', 'Claude', 'sonnet', 'Sonnet', 'balanced'],
  ['openai', 'Codex', 'gpt-5', 'GPT-5', 'max'],
].map(([providerId, providerLabel, id, label, tier]) => ({
  providerId,
  providerLabel,
  model: { id, label, tier },
}));

/** A chat whose turns do nothing but are recorded. */
export function createTestChat(state: Partial<ChatRuntimeState> = {}) {
  const store = createStore<ChatRuntimeState>({ ...IDLE, ...state });
  const calls: (readonly unknown[])[] = [];
  // `chat.cancel()` adds `['cancel']` to `calls`, and `chat.send('hi')` adds `['send', 'hi']`. The
  // promise is already resolved, with `answer` or undefined.
  const record =
    (name: string, answer?: unknown) =>
    (...args: unknown[]) => {
      calls.push([name, ...args]);
      return Promise.resolve(answer);
    };
  // The cast hides that just these members exist. A composer that uses another member of the
  // runtime needs it added here.
  const chat = {
    state: store,
    send: record('send', 'completed'),
    cancel: record('cancel'),
    sendQueuedNow: record('sendQueuedNow'),
    compactNow: record('compactNow', 'Folded 12 earlier turns.'),
  } as unknown as ChatRuntime;
  // The store is given a whole state, so the patch is laid over the present one.
  const change = (patch: Partial<ChatRuntimeState>) => store.set({ ...store.snapshot(), ...patch });
  return { chat, calls, change };
}

export const SESSION: ChatSessionRecord = {
  id: 'tides',
  title: 'Offline reading',
  providerId: 'anthropic',
  modelId: 'opus',
  worktreePath: '/code/tidebook',
  permissionMode: 'ask-before-change',
  messages: [],
  createdAt: 0,
  updatedAt: 0,
};

export const composer = createRef<ComposerHandle>();

/** The composer in the place of its thread. */
export function TestThread({
  chat,
  stored,
  chatId = SESSION.id,
  startEdit = () => undefined,
}: {
  chat: ChatRuntime;
  /**
   * False begins with a new chat that is not stored. Otherwise these fields replace those of
   * `SESSION`, except the id, which comes from `chatId`.
   */
  stored?: Partial<ChatSessionRecord> | false;
  chatId?: string;
  startEdit?: ComposerProps['startEdit'];
}) {
  // Read on the first render only: another `stored` later does not change the session.
  const [session, setSession] = useState<ChatSessionRecord | undefined>(
    stored === false ? undefined : { ...SESSION, ...stored, id: chatId },
  );
  const setup = useChatSetup({
    session,
    projectPath: '/code/tidebook',
    defaultPermission: 'ask-before-change',
    // While there is no session, a patch is dropped and the session stays undefined.
    onUpdateSession: (patch) => setSession((now) => now && { ...now, ...patch }),
  });
  // `onDraftStart` exists until the chat is stored. It stores empty model ids on purpose to the
  // setup's eye: `useChatSetup` then fills in the selected model through `onUpdateSession`.
  return (
    <Composer
      {...{ chat, chatId, session, setup, startEdit }}
      projectPath="/code/tidebook"
      active
      onDraftStart={
        session
          ? undefined
          : (permissionMode) =>
              setSession({ ...SESSION, id: chatId, providerId: '', modelId: '', permissionMode })
      }
      handle={composer}
    />
  );
}
