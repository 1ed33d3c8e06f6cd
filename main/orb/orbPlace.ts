import { PUCK_HALO } from '@brenvik/shared-types';
import type { Bounds } from '@brenvik/shell/contract';

/** The side of the square in which the sphere is drawn. The window is larger, for its rings. */
export const DEFAULT_SIZE = 84;
const MIN_SIZE = 52;
export const MAX_SIZE = 220;

export interface Point {
  readonly x: number;
  readonly y: number;
}

export const clampSize = (side: number) => Math.round(Math.min(MAX_SIZE, Math.max(MIN_SIZE, side)));
export const frameOf = (side: number) => Math.round(side * PUCK_HALO);
export const marginOf = (side: number) => Math.round((frameOf(side) - side) / 2);

export const isPoint = (value: unknown): value is Point => {
  const { x, y } = Object(value);
  return Number.isFinite(x) && Number.isFinite(y);
};

export const savedSize = (stored: unknown): number =>
  typeof stored === 'number' && stored >= MIN_SIZE && stored <= MAX_SIZE
    ? Math.round(stored)
    : DEFAULT_SIZE;

/** Where the box was left, if a part of it is still on a screen. Otherwise the lower right corner of the first screen. */
export function savedPoint(stored: unknown, side: number, areas: readonly Bounds[]): Point {
  const isOn =
    ({ x, y }: Point) =>
    (area: Bounds) =>
      x < area.x + area.width && x + side > area.x && y < area.y + area.height && y + side > area.y;
  if (isPoint(stored) && areas.some(isOn(stored))) return { x: stored.x, y: stored.y };
  const { x, y, width, height } = areas[0] ?? { x: 0, y: 0, width: 0, height: 0 };
  return { x: x + width - side - 28, y: y + height - side - 40 };
}
