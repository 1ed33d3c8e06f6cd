/*
 * Turns the shell's pages into an installed web app. One function derives a stable origin from a
 * host, others install the app under a given origin and settle its permissions, and the last
 * builds the manifest that describes it. Installation and permissions must be given the same
 * origin, or the grants do not reach the app.
 */
import { createHash } from 'node:crypto';
import type { Icon } from '../icon';
import type { Session } from './protocol';

/** The name of an isolated app that is served live: any 32 bytes and a fixed ending, in base 32. */
export function isolatedOrigin(host: string): string {
  // The hash has 32 bytes, so with the ending there are 35, or 280 bits, which split evenly into
  // 56 letters. The same host gives the same origin again.
  const bytes = [...createHash('sha256').update(host).digest(), 0, 0, 2];
  // Without the padding, 2 would be `10` instead of `00000010`, and the groups of five would
  // shift.
  const bits = bytes.map((byte) => byte.toString(2).padStart(8, '0')).join('');
  const letters = bits.match(/.{5}/g)?.map((five) => LETTERS[Number.parseInt(five, 2)]) ?? [];
  return `isolated-app://${letters.join('')}`;
}
/**
 * The place in the string is the value of five bits: `00000` is `a`, and `11010`, or 26, is `2`.
 */
const LETTERS = 'abcdefghijklmnopqrstuvwxyz234567';

const GRANTED = [
  'window-management',
  'microphone',
  'clipboard-read',
  'clipboard-write',
  'notifications',
];
const DENIED = ['camera', 'geolocation', 'midi', 'display-capture'];

/** Makes the pages an app of the browser's profile, which gives them windows without a title bar. */
export async function installApp(browser: Session, origin: string, address: string): Promise<void> {
  // The manifest's id `/`, resolved against the origin, gives this address.
  const manifestId = `${origin}/`;
  await browser
    .send('PWA.install', { manifestId, installUrlOrBundleUrl: address })
    .catch((error: Error) => {
      // From the second start on it is there.
      if (!/already installed/.test(error.message)) throw error;
    });
  await browser.send('PWA.changeAppUserSettings', { manifestId, displayMode: 'standalone' });
}

/**
 * Decides these permissions beforehand, so that the browser need not ask the user. The first call
 * that fails rejects the whole.
 */
export async function setPermissions(browser: Session, origin: string): Promise<void> {
  const set = (name: string, setting: string) =>
    browser.send('Browser.setPermission', { permission: { name }, setting, origin });
  await Promise.all([
    ...GRANTED.map((name) => set(name, 'granted')),
    ...DENIED.map((name) => set(name, 'denied')),
  ]);
}

export const appManifest = (name: string, background: string, icon: Icon): string =>
  JSON.stringify({
    id: '/',
    name,
    short_name: name,
    version: '1.0.0',
    start_url: '/~shell/host',
    scope: '/',
    display: 'standalone',
    display_override: ['unframed'],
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
      ].map((feature) => [feature, ['self']]),
    ),
  });
