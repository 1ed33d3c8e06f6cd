import type { Feature } from '../app/features/feature';
import { notYet } from '../app/features/notYet';

export default {
  panelPages: [
    {
      kind: 'browser',
      title: 'Browser',
      icon: 'globe',
      order: 5,
      component: notYet('The built-in browser is'),
    },
  ],
} satisfies Feature;
