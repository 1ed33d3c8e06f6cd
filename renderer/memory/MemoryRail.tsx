/*
 * Lists the notes of a project under a heading for each kind that has some. Headings and notes are
 * flattened into a single array, as the list takes one run of items, and the presence of a heading
 * field tells them apart. A click stores the selection in the shared project memory, from where it
 * comes back here as the marked row.
 */
import type { NoteSummary } from '@brenvik/shared-types';
import { Dot } from '../app/controls/Dot';
import { Empty } from '../app/controls/Empty';
import { Group } from '../app/controls/Group';
import { List } from '../app/controls/List';
import { Row } from '../app/controls/Row';
import type { SurfaceProps } from '../app/features/feature';
import { agentLook, NOTE_KINDS } from './noteKinds';
import { byAge, memoryOf, useProjectMemory } from './projectMemory';

/**
 * Only headings have the heading field, and every check below rests on that.
 */
type Item = { readonly heading: string; readonly count: number } | NoteSummary;

/** The notes of the project by kind, the latest first. */
export function MemoryRail({ projectPath }: SurfaceProps) {
  const { notes, selection } = useProjectMemory(projectPath);
  const { select } = memoryOf(projectPath);
  if (notes.length === 0) return <Empty>No notes yet.</Empty>;
  // The order of the kinds is that of NOTE_KINDS. Two notes of one kind give three items: the
  // heading with count 2, then both notes. A kind without notes gives no heading, and a note whose
  // type is not among the kinds does not appear.
  const items = NOTE_KINDS.flatMap(({ type, label }): Item[] => {
    const group = byAge(notes.filter((note) => note.type === type));
    return group.length > 0 ? [{ heading: label, count: group.length }, ...group] : [];
  });
  return (
    <div className="sidebar-list">
      <List
        className="memory-rail"
        label="Notes"
        items={items}
        keyOf={(item) => ('heading' in item ? `- ${item.heading}` : item.slug)}
        isHeading={(item) => 'heading' in item}
        selected={selection?.kind === 'note' ? selection.slug : undefined}
        row={(item) =>
          'heading' in item ? (
            <Group title={item.heading} end={item.count} />
          ) : (
            <Row
              lead={<Dot color={agentLook(item.sourceAgent).color} />}
              title={item.supersededBy ? <s className="faint">{item.title}</s> : item.title}
              tip={item.title}
              current={selection?.kind === 'note' && selection.slug === item.slug}
              onClick={() => select({ kind: 'note', slug: item.slug })}
            />
          )
        }
      />
    </div>
  );
}
