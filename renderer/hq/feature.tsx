/*
 * Describes the agents surface to the app: its place, its shortcut and its two parts. Screen and
 * sidebar sit behind dynamic imports, so importing this module does not load their code.
 */
import { DEFAULT_SHORTCUTS } from '@brenvik/shared-types/shortcuts';
import type { Feature } from '../app/features/feature';
import { loadOnUse } from '../app/loadOnUse';

/** Inside the workspace, or alone while no project is open. */
export const HqScreen = loadOnUse(async () => (await import('./screen/HqScreen')).HqScreen);

export default {
  surfaces: [
    {
      id: 'agents',
      title: 'Agents',
      icon: 'people',
      keys: DEFAULT_SHORTCUTS['view.agents'],
      order: 4,
      chosenIn: 'mode switch',
      sidebar: loadOnUse(async () => (await import('./screen/HqRail')).HqRail),
      main: HqScreen,
    },
  ],
} satisfies Feature;
