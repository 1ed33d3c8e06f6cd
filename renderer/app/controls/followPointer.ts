import type { PointerEvent } from 'react';

/** Until it is let go. The element keeps the pointer, so that nothing under it loses or steals the drag. */
export function followPointer(
  { currentTarget, pointerId }: PointerEvent<HTMLElement>,
  onMove: (event: globalThis.PointerEvent) => void,
  onEnd?: () => void,
): void {
  const dragging = new AbortController();
  const { signal } = dragging;
  const end = () => {
    dragging.abort();
    onEnd?.();
  };
  currentTarget.setPointerCapture(pointerId);
  currentTarget.addEventListener('pointermove', onMove, { signal });
  currentTarget.addEventListener('lostpointercapture', end, { signal });
}
