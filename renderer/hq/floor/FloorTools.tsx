/*
 * Offers the buttons that frame, turn and zoom the 3D scene, next to the office settings and the
 * window mode.
 */
import { Button } from '../../app/controls/Button';
import { IconButton } from '../../app/controls/IconButton';
import type { OfficeScene } from '../office/scene/officeScene';
import { OfficeSettingsPopover } from '../settings/OfficeSettingsPopover';
import { WindowMode } from '../windows/WindowMode';

/** What moves the view, and how the office and its windows behave. */
export function FloorTools({ scene }: { scene: OfficeScene | undefined }) {
  // Until there is a scene the buttons are shown but do nothing. Focus without a room means the
  // whole floor, and the two zoom factors are inverses: 0.8 × 1.25 = 1.
  return (
    <div className="float floor-tools" role="toolbar" aria-label="Floor">
      <Button small kind="quiet" onClick={() => scene?.focus()}>
        Whole floor
      </Button>
      <Button small kind="quiet" aria-label="Turn the view" onClick={() => scene?.turn()}>
        Turn ↻
      </Button>
      <IconButton small icon="plus" label="Zoom in" onClick={() => scene?.zoom(0.8)} />
      <IconButton small icon="minus" label="Zoom out" onClick={() => scene?.zoom(1.25)} />
      <OfficeSettingsPopover />
      <WindowMode />
    </div>
  );
}
