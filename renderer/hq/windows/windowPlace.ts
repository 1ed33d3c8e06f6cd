import { readStoredJson, writeStorage } from '../../app/storage';
import type { HqWindowEntry } from '../store/windows';

export interface Place {
  readonly x: number;
  readonly y: number;
}
export interface Size {
  readonly width: number;
  readonly height: number;
}
/** The area that the windows stand in: its corner on the screen, and as much of it as can be seen. */
export type LayerBox = Size & { readonly left: number; readonly top: number };

/** How the user left a window. */
interface WindowLayout {
  readonly x?: number;
  readonly y?: number;
  /** As in a style: "520px". */
  readonly w?: string;
  readonly h?: string;
  readonly tab?: string;
}

const KEY = 'brenvik.hq.windows';
const WINDOW_MARGIN = 8;
const BESIDE_POINT = 14;
const ABOVE_POINT = 40;
const CASCADE = { right: 16, top: 56, step: 28 };

let layouts: Readonly<Record<string, WindowLayout>> | undefined;

function readLayouts(): Readonly<Record<string, WindowLayout>> {
  layouts ??= Object(readStoredJson(KEY)) as Record<string, WindowLayout>;
  return layouts;
}
export const windowLayout = (key: string): WindowLayout => Object(readLayouts()[key]);

/** Also those of closed windows are kept for the next time. */
export function saveWindowLayout(key: string, changed: WindowLayout): void {
  layouts = { ...readLayouts(), [key]: { ...windowLayout(key), ...changed } };
  writeStorage(KEY, JSON.stringify(layouts));
}

/** Where a window stands when it opens: where the user left it, beside the click that opened it, or in a cascade. */
export function placeWindow(
  { key, at }: Pick<HqWindowEntry, 'key' | 'at'>,
  index: number,
  layer: LayerBox,
  { width }: Size,
): Place {
  const { x, y } = windowLayout(key);
  if (Number.isFinite(x) && Number.isFinite(y)) return { x: Number(x), y: Number(y) };
  if (at) {
    const point = { x: at.x - layer.left, y: at.y - layer.top };
    const isRoomRight = point.x + BESIDE_POINT + width <= layer.width - WINDOW_MARGIN;
    return {
      x: isRoomRight ? point.x + BESIDE_POINT : point.x - BESIDE_POINT - width,
      y: point.y - ABOVE_POINT,
    };
  }
  const shift = CASCADE.step * index;
  return { x: layer.width - width - CASCADE.right - shift, y: CASCADE.top + shift };
}

/** The same place inside the layer. A window that is larger than the layer shows its beginning. */
export function clampWindow({ x, y }: Place, window: Size, layer: Size): Place {
  const within = (start: number, length: number, room: number) =>
    Math.max(Math.min(start, room - length - WINDOW_MARGIN), WINDOW_MARGIN);
  return {
    x: within(x, window.width, layer.width),
    y: within(y, window.height, layer.height),
  };
}

export function layerBounds(layer: Element): LayerBox {
  const { left, top, width, height } = layer.getBoundingClientRect();
  return {
    left,
    top,
    width: Math.min(width, window.innerWidth - left),
    height: Math.min(height, window.innerHeight - top),
  };
}
