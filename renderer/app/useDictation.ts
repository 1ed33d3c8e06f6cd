/** The state of the microphone, for a field that takes dictated text. */
export interface Dictation {
  readonly phase: 'idle' | 'listening' | 'transcribing';
  /** The loudness of the voice, from 0 to 1. */
  readonly level: number;
  /** What the user should know about the last recording. */
  readonly note?: string;
  readonly available: boolean;
  readonly start: () => void;
  readonly stop: () => void;
  readonly toggle: () => void;
  readonly cancel: () => void;
}

const nothing = () => undefined;
const NOT_THERE_YET: Dictation = {
  phase: 'idle',
  level: 0,
  available: false,
  start: nothing,
  stop: nothing,
  toggle: nothing,
  cancel: nothing,
};

/** Recording is not built yet. So it is not available: no control is shown, and the command stays unanswered. */
export function useDictation(_onText: (text: string) => void): Dictation {
  return NOT_THERE_YET;
}
