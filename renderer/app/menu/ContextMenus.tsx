import { Menu as Base } from '@base-ui/react/menu';
import type { PageRequestDetail } from '@brenvik/shared-types';
import { useEffect, useRef, useState } from 'react';
import { type MenuEntries, MenuRows } from '../controls/MenuRows';
import { formatShortcut } from '../shortcuts';
import { shortcutOf } from './menuKeys';

interface Shown extends PageRequestDetail<'brenvik:context-menu'> {
  readonly x: number;
  readonly y: number;
}

/** The menus that a system would pop up at the pointer, in our look. A page holds one. */
export function ContextMenus() {
  const [shown, setShown] = useState<Shown>();
  const choice = useRef<string>(null);

  useEffect(() => {
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    let place = { x: 0, y: 0 };
    const follow = (event: Event) => {
      const { clientX: x, clientY: y } = event as MouseEvent;
      place = { x, y };
    };
    // The menu key of the keyboard reports the place of the focused element.
    for (const kind of ['pointerdown', 'pointermove', 'contextmenu'])
      window.addEventListener(kind, follow, options);
    window.addEventListener(
      'brenvik:context-menu',
      (event) => {
        // Tells the bridge that somebody will answer.
        event.preventDefault();
        const { detail } = event as CustomEvent<PageRequestDetail<'brenvik:context-menu'>>;
        choice.current = null;
        setShown((before) => {
          before?.answer(null);
          return { ...detail, ...place };
        });
      },
      options,
    );
    return () => listening.abort();
  }, []);

  if (!shown) return null;
  const { x, y, request: items, answer } = shown;
  const rows: MenuEntries = items.map((item) =>
    item.type === 'separator'
      ? 'line'
      : {
          label: item.label,
          keys: item.accelerator && formatShortcut(shortcutOf(item.accelerator)),
          disabled: item.enabled === false,
          onSelect: () => {
            choice.current = item.id;
          },
        },
  );
  return (
    <Base.Root
      open
      onOpenChange={(isOpen) => {
        if (isOpen) return;
        setShown(undefined);
        // After the menu has given the focus back: the answer may want it for a field.
        setTimeout(() => answer(choice.current));
      }}
    >
      <Base.Portal>
        <Base.Positioner
          className="layer-menu"
          align="start"
          anchor={{ getBoundingClientRect: () => new DOMRect(x, y, 0, 0) }}
        >
          <Base.Popup className="float menu">
            <MenuRows items={rows} />
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
