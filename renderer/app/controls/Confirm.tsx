import { AlertDialog as Base } from '@base-ui/react/alert-dialog';
import { type ReactNode, useRef } from 'react';
import { Button } from './Button';

interface ConfirmProps {
  open: boolean;
  /** The question: "Discard 3 files?" */
  title: string;
  /** What happens, and what does not: "The folder stays on disk." */
  children?: ReactNode;
  /** The verb of the question: "Discard 3". */
  action: string;
  /** What the other button says, where "Cancel" would not say what goes on. */
  cancel?: string;
  /** Something is lost for good: the safe answer gets the focus. */
  danger?: boolean;
  /** "Discarding…", while it is being done. */
  busy?: string | false;
  /** What went wrong; the question stays open. */
  error?: string | false;
  onConfirm: () => void;
  onCancel: () => void;
}

export function Confirm({
  open,
  title,
  children,
  action,
  cancel: cancelLabel = 'Cancel',
  danger,
  busy,
  error,
  onConfirm,
  onCancel,
}: ConfirmProps) {
  const cancel = useRef<HTMLButtonElement>(null);
  const confirm = useRef<HTMLButtonElement>(null);
  return (
    <Base.Root open={open} onOpenChange={(isOpen) => !isOpen && !busy && onCancel()}>
      <Base.Portal>
        <Base.Backdrop className="dialog-scrim" />
        <Base.Popup
          className="float dialog dialog-modal dialog-question"
          initialFocus={danger ? cancel : confirm}
        >
          <Base.Title className="title">{title}</Base.Title>
          {children && <Base.Description render={<div />}>{children}</Base.Description>}
          {error && (
            <p role="alert" className="tone" data-tone="danger">
              {error}
            </p>
          )}
          <div className="actions">
            <Button ref={cancel} onClick={onCancel} disabled={Boolean(busy)}>
              {cancelLabel}
            </Button>
            <Button
              ref={confirm}
              kind={danger ? 'danger' : 'primary'}
              busy={busy}
              onClick={onConfirm}
            >
              {action}
            </Button>
          </div>
        </Base.Popup>
      </Base.Portal>
    </Base.Root>
  );
}
