import { DEFAULT_SHORTCUTS } from '@brenvik/shared-types/shortcuts';
import type { Feature } from '../app/features/feature';
import { notYet } from '../app/features/notYet';

export default {
  surfaces: [
    {
      id: 'memory',
      title: 'Memory',
      icon: 'memory',
      keys: DEFAULT_SHORTCUTS['view.memory'],
      order: 3,
      chosenIn: 'top bar',
      sidebar: notYet('Notes of what was learnt are'),
      main: notYet('The memory of the project is'),
    },
  ],
} satisfies Feature;
