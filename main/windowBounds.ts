import type { Bounds } from '@brenvik/shell/contract';

const DEFAULT_SIZE = { width: 1400, height: 900 };
const CASCADE_STEP = 30;
/** How far a saved window must reach into a screen to be found again. */
const SCREEN_MARGIN = 100;

const isOn = (area: Bounds, saved: Bounds) =>
  saved.x < area.x + area.width - SCREEN_MARGIN &&
  saved.x + saved.width > area.x + SCREEN_MARGIN &&
  saved.y < area.y + area.height - SCREEN_MARGIN &&
  saved.y + saved.height > area.y + SCREEN_MARGIN;

/** Where and how large a new window opens: where the last one was, a step beside the open ones, and whole on its screen. */
export function newWindowBounds(
  saved: Partial<Bounds> | undefined,
  areas: readonly Bounds[],
  openWindows: number,
): Bounds {
  const size = {
    width: saved?.width || DEFAULT_SIZE.width,
    height: saved?.height || DEFAULT_SIZE.height,
  };
  const { x, y } = saved ?? {};
  const known = x !== undefined && y !== undefined ? { x, y, ...size } : undefined;
  const ownArea = known && areas.find((area) => isOn(area, known));
  const area = ownArea ?? areas[0] ?? { x: 0, y: 0, ...size };
  const width = Math.min(size.width, area.width);
  const height = Math.min(size.height, area.height);
  const centered = {
    x: area.x + Math.round((area.width - width) / 2),
    y: area.y + Math.round((area.height - height) / 2),
  };
  const from = (ownArea && known) ?? centered;
  const step = openWindows * CASCADE_STEP;
  return {
    x: within(from.x + step, area.x, area.x + area.width - width),
    y: within(from.y + step, area.y, area.y + area.height - height),
    width,
    height,
  };
}

const within = (value: number, least: number, most: number) =>
  Math.max(least, Math.min(value, most));
