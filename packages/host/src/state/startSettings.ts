import { watch } from 'node:fs';
import { basename } from 'node:path';
import { IPC, messageOf, type Preferences, type Stop, stopAll } from '@brenvik/shared-types';
import { loadSettings, settingsPath, updateSettings } from '@brenvik/state';
import type { HostCore } from '../hostCore';

/** What a page may change; the compiler finds a preference that is missing here. */
const PREFERENCES: Readonly<Record<keyof Preferences, true>> = {
  defaultChatPermissionMode: true,
  useBackgroundDaemon: true,
  chatNotifications: true,
  chatNotificationSound: true,
  assistantNotifications: true,
  updateNotifications: true,
  showUsagePanel: true,
  usagePanelView: true,
  usageDisplay: true,
  hiddenUsageProviders: true,
  assistantAutoApprove: true,
  assistantFocusMode: true,
  assistantSounds: true,
  assistantPanelPosition: true,
  assistantVoiceName: true,
  assistantPuck: true,
  dictationMode: true,
  dictationShortcut: true,
  memory: true,
  autoUpdate: true,
  shareUsageData: true,
  editor: true,
  zoomLevel: true,
};
/** An editor may write the file in several steps. */
const SETTLE_MS = 50;

function knownPreferences(patch: Preferences): Preferences {
  return Object.fromEntries(
    Object.entries(patch).filter(([key]) => Object.hasOwn(PREFERENCES, key)),
  );
}

/** Every client hears of every change: another window's, the desktop process's, or one made by hand in the file. */
export function startSettings({ router, events, desktop, stateDir }: HostCore): Stop {
  let announced = JSON.stringify(loadSettings(stateDir));

  function announce() {
    const settings = loadSettings(stateDir);
    const text = JSON.stringify(settings);
    if (text === announced) return;
    announced = text;
    events.emit(IPC.settings.changed, settings);
  }
  function change(patch: Parameters<typeof updateSettings>[0]) {
    const settings = updateSettings(patch, stateDir);
    announce();
    return { success: true as const, settings };
  }

  return stopAll([
    watchFile(stateDir, basename(settingsPath(stateDir)), announce),
    router.register(IPC.settings.getSettings, () => loadSettings(stateDir)),
    router.register(IPC.settings.getPath, () => settingsPath(stateDir)),
    router.register(IPC.settings.updateAI, (_, provider, model) =>
      change((settings) => ({ ...settings, ai: { provider, model } })),
    ),
    router.register(IPC.settings.updatePreferences, (_, patch) =>
      change((settings) => ({ ...settings, ...knownPreferences(patch) })),
    ),
    // Whoever chooses a sound for the notices wants to hear it.
    router.register(IPC.chat.previewSound, async (_, sound) => {
      await desktop.playSound(sound);
    }),
  ]);
}

/** Watches the folder: the file itself is a new one after every save. */
function watchFile(folder: string, name: string, changed: () => void): Stop {
  const warn = (error: unknown) => console.warn(`[settings] ${messageOf(error)}`);
  let timer: NodeJS.Timeout | undefined;
  try {
    const watcher = watch(folder, (_event, file) => {
      if (file !== name) return;
      clearTimeout(timer);
      timer = setTimeout(changed, SETTLE_MS);
    });
    watcher.on('error', warn);
    return () => {
      clearTimeout(timer);
      watcher.close();
    };
  } catch (error) {
    // The system has no watch left, or the folder could not be made.
    warn(error);
    return () => {};
  }
}
