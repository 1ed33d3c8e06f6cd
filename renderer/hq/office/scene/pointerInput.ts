/*
 * Turns pointer and wheel events on a canvas into calls on the given acts. A press stores where,
 * when and from which view it began; moves report the whole offset since then, and the release
 * decides whether it was a pick. All handlers share the one drag, which is undefined while nothing
 * is pressed.
 */
import type { Stop } from '@brenvik/shared-types';
import type { View } from './officeCamera';
import type { PickResult } from './picking';

interface PointerActs {
  readonly kick: () => void;
  readonly pick: (x: number, y: number) => PickResult;
  readonly onPick: (pick: PickResult) => void;
  readonly hover: (agentId: string | null) => void;
  readonly zoom: (factor: number, at: { readonly x: number; readonly y: number }) => void;
  readonly start: () => View;
  readonly pan: (from: View, dx: number, dy: number) => void;
}
interface Drag {
  readonly x: number;
  readonly y: number;
  readonly from: View;
  readonly at: number;
  readonly hasMoved: boolean;
}

const STEADY_PX = 6;
const QUICK_MS = 250;
const QUICK_PX = 14;

/** Dragging moves the floor, the wheel zooms, and a click picks. Touches come as pointer events, too. */
export function bindPointer(canvas: HTMLCanvasElement, acts: PointerActs) {
  let drag: Drag | undefined;
  let isOn = true;
  const listening = new AbortController();

  const on = <Name extends keyof HTMLElementEventMap>(
    name: Name,
    listen: (event: HTMLElementEventMap[Name]) => void,
    options?: AddEventListenerOptions,
  ) => canvas.addEventListener(name, listen, { signal: listening.signal, ...options });
  const pointOf = ({ clientX, clientY }: MouseEvent) => {
    const { left, top } = canvas.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  };

  on('pointerdown', (event) => {
    if (!isOn || event.button !== 0) return;
    drag = { ...pointOf(event), from: acts.start(), at: performance.now(), hasMoved: false };
    acts.kick();
    // With capture, moves and the release still arrive here when the pointer leaves the canvas.
    canvas.setPointerCapture(event.pointerId);
  });
  on('pointermove', (event) => {
    if (!isOn) return;
    const { x, y } = pointOf(event);
    if (!drag) {
      const pick = acts.pick(x, y);
      canvas.style.cursor = pick.kind === 'none' ? 'grab' : 'pointer';
      acts.hover(pick.kind === 'agent' ? pick.id : null);
      return;
    }
    const [dx, dy] = [x - drag.x, y - drag.y];
    // At 5 px nothing happens; at 10 px the pan starts with the full 10. Once moved, coming back
    // within 6 px still pans.
    if (!drag.hasMoved && Math.hypot(dx, dy) <= STEADY_PX) return;
    drag = { ...drag, hasMoved: true };
    acts.pan(drag.from, dx, dy);
  });
  on('pointerup', (event) => {
    // Cleared before onPick runs, so isDragging is already false there.
    const ended = drag;
    drag = undefined;
    if (!ended) return;
    const { x, y } = pointOf(event);
    const isQuick =
      performance.now() - ended.at < QUICK_MS && Math.hypot(x - ended.x, y - ended.y) <= QUICK_PX;
    if (!ended.hasMoved || isQuick) acts.onPick(acts.pick(x, y));
  });
  const forget = () => {
    drag = undefined;
  };
  on('pointercancel', forget);
  on('lostpointercapture', forget);
  on('pointerleave', () => acts.hover(null));
  on(
    'wheel',
    (event) => {
      if (!isOn) return;
      // Keeps the page from scrolling, which works only because the listener is registered as not
      // passive.
      event.preventDefault();
      // The exponent makes opposite turns cancel out: a deltaY of 100 gives about 1.16, and -100
      // about 0.86.
      acts.zoom(Math.exp(event.deltaY * 0.0015), pointOf(event));
    },
    { passive: false },
  );

  const stop: Stop = () => listening.abort();
  return {
    stop,
    isDragging: () => drag !== undefined,
    /** The rooms were packed anew, and the picture moves with them. */
    moveStart(move: (view: View) => View) {
      if (drag) drag = { ...drag, from: move(drag.from) };
    },
    setInput(next: boolean) {
      // Dropping the drag means that a release after the switch picks nothing.
      isOn = next;
      drag = undefined;
      canvas.style.cursor = '';
    },
  };
}
