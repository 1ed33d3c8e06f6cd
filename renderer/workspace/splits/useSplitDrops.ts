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
  /** The owner's type for what may fall here; other drags pass. */
  readonly dragType: string;
  readonly onDrop: DropHandler;
}

/** Something is dragged over a split surface: where would it go? */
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
    /** For a drop that a part of a pane takes for itself: the whole pane lights up, or nothing does. */
    previewWhole: (id: string | undefined) => {
      const rect = shown.find((pane) => pane.id === id);
      setTarget(rect && { rect });
    },
    /** A pane leaves its place by its header. */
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
        // The pointer reports many times a second; most of the time it is still over the same side.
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
        const place = targetOf(event);
        end();
        if (dropped) onDrop(dropped, place?.rect.id, place?.direction);
      },
    },
  };
}
export type SplitDrops = ReturnType<typeof useSplitDrops>;
