/*
 * Registers the chat with the app and offers other features the ways to open one. The views are
 * imported inside functions given to `loadOnUse`, so this module does not import them statically,
 * while the session and pane helpers are imported directly.
 */
import { DEFAULT_SHORTCUTS } from '@brenvik/shared-types/shortcuts';
import type { Stop } from '@brenvik/shared-types/stop';
import type { Feature } from '../app/features/feature';
import { loadOnUse } from '../app/loadOnUse';
import { defaultPermissionModeOf, getSettingsOnce } from '../app/settings';
import { chatPanesOf } from './sessions/chatPanes';
import { chatSessionsOf } from './sessions/chatSessions';
import { markAssistantTaskChat } from './thread/assistantTask';

export { useChatFolder } from './sessions/chatSessions';
/** In place of the focused chat. It is stored with its first text. */
export const startNewChat = (projectPath: string) => chatPanesOf(projectPath).startNew();

/** Shows a new chat that takes the next "chat.send". The returned function ends the wait for it. */
export async function openChatForTask(projectPath: string): Promise<Stop> {
  // Awaited before anything is created, so a failure to read the settings leaves no new chat
  // behind.
  const permissionMode = defaultPermissionModeOf(await getSettingsOnce());
  const id = chatSessionsOf(projectPath).createSession({ permissionMode });
  chatPanesOf(projectPath).show(id);
  // Marked after it is shown. The caller keeps the returned function and calls it to take the mark
  // away.
  markAssistantTaskChat(id);
  return () => markAssistantTaskChat(undefined);
}

/**
 * `loadOnUse` is given the component itself, so the named export is picked from the module here.
 */
export const SubagentPanel = loadOnUse(
  async () => (await import('./message/SubagentPanel')).SubagentPanel,
);

/**
 * `satisfies` checks the shape against `Feature` and still keeps the narrower type of this object.
 */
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
