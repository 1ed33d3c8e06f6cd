import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { Button } from '../../app/controls/Button';
import { isFocusLost } from '../../app/isFocusLost';

interface InlineQuestionProps {
  label: string;
  action: string;
  busy: string | false;
  onConfirm: () => void;
  onCancel: () => void;
  children: ReactNode;
}

/** Asks in the place of what would be lost. The safe answer has the focus. */
export function InlineQuestion(props: InlineQuestionProps) {
  const question = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const shown = question.current;
    return () => {
      if (shown?.contains(document.activeElement)) focusSuccessor(shown);
    };
  }, []);
  return (
    <div
      ref={question}
      className="inline-question"
      role="alertdialog"
      aria-label={props.label}
      onKeyDown={(event) => {
        if (event.key === 'Escape') {
          // The view around it stays.
          event.preventDefault();
          props.onCancel();
        }
        // The arrows of the list around it, too, are for its rows.
        event.stopPropagation();
      }}
    >
      <p>{props.children}</p>
      <div className="actions">
        <Button small autoFocus onClick={props.onCancel}>
          Cancel
        </Button>
        <Button small kind="danger" busy={props.busy} onClick={props.onConfirm}>
          {props.action}
        </Button>
      </div>
    </div>
  );
}

/** The button that asked stood in the question's place, and is made anew when the question goes. */
function focusSuccessor(question: Element): void {
  const around = question.parentElement;
  const place = [...(around?.children ?? [])].indexOf(question);
  queueMicrotask(() => {
    if (!isFocusLost()) return;
    const buttons = 'button:not(:disabled, [tabindex="-1"])';
    const successor = around?.children[place];
    const button = successor?.matches(buttons) ? successor : successor?.querySelector(buttons);
    const next = button ?? around?.querySelector(buttons);
    if (next instanceof HTMLElement) next.focus();
  });
}
