/*
 * Fills one menu afresh at each opening, from the element under the pointer. The trigger notes
 * that element, the opening asks `items` about it, and the answer is kept in state for the rows to
 * draw.
 */
import { ContextMenu as Base } from '@base-ui/react/context-menu';
import { type ReactElement, useRef, useState } from 'react';
import { type MenuEntries, MenuRows } from './MenuRows';

interface ContextMenuProps {
  /**
   * What the menu holds for the element that was asked. One menu around a whole list is enough:
   * `(target) => itemsOf(target.closest<HTMLElement>('[data-path]')?.dataset.path)`. No items, no menu.
   */
  items: (target: Element) => MenuEntries;
  children: ReactElement;
}

export function ContextMenu({ items, children }: ContextMenuProps) {
  const target = useRef<Element>(null);
  const [entries, setEntries] = useState<MenuEntries>([]);
  // Runs in the capture phase, so a child that stops the event cannot hide the target. The
  // contextmenu event also covers a menu that is opened without a pointer press.
  const note = (event: { target: EventTarget }) => {
    if (event.target instanceof Element) target.current = event.target;
  };
  return (
    <Base.Root
      onOpenChange={(isOpen, details) => {
        // Closing leaves the entries as they are, so the rows do not vanish while the popup still
        // shows.
        if (!isOpen || !target.current) return;
        const next = items(target.current);
        if (next.length === 0) details.cancel();
        else setEntries(next);
      }}
    >
      <Base.Trigger render={children} onPointerDownCapture={note} onContextMenuCapture={note} />
      <Base.Portal>
        <Base.Positioner className="layer-menu">
          <Base.Popup className="float menu">
            <MenuRows items={entries} />
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
