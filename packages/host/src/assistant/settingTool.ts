/*
 * Lets a model change a fixed set of settings. One table feeds the tool's description, the names
 * it accepts and the check of each value, so a new row is enough to offer another setting. The
 * proposal and the run both put their input through the same check, and the value is then stored
 * either by a request to the router or by a window.
 */
import { IPC, type Settings } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { OWN_REQUEST } from '../ownRequest';
import type { WindowAsker } from './askWindow';
import type { AssistantTool } from './assistantTool';

type Value = string | boolean;
/** The name that the settings screen shows, and the values. */
type Choice = readonly [label: string, ...values: Value[]];

/**
 * Settings that the user may change through the assistant, with their values. What protects the user is not among them:
 * whether the assistant asks first, what leaves this computer, and what agents may do.
 */
const SETTINGS: Partial<Readonly<Record<keyof Settings, Choice>>> = {
  appearanceMode: ['Appearance', 'system', 'light', 'dark'],
  colorTheme: ['Colour theme', 'midnight', 'slate', 'moss', 'ember', 'plum'],
  chatNotifications: ['When a chat finishes', true, false],
  assistantNotifications: ['Workspace events', true, false],
  updateNotifications: ['When an update is ready', true, false],
  assistantFocusMode: ['Focus mode', true, false],
  assistantSounds: ['Working sounds', true, false],
  assistantPuck: ['Voice orb', true, false],
  assistantPanelPosition: ['Dock side', 'left', 'right'],
  dictationMode: ['Dictation into the terminal', 'hold', 'toggle'],
  showUsagePanel: ['Usage panel', true, false],
  usagePanelView: ['Size of the usage panel', 'full', 'compact', 'title'],
  usageDisplay: ['Usage shown as', 'used', 'remaining'],
};
const names = Object.keys(SETTINGS) as (keyof Settings)[];

/**
 * Turns a switch into the word used in descriptions and errors: true reads as "on", false as
 * "off".
 */
const shown = (value: Value) => (typeof value === 'string' ? value : value ? 'on' : 'off');

function changeIn({ name, value }: Readonly<Record<string, unknown>>) {
  // Searching the list narrows the type and accepts only the table's own keys. Indexing the table
  // directly would also find inherited ones, such as `toString`.
  const setting = names.find((known) => known === name);
  const choice = setting && SETTINGS[setting];
  if (!choice) throw new Error(`Only the user changes this. You can change: ${names.join(', ')}.`);
  const [label, ...values] = choice;
  // The tool declares its value as a string, so a switch arrives as text. For `chatNotifications`,
  // both "false" and "off" match, and `wanted` becomes the boolean false, not the word.
  const wanted = values.find((one) => [String(one), shown(one)].includes(String(value)));
  // Compared with undefined, because false is a proper result. A plain truth test would refuse to
  // switch anything off.
  if (wanted === undefined)
    throw new Error(`"${setting}" can be: ${values.map(shown).join(', ')}.`);
  return { setting, wanted, words: `“${label}” to ${shown(wanted)}` };
}

/** Stores a value. A window changes the look, because it shows it at once. */
export async function putSetting(
  { router }: HostCore,
  window: WindowAsker,
  name: keyof Settings,
  value: unknown,
): Promise<void> {
  if (name !== 'appearanceMode' && name !== 'colorTheme') {
    await router.invoke(OWN_REQUEST, IPC.settings.updatePreferences, [{ [name]: value }]);
    return;
  }
  // The window knows the appearance as `mode` but the theme by its own name: `appearanceMode` with
  // "dark" sends `mode: 'dark'`, and `colorTheme` with "moss" sends `colorTheme: 'moss'`.
  const look = { [name === 'colorTheme' ? name : 'mode']: value };
  // The call needs a signal, but nothing here can cancel it, so this one never aborts.
  const signal = new AbortController().signal;
  const { ok, detail } = await window.app({ kind: 'appearance', ...look }, signal);
  // A window returns its refusal as a value. Throwing it lets the caller handle it like a rejected
  // request.
  if (!ok) throw new Error(detail);
}

export const settingTool = (core: HostCore, window: WindowAsker): AssistantTool => ({
  name: 'change_setting',
  description: `Changes a setting of the app. ${Object.entries(SETTINGS)
    .map(([name, [label, ...values]]) => `${name} (${label}): ${values.map(shown).join(', ')}`)
    .join('; ')}.`,
  input: { name: { type: 'string', enum: names }, value: { type: 'string' } },
  required: ['name', 'value'],
  // A wrong name or value throws here already, before there is a summary to show.
  proposes: (input) => {
    const { setting, wanted, words } = changeIn(input);
    return { summary: `Set ${words}`, task: `${setting}: ${shown(wanted)}`, setting };
  },
  run: async (input) => {
    // Checked again from the raw input, so the run does not depend on an earlier proposal.
    const { setting, wanted, words } = changeIn(input);
    await putSetting(core, window, setting, wanted);
    return { text: `Set ${words}.` };
  },
});
