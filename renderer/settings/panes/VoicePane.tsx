/*
 * Draws the voice settings in two groups, one for talking to the assistant and one for dictation
 * into the terminals. Only the two dictation controls are driven from here: they read the shared
 * settings through helpers and write one field back with updateSettings. The key, the voice and
 * the orb get neither value nor callback from this pane, as their components are rendered without
 * them.
 */
import { Segmented } from '../../app/controls/Segmented';
import { dictationModeOf, dictationShortcutOf, useSettings } from '../../app/settings';
import { isMac } from '../../app/shortcuts';
import { FlagRow } from '../FlagRow';
import { SecretFields } from '../SecretFields';
import { SettingsGroup, SettingsRow } from '../SettingsRow';
import { ShortcutRecorder } from '../ShortcutRecorder';
import { VoicePicker } from '../VoicePicker';

export function VoicePane() {
  // Both serve the dictation rows only. The values 'hold' and 'toggle' go into the settings as
  // dictationMode, so renaming one here would part it from what users have already saved.
  const { settings, updateSettings } = useSettings();
  // The one Gemini key serves both groups, which is why its field comes first and the dictation
  // help points back to it. The remark about held chords joins the shortcut help only where
  // isMac() is true; elsewhere the sentence ends after 'stop'.
  return (
    <>
      <SettingsGroup title="Talking to the assistant">
        <SettingsRow
          tall
          title="Voice (Gemini key)"
          help="The assistant talks with you over a live Gemini session — it hears and answers in your voice, and you can interrupt it. A free key from aistudio.google.com is enough."
        >
          <SecretFields
            fields={[
              {
                ...{ name: 'geminiApiKey', label: 'Gemini API key', type: 'password' },
                placeholder: 'AIza…',
              },
            ]}
          />
        </SettingsRow>
        <VoicePicker />
        <FlagRow
          flag="assistantPuck"
          title="Voice orb"
          help="While a voice session is running, float a small orb on the desktop — draggable anywhere, click to mute. Turning it off leaves the call in the panel only."
          label="Show the orb during a call"
        />
      </SettingsGroup>
      <SettingsGroup title="Dictation">
        <SettingsRow
          title="Dictation into the terminal"
          help="Every terminal has a microphone in its corner. What you say is typed onto the prompt — never with an Enter; that key stays yours. Uses the Gemini key above. Hold to talk, or press once to start and again to stop."
        >
          <Segmented
            label="Dictation mode"
            options={[
              { value: 'hold', label: 'Hold to talk' },
              { value: 'toggle', label: 'Press to start' },
            ]}
            value={dictationModeOf(settings)}
            onChange={(dictationMode) => void updateSettings({ dictationMode })}
          />
        </SettingsRow>
        <SettingsRow
          title="Dictation shortcut"
          help={`Works whenever Brenvik is focused; the terminal that has the keyboard takes the words. Press once to start and again to stop${isMac() ? ' — a held chord cannot be let go on macOS' : ''}.`}
        >
          <ShortcutRecorder
            shortcut={dictationShortcutOf(settings)}
            onChange={(dictationShortcut) => void updateSettings({ dictationShortcut })}
          />
        </SettingsRow>
      </SettingsGroup>
    </>
  );
}
