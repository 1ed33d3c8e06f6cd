import type { KeyboardEvent, PointerEvent } from 'react';
import { followPointer } from './followPointer';

interface SplitterProps {
  label: string;
  tip?: string;
  /** The size of the area that it resizes, in pixels, or in shares of the parent (0 to 1). */
  value: number;
  min: number;
  max: number;
  unit?: 'pixels' | 'share';
  /** A line that lies moves up and down. */
  orientation?: 'vertical' | 'horizontal';
  /** The area that it resizes stands after it: to the right, or below. */
  after?: boolean;
  onChange: (value: number) => void;
  /** A double click goes back to this size. */
  initial?: number;
}

const KEY_STEP = 16;

export function Splitter({
  label,
  tip,
  value,
  min,
  max,
  unit = 'pixels',
  orientation = 'vertical',
  after,
  onChange,
  initial,
}: SplitterProps) {
  const isVertical = orientation === 'vertical';
  const spoken = (size: number) => Math.round(unit === 'share' ? size * 100 : size);

  function sizeAfter(splitter: HTMLElement, start: number, pixels: number) {
    const parent = splitter.parentElement?.getBoundingClientRect();
    const room = (isVertical ? parent?.width : parent?.height) || 1;
    const moved = (after ? -pixels : pixels) / (unit === 'share' ? room : 1);
    return Math.min(Math.max(start + moved, min), max);
  }

  function onPointerDown(event: PointerEvent<HTMLElement>) {
    if (event.button !== 0) return;
    event.preventDefault();
    const splitter = event.currentTarget;
    const from = isVertical ? event.clientX : event.clientY;
    followPointer(event, ({ clientX, clientY }) =>
      onChange(sizeAfter(splitter, value, (isVertical ? clientX : clientY) - from)),
    );
  }

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const [back, on] = isVertical ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown'];
    const step = event.shiftKey ? KEY_STEP * 4 : KEY_STEP;
    if (event.key === back) onChange(sizeAfter(event.currentTarget, value, -step));
    else if (event.key === on) onChange(sizeAfter(event.currentTarget, value, step));
    else if (event.key === 'Home') onChange(min);
    else if (event.key === 'End') onChange(max);
    else return;
    event.preventDefault();
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule cannot be moved, this one can
    <div
      className="divider"
      role="separator"
      tabIndex={0}
      aria-label={label}
      title={tip}
      aria-orientation={orientation}
      aria-valuenow={spoken(value)}
      aria-valuemin={spoken(min)}
      aria-valuemax={spoken(max)}
      onPointerDown={onPointerDown}
      onKeyDown={onKeyDown}
      onDoubleClick={() => initial !== undefined && onChange(initial)}
    />
  );
}
