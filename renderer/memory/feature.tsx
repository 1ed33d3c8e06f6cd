/*
 * Describes the memory surface to the app. Its sidebar and main view are given as functions that
 * import their modules when called, so loading this module does not load them.
 */
import { DEFAULT_SHORTCUTS } from '@brenvik/shared-types/shortcuts';
import type { Feature } from '../app/features/feature';
import { loadOnUse } from '../app/loadOnUse';

export default {
  surfaces: [
    {
      id: 'memory',
      title: 'Memory',
      icon: 'memory',
      keys: DEFAULT_SHORTCUTS['view.memory'],
      order: 3,
      chosenIn: 'top bar',
      sidebar: loadOnUse(async () => (await import('./MemoryRail')).MemoryRail),
      main: loadOnUse(async () => (await import('./MemorySurface')).MemorySurface),
    },
  ],
} satisfies Feature;
