/*
 * Shows a floating panel beside its trigger, opened and closed by itself or by its owner. Each
 * change goes through one function, which keeps the local state and tells the owner.
 */
import { Popover as Base } from '@base-ui/react/popover';
import { type ReactElement, type ReactNode, useState } from 'react';

interface PopoverProps {
  label: string;
  trigger: ReactElement;
  /** Given as a function, it gets the way to close the popover. */
  children: ReactNode | ((close: () => void) => ReactNode);
  /** For an owner who opens and closes it, too. */
  open?: boolean;
  onOpenChange?: (isOpen: boolean, byTrigger: boolean) => void;
}

export function Popover({ label, trigger, children, open, onOpenChange }: PopoverProps) {
  const [isOpenHere, setOpenHere] = useState(false);
  // A given value wins, even false; only undefined leaves the choice to the local state.
  const isOpen = open ?? isOpenHere;
  // Closing from inside the children leaves byTrigger false, so the owner can tell it from a press
  // on the trigger.
  function setOpen(next: boolean, byTrigger = false) {
    setOpenHere(next);
    onOpenChange?.(next, byTrigger);
  }
  return (
    <Base.Root
      open={isOpen}
      onOpenChange={(next, { reason }) => setOpen(next, reason === 'trigger-press')}
    >
      <Base.Trigger render={trigger} />
      <Base.Portal>
        <Base.Positioner className="layer-menu" align="start" sideOffset={8}>
          <Base.Popup className="float popover" aria-label={label}>
            {typeof children === 'function' ? children(() => setOpen(false)) : children}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
