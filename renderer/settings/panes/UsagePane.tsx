/*
 * Draws the settings of the usage panel in the sidebar: whether it is shown, its layout, its way
 * of counting and the providers in it. The pane has no state of its own. It reads the shared
 * settings through helpers and sends back just the field that changed, so a control shows its new
 * value once the settings have come round again.
 */
import { Segmented } from '../../app/controls/Segmented';
import { Switch } from '../../app/controls/Switch';
import {
  hiddenUsageProvidersOf,
  showUsagePanelOf,
  usageDisplayOf,
  usagePanelViewOf,
  useSettings,
} from '../../app/settings';
import type { ListedProvider } from '../../app/useProviders';
import { USAGE_COUNT_OPTIONS, USAGE_LAYOUT_OPTIONS } from '../choices';
import { FlagRow } from '../FlagRow';
import { SettingsGroup, SettingsRow } from '../SettingsRow';

export function UsagePane({ providers }: { providers: readonly ListedProvider[] }) {
  const { settings, updateSettings } = useSettings();
  // What is stored is the hidden providers, not the shown ones. One that was never switched off,
  // such as a newly connected one, therefore appears without any entry.
  const hidden = hiddenUsageProvidersOf(settings);
  // Works out the new list for one switch. With a and b hidden, showing a leaves b, and hiding c
  // gives a, b and c.
  const show = (id: string, isShown: boolean) => {
    // The id is taken out in both cases, so hiding it again cannot enter it twice. The spread
    // makes a new array and leaves the current set untouched.
    const others = [...hidden].filter((other) => other !== id);
    void updateSettings({ hiddenUsageProviders: isShown ? others : [...others, id] });
  };
  // The switches for single providers appear only while the panel is on and there is a provider to
  // list. Turning the panel off does not touch the hidden list, so the choice is back when the
  // panel is.
  return (
    <>
      <SettingsGroup title="Sidebar panel">
        <FlagRow
          flag="showUsagePanel"
          title="Show in the sidebar"
          help="The panel at the foot of the sidebar reporting how much of each plan's window is gone. Providers are still read for this screen either way."
          label="Show the usage panel"
        />
        <SettingsRow
          title="Layout"
          help="Extended shows every window, compact one line per provider, single line just the title with each provider's figure beside it. Clicking the panel's title steps through the three."
        >
          <Segmented
            label="Usage panel layout"
            options={USAGE_LAYOUT_OPTIONS}
            value={usagePanelViewOf(settings)}
            onChange={(usagePanelView) => void updateSettings({ usagePanelView })}
          />
        </SettingsRow>
        <SettingsRow
          title="Count"
          help="Used is the share of the window already spent — what the providers report. Left is the same reading the other way round. Colour follows what is spent in both."
        >
          <Segmented
            label="Usage figures count"
            options={USAGE_COUNT_OPTIONS}
            value={usageDisplayOf(settings)}
            onChange={(usageDisplay) => void updateSettings({ usageDisplay })}
          />
        </SettingsRow>
      </SettingsGroup>
      {showUsagePanelOf(settings) && providers.length > 0 && (
        <SettingsGroup title="Providers in the panel">
          {providers.map(({ id, label }) => (
            <SettingsRow
              key={id}
              title={label}
              help={
                hidden.has(id)
                  ? 'Hidden from the sidebar panel. Still connected, still read for this screen.'
                  : 'Shown in the sidebar panel.'
              }
            >
              <Switch
                label={`Show ${label} in the usage panel`}
                checked={!hidden.has(id)}
                onChange={(isShown) => show(id, isShown)}
              />
            </SettingsRow>
          ))}
        </SettingsGroup>
      )}
    </>
  );
}
