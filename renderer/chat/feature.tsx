import { DEFAULT_SHORTCUTS } from '@brenvik/shared-types/shortcuts';
import type { Feature } from '../app/features/feature';
import { loadOnUse } from '../app/loadOnUse';
import { chatPanesOf } from './sessions/chatPanes';

export { useChatFolder } from './sessions/chatSessions';
/** In place of the focused chat. It is stored with its first text. */
export const startNewChat = (projectPath: string) => chatPanesOf(projectPath).startNew();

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
      listTitle: 'Chats',
      sidebar: loadOnUse(async () => (await import('./sessions/ChatSidebar')).ChatSidebar),
      main: loadOnUse(async () => (await import('./sessions/ChatSurface')).ChatSurface),
      picker: loadOnUse(
        async () => (await import('./sessions/ChatSearchPalette')).ChatSearchPalette,
      ),
    },
  ],
} satisfies Feature;
