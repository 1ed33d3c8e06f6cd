/*
 * Records a keyboard shortcut on a button. A click starts the recording, and each key press then
 * goes through `record` until a valid shortcut, a removal, Escape or the loss of focus ends it.
 * The shortcut itself belongs to the parent: it goes out through `onChange` and returns as a prop.
 */
import { type KeyboardEvent, useState } from 'react';
import { Button } from '../app/controls/Button';
import { IconButton } from '../app/controls/IconButton';
import { formatShortcut, shortcutFromEvent, validateShortcut } from '../app/shortcuts';

interface ShortcutRecorderProps {
  shortcut: string | undefined;
  /** Null removes it. */
  onChange: (shortcut: string | null) => void;
}

/** A press on the button records the next keys. */
export function ShortcutRecorder({ shortcut, onChange }: ShortcutRecorderProps) {
  const [isRecording, setRecording] = useState(false);
  const [problem, setProblem] = useState<string>();

  function record(event: KeyboardEvent) {
    if (!isRecording) return;
    // Nobody else must act on these keys.
    event.preventDefault();
    event.stopPropagation();
    // `stopPropagation` alone would still let other native listeners on the same node run.
    event.nativeEvent.stopImmediatePropagation();
    // These keys are handled before the shortcut is read, so they cannot be recorded, not even
    // with modifiers. Escape keeps the old shortcut.
    if (event.key === 'Escape') return setRecording(false);
    if (event.key === 'Backspace' || event.key === 'Delete') {
      onChange(null);
      return setRecording(false);
    }
    const pressed = shortcutFromEvent(event.nativeEvent);
    // The keys do not make a shortcut yet, so the recording goes on.
    if (!pressed) return;
    const fault = validateShortcut(pressed);
    // A valid shortcut clears an earlier message. A faulty one shows its message, and the
    // recording continues.
    setProblem(fault);
    if (fault) return;
    onChange(pressed);
    setRecording(false);
  }
  const shown = shortcut && formatShortcut(shortcut);
  const name = shown ? `Dictation shortcut: ${shown}` : 'Set a dictation shortcut';
  return (
    <div className="actions">
      <Button
        aria-label={isRecording ? 'Press the keys for the dictation shortcut' : name}
        onClick={() => {
          setProblem(undefined);
          setRecording(true);
        }}
        onBlur={() => setRecording(false)}
        onKeyDown={record}
      >
        {isRecording ? 'Press keys…' : (shown ?? 'None')}
      </Button>
      {shown && !isRecording && (
        <IconButton
          small
          icon="close"
          label="Remove the dictation shortcut"
          tip="Remove"
          onClick={() => onChange(null)}
        />
      )}
      {problem && <span role="alert">{problem}</span>}
    </div>
  );
}
