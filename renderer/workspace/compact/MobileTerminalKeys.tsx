/*
 * Sends key bytes to a shell from a row of buttons. The component remembers the terminal input
 * that last had the focus, and a press first gives the focus back to it and then types the bytes
 * into the shell named by `terminalId`. Cancelled pointer and mouse presses keep the buttons from
 * taking the focus in the first place.
 */
import { useEffect, useRef, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { typeInto } from '../terminal/typeInto';
import './MobileTerminalKeys.css';

/**
 * The name is the spoken label and also the React key, so it must be unique within its list.
 */
type MobileKey = readonly [label: string, bytes: string, name: string];

/** Keys that the keyboard of a phone does not have. */
export const MOBILE_KEYS: readonly MobileKey[] = [
  ['esc', '\x1b', 'Escape'],
  ['tab', '\t', 'Tab'],
  ['↑', '\x1b[A', 'Up'],
  ['↓', '\x1b[B', 'Down'],
  ['←', '\x1b[D', 'Left'],
  ['→', '\x1b[C', 'Right'],
  ['|', '|', 'Pipe'],
  ['~', '~', 'Tilde'],
  ['/', '/', 'Slash'],
  ['-', '-', 'Dash'],
];
/** Control with a letter sends the letter's number in the alphabet. */
export const MOBILE_CTRL_KEYS: readonly MobileKey[] = [...'CDZLRAEUW'].map((letter) => [
  `^${letter}`,
  String.fromCharCode(letter.charCodeAt(0) - 64),
  `Control ${letter}`,
]);

/** Keys for the selected shell. They do not take the focus, so the phone's keyboard stays open. */
export function MobileTerminalKeys({ terminalId }: { terminalId: string | undefined }) {
  const [isControl, setControl] = useState(false);
  const terminal = useRef<HTMLElement>(null);

  // `focusin` bubbles up to the document, which `focus` does not, so one listener serves terminals
  // that are mounted later.
  useEffect(() => {
    const remember = ({ target }: FocusEvent) => {
      if (target instanceof HTMLElement && target.matches('.xterm-helper-textarea'))
        terminal.current = target;
    };
    document.addEventListener('focusin', remember);
    return () => document.removeEventListener('focusin', remember);
  }, []);
  function giveFocusBack() {
    // The remembered element may have left the page with its terminal.
    if (terminal.current?.isConnected) terminal.current.focus({ preventScroll: true });
  }
  function press(bytes: string) {
    giveFocusBack();
    if (terminalId) void typeInto(terminalId, bytes);
  }

  return (
    <div
      className="mobile-keys"
      role="toolbar"
      aria-label="Terminal keys"
      onPointerDown={(event) => event.preventDefault()}
      onMouseDown={(event) => event.preventDefault()}
    >
      <Button
        small
        aria-pressed={isControl}
        onClick={() => {
          giveFocusBack();
          // Control stays on until it is pressed again; sending a letter does not reset it.
          setControl(!isControl);
        }}
      >
        ctrl
      </Button>
      {(isControl ? MOBILE_CTRL_KEYS : MOBILE_KEYS).map(([label, bytes, name]) => (
        <Button
          key={name}
          small
          aria-label={name}
          disabled={!terminalId}
          onClick={() => press(bytes)}
        >
          {label}
        </Button>
      ))}
    </div>
  );
}
