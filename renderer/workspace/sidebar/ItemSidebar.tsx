import { type DragEvent, type ReactNode, useState } from 'react';
import { dispatchAppCommand } from '../../app/commandBus';
import { Button } from '../../app/controls/Button';
import { IconButton } from '../../app/controls/IconButton';
import { setDragGhost } from '../splits/dragGhost';
import { PANE_MIME } from '../splits/paneLayout';
import { NEW_ITEM_DRAG_ID } from '../terminal/shellDrags';

interface ItemSidebarProps {
  /** "New shell" */
  newLabel: string;
  /** "Find a shell" */
  searchLabel: string;
  /** The data type of drags of these items. */
  dragType: string;
  onNew: () => void;
  /** A pane was dropped on the list. It leaves the surface, and its item stays. */
  onTakeOut: (id: string) => void;
  children: ReactNode;
}

/** The list of what a tiled surface can show, with buttons for a new item and for the search. */
export function ItemSidebar(props: ItemSidebarProps) {
  const { newLabel, searchLabel, dragType, onNew, onTakeOut, children } = props;
  const [isTarget, setTarget] = useState(false);

  const isPaneDrag = ({ dataTransfer: { types } }: DragEvent) =>
    types.includes(PANE_MIME) && types.includes(dragType);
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
      onTakeOut(event.dataTransfer.getData(dragType));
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
            event.dataTransfer.setData(dragType, NEW_ITEM_DRAG_ID);
            event.dataTransfer.effectAllowed = 'copyMove';
            setDragGhost(event, newLabel);
          }}
          onClick={onNew}
        >
          {newLabel}
        </Button>
        <IconButton
          icon="search"
          label={searchLabel}
          keys="⌘P"
          onClick={() => dispatchAppCommand('surface.search')}
        />
      </div>
      <div className="sidebar-list" data-drop={isTarget || undefined} {...paneDrops}>
        {children}
      </div>
    </>
  );
}
