import { basename } from 'node:path';
import { loadSettings } from '@brenvik/state';
import type { HostCore } from '../hostCore';
import type { Turn } from './turn';

const LONGEST_CHARS = 160;

/** Tells the user of an ended turn, unless the chat is on a screen or the user is working with the app. */
export function tellAway(core: HostCore, { sessionId, projectPath, stage, content, error }: Turn) {
  const { chatNotifications = true, chatNotificationSound: sound = 'default' } = loadSettings(
    core.stateDir,
  );
  const isSeen = core.clients
    .list()
    .some(
      ({ presence: { focused, visible, viewing } }) =>
        focused || (visible && viewing === sessionId),
    );
  if (!chatNotifications || isSeen || stage === 'cancelled') return;
  const words =
    (stage === 'error' ? error : content)?.slice(0, 1000).replace(/\s+/g, ' ').trim() ?? '';
  const body = words.length > LONGEST_CHARS ? `${words.slice(0, LONGEST_CHARS)}…` : words;
  const title = `${basename(projectPath)}: ${stage === 'error' ? 'a chat failed' : 'a chat has finished'}`;
  core.desktop.notify({ title, body, sound }).catch(() => {
    // No window is open that could show it. The chat is marked as unseen.
  });
}
