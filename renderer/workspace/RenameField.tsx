import { useEffect, useRef } from 'react';
import './RenameField.css';

interface RenameFieldProps {
  label: string;
  value: string;
  /** Enter, or a click elsewhere. */
  onSave: (text: string) => void;
  /** After either; Escape saves nothing. */
  onEnd: () => void;
}

/** Stands in place of a title while a person changes it. */
export function RenameField({ label, value, onSave, onEnd }: RenameFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  const isDone = useRef(false);
  useEffect(() => {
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
  return (
    <input
      ref={field}
      className="rename-field"
      aria-label={label}
      defaultValue={value}
      maxLength={500}
      spellCheck={false}
      onBlur={() => finish(true)}
      onClick={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation();
        if (event.nativeEvent.isComposing) return;
        if (event.key === 'Enter' || event.key === 'Escape') finish(event.key === 'Enter');
      }}
    />
  );
}
