/*
 * Draws the microphone button, with a note or a spinner beside it when there is something to tell.
 * useDictationButton supplies the press handlers and says whether the button is held or pressed,
 * and the label and tip are worded to match.
 */
import type { CSSProperties } from 'react';
import { IconButton } from '../../app/controls/IconButton';
import { Spinner } from '../../app/controls/Spinner';
import type { Dictation } from '../../app/useDictation';
import { useDictationButton } from '../../app/useDictationButton';

const HOLD = 'Hold to dictate into the message';
const PRESS = 'Dictate into the message';

interface DictationButtonProps {
  dictation: Dictation;
  isDisabled: boolean;
}

export function DictationButton({ dictation, isDisabled }: DictationButtonProps) {
  // The level sets the ring in whole pixels from 0 to 5. A level of 0.2 gives 0.44 × 5 = 2.2, so
  // 2px; from about 0.41 on it stays at 5px.
  const { phase, level } = dictation;
  const { isHold, isHeld, isListening, keys, note, press } = useDictationButton(dictation);
  const listening = isHeld
    ? 'Listening — release to type'
    : 'Listening — press again to type, Esc to discard';
  const resting = isHold ? HOLD : `${PRESS} — press to start, again to stop`;
  const isTranscribing = phase === 'transcribing';
  // The ring around the button grows with the voice.
  const spread = Math.round(Math.min(1, level * 2.2) * 5);
  return (
    <>
      {note && (
        <span className="composer-voice" role="status" data-tone="warn">
          {note}
        </span>
      )}
      {isTranscribing && <Spinner label="Transcribing" />}
      <IconButton
        icon="mic"
        small
        className="composer-dictate"
        style={isListening ? ({ '--spread': `${spread}px` } as CSSProperties) : undefined}
        label={isHold ? HOLD : PRESS}
        tip={isListening ? listening : isTranscribing ? 'Transcribing…' : resting}
        keys={keys}
        pressed={isListening}
        disabled={isDisabled}
        {...press}
      />
    </>
  );
}
