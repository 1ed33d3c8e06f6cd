/*
 * Shows rows in their three settings, a tree, a chat list and a very long list, followed by the
 * small parts that sit in rows, such as chips, badges, avatars and dots. Rows holds the open file,
 * whether the folder is closed and the chosen station. The tree's nodes are worked out anew from
 * those values on each render, and clicks in the tree or the list come back through the handlers.
 * The chat rows are fixed examples with empty handlers.
 */
import { useState } from 'react';
import { Avatar } from '../controls/Avatar';
import { Badge } from '../controls/Badge';
import { Chip } from '../controls/Chip';
import { ContextMenu } from '../controls/ContextMenu';
import { Counts } from '../controls/Counts';
import { Dot, Lamp } from '../controls/Dot';
import { FileIcon } from '../controls/FileIcon';
import { Group } from '../controls/Group';
import { Icon } from '../controls/Icon';
import { IconButton } from '../controls/IconButton';
import { Keys } from '../controls/Keys';
import { Letter } from '../controls/Letter';
import { List } from '../controls/List';
import { Row } from '../controls/Row';
import { Spinner } from '../controls/Spinner';
import { Tree, type TreeNode } from '../controls/Tree';
import { Section, Show } from './Section';

/**
 * A flat list in display order: depth alone tells the nesting, so children must directly follow
 * their folder. The ids are full paths and tell apart what the short names might not. An entry
 * with expanded is a folder, open or closed; an entry without it is a file.
 */
const NODES: TreeNode[] = [
  { id: 'src', name: 'src', depth: 0, expanded: true },
  { id: 'src/charts', name: 'charts', depth: 1, expanded: false },
  { id: 'src/stations.ts', name: 'stations.ts', depth: 1 },
  { id: 'src/tides.ts', name: 'tides.ts', depth: 1 },
  { id: 'package.json', name: 'package.json', depth: 0 },
];
/**
 * 5,000 names, station-0.json to station-4999.json, made once when the module loads. They must
 * stay distinct, because the list uses the name itself as its key.
 */
const MANY = Array.from({ length: 5000 }, (_none, place) => `station-${place}.json`);

export function Rows() {
  // Holds a node id, the full path, and not the short name. Since onOpen stores whatever node it
  // is given, a folder's id can land here as well.
  const [file, setFile] = useState('src/tides.ts');
  // Concerns 'src' alone. The toggle handler ignores other ids, so 'src/charts' stays collapsed
  // whatever is pressed.
  const [closed, setClosed] = useState(false);
  // Compared by name in two places: the list gets it as selected, and the matching row is marked
  // current. The start value has to be one of the names in MANY.
  const [station, setStation] = useState('station-3.json');
  // Closing 'src' keeps only depth 0, which takes the five nodes down to 'src' and 'package.json'.
  // That shortcut holds because 'src' is the only top folder; a second one would lose its children
  // too. The changed node is a spread copy, so NODES itself stays as it was written.
  const nodes = NODES.filter((node) => !closed || node.depth === 0).map((node) =>
    node.id === 'src' ? { ...node, expanded: !closed } : node,
  );
  return (
    <Section title="Rows">
      <Show about="Tree, chats, and a list of 5,000 rows. Tools appear under the pointer or the focus.">
        <div className="gallery-frame">
          <ContextMenu
            items={(target) => {
              // The menu wraps the whole tree, so the target may be an icon or a text inside a
              // row; closest climbs from there to the row itself, and gives null when there is
              // none.
              const name = target.closest('[role="treeitem"]')?.textContent;
              // Outside a row there is no name, and the list of entries is empty.
              return name ? [{ label: `Open ${name}`, icon: 'external' }] : [];
            }}
          >
            <div>
              <Tree
                label="Files"
                nodes={nodes}
                selected={file}
                onOpen={(node) => setFile(node.id)}
                onToggle={(node) => node.id === 'src' && setClosed(!closed)}
                row={(node) => ({
                  lead: <FileIcon name={node.name} />,
                  end: node.id === 'src/tides.ts' && <Letter label="modified">M</Letter>,
                  dropping: node.id === 'src/charts',
                })}
              />
            </div>
          </ContextMenu>
        </div>
        <nav className="gallery-frame" aria-label="Chats">
          <Group title="Today" end={2} />
          <Row
            title="Offline reading for the tide chart"
            current
            onClick={() => {}}
            tools={<IconButton icon="archive" label="Archive" small />}
            end={<Spinner label="Working on a reply" />}
          />
          <Row
            title="Rename stations to harbours everywhere"
            className="hover"
            onClick={() => {}}
            tools={<IconButton icon="archive" label="Archive this chat" small />}
          />
          <Row title="Release notes 2.4" end="3h" className="focus" onClick={() => {}} />
          <Row title="Draft" disabled onClick={() => {}} />
          <Row
            lead={<Avatar name="Maya" hue={205} />}
            title="Which size should the widget have?"
            second="Maya · Asks you · tidebook"
            end={<Lamp label="Waiting for you" />}
            onClick={() => {}}
          />
        </nav>
        <div className="gallery-frame">
          <List
            label="Stations"
            items={MANY}
            keyOf={(name) => name}
            selected={station}
            row={(name) => (
              <Row
                lead={<FileIcon name={name} />}
                title={name}
                note="data"
                end={<Counts added={9} removed={3} />}
                current={name === station}
                onClick={() => setStation(name)}
              />
            )}
          />
        </div>
      </Show>
      <Show about="Chip, badge, keys">
        <Chip>read only</Chip>
        <Chip tone="success" icon="check">
          Tests
        </Chip>
        <Chip tone="danger" icon="close">
          QA
        </Chip>
        <Chip tone="warn">Sent back</Chip>
        <Chip tone="info">Building</Chip>
        <Chip pressed onClick={() => {}}>
          All
        </Chip>
        <Badge count={4} />
        <Badge count={2} waiting />
        <Keys>⇧⌘P</Keys>
        <Keys>esc</Keys>
      </Show>
      <Show about="Avatar, dot, lamp">
        <Avatar name="Maya" hue={205} alone />
        <Avatar name="Deniz" hue={35} alone />
        <Avatar name="Arda Kaya" hue={150} large alone />
        <Avatar name="Robin" alone />
        <Dot label="Idle" />
        <Dot tone="success" live label="Working" />
        <Dot tone="danger" label="Stopped" />
        <Lamp label="Waiting for you" />
        <Icon name="pin" label="Pinned" />
      </Show>
    </Section>
  );
}
