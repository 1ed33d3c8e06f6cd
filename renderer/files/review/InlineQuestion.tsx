import type { ReactNode } from 'react';
import { Button } from '../../app/controls/Button';

interface InlineQuestionProps {
  label: string;
  action: string;
  busy: string | false;
  onConfirm: () => void;
  onCancel: () => void;
  children: ReactNode;
}

/** Asks in the place of what would be lost. The safe answer has the focus. */
export const InlineQuestion = (props: InlineQuestionProps) => (
  <div
    className="inline-question"
    role="alertdialog"
    aria-label={props.label}
    onKeyDown={(event) => {
      if (event.key === 'Escape') props.onCancel();
      // The arrows of the list around it, too, are for its rows.
      event.stopPropagation();
    }}
  >
    <p>{props.children}</p>
    <div className="actions">
      <Button small autoFocus onClick={props.onCancel}>
        Cancel
      </Button>
      <Button small kind="danger" busy={props.busy} onClick={props.onConfirm}>
        {props.action}
      </Button>
    </div>
  </div>
);
