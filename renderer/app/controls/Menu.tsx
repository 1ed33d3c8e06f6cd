import { Menu as Base } from '@base-ui/react/menu';
import type { ReactElement } from 'react';
import { type MenuEntries, MenuRows } from './MenuRows';

interface MenuProps {
  /** The button that opens it; it also gives the menu its name. */
  trigger: ReactElement;
  items: MenuEntries;
  align?: 'start' | 'end';
  side?: 'bottom' | 'top' | 'right';
  onOpenChange?: (isOpen: boolean) => void;
}

export function Menu({
  trigger,
  items,
  align = 'start',
  side = 'bottom',
  onOpenChange,
}: MenuProps) {
  return (
    <Base.Root onOpenChange={onOpenChange}>
      <Base.Trigger render={trigger} />
      <Base.Portal>
        <Base.Positioner className="layer-menu" sideOffset={4} {...{ align, side }}>
          <Base.Popup className="float menu">
            <MenuRows items={items} />
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
