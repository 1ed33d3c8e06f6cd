import {
  type ChatSnapshotTurn,
  type ChatStreamEvent,
  type ChatTurnEvent,
  type ChatTurnRequest,
  type ChatTurnResult,
  foldChatTurn,
} from '@brenvik/shared-types';
import { type FakeAnswers, installFakeBridge } from '../../app/testing/fakeBridge';
import type { ChatMessageRecord } from '../chatMessage';
import type { ChatTurnSetup } from '../runtime/chatRuntime';
import { createChatRuntime } from '../runtime/createChatRuntime';

export interface FakeTurn {
  readonly request: ChatTurnRequest;
  readonly tell: (...events: readonly ChatTurnEvent[]) => void;
  /** Tells the end and answers the call. Without a result, the turn succeeded with its streamed text. */
  readonly end: (result?: Partial<ChatTurnResult>) => Promise<void>;
}

/** Lets everything happen that waits for nothing but an answer. */
export const settled = () => new Promise<void>((resolve) => setTimeout(resolve, 5));

interface FakeChatOptions extends Partial<ChatTurnSetup> {
  readonly sessionId?: string;
  readonly messages?: readonly ChatMessageRecord[];
  readonly answers?: FakeAnswers;
}

let chats = 0;

/** A chat whose turns the test plays: a runtime as the thread uses it, and the host's side of each turn. */
export function startFakeChat({
  sessionId,
  messages = [],
  answers,
  ...given
}: FakeChatOptions = {}) {
  const id = sessionId ?? `chat ${++chats}`;
  const turns: FakeTurn[] = [];
  const known = new Map<string, ChatSnapshotTurn>();
  const setup: ChatTurnSetup = {
    ...{ cwd: '/garden', providerId: 'anthropic', modelId: 'large' },
    ...{ permissionMode: 'ask-before-change', contextWindow: undefined },
    ...{ summary: undefined, cliSession: undefined },
    ...given,
  };

  function play(request: ChatTurnRequest): Promise<ChatTurnResult> {
    const { requestId, providerId, modelId, permissionMode } = request;
    known.set(requestId, {
      ...{ requestId, providerId, modelId, permissionMode, stage: 'streaming', seq: 0 },
      ...{ content: '', segments: [], steps: [], permissions: [], startedAt: Date.now() },
    });
    return new Promise((answer) => {
      const tell = (...events: readonly ChatTurnEvent[]) => {
        for (const event of events) {
          const turn = foldChatTurn(known.get(requestId) as ChatSnapshotTurn, event);
          known.set(requestId, turn);
          bridge.emit('providers.onChatEvent', {
            ...event,
            ...{ sessionId: id, requestId, seq: turn.seq },
          } as ChatStreamEvent);
        }
      };
      turns.push({
        request,
        tell,
        async end(result = {}) {
          const { success = true, errorKind } = result;
          const failed = errorKind === 'cancelled' ? 'cancelled' : 'error';
          tell({ kind: 'status', stage: success ? 'done' : failed });
          const content = known.get(requestId)?.content ?? '';
          answer({ requestId, sessionId: id, content, ...result, success });
          await settled();
        },
      });
    });
  }

  const bridge = installFakeBridge({
    'providers.chat': play,
    'providers.chatSnapshot': () => [...known.values()],
    'providers.chatJournal': [],
    ...answers,
  });
  const chat = createChatRuntime({
    ...{ sessionId: id, projectPath: '/garden', messages, setup: () => setup },
    onSummary: (summary) => Object.assign(setup, { summary }),
    onCliSession: (cliSession) => Object.assign(setup, { cliSession }),
  });
  return {
    ...{ chat, bridge, turns, sessionId: id, stop: chat.connect() },
    /** What the user changes in the chat's settings. */
    choose: (changes: Partial<ChatTurnSetup>) => Object.assign(setup, changes),
    get state() {
      return chat.state.snapshot();
    },
    /** The messages as "user: text", with what the user sees of a reply's error. */
    get lines(): readonly string[] {
      return chat.state
        .snapshot()
        .messages.map(({ role, content, error }) =>
          [`${role}: ${content}`, error].filter(Boolean).join(' | '),
        );
    },
  };
}
