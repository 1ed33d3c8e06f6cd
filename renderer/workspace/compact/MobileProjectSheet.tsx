/*
 * Shows one row for each open project, marks the active one and puts a lamp on those whose path is
 * in the `askingProjects` store value. The sheet holds no open state of its own: it is open as
 * long as it is rendered, and each way out goes through `onDismiss`, after which the parent has to
 * stop rendering it.
 */
import { Dialog } from '@base-ui/react/dialog';
import type { OpenProjectTab } from '@brenvik/shared-types';
import { setAppMode } from '../../app/appMode';
import { Button } from '../../app/controls/Button';
import { Lamp } from '../../app/controls/Dot';
import { IconButton } from '../../app/controls/IconButton';
import { Row } from '../../app/controls/Row';
import { useStore } from '../../app/store';
import { askingProjects } from '../../app/topbar/askingProjects';
import './MobileProjectSheet.css';

interface MobileProjectSheetProps {
  tabs: readonly OpenProjectTab[];
  activePath: string;
  onPick: (path: string) => void;
  onCloseTab: (path: string) => void;
  onOpenAnother: () => void;
  onDismiss: () => void;
}

/** The list of the open projects. It slides in from the bottom of the small screen. */
export function MobileProjectSheet({
  tabs,
  activePath,
  onPick,
  onCloseTab,
  onOpenAnother,
  onDismiss,
}: MobileProjectSheetProps) {
  const asking = useStore(askingProjects);
  return (
    <Dialog.Root open onOpenChange={(isOpen) => !isOpen && onDismiss()}>
      <Dialog.Portal>
        <Dialog.Backdrop className="dialog-scrim" />
        <Dialog.Popup className="float mobile-sheet">
          <Dialog.Title className="title">Projects</Dialog.Title>
          <div className="mobile-sheet-rows">
            {tabs.map(({ path, name }) => (
              <div key={path} className="mobile-sheet-row">
                <Row
                  title={name}
                  second={path}
                  end={asking.includes(path) && <Lamp label="A shell waits for you" />}
                  current={path === activePath}
                  onClick={() => {
                    // The mode is set for the active project's row too, so a tap on it also leads
                    // to the editor. Closing a project with the button beside the row calls no
                    // `onDismiss`, so several can be closed in a row.
                    setAppMode('editor');
                    onPick(path);
                    onDismiss();
                  }}
                />
                <IconButton icon="close" label={`Close ${name}`} onClick={() => onCloseTab(path)} />
              </div>
            ))}
          </div>
          <Button
            icon="plus"
            onClick={() => {
              // The sheet is told to go first, so that it does not stay in front of what
              // `onOpenAnother` brings up.
              onDismiss();
              onOpenAnother();
            }}
          >
            Open another project
          </Button>
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
