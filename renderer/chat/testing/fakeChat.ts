import {
  type ChatJournalEntry,
  type ChatSnapshotTurn,
  type ChatTurnEvent,
  type ChatTurnRequest,
  type ChatTurnResult,
  foldChatTurn,
} from '@brenvik/shared-types';
import { type FakeAnswers, installFakeBridge } from '../../app/testing/fakeBridge';
import type { ChatMessageRecord } from '../chatMessage';
import type { ChatTurnSetup } from '../runtime/chatRuntime';
import { createChatRuntime } from '../runtime/createChatRuntime';

// These tests run in Node, and chats hear of a connection that is back as an event of the window.
globalThis.window ??= new EventTarget() as typeof globalThis.window;

/** Lets everything happen that waits for nothing but an answer. */
export const settled = () => new Promise<void>((resolve) => setTimeout(resolve, 10));

interface FakeTurn {
  readonly request: ChatTurnRequest;
  /** Sends events to all pages. */
  readonly tell: (...events: readonly ChatTurnEvent[]) => void;
  /** Ends the turn as the host does. Without a result, it has succeeded with its streamed text. */
  readonly end: (result?: Partial<ChatTurnResult>) => Promise<void>;
}

interface FakeChatOptions extends Partial<ChatTurnSetup> {
  readonly messages?: readonly ChatMessageRecord[];
  readonly answers?: FakeAnswers;
}

let chats = 0;

/** A chat as its view uses it. The test plays the host's side of each turn. */
export function startFakeChat({ messages = [], answers, ...given }: FakeChatOptions = {}) {
  chats += 1;
  const sessionId = `chat ${chats}`;
  const turns: FakeTurn[] = [];
  const snapshot = new Map<string, ChatSnapshotTurn>();
  const journal = new Map<string, ChatJournalEntry>();
  const setup: ChatTurnSetup = {
    ...{ cwd: '/garden', providerId: 'anthropic', modelId: 'large' },
    ...{ permissionMode: 'ask-before-change', contextWindow: undefined },
    ...{ summary: undefined, cliSession: undefined },
    ...given,
  };

  function play(request: ChatTurnRequest): Promise<ChatTurnResult> {
    const { requestId, providerId, modelId, permissionMode } = request;
    let turn: ChatSnapshotTurn = {
      ...{ requestId, providerId, modelId, permissionMode, stage: 'streaming', seq: 0 },
      ...{ content: '', segments: [], steps: [], permissions: [], startedAt: Date.now() },
    };
    snapshot.set(requestId, turn);
    return new Promise((answer) => {
      const tell: FakeTurn['tell'] = (...events) => {
        for (const event of events) {
          turn = foldChatTurn(turn, event);
          snapshot.set(requestId, turn);
          bridge.emit('providers.onChatEvent', { ...event, sessionId, requestId, seq: turn.seq });
        }
      };
      turns.push({
        request,
        tell,
        async end(result = {}) {
          const { success = true, errorKind, error } = result;
          const { content, segments, steps, startedAt } = turn;
          const settledAt = Date.now();
          const entry = { requestId, content, providerId, modelId, permissionMode, ...result };
          const trace = { startedAt, endedAt: settledAt, steps };
          journal.set(requestId, { ...entry, settledAt, segments, trace });
          turn = { ...turn, settledAt, errorKind, error };
          const failed = errorKind === 'cancelled' ? 'cancelled' : 'error';
          tell({ kind: 'status', stage: success ? 'done' : failed });
          answer({ ...entry, sessionId, success });
          await settled();
        },
      });
    });
  }

  const bridge = installFakeBridge({
    'providers.chat': play,
    'providers.chatSnapshot': () => [...snapshot.values()],
    'providers.chatJournal': () => [...journal.values()],
    'providers.claimChatJournal': (_session: string, ids: readonly string[]) => {
      for (const id of ids) {
        journal.delete(id);
        snapshot.delete(id);
      }
    },
    ...answers,
  });

  /** A page opens the chat with this stored thread. */
  function open(stored: readonly ChatMessageRecord[]) {
    const chat = createChatRuntime({
      ...{ sessionId, projectPath: '/garden', messages: stored, setup: () => setup },
      onSummary: (summary) => Object.assign(setup, { summary }),
      onCliSession: (cliSession) => Object.assign(setup, { cliSession }),
    });
    return {
      chat,
      close: chat.connect(),
      get state() {
        return chat.state.snapshot();
      },
      /** The messages as "user: text", with the errors of replies. */
      get lines(): readonly string[] {
        return chat.state
          .snapshot()
          .messages.map(({ role, content, error }) =>
            [`${role}: ${content}`, error].filter(Boolean).join(' | '),
          );
      },
    };
  }

  const page = open(messages);
  return {
    ...{ chat: page.chat, page, open, bridge, play, turns, sessionId },
    /** What the user changes in the chat's settings. */
    choose: (changes: Partial<ChatTurnSetup>) => Object.assign(setup, changes),
  };
}
