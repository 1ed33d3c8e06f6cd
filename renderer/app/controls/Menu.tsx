import { Menu as Base } from '@base-ui/react/menu';
import type { ReactElement, ReactNode } from 'react';
import { type MenuEntries, MenuRows } from './MenuRows';

export type FinalFocus = Base.Popup.Props['finalFocus'];

interface MenuProps {
  /** The button that opens it; it also gives the menu its name. */
  trigger: ReactElement;
  items: MenuEntries;
  /** Stands above the items, and cannot be chosen. */
  head?: ReactNode;
  align?: 'start' | 'end';
  side?: 'bottom' | 'top' | 'right';
  onOpenChange?: (isOpen: boolean) => void;
  /** Where the focus goes afterwards, if not back to the button. */
  finalFocus?: FinalFocus;
}

export function Menu({
  trigger,
  items,
  head,
  align = 'start',
  side = 'bottom',
  onOpenChange,
  finalFocus,
}: MenuProps) {
  return (
    <Base.Root onOpenChange={onOpenChange}>
      <Base.Trigger render={trigger} />
      <Base.Portal>
        <Base.Positioner className="layer-menu" sideOffset={4} {...{ align, side }}>
          <Base.Popup className="float menu" finalFocus={finalFocus}>
            {head}
            <MenuRows items={items} />
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
