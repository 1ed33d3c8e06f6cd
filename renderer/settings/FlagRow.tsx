import type { Preferences, Settings } from '@brenvik/shared-types';
import { Switch } from '../app/controls/Switch';
import { useSettings } from '../app/settings';
import { SettingsRow } from './SettingsRow';

type Flag = {
  [Name in keyof Preferences]-?: boolean extends Preferences[Name] ? Name : never;
}[keyof Preferences];

/** These are off until the user turns them on. All others are on by default. */
const OFF_AT_FIRST: ReadonlySet<Flag> = new Set(['assistantAutoApprove', 'assistantFocusMode']);

export const isFlagOn = (settings: Settings | undefined, flag: Flag) =>
  OFF_AT_FIRST.has(flag) ? settings?.[flag] === true : settings?.[flag] !== false;

interface FlagRowProps {
  flag: Flag;
  title: string;
  help: string;
  /** The name of the switch. */
  label: string;
}

/** A preference that is on or off. */
export function FlagRow({ flag, title, help, label }: FlagRowProps) {
  const { settings, updateSettings } = useSettings();
  return (
    <SettingsRow {...{ title, help }}>
      <Switch
        label={label}
        checked={isFlagOn(settings, flag)}
        onChange={(isOn) => void updateSettings({ [flag]: isOn })}
      />
    </SettingsRow>
  );
}
