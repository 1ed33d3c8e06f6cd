import { Dialog as Base } from '@base-ui/react/dialog';
import { type ReactNode, useRef } from 'react';
import { classes } from '../../app/controls/classes';
import { IconButton } from '../../app/controls/IconButton';
import './HqDialog.css';

interface HqDialogProps {
  title: string;
  /** For assistive technology, when the title does not say what the dialog is for. */
  name?: string;
  /** Stands beside the title, such as tabs. */
  head?: ReactNode;
  /** Escape, the cross, or a press beside the dialog. */
  onClose: () => void;
  children: ReactNode;
  /** The buttons at the foot, the primary one last. */
  actions?: ReactNode;
  className?: string;
}

/** A large dialog with a fixed head and foot. Only what is between them scrolls. */
export function HqDialog(props: HqDialogProps) {
  const { title, name, head, onClose, children, actions, className } = props;
  const body = useRef<HTMLDivElement>(null);

  /** The cross comes first in the dialog, but the work begins below it. */
  function firstField(): HTMLElement | boolean {
    if (body.current?.contains(document.activeElement)) return false;
    return body.current?.querySelector<HTMLElement>('input, textarea, button') ?? true;
  }
  return (
    <Base.Root open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <Base.Portal>
        <Base.Backdrop className="dialog-scrim" />
        <Base.Popup
          className={classes('float dialog-modal hq-dialog', className)}
          initialFocus={firstField}
          {...(name && { 'aria-label': name, 'aria-labelledby': undefined })}
        >
          <header>
            <Base.Title className="title cut" title={title}>
              {title}
            </Base.Title>
            {head}
            <IconButton icon="close" label="Close" onClick={onClose} />
          </header>
          <div className="hq-dialog-body" ref={body}>
            {children}
          </div>
          {actions && <footer className="actions">{actions}</footer>}
        </Base.Popup>
      </Base.Portal>
    </Base.Root>
  );
}
