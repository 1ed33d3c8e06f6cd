/*
 * Joins one chat's runtime with its stored session record, the model setup, the search and the
 * message box. Stored messages enter the runtime once, when it is created; summaries and CLI
 * sessions flow back to the session store through its callbacks, and the current setup is read
 * through a ref. The message list, the dock and the composer all work on that one runtime. The
 * edit in progress and the composer handle live here, because those parts reach each other only
 * through this component. A chat can be open before it has a stored record, and then a draft is
 * stored before text is put in its message box.
 */
import type { ChatPermissionMode, ChatSessionRecord } from '@brenvik/shared-types';
import { type KeyboardEvent, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { takeChatPrefill } from '../../app/chatPrefill';
import { useCommandHandlers } from '../../app/commandBus';
import { isCompactLayout } from '../../app/compactLayout';
import { contextWindowFor } from '../../app/contextWindowFor';
import { useWindowEvent } from '../../app/windowEvents';
import { Composer } from '../composer/Composer';
import type { ComposerHandle } from '../composer/props';
import { useChatSetup } from '../composer/useChatSetup';
import { changeChatDraft, chatDraft } from '../runtime/chatDrafts';
import { createChatRuntime } from '../runtime/createChatRuntime';
import { useChatState } from '../runtime/useChatState';
import { chatSessionsOf, useChatSessions } from '../sessions/chatSessions';
import { normalizeLoadedMessages } from '../storedMessages';
import { useAssistantTask } from './assistantTask';
import { ChatGreeting, StarterPrompts } from './ChatGreeting';
import { FindBar, useFind } from './FindBar';
import { type MessageEdit, MessageList } from './MessageList';
import { ThreadDock } from './ThreadDock';
import { useAutoTitle, usePersistence } from './usePersistence';
import './ChatThread.css';

interface ChatThreadProps {
  projectPath: string;
  chatId: string;
  /** The mode of a new chat. */
  permissionMode: ChatPermissionMode;
  /** The only chat on screen, or the one with the focus. */
  active: boolean;
}

/** One chat: its messages, what waits for the user, and the message box. It lives as long as its pane shows the chat. */
export function ChatThread({ projectPath, chatId, permissionMode, active }: ChatThreadProps) {
  const sessions = chatSessionsOf(projectPath);
  // Undefined as long as the chat has no stored record. Several branches below depend on this.
  const session = useChatSessions(projectPath, (state) =>
    state.sessions.find(({ id }) => id === chatId),
  );
  const updateSession = (patch: Partial<ChatSessionRecord>) =>
    sessions.updateSession(chatId, patch);
  const setup = useChatSetup({
    session,
    projectPath,
    defaultPermission: permissionMode,
    onUpdateSession: updateSession,
  });

  // The runtime outlives many renders, so its setup callback reads this ref instead of the values
  // from the render that created it. The effect has no dependency list on purpose: it must refresh
  // the ref after each commit.
  const latest = useRef({ setup, session });
  useEffect(() => {
    latest.current = { setup, session };
  });
  // A new runtime is made only for another chat or project. The stored messages come from a
  // snapshot and not from `session`, because `session` as a dependency would replace the runtime,
  // and the turn in it, on each change of the record.
  const chat = useMemo(() => {
    const stored = sessions.state.snapshot().sessions.find(({ id }) => id === chatId);
    return createChatRuntime({
      sessionId: chatId,
      projectPath,
      messages: normalizeLoadedMessages(stored?.messages),
      setup() {
        // Read at the time of the call, so a model or permission chosen after the runtime was
        // created still applies.
        const { cwd, providerId, modelId, permission, model } = latest.current.setup;
        return {
          ...{ cwd, providerId, modelId, permissionMode: permission },
          contextWindow: contextWindowFor(providerId, modelId, model?.contextWindow),
          summary: latest.current.session?.summary,
          cliSession: latest.current.session?.cliSession,
        };
      },
      onSummary: (summary) => sessions.updateSession(chatId, { summary }),
      onCliSession: (cliSession) => sessions.updateSession(chatId, { cliSession }),
    });
  }, [sessions, chatId, projectPath]);
  // The arrow passes on what connect returns, and React runs that as the cleanup when the runtime
  // is replaced or the chat closes. With braces and no return, the cleanup would be lost.
  useEffect(() => chat.connect(), [chat]);
  usePersistence(chat, sessions, chatId);
  useAutoTitle(chat, sessions, chatId);
  const hasModel = Boolean(setup.modelId);
  // Without a model, the chat would drop the task.
  useAssistantTask({ chat, chatId, active: active && hasModel });

  const [edit, setEdit] = useState<MessageEdit>();
  const composer = useRef<ComposerHandle>(null);
  const isEmpty = useChatState(chat, ({ messages }) => messages.length === 0);
  const find = useFind(chat, () => composer.current?.focus());
  const storeDraft = (mode: ChatPermissionMode) => sessions.storeDraft(chatId, mode);

  // Moves the focus when the chat becomes active or first gets a model, but not away from a field
  // in which the user is already typing.
  useEffect(() => {
    const isWriting = document.activeElement?.matches('input, textarea, [contenteditable]');
    if (active && hasModel && !isWriting && !isCompactLayout()) composer.current?.focus();
  }, [active, hasModel]);

  // As an effect event it sees the current session and setup, although the effect that calls it
  // runs on mount only. It is called there for text left before this chat was shown, and by the
  // window event for text that comes later.
  const takePrefill = useEffectEvent(() => {
    const text = takeChatPrefill();
    if (text === undefined) return;
    // A chat without a record gets one as a draft before its text changes.
    if (!session) storeDraft(setup.permission);
    const before = chatDraft(chatId).snapshot().text;
    // Text already in the box is kept: "Fix this" and a prefill "See log" become two paragraphs. A
    // draft of spaces alone is replaced.
    changeChatDraft(chatId, { text: before.trim() ? `${before}\n\n${text}` : text });
    composer.current?.focus();
  });
  useEffect(() => takePrefill(), []);
  useWindowEvent('brenvik:chat-prefill', takePrefill);
  // An inactive pane passes no handler, so a cancel command does not stop its turn.
  useCommandHandlers(active ? { 'chat.cancel': () => chat.cancel() } : {});

  function onKeyDown(event: KeyboardEvent) {
    const { key, metaKey, ctrlKey, shiftKey, altKey } = event;
    // Only F with Ctrl or Cmd passes. With Shift or Alt, or in an empty chat, it returns before
    // preventDefault, so the key keeps its usual effect.
    if (!(metaKey || ctrlKey) || shiftKey || altKey || key.toLowerCase() !== 'f' || isEmpty) return;
    event.preventDefault();
    event.stopPropagation();
    find.open();
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of what is inside
    <div className="chat-thread" onKeyDown={onKeyDown}>
      {find.isOpen && <FindBar {...find} />}
      <MessageList
        {...{ chat, chatId, setup, session, projectPath, sessions }}
        {...{ edit, setEdit }}
        found={{ id: find.currentId, text: find.query }}
        onChooseModel={() => composer.current?.openModelPicker()}
        onEditEnd={() => !isCompactLayout() && composer.current?.focus()}
        empty={<ChatGreeting setup={setup} projectPath={projectPath} />}
      />
      <div className="chat-dock">
        <ThreadDock {...{ chat, chatId, setup, active }} />
        <Composer
          {...{ chat, chatId, session, projectPath, setup, active }}
          onDraftStart={session ? undefined : storeDraft}
          startEdit={(id, text) => setEdit({ id, text })}
          handle={composer}
        />
        {isEmpty && setup.modelId && (
          <StarterPrompts
            onPick={(text) => {
              // In a stored chat the starter text is sent at once. Otherwise it only fills the
              // message box of a new draft, and the user sends it.
              if (session) return void chat.send(text);
              storeDraft(setup.permission);
              changeChatDraft(chatId, { text });
              composer.current?.focus();
            }}
          />
        )}
      </div>
    </div>
  );
}
