import { type DragEvent, useRef, useState } from 'react';
import {
  dropDirection,
  dropPreviewRect,
  PANE_MIME,
  type PaneDirection,
  type PaneRect,
  paneAt,
} from './paneLayout';

export type DropHandler = (draggedId: string, targetId?: string, direction?: PaneDirection) => void;

interface SplitDropOptions {
  readonly shown: readonly PaneRect[];
  /** Only drags with this data type can be dropped here. */
  readonly dragType: string;
  readonly onDrop: DropHandler;
}

/** Shows where a drag over a split surface would drop something, and reports the drop. */
export function useSplitDrops({ shown, dragType, onDrop }: SplitDropOptions) {
  const surface = useRef<HTMLDivElement>(null);
  const [draggedId, setDraggedId] = useState<string>();
  const [target, setTarget] = useState<{ rect: PaneRect; direction?: PaneDirection | undefined }>();

  function targetOf(event: DragEvent) {
    const box = surface.current?.getBoundingClientRect();
    if (!box?.width || !box.height) return undefined;
    const x = (event.clientX - box.left) / box.width;
    const y = (event.clientY - box.top) / box.height;
    const rect = paneAt(shown, x, y);
    return rect && { rect, direction: dropDirection(rect, x, y) };
  }
  function end() {
    setDraggedId(undefined);
    setTarget(undefined);
  }

  return {
    surface,
    draggedId,
    preview: target && dropPreviewRect(target.rect, target.direction),
    end,
    /** Marks a whole pane, or none, for a part of a pane that handles the drop itself. */
    previewWhole: (id: string | undefined) => {
      const rect = shown.find((pane) => pane.id === id);
      setTarget(rect && { rect });
    },
    /** Called when the header of a pane is dragged. */
    startPaneDrag(event: DragEvent, id: string) {
      event.dataTransfer.setData(dragType, id);
      event.dataTransfer.setData(PANE_MIME, id);
      event.dataTransfer.effectAllowed = 'copyMove';
      setDraggedId(id);
    },
    surfaceProps: {
      onDragOver(event: DragEvent) {
        if (!event.dataTransfer.types.includes(dragType)) return;
        event.preventDefault();
        event.dataTransfer.dropEffect = 'move';
        const next = targetOf(event);
        const isItself = next?.rect.id === draggedId;
        // This event comes many times a second, and rarely with another target.
        if (next?.rect.id !== target?.rect.id || next?.direction !== target?.direction || isItself)
          setTarget(isItself ? undefined : next);
      },
      onDragLeave(event: DragEvent) {
        const to = event.relatedTarget;
        if (!(to instanceof Node && event.currentTarget.contains(to))) setTarget(undefined);
      },
      onDrop(event: DragEvent) {
        if (!event.dataTransfer.types.includes(dragType)) return;
        event.preventDefault();
        const dropped = event.dataTransfer.getData(dragType);
        const { rect, direction } = targetOf(event) ?? {};
        end();
        if (dropped) onDrop(dropped, rect?.id, direction);
      },
    },
  };
}
export type SplitDrops = ReturnType<typeof useSplitDrops>;
