import { type MouseEvent, type PointerEvent, useLayoutEffect, useRef, useState } from 'react';

const DRAG_START_PX = 4;
const DRAG_SLIDE_TRANSITION = 'transform 150ms cubic-bezier(0.2, 0, 0, 1)';
const SLIDE_ENDS_MS = 200;

interface Options {
  /** Once for each drop that changed the order. */
  onReorder: (ids: readonly string[]) => void;
  /** The pointer left the window with the item and let it go there, at a point of the screen. */
  onDropOutside?: (id: string, screenX: number, screenY: number) => void;
}

/** Lets the pointer move the items of a strip: the dragged one follows it, the others make room. */
export function useDragReorder(ids: readonly string[], { onReorder, onDropOutside }: Options) {
  const items = useRef(new Map<string, HTMLElement>());
  const [drag, setDrag] = useState<{ id: string; order: readonly string[] }>();
  /** Where the items stood before they change places. */
  const before = useRef<ReadonlyMap<string, number>>(undefined);
  const follow = useRef<() => void>(undefined);
  const isJustDropped = useRef(false);

  useLayoutEffect(() => {
    const places = before.current;
    before.current = undefined;
    if (!drag || !places) return;
    for (const [id, item] of items.current) {
      const moved = (places.get(id) ?? item.offsetLeft) - item.offsetLeft;
      if (id === drag.id || moved === 0) continue;
      item.style.transition = 'none';
      item.style.transform = `translateX(${moved}px)`;
      item.getBoundingClientRect(); // The browser must have seen it there, or nothing slides.
      item.style.transition = DRAG_SLIDE_TRANSITION;
      item.style.transform = '';
    }
    follow.current?.();
  }, [drag]);

  function onPointerDown(id: string, event: PointerEvent<HTMLElement>) {
    const item = event.currentTarget;
    const strip = item.parentElement;
    const pressed = (event.target as Element).closest('button');
    // The item's own button carries it; the others, such as its cross, are for pressing.
    if (!strip || event.button !== 0 || (pressed && pressed.role !== 'tab')) return;
    const startX = event.clientX;
    const grab = startX - item.getBoundingClientRect().left;
    let x = startX;
    let order = ids;
    let isDragging = false;

    function layOut() {
      if (!strip) return;
      const frame = strip.getBoundingClientRect();
      // The top bar keeps its size when the page is zoomed: its pixels are not those of the pointer.
      const zoom = frame.width / strip.offsetWidth;
      const width = item.offsetWidth;
      const left = Math.min(Math.max((x - grab - frame.left) / zoom, 0), strip.offsetWidth - width);
      const homeOf = ({ offsetLeft }: HTMLElement) =>
        offsetLeft - strip.offsetLeft - strip.scrollLeft;
      item.style.transition = 'none';
      item.style.transform = `translateX(${left - homeOf(item)}px)`;

      const others = order.filter((other) => other !== id);
      const place = order.indexOf(id);
      let target = 0;
      others.forEach((other, index) => {
        const element = items.current.get(other);
        if (!element) return;
        const centre = homeOf(element) + element.offsetWidth / 2;
        if (index < place ? left >= centre : left + width > centre) target = index + 1;
      });
      if (target === place) return;
      before.current = new Map(
        [...items.current].map(([key, { offsetLeft }]) => [key, offsetLeft]),
      );
      order = others.toSpliced(target, 0, id);
      setDrag({ id, order });
    }

    const listening = new AbortController();
    const options = { signal: listening.signal };
    function end(last: globalThis.PointerEvent) {
      listening.abort();
      if (!isDragging) return;
      follow.current = undefined;
      isJustDropped.current = true;
      setTimeout(() => {
        isJustDropped.current = false;
      });
      setDrag(undefined);
      item.style.transition = DRAG_SLIDE_TRANSITION;
      item.style.transform = '';
      setTimeout(() => {
        for (const element of items.current.values()) element.style.transition = '';
      }, SLIDE_ENDS_MS);
      const { clientX, clientY, screenX, screenY } = last;
      const isInside =
        clientX >= 0 && clientY >= 0 && clientX <= innerWidth && clientY <= innerHeight;
      if (last.type === 'pointerup' && !isInside && onDropOutside) {
        onDropOutside(id, screenX, screenY);
      } else if (order.some((key, place) => key !== ids[place])) {
        onReorder(order);
      }
    }
    window.addEventListener(
      'pointermove',
      (moved) => {
        x = moved.clientX;
        if (!isDragging) {
          if (Math.abs(x - startX) < DRAG_START_PX) return;
          isDragging = true;
          follow.current = layOut;
          setDrag({ id, order });
        }
        layOut();
      },
      options,
    );
    window.addEventListener('pointerup', end, options);
    window.addEventListener('pointercancel', end, options);
  }

  return {
    order: drag?.order ?? ids,
    dragId: drag?.id,
    itemProps: (id: string) => ({
      ref: (element: HTMLElement | null) => {
        if (element) items.current.set(id, element);
        else items.current.delete(id);
      },
      onPointerDown: (event: PointerEvent<HTMLElement>) => onPointerDown(id, event),
      // A drop must not also choose the tab.
      onClickCapture: (event: MouseEvent) => {
        if (!isJustDropped.current) return;
        event.preventDefault();
        event.stopPropagation();
      },
    }),
  };
}
