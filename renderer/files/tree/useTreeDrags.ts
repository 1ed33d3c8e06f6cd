/*
 * Lets rows be dragged onto folders: `draggable(path)` puts the path into the drag data, and
 * `dropZone(folder)` accepts it and calls `move`. Both share `dropFolder`, the folder under the
 * pointer, which also drives the timer that opens a closed one.
 */
import { type DragEvent, useEffect, useEffectEvent, useState } from 'react';

const OPEN_UNDER_DRAG_MS = 600;
/** Only what comes from a tree may fall into one. */
const DRAGGED_PATH = 'application/x-brenvik-tree-node';

/** Rows that can be dragged onto folders. A closed folder that something is held over opens. */
export function useTreeDrags(
  { cwd, expanded }: { cwd: string; expanded: ReadonlySet<string> },
  openFolder: (path: string) => void,
  move: (path: string, folder: string) => void,
) {
  const [dropFolder, setDropFolder] = useState<string>();
  const isClosed = dropFolder !== undefined && dropFolder !== cwd && !expanded.has(dropFolder);
  // An effect event calls the latest `openFolder` without being a dependency, so a new callback
  // does not restart the wait.
  const open = useEffectEvent(openFolder);
  useEffect(() => {
    if (!dropFolder || !isClosed) return;
    const timer = setTimeout(() => open(dropFolder), OPEN_UNDER_DRAG_MS);
    return () => clearTimeout(timer);
  }, [dropFolder, isClosed]);

  // Browsers withhold the data until the drop, so a drag is told by its types.
  const isOurs = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes(DRAGGED_PATH);
  return {
    dropFolder,
    draggable: (path: string) => ({
      draggable: true,
      onDragStart({ dataTransfer }: DragEvent) {
        dataTransfer.setData(DRAGGED_PATH, path);
        dataTransfer.effectAllowed = 'move';
      },
      onDragEnd: () => setDropFolder(undefined),
    }),
    dropZone: (folder: string) => ({
      onDragOver(event: DragEvent) {
        if (!isOurs(event)) return;
        // Without this the browser would not allow a drop here.
        event.preventDefault();
        event.stopPropagation();
        event.dataTransfer.dropEffect = 'move';
        setDropFolder(folder);
      },
      onDragLeave(event: DragEvent) {
        const { currentTarget, relatedTarget } = event;
        // Moving onto a child also fires a leave, which must not reset the folder.
        if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget)))
          setDropFolder(undefined);
      },
      onDrop(event: DragEvent) {
        if (!isOurs(event)) return;
        event.preventDefault();
        event.stopPropagation();
        setDropFolder(undefined);
        move(event.dataTransfer.getData(DRAGGED_PATH), folder);
      },
    }),
  };
}
