/*
 * Edits a draft of a look in a dialog: the draft starts from `initial`, follows the studio's
 * changes, and goes out through `onSave` alone.
 */
import type { AgentAppearance } from '@brenvik/shared-types';
import { useState } from 'react';
import { Button } from '../../app/controls/Button';
import { HqDialog } from '../controls/HqDialog';
import { LookStudio } from './LookStudio';

interface LookDialogProps {
  name: string;
  initial: AgentAppearance;
  onSave: (look: AgentAppearance) => void;
  onClose: () => void;
}

export function LookDialog({ name, initial, onSave, onClose }: LookDialogProps) {
  // Read at mount only, so a later `initial` does not reset the draft; Cancel calls `onClose`
  // without it.
  const [look, setLook] = useState(initial);
  return (
    <HqDialog title={`How ${name} looks`} onClose={onClose} className="studio-dialog">
      <LookStudio
        value={look}
        onChange={setLook}
        footer={
          <>
            <Button onClick={onClose}>Cancel</Button>
            <Button kind="primary" onClick={() => onSave(look)}>
              Save
            </Button>
          </>
        }
      />
    </HqDialog>
  );
}
