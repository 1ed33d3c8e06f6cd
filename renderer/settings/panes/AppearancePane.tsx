/*
 * Offers the theme mode and the color palette, both held by useTheme rather than by this pane.
 * Each control shows the hook's value and hands a new choice straight back to its setter, while
 * the resolved appearance goes to the palette picker.
 */
import { bridge } from '../../app/bridge';
import { Segmented } from '../../app/controls/Segmented';
import { useTheme } from '../../app/theme';
import { ColorThemeChoice } from '../ColorThemeChoice';
import { THEME_MODES } from '../choices';
import { SettingsGroup, SettingsRow } from '../SettingsRow';

const SYSTEM_NAMES: Readonly<Record<string, string>> = { darwin: 'macOS', win32: 'Windows' };

export function AppearancePane() {
  const { mode, setMode, resolved, colorTheme, setColorTheme } = useTheme();
  // Only darwin and win32 have a name here, so linux reads "System follows your desktop", as does
  // a bridge without getPlatform.
  const system = SYSTEM_NAMES[bridge.app?.getPlatform?.() ?? ''] ?? 'your desktop';
  return (
    <SettingsGroup>
      <SettingsRow
        title="Theme"
        help={`System follows ${system}; the other two hold whatever you pick.`}
      >
        <Segmented label="Theme" options={THEME_MODES} value={mode} onChange={setMode} />
      </SettingsRow>
      <SettingsRow
        tall
        title="Colors"
        help="A palette over light and dark. The terminal and the editor follow it."
      >
        <ColorThemeChoice appearance={resolved} value={colorTheme} onChange={setColorTheme} />
      </SettingsRow>
    </SettingsGroup>
  );
}
