import type { KeyboardEvent } from 'react';

/** The next place in a list that goes round: up from the first is the last. */
export const wrapIndex = (index: number, step: number, count: number) =>
  count === 0 ? 0 : (index + step + count) % count;

const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };

/** Where a key leads among a few choices in a line; nothing for a key that does not move. */
export function arrowTarget(key: string, index: number, count: number): number | undefined {
  if (key === 'Home') return 0;
  if (key === 'End') return count - 1;
  const step = STEPS[key];
  return step && wrapIndex(index, step, count);
}

/** Moves the focus among the buttons of a line, and tells which of them has it now. */
export function focusByArrow(
  event: KeyboardEvent<HTMLElement>,
  index: number,
  count: number,
): number | undefined {
  const target = arrowTarget(event.key, index, count);
  if (target === undefined) return undefined;
  event.preventDefault();
  event.currentTarget.parentElement?.querySelectorAll('button')[target]?.focus();
  return target;
}
