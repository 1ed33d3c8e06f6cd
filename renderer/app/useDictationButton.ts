import {
  type KeyboardEvent,
  type PointerEvent,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';
import { useWindowKeys } from './pageKeys';
import { dictationModeOf, dictationShortcutOf, useSettings } from './settings';
import { formatShortcut } from './shortcuts';
import type { Dictation } from './useDictation';

const NOTE_MS = 4500;
const LOOK_MS = 250;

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

const canBeUsed = (button: HTMLElement | null) =>
  !!button?.checkVisibility({ visibilityProperty: true }) && !button.closest('[inert], :disabled');

/**
 * The microphone is open only while the user sees it. The terminal or the chat can be covered, hidden or closed in many
 * ways, so the button itself is looked at.
 */
function useStopUnseen(isListening: boolean, stop: () => void) {
  const button = useRef<HTMLButtonElement>(null);
  const stopNow = useEffectEvent(stop);
  useEffect(() => {
    if (!isListening) return;
    const looks = setInterval(() => canBeUsed(button.current) || stopNow(), LOOK_MS);
    return () => clearInterval(looks);
  }, [isListening]);
  useEffect(() => () => stopNow(), []);
  return button;
}

/** A button that is held while the user speaks, or pressed before and after, as the settings say. Escape gives up. */
export function useDictationButton(dictation: Dictation) {
  const { phase, start, stop, toggle, cancel } = dictation;
  const { settings } = useSettings();
  const isHold = dictationModeOf(settings) === 'hold';
  const shortcut = dictationShortcutOf(settings);
  const note = useNote(dictation);
  const isListening = phase === 'listening';
  const ref = useStopUnseen(isListening, stop);

  function giveUp(event: globalThis.KeyboardEvent) {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopImmediatePropagation();
    cancel();
  }
  useWindowKeys(giveUp, { first: true, enabled: isListening });

  // The shortcut starts a recording that nobody holds, in both modes.
  const [heldBy, setHeldBy] = useState<'pointer' | 'key'>();
  function hold(by: 'pointer' | 'key') {
    setHeldBy(by);
    start();
  }
  function letGo() {
    setHeldBy(undefined);
    stop();
  }
  const held = {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      if (event.button !== 0) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      hold('pointer');
    },
    onPointerUp: letGo,
    onPointerCancel() {
      setHeldBy(undefined);
      cancel();
    },
    onLostPointerCapture: () => isListening && letGo(),
    onKeyDown: (event: KeyboardEvent) => isPress(event) && hold('key'),
    onKeyUp: ({ key }: KeyboardEvent) => (key === ' ' || key === 'Enter') && letGo(),
    // The key may be released elsewhere.
    onBlur: () => heldBy === 'key' && letGo(),
  };
  return {
    isHold,
    isHeld: isHold && heldBy !== undefined,
    isListening,
    keys: shortcut && formatShortcut(shortcut),
    note,
    press: { ref, ...(isHold ? held : { onClick: toggle }) },
  };
}
