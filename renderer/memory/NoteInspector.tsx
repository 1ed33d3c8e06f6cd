/*
 * Shows one note beside the graph and lets the user change, archive or delete it. The note is read
 * from the bridge again whenever the memory's revision moves on, also while it is being edited, so
 * the editor knows both the note as the draft began and the note as it is now. Saving merges the
 * two: fields the user left alone keep the newest value. Drafts live in a map outside the
 * component, so closing the panel loses nothing; only a successful save or Cancel removes one.
 */
import type { Note, NoteType } from '@brenvik/shared-types';
import { noteFinder } from '@brenvik/shared-types/note-links';
import { useEffect, useMemo, useState } from 'react';
import { ask } from '../app/ask';
import { bridge } from '../app/bridge';
import { ArmedButton } from '../app/controls/ArmedButton';
import { Button } from '../app/controls/Button';
import { Select } from '../app/controls/Select';
import { TextField } from '../app/controls/TextField';
import { Markdown } from '../app/markdown/Markdown';
import { isMac } from '../app/shortcuts';
import { EditorHost } from '../files/editor/EditorHost';
import type { EditorOptions } from '../files/editor/editorOptions';
import { linkedNote, linkNotes } from './linkNotes';
import { agentLook, NOTE_KINDS } from './noteKinds';
import { memoryOf, type ProjectMemory } from './projectMemory';
import { SidePanel } from './SidePanel';
import { KindChip } from './SummaryPanels';

/** A note is prose in a narrow column. */
const EDITOR_LOOK: EditorOptions = {
  wordWrap: 'on',
  lineNumbers: 'off',
  minimap: { enabled: false },
  fontSize: 13,
  padding: { top: 14, bottom: 14 },
  folding: false,
  glyphMargin: false,
  lineDecorationsWidth: 8,
  occurrencesHighlight: 'off',
  selectionHighlight: false,
  matchBrackets: 'never',
  guides: { indentation: false },
  hideCursorInOverviewRuler: true,
  scrollbar: { verticalScrollbarSize: 6, horizontalScrollbarSize: 6, useShadows: false },
  // Tab leads on to "Save".
  tabFocusMode: true,
};

interface NoteInspectorProps {
  projectPath: string;
  slug: string;
  memory: ProjectMemory;
  onClose: () => void;
}

/** What the user is changing, and the note as it was then. An agent may write it meanwhile. */
interface Draft {
  /**
   * The note at the moment Edit was pressed. It is never updated, as it is what the user's changes
   * are measured against.
   */
  readonly basis: Note;
  readonly title: string;
  readonly type: NoteType;
  readonly body: string;
}
const draftOf = (basis: Note): Draft => {
  const { title, type } = basis.frontmatter;
  return { basis, title, type, body: basis.body };
};
/** What was typed outlives a look at another note or another screen. */
const drafts = new Map<string, Draft>();

/** One note, to read and to change. */
export function NoteInspector({ projectPath, slug, memory, onClose }: NoteInspectorProps) {
  // Undefined while the first read is under way, null when there is no such note. Only null brings
  // up "Note not found."
  const [note, setNote] = useState<Note | null>();
  // Counts saves for no other reason than to make the effect read again.
  const [saves, setSaves] = useState(0);
  const [error, setError] = useState<string>();
  // Slugs may repeat across projects, so the path is part of the key.
  const key = `${projectPath}\n${slug}`;
  // Looked up once per mount. That is enough because the parent gives the inspector a React key of
  // path and slug, so another note means a new mount.
  const [draft, setDraft] = useState(() => drafts.get(key));
  const { notes, revision } = memory;
  const find = useMemo(() => noteFinder(notes), [notes]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed note is read again
  useEffect(() => {
    const visit = new AbortController();
    const show = (answer: Note | null | undefined) => {
      // An answer for an earlier read or a closed panel is dropped. The note already shown stays
      // until the new one is there.
      if (!visit.signal.aborted) setNote(answer ?? null);
    };
    // A failed read and a bridge without read both end as null, the same as a missing note.
    Promise.resolve(bridge.memory?.read?.(projectPath, slug)).then(show, () => show(null));
    return () => visit.abort();
  }, [projectPath, slug, revision, saves]);

  // A draft takes precedence over everything below, even when the note has not been read yet or no
  // longer exists.
  if (draft)
    return (
      <NoteEditor
        {...{ projectPath, draft, onClose }}
        latest={note}
        onChange={(next) => {
          // The map is what survives, the state is what renders, so both have to be set. Edit sets
          // only the state: a draft without a change is forgotten when the panel closes.
          drafts.set(key, next);
          setDraft(next);
        }}
        onEnd={(saved) => {
          // First out of the map, or the finished draft would open again at the next look.
          drafts.delete(key);
          setDraft(undefined);
          if (!saved) return;
          // Shows the saved text at once and not the old one for the length of a read.
          setNote(saved);
          // Others may have added to it.
          setSaves(saves + 1);
        }}
      />
    );
  if (!note)
    return (
      <SidePanel note="" closeLabel="Close note" onClose={onClose}>
        {note === null && <p className="soft">Note not found.</p>}
      </SidePanel>
    );

  // Only changes the selection. The parent then mounts an inspector for the other note.
  const open = (to: string) => memoryOf(projectPath).select({ kind: 'note', slug: to });
  /** Both take the note out of the vault. */
  async function remove(how: 'archive' | 'delete', text: string) {
    setError(undefined);
    // The bridge has a method under each of the two names, and both take a list of slugs.
    const answer = await ask(bridge.memory?.[how]?.(projectPath, [slug]), text);
    // Closing clears the selection, so the panel doesn't stay on a note that has left the vault.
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
      {supersededBy && (
        <p className="soft">
          Superseded by{' '}
          <button type="button" className="memory-link" onClick={() => open(supersededBy)}>
            [[{supersededBy}]]
          </button>
        </p>
      )}
      <Markdown
        content={linkNotes(note.body, find)}
        root={projectPath}
        onAnchor={(anchor) => {
          // Undefined for an anchor that does not stand for a note, and such a click does nothing
          // here.
          const linked = linkedNote(anchor);
          if (linked !== undefined) open(linked);
        }}
      />
      {tags.length > 0 && <p className="faint">{tags.map((tag) => `#${tag}`).join('  ')}</p>}
      {error && (
        <p className="memory-error" role="alert">
          {error}
        </p>
      )}
      <div className="actions">
        <Button small onClick={() => setDraft(draftOf(note))}>
          Edit
        </Button>
        {bridge.shell?.revealItem && (
          <Button
            small
            onClick={() => void bridge.shell.revealItem(note.filePath).catch(() => undefined)}
          >
            {isMac() ? 'Reveal in Finder' : 'Show in folder'}
          </Button>
        )}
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
  draft: Draft;
  /** The note as it is now, or null when it is gone. */
  latest: Note | null | undefined;
  /**
   * Gets the whole draft for each change, not just the changed field.
   */
  onChange: (draft: Draft) => void;
  /**
   * With a note after a save, without one after Cancel. Closing the panel calls neither, so the
   * draft remains.
   */
  onEnd: (saved?: Note) => void;
  onClose: () => void;
}

function NoteEditor({ projectPath, draft, latest, onChange, onEnd, onClose }: NoteEditorProps) {
  const [error, setError] = useState<string>();
  const [isSaving, setSaving] = useState(false);
  const { basis, title, type, body } = draft;

  async function save() {
    // The newest state is the base for what the user did not touch. When the note is gone or not
    // yet read, the note the draft began with stands in.
    const { slug, frontmatter } = latest ?? basis;
    const { tags, sourceAgent } = frontmatter;
    // What the user has left alone stays as others have written it.
    const isRenamed = title.trim() !== '' && title !== basis.frontmatter.title;
    // Say the user changes only the type while an agent renames "A" to "B". The title still equals
    // the basis, so "B" is saved, together with the user's type.
    const changed = {
      title: isRenamed ? title.trim() : frontmatter.title,
      type: type === basis.frontmatter.type ? frontmatter.type : type,
    };
    setError(undefined);
    setSaving(true);
    // The body is sent whole, along with the body it was based on, so the receiver can tell what
    // the user changed from what others wrote.
    const note = { ...changed, slug, tags, sourceAgent, body, basedOn: basis.body };
    const answer = await ask(
      bridge.memory?.write?.(projectPath, note),
      'The note could not be saved.',
    );
    setSaving(false);
    // Built here from what was sent, as the result brings no note back. On failure the draft stays
    // open with the message under it.
    if (answer.success) onEnd({ ...basis, body, frontmatter: { ...frontmatter, ...changed } });
    else setError(answer.error);
  }
  return (
    <SidePanel note="Editing" closeLabel="Close note" onClose={onClose}>
      {latest === null && (
        <p className="soft">This note is no longer there. Save it to bring it back.</p>
      )}
      <TextField
        label="Note title"
        labelHidden
        // The button that had the focus is gone.
        autoFocus
        value={title}
        onChange={(text) => onChange({ ...draft, title: text })}
      />
      <Select
        label="Note type"
        labelHidden
        options={NOTE_KINDS.map((kind) => ({ value: kind.type, label: kind.type }))}
        value={type}
        onChange={(kind) => onChange({ ...draft, type: kind })}
      />
      <div className="memory-editor">
        <EditorHost
          path={`${basis.filePath}.memory.md`}
          text={body}
          label="Note text"
          options={EDITOR_LOOK}
          onChange={(model) => onChange({ ...draft, body: model.getValue() })}
        />
      </div>
      {error && (
        <p className="memory-error" role="alert">
          {error}
        </p>
      )}
      <div className="actions">
        <Button kind="primary" busy={isSaving && 'Saving…'} onClick={() => void save()}>
          Save
        </Button>
        <Button onClick={() => onEnd()}>Cancel</Button>
      </div>
    </SidePanel>
  );
}
