import { Popover as Base } from '@base-ui/react/popover';
import { type ReactElement, type ReactNode, useState } from 'react';
import { classes } from './classes';

interface PopoverProps {
  label: string;
  trigger: ReactElement;
  /** Given as a function, it gets the way to close the popover. */
  children: ReactNode | ((close: () => void) => ReactNode);
  align?: 'start' | 'center' | 'end';
  side?: 'bottom' | 'top';
  onOpenChange?: (isOpen: boolean) => void;
  className?: string;
}

export function Popover({
  label,
  trigger,
  children,
  align = 'start',
  side = 'bottom',
  onOpenChange,
  className,
}: PopoverProps) {
  const [isOpen, setOpen] = useState(false);
  function change(next: boolean) {
    setOpen(next);
    onOpenChange?.(next);
  }
  return (
    <Base.Root open={isOpen} onOpenChange={change}>
      <Base.Trigger render={trigger} />
      <Base.Portal>
        <Base.Positioner className="layer-menu" sideOffset={8} {...{ align, side }}>
          <Base.Popup className={classes('float popover', className)} aria-label={label}>
            {typeof children === 'function' ? children(() => change(false)) : children}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
