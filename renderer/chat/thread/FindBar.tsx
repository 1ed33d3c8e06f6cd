/*
 * Searches the messages of one chat and draws the bar that steps through the hits. The hook turns
 * the typed text into a trimmed, lower-case form, filters the messages that are not hidden, and
 * keeps an index into the result. The bar gets the hook's whole result and turns keys into moves
 * or closing. Hits are counted by message, so a message with the text in it three times counts
 * once.
 */
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react';
import { wrapIndex } from '../../app/controls/arrows';
import { IconButton } from '../../app/controls/IconButton';
import { SearchField } from '../../app/controls/SearchField';
import type { ChatRuntime } from '../runtime/chatRuntime';
import { useChatState } from '../runtime/useChatState';

/**
 * One shared array, so that the selector and the memo below see the same value while nothing is
 * searched.
 */
const NONE: readonly [] = [];

/** The search in one chat. `onClose` gives the focus back to the message box. */
export function useFind(chat: ChatRuntime, onClose: () => void) {
  const [isOpen, setOpen] = useState(false);
  const [asked, setAsked] = useState(0);
  const [query, setQuery] = useState('');
  const [index, setIndex] = useState(0);
  const wanted = isOpen ? query.trim().toLocaleLowerCase() : '';
  const messages = useChatState(chat, (state) => (wanted ? state.messages : NONE));
  const matches = useMemo(
    () =>
      messages.filter(
        ({ hidden, content }) => !hidden && content.toLocaleLowerCase().includes(wanted),
      ),
    [messages, wanted],
  );
  // The list can shrink while the index stays: index 4 with 3 matches gives 2, shown as "3 of 3".
  // With no matches it is -1, and `currentId` becomes undefined.
  const at = Math.min(index, matches.length - 1);
  return {
    isOpen,
    /** Changes with each request for the search, also while it is open. */
    asked,
    query,
    count: wanted && (matches.length > 0 ? `${at + 1} of ${matches.length}` : 'No matches'),
    currentId: matches[at]?.id,
    open() {
      setOpen(true);
      setAsked((count) => count + 1);
    },
    setQuery(text: string) {
      setQuery(text);
      // A new text starts again from its first match.
      setIndex(0);
    },
    move: (step: number) => setIndex(wrapIndex(index, step, matches.length)),
    close() {
      setOpen(false);
      setQuery('');
      setIndex(0);
      onClose();
    },
  };
}

export function FindBar(find: ReturnType<typeof useFind>) {
  const { asked, query, count, setQuery, move, close } = find;
  const bar = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a second request selects the text again
  useEffect(() => {
    const field = bar.current?.querySelector('input');
    field?.focus();
    field?.select();
  }, [asked]);

  function onKeyDown(event: KeyboardEvent) {
    if (event.key === 'Escape') close();
    else if (event.key === 'Enter') move(event.shiftKey ? -1 : 1);
    else return;
    // Other keys have returned by now and reach the field as usual. The handler runs in the
    // capture phase, so Enter and Escape stop here before the field gets them.
    event.preventDefault();
    event.stopPropagation();
  }
  return (
    <search className="chat-find float" ref={bar} onKeyDownCapture={onKeyDown}>
      <SearchField
        label="Find in this chat"
        placeholder="Find in this chat"
        value={query}
        onChange={setQuery}
      />
      <span className="chat-find-count faint" role="status">
        {count}
      </span>
      <IconButton small icon="close" label="Close find" onClick={close} />
    </search>
  );
}
