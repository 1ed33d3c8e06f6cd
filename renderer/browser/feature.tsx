/*
 * Describes the browser as a page for the panel, with its code behind a dynamic import.
 */
import type { Feature } from '../app/features/feature';
import { loadOnUse } from '../app/loadOnUse';

export default {
  panelPages: [
    {
      kind: 'browser',
      title: 'Browser',
      icon: 'globe',
      order: 5,
      component: loadOnUse(async () => (await import('./BrowserPage')).BrowserPage),
    },
  ],
} satisfies Feature;
