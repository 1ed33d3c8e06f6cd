/*
 * Turns microphone failures into sentences that tell the user where to look. The place named
 * depends on where access is granted: in the browser for the web mode, otherwise in the settings
 * of the platform that the bridge reports.
 */
import { messageOf } from '@brenvik/shared-types';
import { bridge } from '../bridge';
import { isWebMode } from '../webMode';

/** Where the user finds the microphone in the settings of the system. */
const SYSTEMS = {
  darwin: {
    access: 'System Settings › Privacy & Security › Microphone',
    input: 'System Settings › Sound',
  },
  win32: {
    access: 'Settings › Privacy & security › Microphone',
    input: 'Settings › System › Sound',
  },
  other: {
    access: "your system's privacy settings",
    input: "your system's sound settings",
  },
} as const;

function places(): { readonly access: string; readonly input: string } {
  const platform = bridge.app?.getPlatform?.();
  // A platform that is missing or unknown gets the general wording.
  const system = platform === 'darwin' || platform === 'win32' ? platform : 'other';
  // The browser may run on another computer than Brenvik does.
  return isWebMode()
    ? { access: "the browser's settings for this page", input: "your system's sound settings" }
    : SYSTEMS[system];
}

/** Why the microphone did not open. */
export function microphoneProblem(error: unknown): string {
  const message = messageOf(error);
  // The name catches the browser's own refusal; the pattern catches errors that tell of it only in
  // their text.
  const isRefused =
    (error instanceof DOMException && error.name === 'NotAllowedError') ||
    /permission|denied|not allowed/i.test(message);
  return isRefused
    ? `Microphone access was refused — allow it in ${places().access}.`
    : `Could not open the microphone: ${message}`;
}

export const noSoundText = (contextState: string) =>
  `The microphone is open but no audio is arriving (input ${contextState}). Check which input device is selected in ${places().input}.`;

export function silenceText(): string {
  const { access, input } = places();
  // The hint about macOS is left out in web mode, where the browser's settings decide.
  return bridge.app?.getPlatform?.() === 'darwin' && !isWebMode()
    ? `The microphone is delivering pure silence — macOS does that when the app was never granted access. Check ${access}; a development build started from a terminal is never offered the prompt at all.`
    : `The microphone is delivering pure silence. Check in ${input} that it is the right one and not muted.`;
}

/**
 * Dictation passes this as the reason for ending, so it takes precedence over the note about the
 * transcription.
 */
export const MICROPHONE_GONE = 'The microphone was unplugged.';
