/*
 * Builds two side panels from a project's memory, one for a single kind of note and one for the
 * whole project. Both work out their counts and order from the memory prop on each render and keep
 * no state of their own. A click on a note row leaves through onSelect as a selection, and closing
 * leaves through onClose.
 */
import type { NoteType } from '@brenvik/shared-types';
import { Dot } from '../app/controls/Dot';
import { List } from '../app/controls/List';
import { Row } from '../app/controls/Row';
import { counted } from '../app/format';
import { agentLook, kindOf, NOTE_KINDS } from './noteKinds';
import { agentsOf, byAge, type ProjectMemory, type Selection } from './projectMemory';
import { SidePanel } from './SidePanel';

interface PanelProps {
  memory: ProjectMemory;
  onClose: () => void;
}

/**
 * Takes any string: a type that is not among the known kinds still shows its raw name, with no
 * colour handed to the dot.
 */
export const KindChip = ({ type }: { type: string }) => (
  <span className="memory-kind">
    <Dot color={kindOf(type)?.color} />
    {type}
  </span>
);

interface KindPanelProps extends PanelProps {
  type: NoteType;
  onSelect: (selection: Selection) => void;
}

/** All notes of one kind. */
export function KindPanel({ type, memory, onSelect, onClose }: KindPanelProps) {
  // Newest first. The filter makes a new array and byAge sorts a copy, so the shared memory is not
  // reordered.
  const notes = byAge(memory.notes.filter((note) => note.type === type));
  return (
    <SidePanel
      title={kindOf(type)?.label}
      note={
        <>
          <KindChip type={type} /> {counted(notes.length, 'note')}
        </>
      }
      closeLabel="Close"
      onClose={onClose}
    >
      {notes.length === 0 && <p className="soft">Nothing here yet.</p>}
      <List
        className="memory-notes"
        label={kindOf(type)?.label ?? type}
        items={notes}
        keyOf={({ slug }) => slug}
        row={({ slug, title, sourceAgent, updatedAt, supersededBy }) => (
          <Row
            lead={<Dot color={agentLook(sourceAgent).color} />}
            title={
              <>
                {title}
                {supersededBy && <s className="faint"> superseded</s>}
              </>
            }
            tip={title}
            end={new Date(updatedAt).toLocaleDateString()}
            onClick={() => onSelect({ kind: 'note', slug })}
          />
        )}
      />
    </SidePanel>
  );
}

/** What the project knows, and who knows it. */
export function ProjectPanel({ memory, name, onClose }: PanelProps & { name: string }) {
  const { notes } = memory;
  // The agents come from both the authors in the graph and the activity, but knownBy is filled
  // from the activity alone.
  const { agents, knownBy } = agentsOf(memory);
  // Undefined when there are no notes, which hides the "Last learned" part below.
  const [latest] = byAge(notes);
  return (
    <SidePanel
      title={name}
      note={counted(notes.length, 'note')}
      closeLabel="Close"
      onClose={onClose}
    >
      {NOTE_KINDS.map(({ type }) => {
        const count = notes.filter((note) => note.type === type).length;
        // The comparison matters: React prints a bare 0 but renders nothing for false, so kinds
        // without notes leave no trace.
        return count > 0 && <Row key={type} title={<KindChip type={type} />} end={count} />;
      })}
      {agents.length > 0 && <h3 className="label">Agents</h3>}
      {agents.map((agent) => (
        <Row
          key={agent}
          lead={<Dot color={agentLook(agent).color} />}
          title={agentLook(agent).label}
          end={`knows ${knownBy.get(agent)?.size ?? 0}`}
        />
      ))}
      {latest && (
        <>
          <h3 className="label">Last learned</h3>
          <p>{latest.title}</p>
          <p className="faint">{new Date(latest.updatedAt).toLocaleString()}</p>
        </>
      )}
    </SidePanel>
  );
}
