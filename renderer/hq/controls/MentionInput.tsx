import type { ProjectGrant, StaffAgent } from '@brenvik/shared-types';
import {
  type ChangeEvent,
  type KeyboardEvent,
  type SyntheticEvent,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react';
import { wrapIndex } from '../../app/controls/arrows';
import { editField } from '../../app/editField';
import { mentionQueryAt, slashCommandQuery } from '../store/typing';
import './MentionInput.css';
import { MentionMenu } from './MentionMenu';
import {
  commandSuggestions,
  type FeaturedPeople,
  type MentionCommand,
  mentionSuggestions,
  type Suggestion,
} from './mentionSuggestions';

type TextControl = HTMLInputElement | HTMLTextAreaElement;

interface MentionInputProps {
  value: string;
  onChange: (value: string) => void;
  onSubmit: () => void;
  /** Who can be mentioned. */
  agents: readonly StaffAgent[];
  projects: readonly ProjectGrant[];
  placeholder?: string;
  ariaLabel: string;
  /** Takes the focus when it becomes true. */
  autoFocus?: boolean;
  commands?: readonly MentionCommand[];
  onCommand?: (name: string) => void;
  /** Enter begins a new line, and Command or Control with Enter submits. */
  multiline?: boolean;
  featured?: FeaturedPeople;
  /** Command or Control with Enter in a field of one line. Answers true when nothing is to be submitted. */
  onCommandEnter?: () => boolean;
}

const NO_COMMANDS: readonly MentionCommand[] = [];
const CARET_KEYS = new Set(['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End']);

/** The field in which the user writes to the company. It completes people and projects after "@", and commands after "/". */
export function MentionInput({
  value,
  onChange,
  onSubmit,
  agents,
  projects,
  placeholder,
  ariaLabel,
  autoFocus,
  commands = NO_COMMANDS,
  onCommand,
  multiline,
  featured,
  onCommandEnter,
}: MentionInputProps) {
  const menuId = useId();
  const field = useRef<TextControl>(null);
  const [hasFocus, setFocus] = useState(false);
  const [mention, setMention] = useState<ReturnType<typeof mentionQueryAt>>(null);
  const [activeIndex, setActive] = useState(0);

  useEffect(() => {
    if (!autoFocus) return;
    const frame = requestAnimationFrame(() => field.current?.focus());
    return () => cancelAnimationFrame(frame);
  }, [autoFocus]);

  const command = commands.length > 0 ? slashCommandQuery(value) : null;
  const suggestions = !hasFocus
    ? []
    : command !== null
      ? commandSuggestions(commands, command)
      : mention
        ? mentionSuggestions(mention.query, agents, projects, featured)
        : [];
  const isOpen = suggestions.length > 0;
  const position = Math.min(activeIndex, suggestions.length - 1);
  const active = suggestions[position];

  function look({ currentTarget }: SyntheticEvent<TextControl>) {
    const next = mentionQueryAt(currentTarget.value, currentTarget.selectionStart ?? 0);
    if (next?.query !== mention?.query) setActive(0);
    setMention(next);
  }
  function change(event: ChangeEvent<TextControl>) {
    look(event);
    if (command !== null) setActive(0);
    onChange(event.currentTarget.value);
  }
  function choose({ kind, insert }: Suggestion) {
    if (kind === 'command') {
      onChange('');
      onCommand?.(insert);
    } else if (mention && field.current) {
      const caret = field.current.selectionStart ?? value.length;
      const before = `${value.slice(0, mention.start)}@${insert} `;
      editField(field.current, { value: before + value.slice(caret), caret: before.length });
      setMention(null);
    }
  }

  /** Answers whether the menu has taken the key. */
  function pressInMenu(event: KeyboardEvent): boolean {
    const { key } = event;
    if (key === 'ArrowDown' || key === 'ArrowUp')
      setActive(wrapIndex(position, key === 'ArrowDown' ? 1 : -1, suggestions.length));
    else if (active && (key === 'Enter' || key === 'Tab')) choose(active);
    else if (key === 'Escape') {
      // It closes only the menu, and nothing around the field.
      event.stopPropagation();
      setMention(null);
      if (command !== null) onChange('');
    } else return false;
    return true;
  }
  function press(event: KeyboardEvent<TextControl>) {
    const { key, shiftKey, altKey, metaKey, ctrlKey, nativeEvent } = event;
    // These keys belong to the input method. In Safari, the last one of a word only has the number 229.
    if (nativeEvent.isComposing || nativeEvent.keyCode === 229) return;
    if (isOpen && pressInMenu(event)) {
      event.preventDefault();
      return;
    }
    if (key !== 'Enter') return;
    const isCommand = metaKey || ctrlKey;
    if (multiline ? !isCommand : shiftKey) return;
    event.preventDefault();
    if (!multiline && isCommand && !altKey && onCommandEnter?.()) return;
    onSubmit();
  }

  const control = {
    className: 'input mention-input',
    dir: 'auto',
    'aria-label': ariaLabel,
    'aria-autocomplete': 'list' as const,
    'aria-haspopup': 'listbox' as const,
    'aria-controls': isOpen ? menuId : undefined,
    'aria-activedescendant': active && `${menuId}-${active.key}`,
    placeholder,
    value,
    onChange: change,
    onClick: look,
    onKeyUp: (event: KeyboardEvent<TextControl>) => {
      if (!isOpen && CARET_KEYS.has(event.key)) look(event);
    },
    onKeyDown: press,
    onFocus: () => setFocus(true),
    onBlur: () => {
      setFocus(false);
      setMention(null);
    },
  };
  const setField = (element: TextControl | null) => {
    field.current = element;
  };
  return (
    <>
      {multiline ? (
        <textarea ref={setField} rows={3} {...control} />
      ) : (
        // A text field with suggestions is a combo box, which can say that its list is open.
        <input ref={setField} type="text" role="combobox" aria-expanded={isOpen} {...control} />
      )}
      {isOpen && (
        <MentionMenu
          id={menuId}
          {...{ suggestions, active }}
          field={field.current}
          onPoint={(suggestion) => setActive(suggestions.indexOf(suggestion))}
          onChoose={choose}
        />
      )}
    </>
  );
}
