/*
 * Collects the assistant's behaviour flags, the dock side of its panel and its memory settings.
 * The flag rows get only the name of a flag and their texts, with no value or handler, so this
 * pane holds no state for them. The dock side is the exception: it is read from the shared
 * settings and written back through updateSettings. The memory section is rendered without props
 * and stands on its own.
 */
import { Segmented } from '../../app/controls/Segmented';
import { useSettings } from '../../app/settings';
import { AssistantMemorySettings } from '../assistant/AssistantMemorySettings';
import { DOCK_SIDE_OPTIONS } from '../choices';
import { FlagRow } from '../FlagRow';
import { SettingsGroup, SettingsRow } from '../SettingsRow';

export function AssistantPane() {
  // Settings can still be undefined on a render. The dock side therefore tests for 'left' alone,
  // and a missing or unknown value shows as 'right'. A choice saves just the one key,
  // assistantPanelPosition.
  const { settings, updateSettings } = useSettings();
  return (
    <>
      <SettingsGroup title="Behaviour">
        <FlagRow
          flag="assistantAutoApprove"
          title="Acting without asking"
          help="Off, every command the assistant wants to run waits on a card you click. On, it opens the terminal and types straight away — and leaves an Undo in the panel for five minutes, which stops the agent and closes the terminal it opened. Undo cannot un-change files an agent already wrote."
          label="Let the assistant run things without asking"
        />
        <FlagRow
          flag="assistantFocusMode"
          title="Focus mode"
          help="The assistant watches several projects at once, and most of what it sees is progress. On, it stays quiet until something has actually stopped — a question waiting for an answer, or a failure."
          label="Only interrupt for work that has stopped"
        />
        <FlagRow
          flag="assistantSounds"
          title="Working sounds"
          help="A quiet tick while the assistant looks something up, so a pause reads as work rather than as silence."
          label="Tick while it works"
        />
      </SettingsGroup>
      <SettingsGroup title="Panel">
        <SettingsRow
          title="Dock side"
          help="Which side of the review panel the assistant sits on. Right holds the window edge, so it stays put when the review panel opens; left keeps it beside the work it is being asked about."
        >
          <Segmented
            label="Assistant dock side"
            options={DOCK_SIDE_OPTIONS}
            value={settings?.assistantPanelPosition === 'left' ? 'left' : 'right'}
            onChange={(side) => void updateSettings({ assistantPanelPosition: side })}
          />
        </SettingsRow>
      </SettingsGroup>
      <AssistantMemorySettings />
    </>
  );
}
