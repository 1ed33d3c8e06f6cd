import { CHAT_NOTIFICATION_SOUNDS } from '@brenvik/shared-types';

/** The choices in the settings: the stored value and its label. The colour themes are in `app/look/theme`. */

export const THEME_MODES = [
  { value: 'system', label: 'System' },
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' },
] as const;

export const NOTIFICATION_SOUND_OPTIONS = CHAT_NOTIFICATION_SOUNDS.map((value) => ({
  value,
  label: value === 'default' ? 'Default' : value,
}));

export const USAGE_LAYOUT_OPTIONS = [
  { value: 'full', label: 'Extended' },
  { value: 'compact', label: 'Compact' },
  { value: 'title', label: 'Single line' },
] as const;

export const USAGE_COUNT_OPTIONS = [
  { value: 'used', label: 'Used' },
  { value: 'remaining', label: 'Left' },
] as const;

/** The voices of the assistant. */
export const VOICE_NAMES = [
  ...['Zephyr', 'Puck', 'Charon', 'Kore', 'Fenrir', 'Leda', 'Orus', 'Aoede', 'Callirrhoe'],
  ...['Autonoe', 'Enceladus', 'Iapetus', 'Umbriel', 'Algieba', 'Despina', 'Erinome', 'Algenib'],
  ...['Rasalgethi', 'Laomedeia', 'Achernar', 'Alnilam', 'Schedar', 'Gacrux', 'Pulcherrima'],
  ...['Achird', 'Zubenelgenubi', 'Vindemiatrix', 'Sadachbia', 'Sadaltager', 'Sulafat'],
] as const;

/** Where the projects of a computer with remote access can be opened. */
export const WEB_APP_ADDRESS = 'brenvik.example';

export const HOST_KIND_LABELS: Readonly<Record<string, string>> = {
  desktop: 'Computer',
  standalone: 'Server',
  cloud: 'Cloud',
};

export const DOCK_SIDE_OPTIONS = [
  { value: 'left', label: 'Inside' },
  { value: 'right', label: 'Window edge' },
] as const;
