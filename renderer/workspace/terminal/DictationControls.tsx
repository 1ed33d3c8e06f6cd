/*
 * Draws a microphone button and, beside it, a status bubble. The dictation object supplies the
 * phase and the sound level, and the button hook turns them into the press handlers, the key hint
 * and the held and listening states. The bubble is there only while there is text for it.
 */
import { IconButton } from '../../app/controls/IconButton';
import { Spinner } from '../../app/controls/Spinner';
import type { Dictation } from '../../app/useDictation';
import { useDictationButton } from '../../app/useDictationButton';

const HOLD = 'Hold to dictate into this terminal';
const PRESS = 'Dictate into this terminal';
/** The bars in the middle are higher. */
const BARS = [0.55, 0.85, 1, 0.75, 0.5];
/**
 * Clamped to 0.18–1, so silence still leaves a stub and loud sound stays inside the bubble. At
 * level 0.5, the weight 0.55 gives 0.605, and the weight 1 gives 1.1, which is cut to 1.
 */
const barHeight = (level: number, weight: number) =>
  Math.min(1, Math.max(0.18, level * 2.2 * weight));

/** The microphone button of a terminal, and the level while it records. */
export function DictationControls({ dictation }: { dictation: Dictation }) {
  const { phase, level } = dictation;
  const { isHold, isHeld, isListening, keys, note, press } = useDictationButton(dictation);

  // The key hint is left out when there are no keys, which leaves "Listening — press again to
  // type".
  const again = `Listening — press again${keys ? ` or ${keys}` : ''} to type`;
  const listening = isHeld ? 'Listening — release to type' : again;
  // Listening wins over transcribing, and the hook's note appears only when neither applies.
  const text = isListening ? listening : phase === 'transcribing' ? 'Transcribing…' : note;

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the terminal's menu from opening
    <div className="terminal-pane-dictation" onContextMenu={(event) => event.stopPropagation()}>
      {text && (
        <span className="float terminal-pane-voice" role="status">
          {isListening && (
            <span className="terminal-pane-bars" aria-hidden>
              {BARS.map((weight) => (
                <i key={weight} style={{ scale: `1 ${barHeight(level, weight)}` }} />
              ))}
            </span>
          )}
          {phase === 'transcribing' && <Spinner />}
          {text}
        </span>
      )}
      <IconButton
        icon="mic"
        small
        label={isHold ? HOLD : PRESS}
        tip={isHold ? HOLD : `${PRESS} — press to start, again to stop`}
        keys={keys}
        pressed={isListening}
        {...press}
      />
    </div>
  );
}
