import { type DragEvent, useState } from 'react';
import { dispatchAppCommand } from '../../app/commandBus';
import { Button } from '../../app/controls/Button';
import { IconButton } from '../../app/controls/IconButton';
import { useProjectShells } from '../shells/shellsContext';
import { setDragGhost } from '../splits/dragGhost';
import { PANE_MIME } from '../splits/paneLayout';
import { NEW_ITEM_DRAG_ID, TERMINAL_DRAG_MIME } from '../terminal/shellDrags';
import { ShellList } from './ShellList';

/** The shells of the project, with buttons for a new one and for the search. */
export function ShellSidebar() {
  const { shells, actions, questions, finishedUnseen, goTo, createInFront } = useProjectShells();
  const [isTarget, setTarget] = useState(false);

  /** A pane that is dropped here leaves the surface. Its shell runs on. */
  const isPaneDrag = ({ dataTransfer: { types } }: DragEvent) =>
    types.includes(PANE_MIME) && types.includes(TERMINAL_DRAG_MIME);
  const paneDrops = {
    onDragOver(event: DragEvent) {
      if (!isPaneDrag(event)) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'move';
      setTarget(true);
    },
    onDragLeave(event: DragEvent) {
      const to = event.relatedTarget;
      if (!(to instanceof Node && event.currentTarget.contains(to))) setTarget(false);
    },
    onDrop(event: DragEvent) {
      setTarget(false);
      if (!isPaneDrag(event)) return;
      event.preventDefault();
      actions.closePane(event.dataTransfer.getData(TERMINAL_DRAG_MIME));
    },
  };

  return (
    <>
      <div className="sidebar-new">
        <Button
          kind="quiet"
          icon="plus"
          draggable
          onDragStart={(event) => {
            event.dataTransfer.setData(TERMINAL_DRAG_MIME, NEW_ITEM_DRAG_ID);
            event.dataTransfer.effectAllowed = 'copyMove';
            setDragGhost(event, 'New shell');
          }}
          onClick={() => createInFront()}
        >
          New shell
        </Button>
        <IconButton
          icon="search"
          label="Find a shell"
          keys="⌘P"
          onClick={() => dispatchAppCommand('surface.search')}
        />
      </div>
      <div className="sidebar-list" data-drop={isTarget || undefined} {...paneDrops}>
        <ShellList
          {...{ shells, questions, finishedUnseen }}
          actions={{ ...actions, show: goTo, create: createInFront }}
        />
      </div>
    </>
  );
}
