import type { FunctionComponent } from 'react';
import { notYet } from '../../app/features/notYet';
import { loadOnUse } from '../../app/loadOnUse';

/** What the screen shows of the other folders. Each is fetched when it is first shown. */

export const HqFloorView: FunctionComponent = notYet('The 3D floor is');
export const TicketBoard: FunctionComponent = notYet('The board is');
export const HqOnboarding = loadOnUse(
  async () => (await import('../onboarding/HqOnboarding')).HqOnboarding,
);
