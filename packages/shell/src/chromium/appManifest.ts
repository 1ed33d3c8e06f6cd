/*
 * Describes the app to the browser in two ways: it sets permissions for an origin over the
 * debugging session, and it builds the web app manifest as JSON text. The two are independent, but
 * both name features such as the microphone and the clipboard.
 */
import type { Icon } from '../icon';
import type { LaunchWay } from './launcher';
import type { Session } from './protocol';

const GRANTED = [
  'window-management',
  'microphone',
  'clipboard-read',
  'clipboard-write',
  'notifications',
];
const DENIED = ['camera', 'geolocation', 'midi', 'display-capture'];

export async function setPermissions(browser: Session, origin: string): Promise<void> {
  const set = (name: string, setting: string) =>
    browser.send('Browser.setPermission', { permission: { name }, setting, origin });
  // All settings are requested at once; a single refusal rejects the whole call.
  await Promise.all([
    ...GRANTED.map((name) => set(name, 'granted')),
    ...DENIED.map((name) => set(name, 'denied')),
  ]);
}

/**
 * The launch way decides only `display_override`. Each listed feature is limited to the app's own
 * origin, for example `"microphone": ["self"]`.
 */
export const appManifest = (name: string, background: string, icon: Icon, way: LaunchWay): string =>
  JSON.stringify({
    id: '/',
    name,
    short_name: name,
    version: '1.0.0',
    start_url: '/~shell/frame',
    scope: '/',
    display: 'standalone',
    // With the first one in the list, an ordinary installed app gets its title bar back.
    display_override: [way === 'isolated' ? 'unframed' : 'window-controls-overlay'],
    background_color: background,
    theme_color: background,
    icons: [{ src: '/~shell/icon', sizes: '512x512', type: icon.type }],
    permissions_policy: Object.fromEntries(
      [
        'cross-origin-isolated',
        'controlled-frame',
        'window-management',
        'microphone',
        'clipboard-read',
        'clipboard-write',
        'fullscreen',
        'autoplay',
        'sync-xhr',
      ].map((feature) => [feature, ['self']]),
    ),
  });
