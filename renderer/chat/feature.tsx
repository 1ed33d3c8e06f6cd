import { DEFAULT_SHORTCUTS } from '@brenvik/shared-types/shortcuts';
import type { FunctionComponent } from 'react';
import type { Feature } from '../app/features/feature';
import { notYet } from '../app/features/notYet';

interface SubagentPanelProps {
  callId: string;
  worktreePath: string;
}

export const SubagentPanel: FunctionComponent<SubagentPanelProps> = notYet(
  'The work of delegated agents is',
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
