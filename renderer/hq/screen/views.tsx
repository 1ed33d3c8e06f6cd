import type { FunctionComponent } from 'react';
import { isBuilt, notYet } from '../../app/features/notYet';

/** What the screen will show and does not have yet. */

export const HqFloorView: FunctionComponent = notYet('The 3D floor is');
/** Without a floor, a room of the list opens the window of its project. */
export const hasFloor = isBuilt(HqFloorView);
