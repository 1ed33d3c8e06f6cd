import type { ChatSessionRecord } from '@brenvik/shared-types';
import { useEffect } from 'react';
import { bridge } from '../../app/bridge';
import type { ChatMessageRecord } from '../chatMessage';
import type { ChatRuntime } from '../runtime/chatRuntime';
import type { ChatSessions } from '../sessions/chatSessions';
import { joinJournal } from '../sessions/joinJournal';
import { chatTitleFrom, NEW_CHAT_TITLE } from '../sessions/sessionList';
import { messagesForStorage, normalizeLoadedMessages } from '../storedMessages';

const TITLE_SOURCE_CHARS = 2000;

/**
 * Stores the thread whenever it settles, and takes over from the host what turns left while no page showed the chat. The
 * host keeps those until they are stored.
 */
export function usePersistence(chat: ChatRuntime, sessions: ChatSessions, chatId: string): void {
  useEffect(() => {
    const visit = new AbortController();
    const find = () => sessions.state.snapshot().sessions.find(({ id }) => id === chatId);
    /** Turns of the host's journal that are in the thread now, and not stored yet. */
    let unclaimed: readonly string[] = [];
    /** The stored thread as this view knows it. */
    let stored = find()?.messages;
    const claim = (ids: readonly string[]) =>
      void bridge.providers?.claimChatJournal?.(chatId, ids).catch(() => undefined);

    function store(messages: readonly ChatMessageRecord[]): void {
      const next = messagesForStorage(messages);
      stored = next;
      sessions.saveMessages(chatId, next);
      const ids = unclaimed;
      unclaimed = [];
      if (ids.length > 0) void sessions.flushNow().then((isSaved) => isSaved && claim(ids));
    }
    let before = chat.state.snapshot();
    const stop = chat.state.subscribe(() => {
      const now = chat.state.snapshot();
      const isOther = now.messages !== before.messages || now.isBusy !== before.isBusy;
      const isLonger = now.messages.length !== before.messages.length;
      before = now;
      if (now.messages.length > 0 && (isLonger || (isOther && !now.isBusy))) store(now.messages);
    });

    /** Another window has stored the chat. What is missing there is stored again. */
    const stopJoining = sessions.state.subscribe(() => {
      const now = find()?.messages;
      if (!now || now === stored) return;
      const before = normalizeLoadedMessages(stored);
      stored = now;
      chat.joinStored(before, normalizeLoadedMessages(now));
      const { messages, isBusy } = chat.state.snapshot();
      if (messages.length > 0 && !isBusy) store(messages);
    });

    async function takeJournal(): Promise<void> {
      const entries = await bridge.providers?.chatJournal?.(chatId).catch(() => undefined);
      if (visit.signal.aborted || !entries?.length) return;
      const stored = messagesForStorage(normalizeLoadedMessages(find()?.messages));
      const joined = joinJournal(stored, entries);
      const ids = entries.map(({ requestId }) => requestId);
      if (joined === stored) return claim(ids);
      unclaimed = ids;
      chat.adoptTurns(normalizeLoadedMessages(joined));
    }
    if (find()) void takeJournal();
    return () => {
      visit.abort();
      stop();
      stopJoining();
    };
  }, [chat, sessions, chatId]);
}

const isAutomatic = (session: ChatSessionRecord | undefined, firstLine: string) =>
  session?.title === firstLine || session?.title === NEW_CHAT_TITLE;

/** After a reload, a running turn has its text before the thread is busy. */
const isWholeAnswer = ({ role, content, trace }: ChatMessageRecord) =>
  role === 'assistant' && content.trim() !== '' && (!trace || trace.endedAt !== undefined);

/** Asks a model for a title after the first answer, unless the user has named the chat. */
export function useAutoTitle(chat: ChatRuntime, sessions: ChatSessions, chatId: string): void {
  useEffect(() => {
    const find = () => sessions.state.snapshot().sessions.find(({ id }) => id === chatId);
    async function nameIt(question: ChatMessageRecord, answer: ChatMessageRecord) {
      const firstLine = chatTitleFrom(question.content);
      const { providerId, modelId } = answer;
      if (!providerId || !modelId || !isAutomatic(find(), firstLine)) return;
      const said = ({ content }: ChatMessageRecord) => content.slice(0, TITLE_SOURCE_CHARS);
      const result = await bridge.providers
        ?.titleChat?.({
          ...{ providerId, modelId, cwd: sessions.projectPath },
          exchange: `User: ${said(question)}\n\nAssistant: ${said(answer)}`,
        })
        .catch(() => undefined);
      if (result?.success && result.title && isAutomatic(find(), firstLine))
        sessions.updateSession(chatId, { title: result.title });
    }
    function tryIt(): void {
      const { messages, isBusy } = chat.state.snapshot();
      if (isBusy || !find()) return;
      const question = messages.find(({ role, hidden }) => role === 'user' && !hidden);
      const answer = messages.find(isWholeAnswer);
      if (!question || !answer) return;
      stop();
      void nameIt(question, answer);
    }
    const stop = chat.state.subscribe(tryIt);
    tryIt();
    return stop;
  }, [chat, sessions, chatId]);
}
