import { DEFAULT_SHORTCUTS } from '@brenvik/shared-types/shortcuts';
import type { Feature } from '../app/features/feature';
import { notYet } from '../app/features/notYet';
import { loadOnUse } from '../app/loadOnUse';

export const SubagentPanel = loadOnUse(
  async () => (await import('./message/SubagentPanel')).SubagentPanel,
);

export default {
  surfaces: [
    {
      id: 'chat',
      title: 'Chat',
      icon: 'chat',
      keys: DEFAULT_SHORTCUTS['view.chat'],
      order: 1,
      chosenIn: 'sidebar',
      sidebar: notYet('Chats are'),
      main: notYet('Chats are'),
    },
  ],
} satisfies Feature;
