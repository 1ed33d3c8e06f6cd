/*
 * Edits instructions as plain text, with a rendered preview. The text belongs to the parent and
 * only the choice of view is kept here, so switching views loses nothing. Two buttons depend on
 * the props: one puts the default back while the text differs from it, the other asks the host for
 * the file of an agent and opens it in the editor.
 */
import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Segmented } from '../../app/controls/Segmented';
import { TextArea } from '../../app/controls/TextArea';
import { Markdown } from '../../app/markdown/Markdown';
import { raiseEvent } from '../../app/windowEvents';
import './InstructionsEditor.css';

interface InstructionsEditorProps {
  value: string;
  onChange: (text: string) => void;
  /** The text of the role, to which the user can go back. */
  defaultValue?: string;
  /** Only for an agent who is hired already. */
  agentId?: string;
  placeholder?: string;
}

/**
 * Does nothing when there is no bridge, the call fails or no file is found. The rejection is
 * caught here because the click handler does not wait for the promise.
 */
async function openInstructionsFile(agentId: string): Promise<void> {
  const found = await bridge.hq?.agentFile?.(agentId).catch(() => null);
  // The event takes a folder and a list of files, so the single file is wrapped in an array.
  if (found) raiseEvent('brenvik:open-in-editor', { path: found.dir, files: [found.file] });
}

export function InstructionsEditor(props: InstructionsEditorProps) {
  // Leaving out defaultValue hides the reset button for good, while an empty string is a default
  // like any other: the button shows as soon as there is text.
  const {
    value,
    onChange,
    defaultValue,
    agentId,
    placeholder = 'How they work: their focus, their bar, what they never do.',
  } = props;
  const [view, setView] = useState<'edit' | 'preview'>('edit');
  return (
    <div className="instructions-editor">
      <div className="instructions-bar">
        <Segmented
          label="Instructions view"
          tabs
          options={[
            { value: 'edit', label: 'Edit' },
            { value: 'preview', label: 'Preview' },
          ]}
          value={view}
          onChange={setView}
        />
        {defaultValue !== undefined && defaultValue !== value && (
          <Button kind="quiet" small icon="undo" onClick={() => onChange(defaultValue)}>
            Reset to default
          </Button>
        )}
        {agentId && (
          <Button kind="quiet" small icon="file" onClick={() => openInstructionsFile(agentId)}>
            Open file
          </Button>
        )}
      </div>
      {view === 'edit' ? (
        <TextArea
          label="Instructions"
          labelHidden
          rows={6}
          spellCheck={false}
          placeholder={placeholder}
          value={value}
          onChange={onChange}
        />
      ) : value.trim() ? (
        <Markdown content={value} className="instructions-preview" />
      ) : (
        <p className="instructions-preview faint">Nothing written yet.</p>
      )}
      <p className="faint instructions-hint">
        Brenvik adds each step's own instructions — what to hand back, and the rules of the process
        — so nothing here can break a step.
      </p>
    </div>
  );
}
