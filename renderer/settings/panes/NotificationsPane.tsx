/*
 * Chooses which events lead to a system notification and which sound a finished chat makes. The
 * flags belong to their FlagRows; this pane reads the settings itself just for the sound. The
 * sound row appears only while chat notifications are on, and a pick is both saved and played.
 */
import { bridge } from '../../app/bridge';
import { useSettings } from '../../app/settings';
import { NOTIFICATION_SOUND_OPTIONS } from '../choices';
import { FlagRow, isFlagOn } from '../FlagRow';
import { NotificationSoundSelect } from '../NotificationSoundSelect';
import { SettingsGroup, SettingsRow } from '../SettingsRow';

export function NotificationsPane() {
  // The settings also go to isFlagOn, which comes from the same module as FlagRow. Reading the
  // flag directly here could let the sound row disagree with the switch above it about an unset
  // value.
  const { settings, updateSettings } = useSettings();
  // A saved sound is matched against the offered options. If it is unset or no longer among them,
  // find gives undefined and the select shows 'default'; the stored value is not changed until the
  // user picks one.
  const known = NOTIFICATION_SOUND_OPTIONS.find(
    ({ value }) => value === settings?.chatNotificationSound,
  );
  return (
    <>
      <SettingsGroup title="Chats">
        <FlagRow
          flag="chatNotifications"
          title="When a chat finishes"
          help="Only while you are away from it: never for the chat on screen, and never while Brenvik has focus — the rail already marks it there."
          label="Notify when a chat finishes"
        />
        {isFlagOn(settings, 'chatNotifications') && (
          <SettingsRow
            title="Sound"
            help="Default is your system alert sound; the rest are the sounds macOS ships. Picking one plays it. Elsewhere the system picks its own."
          >
            <NotificationSoundSelect
              value={known?.value ?? 'default'}
              onSelect={(sound) => {
                // Saving and playing do not wait for each other, so the sound is heard at once and
                // a preview that fails leaves the choice saved. The preview gets the picked sound
                // directly, because the settings of this render still hold the previous one.
                void updateSettings({ chatNotificationSound: sound });
                // After a failure there is only no sound.
                bridge.providers?.previewNotificationSound?.(sound).catch(() => undefined);
              }}
            />
          </SettingsRow>
        )}
      </SettingsGroup>
      <SettingsGroup title="Workspace">
        <FlagRow
          flag="assistantNotifications"
          title="Workspace events"
          help="The assistant announces a long command finishing or a dev server dying — only while Brenvik is in the background."
          label="Notify about workspace events"
        />
      </SettingsGroup>
      <SettingsGroup title="Updates">
        <FlagRow
          flag="updateNotifications"
          title="When an update is ready"
          help="A system notification, once per version, and only while you are away from Brenvik — the tab bar carries it when you are here."
          label="Update notifications"
        />
      </SettingsGroup>
    </>
  );
}
