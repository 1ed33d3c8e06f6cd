import type { DesktopServices } from '../desktopServices';

/** A desktop with no window open: every wish ends by itself. */
export const noDesktop: DesktopServices = {
  notify: async () => {},
  playSound: async () => ({ played: false }),
  trashItem: async () => false,
  microphoneAccess: async () => 'No window is open.',
  readClipboard: async () => null,
  writeClipboard: async () => {},
  captureEditor: async () => null,
  ptyLimitReached: async () => {},
  track: () => {},
  feedEvent: () => {},
  locale: () => 'en',
  clipboardImageDir: () => '/nowhere',
  browser: async () => null,
  verifyBrowserCheck: async () => '',
};
