import { readStoredJson, writeStorage } from '../../app/storage';
import { createStore, useStore } from '../../app/store';
import {
  type FinishName,
  finishName,
  LIGHTING_PRESETS,
  type OfficeLighting,
  WALK_SPEEDS,
  type WalkPace,
} from './finishes';

/** How the 3D office looks and moves on this computer. */
export interface OfficeSettings {
  readonly pace: WalkPace;
  readonly lighting: OfficeLighting;
  readonly theme: FinishName;
  /** Reduced: people are placed where they are going, and the camera does not glide. */
  readonly motion: 'full' | 'reduced';
  /** Off: only people who need the user have tags. */
  readonly tags: boolean;
}

export const OFFICE_SETTINGS_DEFAULTS: OfficeSettings = {
  pace: 'normal',
  lighting: 'day',
  theme: 'light',
  motion: 'full',
  tags: true,
};

const KEY = 'brenvik.hq.office';

/** The settings of a stored record. What an older or newer version wrote and this one does not know is the default. */
export function officeSettingsFrom(stored: unknown): OfficeSettings {
  const { pace, lighting, theme, motion, tags }: Record<string, unknown> = Object(stored);
  const known = <Choice extends string>(
    value: unknown,
    choices: Readonly<Record<Choice, unknown>>,
    otherwise: Choice,
  ) => (typeof value === 'string' && Object.hasOwn(choices, value) ? (value as Choice) : otherwise);
  const { pace: normal, lighting: day } = OFFICE_SETTINGS_DEFAULTS;
  return {
    pace: known(pace, WALK_SPEEDS, normal),
    lighting: known(lighting, LIGHTING_PRESETS, day),
    theme: finishName(theme),
    motion: motion === 'reduced' ? 'reduced' : 'full',
    tags: tags !== false,
  };
}

const settings = createStore(officeSettingsFrom(readStoredJson(KEY)));

export const getOfficeSettings = settings.snapshot;
export const useOfficeSettings = () => useStore(settings);

export function setOfficeSettings(patch: Partial<OfficeSettings>): void {
  const next = { ...settings.snapshot(), ...patch };
  writeStorage(KEY, JSON.stringify(next));
  settings.set(next);
}
