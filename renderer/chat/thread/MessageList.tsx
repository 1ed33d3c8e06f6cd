import type { ChatSessionRecord } from '@brenvik/shared-types';
import {
  type Dispatch,
  type ReactNode,
  type RefObject,
  type SetStateAction,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { Button } from '../../app/controls/Button';
import { useFollow } from '../../app/useFollow';
import { openSettings } from '../../app/windowEvents';
import type { ChatMessageRecord } from '../chatMessage';
import type { ChatSetup } from '../composer/useChatSetup';
import { ChatMessage } from '../message/ChatMessage';
import { isEmptyMessage } from '../message/messageRules';
import type { ChatMessageActions } from '../message/props';
import type { ChatRuntime } from '../runtime/chatRuntime';
import { repeatableIds } from '../runtime/repeatableTurns';
import type { ChatSessions } from '../sessions/chatSessions';
import { completedPlanSummaries } from '../storedMessages';
import { otherModelLabel } from './chatMessages';
import { markText } from './markText';

/** How many messages are drawn at first, and how many more when the user comes near the first of them. */
const FIRST = 10;
const PAGE = 24;
const NEAR_PX = 1200;
const NO_STEPS: readonly [] = [];

/** A message that the user is changing to send it again. */
export interface MessageEdit {
  readonly id: string;
  readonly text: string;
}

interface MessageListProps {
  chat: ChatRuntime;
  chatId: string;
  setup: ChatSetup;
  session: ChatSessionRecord | undefined;
  sessions: ChatSessions;
  projectPath: string;
  /** The message that the search shows, and the text that it looks for. */
  found: { readonly id: string | undefined; readonly text: string };
  edit: MessageEdit | undefined;
  setEdit: Dispatch<SetStateAction<MessageEdit | undefined>>;
  onChooseModel: () => void;
  /** The field in which the user changed a message is gone, and the focus with it. */
  onEditEnd: () => void;
  /** Shown when there are no messages. */
  empty: ReactNode;
}

/** The messages of a chat. It draws the latest ones, and earlier ones when the user scrolls up or jumps to them. */
export function MessageList(props: MessageListProps) {
  const { chat, setup, session, projectPath, found, empty } = props;
  const { messages, liveRequests, waitingRequests, activity, permissions, canRetry, isBusy } =
    useSyncExternalStore(chat.state.subscribe, chat.state.snapshot);
  const { edit } = props;
  const actions = useActions(props);

  const isLive = ({ requestId }: ChatMessageRecord) =>
    requestId !== undefined && liveRequests.has(requestId);
  const shown = messages.filter(
    (message) => !message.hidden && !isEmptyMessage(message, isLive(message)),
  );
  const plans = usePlanSummaries(messages);
  const repeatable = useMemo(() => repeatableIds(messages), [messages]);
  const { area, content, isFollowing, jumpToEnd, leave } = useFollow(messages.length === 0);
  useSeenWhenSent(area, messages, jumpToEnd);
  const from = useDrawn({ area, shown, found, isFollowing, leaveEnd: leave });

  const fold = session?.summary;
  const chatModel = { providerId: setup.providerId, modelId: setup.modelId };
  const labelOf = (providerId: string, modelId: string) =>
    setup.models.models.find(
      (model) => model.providerId === providerId && model.modelId === modelId,
    )?.modelLabel ?? `${providerId} · ${modelId}`;

  return (
    <>
      <div className="chat-scroll" ref={area}>
        <div className="chat-column" ref={content}>
          {messages.length === 0 && empty}
          {shown.slice(from).map((message) => {
            const steps = activity.get(message.requestId ?? '');
            const plan = plans.get(message.id);
            return (
              <ChatMessage
                key={message.id}
                message={message}
                live={isLive(message)}
                steps={steps?.length ? steps : (message.trace?.steps ?? NO_STEPS)}
                queuedBehind={waitingRequests.has(message.requestId ?? '')}
                asking={permissions.some(({ requestId }) => requestId === message.requestId)}
                isLast={message === messages.at(-1)}
                canRetry={canRetry}
                turnBusy={isBusy}
                canBranch={session !== undefined}
                canAskAgain={!isBusy && repeatable.has(message.id)}
                editing={edit?.id === message.id}
                editDraft={edit?.id === message.id ? edit.text : ''}
                badge={otherModelLabel(message, chatModel, labelOf)}
                worktreePath={setup.cwd}
                cwd={projectPath}
                fold={fold?.coversUntilMessageId === message.id ? foldOf(fold) : undefined}
                archivedPlan={plan?.plan.plan}
                archivedChanges={plan?.changes}
                found={found.id === message.id}
                actions={actions}
              />
            );
          })}
        </div>
      </div>
      {!isFollowing && messages.length > 0 && (
        <div className="chat-jump">
          <Button small icon="arrow-down" onClick={jumpToEnd}>
            {isBusy ? 'Still writing — jump to latest' : 'Jump to latest'}
          </Button>
        </div>
      )}
    </>
  );
}

/** Whoever sends a message wants to see it, also after reading further up. Another window's message moves nothing. */
function useSeenWhenSent(
  area: RefObject<HTMLDivElement | null>,
  messages: readonly ChatMessageRecord[],
  jumpToEnd: () => void,
): void {
  const sentId = messages.findLast(({ role, hidden }) => role === 'user' && !hidden)?.id;
  const seenId = useRef(sentId);
  useEffect(() => {
    if (seenId.current === sentId) return;
    seenId.current = sentId;
    const thread = area.current?.closest('.chat-thread');
    if (document.hasFocus() && thread?.contains(document.activeElement)) jumpToEnd();
  });
}

type Summary = NonNullable<ChatSessionRecord['summary']>;
const folds = new WeakMap<Summary, { readonly count: number; readonly text: string }>();
/** The same object for the same summary, so that its message is not drawn again. */
function foldOf(summary: Summary) {
  const fold = folds.get(summary) ?? { count: summary.foldedCount, text: summary.text };
  folds.set(summary, fold);
  return fold;
}

/** Entries that have not changed stay the same objects. */
function usePlanSummaries(messages: readonly ChatMessageRecord[]) {
  const previous = useRef<ReturnType<typeof completedPlanSummaries>>(undefined);
  const plans = useMemo(() => completedPlanSummaries(messages, previous.current), [messages]);
  useEffect(() => {
    previous.current = plans;
  }, [plans]);
  return plans;
}

/** They stay the same while the chat is shown. */
function useActions(props: MessageListProps): ChatMessageActions {
  const { setEdit } = props;
  const latest = useRef(props);
  useEffect(() => {
    latest.current = props;
  });
  return useMemo(() => {
    const chat = () => latest.current.chat;
    const endEdit = () => {
      setEdit(undefined);
      latest.current.onEditEnd();
    };
    return {
      stop: (requestId) => chat().cancel(requestId),
      openProviders: () => openSettings('providers'),
      chooseModel: () => latest.current.onChooseModel(),
      repairWorktree: () =>
        latest.current.setup.updateSession({ worktreePath: latest.current.projectPath }),
      retry: () => void chat().retryLast(),
      startEdit: (id, text) => setEdit({ id, text }),
      setEditDraft: (text) => setEdit((edit) => edit && { ...edit, text }),
      cancelEdit: endEdit,
      submitEdit(id, text) {
        endEdit();
        if (text.trim()) void chat().reask(id, text.trim());
      },
      reask: (id) => void chat().reask(id),
      undo: (id) => void chat().undoApplied(id),
      branch: (id) => latest.current.sessions.branchSession(latest.current.chatId, id),
      rewind: (id) => void chat().restoreCheckpoint(id),
    };
  }, [setEdit]);
}

interface DrawnOptions {
  area: RefObject<HTMLDivElement | null>;
  shown: readonly ChatMessageRecord[];
  found: MessageListProps['found'];
  /** The end of the thread is in view. */
  isFollowing: boolean;
  leaveEnd: () => void;
}

/**
 * The index of the first message that is drawn. Earlier ones come when the user scrolls near it, and what is on screen
 * stays in its place.
 */
function useDrawn({ area, shown, found: wanted, isFollowing, leaveEnd }: DrawnOptions): number {
  const { id: foundId, text } = wanted;
  const [firstId, setFirstId] = useState<string | undefined>(() => shown.at(-FIRST)?.id);
  const known = shown.findIndex(({ id }) => id === firstId);
  const from = known >= 0 ? known : Math.max(0, shown.length - FIRST);
  // At the end of a chat that was begun here, old messages make room for new ones. Whoever reads further up keeps them.
  const first = shown[from];
  if (!isFollowing && known < 0 && first) setFirstId(first.id);
  const anchor = useRef<{ readonly element: Element; readonly top: number }>(undefined);

  function drawFrom(index: number): void {
    const first = area.current?.querySelector('[data-message-id]');
    if (first) anchor.current = { element: first, top: first.getBoundingClientRect().top };
    setFirstId(shown[Math.max(0, index)]?.id);
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only after earlier messages were drawn
  useLayoutEffect(() => {
    const { element, top } = anchor.current ?? {};
    anchor.current = undefined;
    if (element && top !== undefined && area.current)
      area.current.scrollTop += element.getBoundingClientRect().top - top;
  }, [from]);

  const found = foundId === undefined ? -1 : shown.findIndex(({ id }) => id === foundId);
  useEffect(() => {
    if (found >= 0 && found < from) drawFrom(found - 2);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: it moves only to another match, or when that is drawn
  useEffect(() => {
    const box = area.current;
    const element =
      foundId !== undefined && found >= from
        ? box?.querySelector(`[data-message-id="${CSS.escape(foundId)}"]`)
        : undefined;
    const place = markText(element ?? null, text);
    if (!box || !element) return;
    leaveEnd();
    element.scrollIntoView({ block: 'center' });
    if (!place || element.clientHeight <= box.clientHeight) return;
    // A long message is shown where the text is.
    const middle = box.getBoundingClientRect().top + box.clientHeight / 2;
    box.scrollTop += place.getBoundingClientRect().top - middle;
  }, [foundId, text, found >= from]);

  useEffect(() => {
    const box = area.current;
    if (!box || from === 0) return;
    const look = () => {
      if (box.scrollTop < NEAR_PX) drawFrom(from - PAGE);
    };
    box.addEventListener('scroll', look, { passive: true });
    // The latest messages may be too short to fill the area.
    const frame = requestAnimationFrame(look);
    return () => {
      box.removeEventListener('scroll', look);
      cancelAnimationFrame(frame);
    };
  });
  return from;
}
