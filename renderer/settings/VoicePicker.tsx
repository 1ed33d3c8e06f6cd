/*
 * Lets the user choose the assistant's voice and hear a sample of it. A choice is saved and played
 * at the same time, while the Play button only fetches the sample of the voice shown. The ref for
 * the voice wanted last decides which answer may still change the state or reach the player.
 */
import { Play } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { ask } from '../app/ask';
import { bridge } from '../app/bridge';
import { Button } from '../app/controls/Button';
import { Select } from '../app/controls/Select';
import { useSettings } from '../app/settings';
import { PcmPlayer } from '../app/sound/pcmPlayer';
import { VOICE_NAMES } from './choices';
import { SettingsError } from './SettingsError';
import { SettingsRow } from './SettingsRow';

const FAILED = 'Could not play that voice.';
const DEFAULT_VOICE = 'Zephyr';
const VOICES = [
  { value: '', label: 'Default' },
  ...VOICE_NAMES.map((name) => ({ value: name, label: name })),
];

/** The voice of the assistant. A chosen voice is heard at once. */
export function VoicePicker() {
  const { settings, updateSettings } = useSettings();
  // The initializer function builds one player per mount. A plain `new PcmPlayer()` as the
  // argument would build one on every render.
  const [player] = useState(() => new PcmPlayer());
  const [isFetching, setFetching] = useState(false);
  const [error, setError] = useState<string>();
  /** The voice whose sample was asked for last. */
  const wanted = useRef<string>(undefined);
  useEffect(
    () => () => {
      // Clearing this first makes a late answer fail the check in playSample, so no sample is
      // queued on a disposed player.
      wanted.current = undefined;
      player.dispose();
    },
    [player],
  );

  const stored = settings?.assistantVoiceName;
  // Only a stored name that is among the options reaches the select.
  const voice = VOICES.some(({ value }) => value === stored) ? (stored ?? '') : '';

  async function playSample(name: string) {
    wanted.current = name;
    setError(undefined);
    setFetching(true);
    const answer = await ask(bridge.assistant?.previewVoice?.(name || DEFAULT_VOICE), FAILED);
    // If Puck is picked and then Kore, Puck's answer stops here and leaves the busy state for
    // Kore's answer to end.
    if (wanted.current !== name) return;
    setFetching(false);
    if (!answer.success || !answer.audio) {
      setError((!answer.success && answer.error) || FAILED);
      return;
    }
    // Two requests for the same voice both pass the check above, so earlier sound is stopped
    // before the new sample is queued.
    player.stop();
    player.enqueue(answer.audio);
  }
  return (
    <>
      <SettingsRow
        title="Voice"
        help="Which voice the assistant speaks with. Takes effect the next time you start a voice session."
      >
        <div className="actions">
          <Select
            label="Assistant voice"
            labelHidden
            options={VOICES}
            value={voice}
            onChange={(name) => {
              void updateSettings({ assistantVoiceName: name });
              // The name is passed along because `voice` in this render still holds the previous
              // choice.
              void playSample(name);
            }}
          />
          <Button
            icon={Play}
            title="Hear this voice"
            busy={isFetching && 'Playing…'}
            onClick={() => void playSample(voice)}
          >
            Play
          </Button>
        </div>
      </SettingsRow>
      <SettingsError message={error} />
    </>
  );
}
