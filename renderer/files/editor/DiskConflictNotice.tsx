import { Button } from '../../app/controls/Button';
import { Notice } from '../../app/controls/Notice';
import type { FileState, OpenFile } from './openFiles';

interface DiskConflictNoticeProps {
  file: OpenFile;
  state: FileState;
  /** "while you were editing it" */
  meanwhile?: string;
  /** The button that was pressed goes away with the question. */
  onSettled?: () => void;
}

/** Somebody else wrote into the file: asks which of the two texts is to stay. */
export function DiskConflictNotice({
  file,
  state: { diskConflict },
  meanwhile = 'while you were editing it',
  onSettled,
}: DiskConflictNoticeProps) {
  if (diskConflict === undefined) return null;
  const settle = (choice: () => void) => () => {
    choice();
    onSettled?.();
  };
  return (
    <Notice
      tone="warn"
      action={
        <>
          <Button small onClick={settle(() => file.loadDiskText(diskConflict))}>
            Load the new version
          </Button>
          <Button small onClick={settle(() => file.keepMine())}>
            Keep mine
          </Button>
        </>
      }
    >
      This file changed on disk {meanwhile}.
    </Notice>
  );
}
