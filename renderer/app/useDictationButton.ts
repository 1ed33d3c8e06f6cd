import { type KeyboardEvent, type PointerEvent, useEffect, useState } from 'react';
import { useWindowKeys } from './pageKeys';
import { dictationModeOf, dictationShortcutOf, useSettings } from './settings';
import { formatShortcut } from './shortcuts';
import type { Dictation } from './useDictation';

const NOTE_MS = 4500;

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

/** A button that is held while the user speaks, or pressed before and after, as the settings say. Escape gives up. */
export function useDictationButton(dictation: Dictation) {
  const { phase, start, stop, toggle, cancel } = dictation;
  const { settings } = useSettings();
  const isHold = dictationModeOf(settings) === 'hold';
  const shortcut = dictationShortcutOf(settings);
  const note = useNote(dictation);
  const isListening = phase === 'listening';

  function giveUp(event: globalThis.KeyboardEvent) {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopImmediatePropagation();
    cancel();
  }
  useWindowKeys(giveUp, { first: true, enabled: isListening });

  // The shortcut starts a recording that nobody holds, in both modes.
  const [isPressed, setPressed] = useState(false);
  function hold() {
    setPressed(true);
    start();
  }
  function letGo() {
    setPressed(false);
    stop();
  }
  const held = {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      if (event.button !== 0) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      hold();
    },
    onPointerUp: letGo,
    onPointerCancel() {
      setPressed(false);
      cancel();
    },
    onLostPointerCapture: () => isListening && letGo(),
    onKeyDown: (event: KeyboardEvent) => isPress(event) && hold(),
    onKeyUp: ({ key }: KeyboardEvent) => (key === ' ' || key === 'Enter') && letGo(),
  };
  return {
    isHold,
    isHeld: isHold && isPressed,
    isListening,
    keys: shortcut && formatShortcut(shortcut),
    note,
    press: isHold ? held : { onClick: toggle },
  };
}
