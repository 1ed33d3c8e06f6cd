import type { Note, NoteType } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { ask } from '../app/ask';
import { bridge } from '../app/bridge';
import { ArmedButton } from '../app/controls/ArmedButton';
import { Button } from '../app/controls/Button';
import { Select } from '../app/controls/Select';
import { TextField } from '../app/controls/TextField';
import { Markdown } from '../app/markdown/Markdown';
import { isMac } from '../app/shortcuts';
import { EditorHost } from '../files/editor/EditorHost';
import { agentLook, NOTE_KINDS } from './noteKinds';
import { SidePanel } from './SidePanel';
import { KindChip } from './SummaryPanels';

interface NoteInspectorProps {
  projectPath: string;
  slug: string;
  /** It changes with the note, also when an agent writes it. */
  version: string | undefined;
  onClose: () => void;
}

/** One note, to read and to change. */
export function NoteInspector({ projectPath, slug, version, onClose }: NoteInspectorProps) {
  const [note, setNote] = useState<Note | null>();
  const [isEditing, setEditing] = useState(false);
  const [error, setError] = useState<string>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed note is read again
  useEffect(() => {
    const visit = new AbortController();
    const show = (answer: Note | null | undefined) => {
      if (!visit.signal.aborted) setNote(answer ?? null);
    };
    Promise.resolve(bridge.memory?.read?.(projectPath, slug)).then(show, () => show(null));
    return () => visit.abort();
  }, [projectPath, slug, version]);

  if (!note)
    return (
      <SidePanel note="" closeLabel="Close note" onClose={onClose}>
        {note === null && <p className="soft">Note not found.</p>}
      </SidePanel>
    );
  if (isEditing)
    return (
      <NoteEditor
        {...{ projectPath, note }}
        onEnd={(saved) => {
          if (saved) setNote(saved);
          setEditing(false);
        }}
      />
    );

  /** Both take the note out of the vault. */
  async function remove(how: 'archive' | 'delete', text: string) {
    setError(undefined);
    const answer = await ask(bridge.memory?.[how]?.(projectPath, [slug]), text);
    if (answer.success) onClose();
    else setError(answer.error || text);
  }
  const { title, type, sourceAgent, updatedAt, supersededBy, tags } = note.frontmatter;
  const writer = agentLook(sourceAgent);
  return (
    <SidePanel
      title={title}
      note={
        <>
          <KindChip type={type} /> <span style={{ color: writer.color }}>{writer.label}</span>{' '}
          {new Date(updatedAt).toLocaleString(undefined, {
            dateStyle: 'medium',
            timeStyle: 'short',
          })}
        </>
      }
      closeLabel="Close note"
      onClose={onClose}
    >
      {supersededBy && <p className="soft">Superseded by [[{supersededBy}]]</p>}
      <Markdown content={note.body} root={projectPath} />
      {tags.length > 0 && <p className="faint">{tags.map((tag) => `#${tag}`).join('  ')}</p>}
      {error && (
        <p className="memory-error" role="alert">
          {error}
        </p>
      )}
      <div className="actions">
        <Button small onClick={() => setEditing(true)}>
          Edit
        </Button>
        <Button
          small
          onClick={() => void bridge.shell?.revealItem?.(note.filePath).catch(() => undefined)}
        >
          {isMac() ? 'Reveal in Finder' : 'Show in folder'}
        </Button>
        <Button
          small
          title="Move out of the vault; restore it from Cleanup"
          onClick={() => void remove('archive', 'Could not archive')}
        >
          Archive
        </Button>
        <ArmedButton
          small
          title="Move the note file to the trash"
          question="Sure? Move to trash"
          onConfirm={() => void remove('delete', 'Could not delete')}
        >
          Delete
        </ArmedButton>
      </div>
    </SidePanel>
  );
}

interface NoteEditorProps {
  projectPath: string;
  note: Note;
  onEnd: (saved?: Note) => void;
}

function NoteEditor({ projectPath, note, onEnd }: NoteEditorProps) {
  const [title, setTitle] = useState(note.frontmatter.title);
  const [type, setType] = useState<NoteType>(note.frontmatter.type ?? 'insight');
  const [body, setBody] = useState(note.body);
  const [error, setError] = useState<string>();
  /** An agent may write the note while the user does. */
  const [basedOn] = useState(note.body);
  const { slug, frontmatter } = note;

  async function save() {
    const changed = { title: title.trim() || frontmatter.title, type, body };
    const { tags, sourceAgent } = frontmatter;
    const answer = await ask(
      bridge.memory?.write?.(projectPath, { ...changed, slug, tags, sourceAgent, basedOn }),
      'The note could not be saved.',
    );
    if (answer.success)
      onEnd({ ...note, body, frontmatter: { ...frontmatter, title: changed.title, type } });
    else setError(answer.error);
  }
  return (
    <SidePanel note="Editing" closeLabel="Close note" onClose={() => onEnd()}>
      <TextField label="Note title" labelHidden value={title} onChange={setTitle} />
      <Select
        label="Note type"
        labelHidden
        options={NOTE_KINDS.map((kind) => ({ value: kind.type, label: kind.type }))}
        value={type}
        onChange={setType}
      />
      <div className="memory-editor">
        <EditorHost
          path={`${note.filePath}.memory.md`}
          text={note.body}
          label="Note text"
          options={{ wordWrap: 'on', lineNumbers: 'off', minimap: { enabled: false } }}
          onChange={(model) => setBody(model.getValue())}
        />
      </div>
      {error && (
        <p className="memory-error" role="alert">
          {error}
        </p>
      )}
      <div className="actions">
        <Button kind="primary" onClick={() => void save()}>
          Save
        </Button>
        <Button onClick={() => onEnd()}>Cancel</Button>
      </div>
    </SidePanel>
  );
}
