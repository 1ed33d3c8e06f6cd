/*
 * Lists the rooms of the floor with their people beneath them, as one flat list of buttons. Rooms
 * and people are merged into a single sequence, and each line is drawn according to which of the
 * two it is. A room line asks the parent to frame that room, while a person line opens the same
 * thing as the person's tag in the picture.
 */
import { Icon } from '../../app/controls/Icon';
import { List } from '../../app/controls/List';
import { Row } from '../../app/controls/Row';
import { MiniAvatar } from '../controls/MiniAvatar';
import { showAgentMenu } from '../screen/contextMenus';
import { openTag } from './FloorTags';
import type { FloorPerson, FloorRoom } from './floorRooms';

interface FloorPeopleListProps {
  rooms: readonly FloorRoom[];
  onFocusRoom: (areaId: string) => void;
}

/**
 * Both share one list, so people's keys start with "person " to keep them apart from room ids.
 */
type Line = FloorRoom | FloorPerson;
/**
 * Tells the two apart by the "people" field, so a person must not get a field of that name.
 */
const isRoom = (line: Line): line is FloorRoom => 'people' in line;

/** The floor for the keyboard and for screen readers. It shows itself while it has the focus. */
export const FloorPeopleList = ({ rooms, onFocusRoom }: FloorPeopleListProps) => (
  <div className="float floor-people">
    <List<Line>
      label="People on the floor"
      items={rooms.flatMap((room) => [room, ...room.people])}
      keyOf={(line) => (isRoom(line) ? line.id : `person ${line.agent.id}`)}
      row={(line) =>
        isRoom(line) ? (
          <Row
            lead={<Icon name={line.icon} />}
            title={line.name}
            end={line.people.length}
            onClick={() => onFocusRoom(line.id)}
          />
        ) : (
          <PersonRow person={line} />
        )
      }
    />
  </div>
);

function PersonRow({ person }: { person: FloorPerson }) {
  // A person without a kind is treated as working, and a click then selects the agent instead of
  // opening a talk.
  const { agent, kind = 'work', state, text } = person;
  return (
    <Row
      depth={1}
      lead={<MiniAvatar agent={agent} size="sm" />}
      title={agent.name}
      second={text}
      end={state}
      onClick={({ currentTarget }) => {
        // A key press has no pointer position, so the lower left corner of the row serves for
        // every kind of click.
        const { left, bottom } = currentTarget.getBoundingClientRect();
        openTag({ kind, id: agent.id }, { x: left, y: bottom });
      }}
      onContextMenu={(event) => {
        event.preventDefault();
        void showAgentMenu(agent);
      }}
    />
  );
}
