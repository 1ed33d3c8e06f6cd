import type { Preferences, Settings } from '@brenvik/shared-types';
import { ask } from './ask';
import { bridge } from './bridge';
import { showToast } from './controls/Toasts';
import { PERMISSION_MODES } from './permissionModes';
import { readStorage } from './storage';
import { createStore, useStore } from './store';
import { raiseEvent } from './windowEvents';

/** The page's one copy of the settings; nothing until the first answer. */
const settingsStore = createStore<Settings | undefined>(undefined, async () => {
  bridge.settings?.onChanged?.((changed) => changed && publishSettings(changed));
  await getSettingsOnce();
});

let reading: Promise<Settings | undefined> | undefined;

/** Whoever asks while the first answer is under way shares it. A failed reading is tried again by the next. */
export async function getSettingsOnce(): Promise<Settings | undefined> {
  const held = settingsStore.snapshot();
  if (held) return held;
  reading ??= readSettings().finally(() => {
    reading = undefined;
  });
  return reading;
}

async function readSettings(): Promise<Settings | undefined> {
  const read = await bridge.settings?.getSettings?.().catch(() => undefined);
  // A change that came while we asked is newer than the answer.
  if (read && !settingsStore.snapshot()) publishSettings(read);
  return settingsStore.snapshot();
}

/** As the host last told them. */
let told: Settings | undefined;
/** Changes on their way to the host: they are shown at once, whatever else it tells meanwhile. */
const unsaved: Preferences[] = [];
function show(): void {
  const settings: Settings | undefined = told && Object.assign({}, told, ...unsaved);
  settingsStore.set(settings);
  if (settings) raiseEvent('brenvik:settings-changed', settings);
}

export function publishSettings(settings: Settings): void {
  told = settings;
  show();
}

/** What could not be saved goes back to what it was, and the user hears of it. */
export async function updateSettings(patch: Preferences): Promise<void> {
  unsaved.push(patch);
  show();
  // The web client of an older host has no way to save: the change holds for this page.
  const answer = bridge.settings?.updatePreferences
    ? await ask(bridge.settings.updatePreferences(patch), 'Brenvik could not save this setting.')
    : undefined;
  unsaved.splice(unsaved.indexOf(patch), 1);
  if (answer && !answer.success) showToast({ tone: 'danger', text: answer.error });
  else told = answer?.settings ?? (told && { ...told, ...patch });
  show();
}

export const useSettings = () => ({ settings: useStore(settingsStore), updateSettings });

// What a screen reads of the settings. The file is the user's own, so each value may be missing or be anything.

type Held = Settings | undefined;
const oneOf = <T>(values: readonly T[], value: unknown, otherwise: T): T =>
  values.includes(value as T) ? (value as T) : otherwise;

export const showUsagePanelOf = (settings: Held) => settings?.showUsagePanel !== false;

export const usageDisplayOf = (settings: Held) =>
  oneOf(['remaining', 'used'] as const, settings?.usageDisplay, 'used');

export const usagePanelViewOf = (settings: Held) =>
  oneOf(
    ['full', 'compact', 'title'] as const,
    settings?.usagePanelView,
    readStorage('brenvik-usage-open') === '0' ? 'compact' : 'full',
  );

export function hiddenUsageProvidersOf(settings: Held): ReadonlySet<string> {
  const hidden: unknown = settings?.hiddenUsageProviders;
  return new Set(Array.isArray(hidden) ? hidden : []);
}

export const dictationModeOf = (settings: Held) =>
  oneOf(['toggle', 'hold'] as const, settings?.dictationMode, 'hold');

export function dictationShortcutOf(settings: Held): string | undefined {
  const shortcut: unknown = settings?.dictationShortcut;
  return (typeof shortcut === 'string' && shortcut.trim()) || undefined;
}

export const defaultPermissionModeOf = (settings: Held) =>
  oneOf(
    PERMISSION_MODES.map(({ value }) => value),
    settings?.defaultChatPermissionMode,
    'ask-before-change',
  );
