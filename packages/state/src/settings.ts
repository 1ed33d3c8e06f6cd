import { join } from 'node:path';
import type { Settings } from '@brenvik/shared-types';
import { readRecordFile, updateRecordFile } from './recordFile';

/** Defaults for the settings that every reader needs. All other settings may be missing. */
export const DEFAULT_SETTINGS = {
  colorTheme: 'midnight',
  appearanceMode: 'system',
  editor: {
    wordWrap: 'on',
    lineNumbers: 'on',
    minimap: false,
    stickyScroll: true,
    bracketPairColorization: true,
  },
} as const satisfies Settings;

export const settingsPath = (stateDir: string) => join(stateDir, 'settings.json');

const withDefaults = (stored: object | undefined): Settings => ({ ...DEFAULT_SETTINGS, ...stored });

export function loadSettings(stateDir: string): Settings {
  return withDefaults(readRecordFile(settingsPath(stateDir)));
}

/** Answers the saved settings. */
export function updateSettings(change: (stored: Settings) => Settings, stateDir: string): Settings {
  let saved: Settings = DEFAULT_SETTINGS;
  updateRecordFile(stateDir, settingsPath(stateDir), (stored) => {
    saved = change(withDefaults(stored));
    return { ...saved };
  });
  return saved;
}

export function saveSettings(settings: Settings, stateDir: string): void {
  updateSettings(() => settings, stateDir);
}

/** Whether terminals and agents run in the background service. In development this is off unless the setting is on. */
export function daemonPreferred(stateDir: string): boolean {
  const chosen = loadSettings(stateDir).useBackgroundDaemon;
  return process.env.BRENVIK_DEV === '1' ? chosen === true : chosen !== false;
}
