/*
 * Draws the line between panes and turns pointer drags and arrow keys into resize steps. It stores
 * no position: each step goes to the caller as a fraction, and the line moves when a changed
 * divider comes back. During a drag the root element carries the direction as a data attribute.
 */
import { type KeyboardEvent, type PointerEvent, useEffect } from 'react';
import { followPointer } from '../../app/controls/followPointer';
import type { PaneDivider } from './paneLayout';

export const toPercent = (fraction: number) => `${fraction * 100}%`;

/**
 * The delta is signed: above zero moves the line right or down.
 */
export type ResizeHandler = (path: readonly number[], index: number, delta: number) => void;

const KEY_STEP = 0.02;
const LARGE_KEY_STEP = 0.05;
/**
 * For each direction, the key that moves the line back comes first and the one that moves it on
 * second.
 */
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

  // The line can disappear while it is dragged, because a pane beside it ends.
  useEffect(() => stopResizing, []);

  function onKeyDown(event: KeyboardEvent) {
    const step = event.shiftKey ? LARGE_KEY_STEP : KEY_STEP;
    const [back, on] = KEYS[dir];
    if (event.key !== back && event.key !== on) return;
    event.preventDefault();
    onResize(path, index, event.key === on ? step : -step);
  }

  function startDividerDrag(event: PointerEvent<HTMLElement>) {
    const surface = event.currentTarget.parentElement?.getBoundingClientRect();
    // The extent scales the surface to the length that the delta refers to. On a surface 1000 wide
    // with an extent of 0.5 that is 500, so 25 pixels give a delta of 0.05.
    const length = (surface ? (isRow ? surface.width : surface.height) : 0) * extent;
    // Only the main button drags, and a length of zero would make the division below meaningless.
    if (event.button !== 0 || length <= 0) return;
    event.preventDefault();
    let from = isRow ? event.clientX : event.clientY;
    document.documentElement.dataset.resizing = dir;
    const follow = ({ clientX, clientY }: globalThis.PointerEvent) => {
      const to = isRow ? clientX : clientY;
      if (to === from) return;
      // Each step counts from the one before, so that a pointer that turns back at the limit moves the line at once.
      const delta = (to - from) / length;
      from = to;
      onResize(path, index, delta);
    };
    followPointer(event, follow, stopResizing);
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
