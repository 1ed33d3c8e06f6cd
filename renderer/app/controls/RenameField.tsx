import { useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import './RenameField.css';

interface RenameFieldProps {
  label: string;
  value: string;
  /** Enter, or a click elsewhere. */
  onSave: (text: string) => void;
  /** After either; Escape saves nothing. */
  onEnd: () => void;
}

/** A double click has sent the focus elsewhere with its first click; it may arrive there only now. */
const LATE_FOCUS_MS = 200;

/** Stands in place of a title while a person changes it. */
export function RenameField({ label, value, onSave, onEnd }: RenameFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  const openedAt = useRef(0);
  const isDone = useRef(false);
  useEffect(() => {
    openedAt.current = performance.now();
    field.current?.focus();
    field.current?.select();
  }, []);

  function finish(isSaved: boolean) {
    // Leaving the page takes the focus too, and would save a second time.
    if (isDone.current) return;
    isDone.current = true;
    if (isSaved) onSave(field.current?.value ?? value);
    onEnd();
  }
  function leave() {
    if (performance.now() - openedAt.current > LATE_FOCUS_MS) finish(true);
    else setTimeout(() => field.current?.focus());
  }
  /** The keyboard goes on where it was: on the row, or in the pane's terminal. */
  function finishByKey(isSaved: boolean) {
    const place = field.current?.closest('.row, .split-pane');
    // The title stands there again before the next key comes.
    flushSync(() => finish(isSaved));
    const inside = place?.querySelector<HTMLElement>('button.row-title, .xterm-helper-textarea');
    (inside ?? (place as HTMLElement | null))?.focus();
  }
  return (
    <input
      ref={field}
      className="rename-field"
      aria-label={label}
      defaultValue={value}
      maxLength={500}
      spellCheck={false}
      onBlur={leave}
      onClick={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation();
        if (event.nativeEvent.isComposing) return;
        if (event.key !== 'Enter' && event.key !== 'Escape') return;
        // What gets the focus now would otherwise take the same Enter as a click, or as typed text.
        event.preventDefault();
        finishByKey(event.key === 'Enter');
      }}
    />
  );
}
