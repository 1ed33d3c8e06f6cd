/*
 * Holds the text box of the composer and decides what keys and pastes do in it. The text comes
 * from the draft store and goes back through onWrite; only the caret and the place where the menu
 * was dismissed are kept here. Text and caret feed useCompletions, and as long as that reports a
 * kind, the menu is offered a key before the box acts on it. A chosen completion and spoken words
 * reach the field through edit, not by writing to the draft directly.
 */
import {
  type ClipboardEvent,
  type KeyboardEvent,
  type Ref,
  type RefObject,
  useId,
  useImperativeHandle,
  useState,
} from 'react';
import { useCompactLayout } from '../../app/compactLayout';
import { editField } from '../../app/editField';
import { useStorePart } from '../../app/store';
import { chatDraft } from '../runtime/chatDrafts';
import type { ChatRuntime } from '../runtime/chatRuntime';
import { repeatableIds } from '../runtime/repeatableTurns';
import { useChatState } from '../runtime/useChatState';
import { CompletionMenu } from './CompletionMenu';
import type { CompletionRow } from './completions';
import { type EditedText, insertSpoken, parseSlashCommand } from './composerText';
import type { ComposerProps } from './props';
import { useCompletions } from './useCompletions';

/** The browser lays out the whole text anew with every key. */
const LONGEST_TYPED = 50_000;

export interface MessageFieldHandle {
  /** With the caret at the end. */
  readonly focus: () => void;
  readonly insertSpoken: (words: string) => void;
}

interface MessageFieldProps {
  chat: ChatRuntime;
  chatId: string;
  cwd: string;
  hasModel: boolean;
  isWaitingForAnswer: boolean;
  describedBy: string | undefined;
  onWrite: (text: string) => void;
  /**
   * With now set, the message is meant to go out alongside the running turn instead of after it.
   */
  onSend: (options: { now: boolean }) => void;
  onPasteImage: (image: File) => void;
  /** For a text that would make the field slow. */
  onPasteLong: (text: string) => void;
  startEdit: ComposerProps['startEdit'];
  field: RefObject<HTMLTextAreaElement | null>;
  handle: Ref<MessageFieldHandle>;
}

/** The text of the message, with a menu for files and commands. */
export function MessageField({
  chat,
  chatId,
  cwd,
  hasModel,
  isWaitingForAnswer,
  describedBy,
  onWrite,
  onSend,
  onPasteImage,
  onPasteLong,
  startEdit,
  field,
  handle,
}: MessageFieldProps) {
  const menuId = useId();
  const text = useStorePart(chatDraft(chatId), (draft) => draft.text);
  const isBusy = useChatState(chat, (state) => state.isBusy);
  const isCompact = useCompactLayout();
  const [caret, setCaret] = useState(text.length);
  const isUsable = hasModel && !isWaitingForAnswer;

  // The menu stays away until the text or the caret changes.
  const [dismissedAt, setDismissedAt] = useState('');
  // Names a place by caret and length instead of keeping the text. Escape at caret 4 of 10
  // characters stores "4 10"; one more typed character makes it "5 11", and the menu may come
  // back. The initial empty string equals no place, since a place contains a space.
  const positionOf = (value: string, at: number) => `${at} ${value.length}`;
  const isDismissed = dismissedAt === positionOf(text, caret);
  const dismiss = () => setDismissedAt(positionOf(text, caret));
  const completions = useCompletions({
    ...{ chatId, cwd, text, caret },
    isEnabled: isUsable && !isBusy && !isDismissed,
    onEdit: edit,
  });
  const { kind, rows, active } = completions;
  const isMenuShown = kind !== undefined;

  function edit(edited: EditedText) {
    if (field.current) editField(field.current, edited);
    setCaret(edited.caret);
  }
  // The text and caret of this render are out of date once the choice is made, so the menu is
  // dismissed at the place after the edit. If the edit goes on, it stays open for the next choice.
  function choose(row: CompletionRow) {
    const edited = completions.choose(row);
    if (!edited.goesOn) setDismissedAt(positionOf(edited.value, edited.caret));
  }
  useImperativeHandle(handle, () => ({
    focus() {
      const { current } = field;
      current?.focus();
      current?.setSelectionRange(current.value.length, current.value.length);
    },
    // Reads value and selection from the element, so the words land where the caret is now. A
    // disabled field drops them, as it may not be changed while an approval is pending or no model
    // is set.
    insertSpoken(words) {
      const { current } = field;
      if (!current || current.disabled) return;
      const range = { start: current.selectionStart, end: current.selectionEnd };
      edit(insertSpoken(current.value, range, words));
    },
  }));

  // Looks only at the last visible message of the user. If that one cannot be repeated, no earlier
  // one is tried, and false leaves the arrow key its usual effect.
  function editLast(): boolean {
    const { messages } = chat.state.snapshot();
    const last = messages.findLast(({ role, hidden }) => role === 'user' && !hidden);
    if (!last || !repeatableIds(messages).has(last.id)) return false;
    startEdit(last.id, last.content);
    return true;
  }
  /** Answers whether the menu has taken the key. */
  function pressInMenu(event: KeyboardEvent): boolean {
    const { key } = event;
    // Undefined when there are no rows; Tab and Enter are then not taken by the menu.
    const row = rows[active];
    if (key === 'ArrowDown' || key === 'ArrowUp') {
      // A held arrow key does not move the choice again, but it still counts as taken, so the
      // caret stays where it is.
      if (!event.repeat) completions.pressArrow(key);
    } else if (key === 'Escape') {
      // It closes only the menu, and nothing around the chat.
      event.stopPropagation();
      // Tab or Enter below takes the active row. Enter on text that already parses as a slash
      // command is left to press, which sends it.
      dismiss();
    } else if (row && (key === 'Tab' || (key === 'Enter' && !parseSlashCommand(text)))) choose(row);
    else return false;
    return true;
  }
  function press(event: KeyboardEvent) {
    const { key, shiftKey, altKey, metaKey, ctrlKey, nativeEvent } = event;
    // These keys belong to the input method. In Safari, the last one of a word only has the number 229.
    if (nativeEvent.isComposing || nativeEvent.keyCode === 229) return;
    // The menu comes first, since arrows and Enter mean something else outside it. Shift+Enter is
    // not handled here and keeps making a new line.
    if (isMenuShown && pressInMenu(event)) event.preventDefault();
    else if (key === 'ArrowUp' && !text && !shiftKey && !altKey && !isBusy) {
      if (editLast()) event.preventDefault();
    } else if (key === 'Enter' && !shiftKey) {
      event.preventDefault();
      // The modifier counts only while a turn runs; in an idle chat, ⌘Enter is an ordinary send.
      onSend({ now: isBusy && (metaKey || ctrlKey) });
    }
  }
  function paste(event: ClipboardEvent) {
    const { clipboardData } = event;
    // Exactly 50,000 characters still go into the field; one more and the text is handed to
    // onPasteLong. An image is attached only if no text came with it, so a copy that carries both
    // is pasted as text. Whatever is not taken over is left to the browser.
    const pasted = clipboardData.getData('text/plain');
    const image = [...clipboardData.files].find(({ type }) => type.startsWith('image/'));
    if (pasted.length > LONGEST_TYPED) onPasteLong(pasted);
    else if (image && !pasted.trim()) onPasteImage(image);
    else return;
    event.preventDefault();
  }

  const invitation = isCompact ? 'Ask anything' : 'Ask anything — @ for files, / for commands';
  const ahead = isCompact ? 'Type ahead…' : 'Type ahead — it goes out when this turn finishes';
  const placeholder = isWaitingForAnswer
    ? 'Approve or reject the pending change first'
    : !hasModel
      ? 'Connect a provider to start'
      : isBusy
        ? ahead
        : invitation;
  return (
    <>
      {isMenuShown && <CompletionMenu id={menuId} {...{ completions, cwd }} onChoose={choose} />}
      <textarea
        ref={field}
        rows={1}
        dir="auto"
        aria-label="Message"
        aria-describedby={describedBy}
        aria-autocomplete="list"
        aria-haspopup="listbox"
        aria-controls={isMenuShown ? menuId : undefined}
        aria-activedescendant={isMenuShown && rows[active] ? `${menuId}-${active}` : undefined}
        enterKeyHint="send"
        disabled={!isUsable}
        placeholder={placeholder}
        value={text}
        onChange={({ target }) => {
          setCaret(target.selectionStart);
          onWrite(target.value);
        }}
        onSelect={({ currentTarget: { selectionStart } }) => {
          // After each key, too: React would render once more only to find nothing new.
          if (selectionStart !== caret) setCaret(selectionStart);
        }}
        onBlur={dismiss}
        onKeyDown={press}
        onPaste={paste}
      />
    </>
  );
}
