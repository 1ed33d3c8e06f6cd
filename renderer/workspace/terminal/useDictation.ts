/** What a field that can be dictated into knows of the microphone. */
export interface Dictation {
  readonly phase: 'idle' | 'listening' | 'transcribing';
  /** Of the voice, 0 to 1. */
  readonly level: number;
  /** How the last attempt went. */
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

/** Nothing records yet, and it says so: no control shows, and the command goes on to others. */
export function useDictation(_onText: (text: string) => void): Dictation {
  return NOT_THERE_YET;
}
