import { Dialog as Base } from '@base-ui/react/dialog';
import type { ReactNode, RefObject } from 'react';
import { classes } from './classes';

interface DialogProps {
  open: boolean;
  /** Escape, a press beside the dialog. The focus goes back to where it was. */
  onClose: () => void;
  title: string;
  /** What the question is about, above it. */
  kicker?: string;
  description?: ReactNode;
  children?: ReactNode;
  /** The buttons at the foot, the primary one last. */
  actions?: ReactNode;
  /** What gets the focus first; otherwise the first control. */
  initialFocus?: RefObject<HTMLElement | null>;
  className?: string;
}

export function Dialog({
  open,
  onClose,
  title,
  kicker,
  description,
  children,
  actions,
  initialFocus,
  className,
}: DialogProps) {
  return (
    <Base.Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <Base.Portal>
        <Base.Backdrop className="dialog-scrim" />
        <Base.Popup
          className={classes('float dialog dialog-modal', className)}
          initialFocus={initialFocus}
        >
          {kicker && <p className="label">{kicker}</p>}
          <Base.Title className="title">{title}</Base.Title>
          {description && <Base.Description>{description}</Base.Description>}
          {children}
          {actions && <div className="actions">{actions}</div>}
        </Base.Popup>
      </Base.Portal>
    </Base.Root>
  );
}
