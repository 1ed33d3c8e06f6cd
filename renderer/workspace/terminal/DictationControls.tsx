import { useEffect, useState } from 'react';
import { IconButton } from '../../app/controls/IconButton';
import { Spinner } from '../../app/controls/Spinner';
import { useWindowKeys } from '../../app/pageKeys';
import { dictationModeOf, dictationShortcutOf, useSettings } from '../../app/settings';
import { formatShortcut } from '../../app/shortcuts';
import type { Dictation } from './useDictation';

const HOLD = 'Hold to dictate into this terminal';
const PRESS = 'Dictate into this terminal';
const NOTE_MS = 4500;
/** The bars in the middle are higher. */
const BARS = [0.55, 0.85, 1, 0.75, 0.5];
const barHeight = (level: number, weight: number) =>
  Math.min(1, Math.max(0.18, level * 2.2 * weight));

const isPress = ({ key, repeat }: { key: string; repeat: boolean }) =>
  (key === ' ' || key === 'Enter') && !repeat;

function useNote({ note, phase }: Dictation): string | undefined {
  const [shown, setShown] = useState<string>();
  useEffect(() => {
    setShown(phase === 'idle' ? note : undefined);
    const timer = setTimeout(() => setShown(undefined), NOTE_MS);
    return () => clearTimeout(timer);
  }, [note, phase]);
  return shown;
}

/** The microphone button of a terminal, and the level while it records. */
export function DictationControls({ dictation }: { dictation: Dictation }) {
  const { phase, level, start, stop, toggle, cancel } = dictation;
  const { settings } = useSettings();
  const isHold = dictationModeOf(settings) === 'hold';
  const shortcut = dictationShortcutOf(settings);
  const keys = shortcut && formatShortcut(shortcut);
  const note = useNote(dictation);
  const isListening = phase === 'listening';

  function giveUp(event: KeyboardEvent) {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopImmediatePropagation();
    cancel();
  }
  useWindowKeys(giveUp, { first: true, enabled: isListening });

  const again = `Listening — press again${keys ? ` or ${keys}` : ''} to type`;
  const listening = isHold ? 'Listening — release to type' : again;
  const text = isListening ? listening : phase === 'transcribing' ? 'Transcribing…' : note;

  const held = {
    onPointerDown: (event: React.PointerEvent<HTMLElement>) => {
      if (event.button !== 0) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      start();
    },
    onPointerUp: stop,
    onPointerCancel: cancel,
    onLostPointerCapture: () => isListening && stop(),
    onKeyDown: (event: React.KeyboardEvent) => isPress(event) && start(),
    onKeyUp: ({ key }: React.KeyboardEvent) => (key === ' ' || key === 'Enter') && stop(),
  };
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
        {...(isHold ? held : { onClick: toggle })}
      />
    </div>
  );
}
