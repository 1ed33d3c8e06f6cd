import { type KeyboardEvent, type PointerEvent, useEffect } from 'react';
import type { PaneDivider } from './paneLayout';
import { toPercent } from './toPercent';

export type ResizeHandler = (path: readonly number[], index: number, delta: number) => void;

const KEY_STEP = 0.02;
const LARGE_KEY_STEP = 0.05;
const KEYS = { row: ['ArrowLeft', 'ArrowRight'], col: ['ArrowUp', 'ArrowDown'] } as const;

const stopResizing = () => {
  delete document.documentElement.dataset.resizing;
};

export function PaneDividerLine({
  divider,
  onResize,
}: {
  divider: PaneDivider;
  onResize: ResizeHandler;
}) {
  const { dir, path, index, x, y, w, h, extent } = divider;
  const isRow = dir === 'row';

  // A pane that ends under the pointer takes the line with it.
  useEffect(() => stopResizing, []);

  function onKeyDown(event: KeyboardEvent) {
    const step = event.shiftKey ? LARGE_KEY_STEP : KEY_STEP;
    const [back, on] = KEYS[dir];
    if (event.key !== back && event.key !== on) return;
    event.preventDefault();
    onResize(path, index, event.key === on ? step : -step);
  }

  function startDividerDrag(event: PointerEvent<HTMLElement>) {
    const line = event.currentTarget;
    const surface = line.parentElement?.getBoundingClientRect();
    const length = (surface ? (isRow ? surface.width : surface.height) : 0) * extent;
    if (event.button !== 0 || length <= 0) return;
    event.preventDefault();
    let from = isRow ? event.clientX : event.clientY;
    line.setPointerCapture(event.pointerId);
    document.documentElement.dataset.resizing = dir;
    const dragging = new AbortController();
    const { signal } = dragging;
    line.addEventListener(
      'pointermove',
      (move: globalThis.PointerEvent) => {
        const to = isRow ? move.clientX : move.clientY;
        if (to === from) return;
        // Each step counts from the last one: a pointer that turns back at the limit moves the line at once.
        const delta = (to - from) / length;
        from = to;
        onResize(path, index, delta);
      },
      { signal },
    );
    line.addEventListener(
      'lostpointercapture',
      () => {
        dragging.abort();
        stopResizing();
      },
      { signal },
    );
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule cannot be moved, this one can
    <div
      className="divider split-divider"
      role="separator"
      tabIndex={0}
      aria-label="Resize panes"
      aria-orientation={isRow ? 'vertical' : 'horizontal'}
      aria-valuenow={Math.round((isRow ? x : y) * 100)}
      style={{
        left: toPercent(x),
        top: toPercent(y),
        ...(isRow ? { height: toPercent(h) } : { width: toPercent(w) }),
      }}
      onKeyDown={onKeyDown}
      onPointerDown={startDividerDrag}
    />
  );
}
