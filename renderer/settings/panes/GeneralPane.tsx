/*
 * Sets the permission mode that new chats start with and whether terminals run in the background
 * daemon. The mode comes from the shared settings through defaultPermissionModeOf and is saved
 * with updateSettings; the daemon flag is left to its FlagRow.
 */
import { Segmented } from '../../app/controls/Segmented';
import { PERMISSION_MODES } from '../../app/permissionModes';
import { defaultPermissionModeOf, useSettings } from '../../app/settings';
import { FlagRow } from '../FlagRow';
import { SettingsGroup, SettingsRow } from '../SettingsRow';

export function GeneralPane() {
  const { settings, updateSettings } = useSettings();
  const mode = defaultPermissionModeOf(settings);
  // The help follows the chosen mode. A mode that is not in the list, or has no help, gives an
  // empty text, and trimEnd in the row then drops the blank left after "starts with."
  const { help = '' } = PERMISSION_MODES.find(({ value }) => value === mode) ?? {};
  return (
    <>
      <SettingsGroup title="Chat">
        <SettingsRow
          title="Default permission"
          help={`What a new chat starts with. ${help}`.trimEnd()}
        >
          <Segmented
            label="Default permission"
            options={PERMISSION_MODES}
            value={mode}
            onChange={(chosen) => void updateSettings({ defaultChatPermissionMode: chosen })}
          />
        </SettingsRow>
      </SettingsGroup>
      <SettingsGroup title="Terminals">
        <FlagRow
          flag="useBackgroundDaemon"
          title="Background terminals"
          help="Keep terminals running in a background daemon so they survive quitting Brenvik. Read at startup, so it takes effect after a restart — and never in a dev build, which runs without the daemon."
          label="Background terminals"
        />
      </SettingsGroup>
    </>
  );
}
