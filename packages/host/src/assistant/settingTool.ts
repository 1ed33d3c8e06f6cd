import { IPC, type Preferences } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { OWN_REQUEST } from '../ownRequest';
import type { AssistantTool } from './assistantTool';

type Values = readonly (string | boolean)[];
const SWITCH: Values = [true, false];

/**
 * Settings that the user may change through the assistant, with their values. What protects the user is not among them:
 * whether the assistant asks first, what leaves this computer, and what agents may do.
 */
const SETTINGS: Partial<Readonly<Record<keyof Preferences, Values>>> = {
  chatNotifications: SWITCH,
  assistantNotifications: SWITCH,
  updateNotifications: SWITCH,
  assistantFocusMode: SWITCH,
  assistantSounds: SWITCH,
  assistantPuck: SWITCH,
  assistantPanelPosition: ['left', 'right'],
  dictationMode: ['hold', 'toggle'],
  showUsagePanel: SWITCH,
  usagePanelView: ['full', 'compact', 'title'],
  usageDisplay: ['used', 'remaining'],
};
const names = Object.keys(SETTINGS) as (keyof Preferences)[];

function changeIn({ name, value }: Readonly<Record<string, unknown>>) {
  const setting = names.find((known) => known === name);
  const values = setting && SETTINGS[setting];
  if (!values) throw new Error(`Only the user changes this. You can change: ${names.join(', ')}.`);
  // Models write a switch as a text.
  const wanted = values.find((one) => String(one) === String(value));
  if (wanted === undefined) throw new Error(`"${setting}" can be: ${values.join(', ')}.`);
  return { setting, wanted };
}

export const settingTool = ({ router }: HostCore): AssistantTool => ({
  name: 'change_setting',
  description: `Changes a setting of the app. ${names.map((name) => `${name}: ${SETTINGS[name]?.join(' or ')}`).join('; ')}.`,
  input: { name: { type: 'string', enum: names }, value: { type: 'string' } },
  required: ['name', 'value'],
  proposes: (input) => {
    const { setting, wanted } = changeIn(input);
    return { summary: `Change the setting ${setting}`, task: `${setting}: ${wanted}`, setting };
  },
  run: async (input) => {
    const { setting, wanted } = changeIn(input);
    await router.invoke(OWN_REQUEST, IPC.settings.updatePreferences, [{ [setting]: wanted }]);
    return { text: `${setting} is ${wanted} now.` };
  },
});
