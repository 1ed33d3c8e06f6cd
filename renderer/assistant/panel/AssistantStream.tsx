/*
 * Merges messages, tool uses and, on request, workspace events into one list of entries, and draws
 * below it what is live: the streamed answer, the thinking sign, the words heard in a call, the
 * cards and the errors. The streamed answer stands in the same array as the entries under the key
 * from `answerKey`, so the finished message can take over its element. The store is read in small
 * parts, so growing text redraws the answer and not the stream. `useFollow` holds the end in view
 * until the user scrolls away.
 */
import type { AssistantActivity } from '@brenvik/shared-types';
import { useDeferredValue, useEffect, useEffectEvent, useMemo } from 'react';
import { Button } from '../../app/controls/Button';
import { PendingDots } from '../../app/controls/PendingDots';
import { useStorePart } from '../../app/store';
import { useFollow } from '../../app/useFollow';
import { voiceCall } from '../voice/voiceCall';
import { ActionCards } from './ActionCards';
import type { AssistantChat } from './assistantChat';
import { ASSISTANT_SUGGESTIONS, formatSince, terminalTitlesFromStorage } from './assistantWords';
import { describeFeedEvent } from './describeFeedEvent';
import { Answer, EventRow, Question, ToolUse } from './StreamEntries';
import { answerKey, type StreamEntry, streamEntries } from './streamEntries';
import { useAssistantFeed } from './useAssistantFeed';
import { useRedraw } from './useRedraw';

/**
 * Ages are worked out while drawing, so without a redraw from time to time "1m" would stand still.
 */
const AGES_MS = 4000;
/** The first picture shows the end of the conversation, and the rest follows. */
const SHOWN_FIRST = 16;
/**
 * An upper bound for the entries, which keeps a long conversation from filling the page with
 * elements.
 */
const SHOWN = 160;
const NO_TITLES: ReadonlyMap<string, string> = new Map();

interface AssistantStreamProps {
  chat: AssistantChat;
  tools: readonly AssistantActivity[];
  /** Events of the workspace stand between the messages. */
  hasEvents: boolean;
  onAsk: (question: string) => void;
  /** A card with the focus has gone. */
  onFocusLost: () => void;
}

/** The conversation in the order of time, and what waits for the user at its end. */
export function AssistantStream({
  chat,
  tools,
  hasEvents,
  onAsk,
  onFocusLost,
}: AssistantStreamProps) {
  const { copy } = chat;
  const messages = useStorePart(copy, (now) => now.messages);
  const leftOut = useStorePart(copy, (now) => now.leftOut);
  // Thinking and answering exclude each other: the first piece of text ends the one and begins the
  // other. Both are booleans, so later pieces leave them unchanged.
  const isThinking = useStorePart(copy, (now) => now.running && !now.partial);
  const isAnswering = useStorePart(copy, (now) => now.partial !== '');
  const heard = useStorePart(voiceCall, ({ voice }) => voice.transcript);
  // The feed is held even while events are hidden, so they are there at once when asked for.
  const feed = useAssistantFeed();
  // The first render gets 16, and React then renders again in the background with 160.
  const most = useDeferredValue(SHOWN, SHOWN_FIRST);
  // Hidden events become undefined, so a new one does not build the list again. The empty list is
  // made inside the callback, because a new array among the dependencies would defeat the memo.
  const events = hasEvents ? feed : undefined;
  const entries = useMemo(
    () => streamEntries({ messages, leftOut }, tools, events ?? [], most),
    [messages, leftOut, tools, events, most],
  );
  const titles = useMemo(() => (events ? terminalTitlesFromStorage(events) : NO_TITLES), [events]);
  useRedraw(AGES_MS, hasEvents);

  const { area, content, isFollowing, jumpToEnd } = useFollow(false);
  // The time of the latest question stands for the question itself: it changes when one is asked
  // and not when an answer comes.
  const askedAt = messages.findLast(({ role }) => role === 'user')?.at;
  const showEnd = useEffectEvent(jumpToEnd);
  // biome-ignore lint/correctness/useExhaustiveDependencies: who asks something wants to see the answer
  useEffect(() => {
    // The same conversation can be open in several windows. A question asked in one must not move
    // the stream in another that the user has scrolled.
    if (document.hasFocus()) showEnd();
  }, [askedAt]);

  // One moment for the whole drawing, so that the ages of the rows agree with each other.
  const now = Date.now();
  function entryOf(entry: StreamEntry) {
    switch (entry.kind) {
      case 'message': {
        // A finished answer gets its own text, which also keeps it from redrawing with the
        // streamed one.
        const { role, content: text } = entry.message;
        if (role === 'user') return <Question key={entry.key} text={text} />;
        return <Answer key={entry.key} {...{ text, copy }} />;
      }
      case 'tool':
        return <ToolUse key={entry.key} tool={entry.tool.tool} detail={entry.tool.detail} />;
      case 'event': {
        const row = describeFeedEvent(entry.event, titles);
        return <EventRow key={entry.key} {...row} age={formatSince(entry.at, now)} />;
      }
    }
  }
  // Events and tool uses count as entries too, so showing events in a new conversation replaces
  // the introduction.
  const isEmpty = entries.length === 0 && !isAnswering;
  return (
    <div className="assistant-stream">
      <div
        className="assistant-scroll"
        ref={area}
        data-following={isFollowing || undefined}
        role="log"
        aria-label="Conversation"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
        tabIndex={0}
      >
        <div className="assistant-entries" ref={content}>
          {isEmpty && <Introduction onAsk={onAsk} />}
          {[
            ...entries.map(entryOf),
            isAnswering && <Answer key={answerKey({ messages, leftOut })} copy={copy} />,
          ]}
          {isThinking && <PendingDots label="Thinking" />}
          {heard && <Question text={heard} heard />}
          <ActionCards {...{ chat, onFocusLost }} />
          <Problems copy={copy} />
        </div>
      </div>
      {!isFollowing && !isEmpty && (
        <div className="assistant-jump">
          <Button small icon="arrow-down" onClick={jumpToEnd}>
            Jump to latest
          </Button>
        </div>
      )}
    </div>
  );
}

/**
 * A suggestion is sent word for word and serves as its own key, so no two may be the same.
 */
function Introduction({ onAsk }: { onAsk: (question: string) => void }) {
  return (
    <div className="assistant-intro">
      <p>
        Talk to me. I can see your projects, terminals and what each one is running — and I can work
        the editor for you.
      </p>
      {ASSISTANT_SUGGESTIONS.map((question) => (
        <Button key={question} onClick={() => onAsk(question)}>
          {question}
        </Button>
      ))}
    </div>
  );
}

/** A question and a call fail for reasons of their own. */
function Problems({ copy }: { copy: AssistantChat['copy'] }) {
  const error = useStorePart(copy, (now) => now.error);
  // A fault of the microphone goes before one of the call, and an empty text lets the other
  // through.
  const callError = useStorePart(voiceCall, ({ micError, voice }) => micError || voice.error);
  return (
    <>
      <Problem text={error} />
      <Problem text={callError} />
    </>
  );
}
/**
 * An empty or missing text draws nothing, so no empty alert is announced.
 */
const Problem = ({ text }: { text: string | undefined }) =>
  text && (
    <p role="alert" className="tone" data-tone="danger">
      {text}
    </p>
  );
