import { useEffect, useEffectEvent, useState } from 'react';
import { bridge } from './bridge';
import { createDictation, type DictationState } from './sound/dictation';
import { useStore } from './store';

/** The microphone of a field that takes dictated text. */
export interface Dictation extends DictationState {
  readonly available: boolean;
  readonly start: () => void;
  readonly stop: () => void;
  readonly toggle: () => void;
  /** Gives up the recording. Nothing is typed. */
  readonly cancel: () => void;
}

/** Records while the user speaks, and gives the words of a recording once. */
export function useDictation(onText: (text: string) => void): Dictation {
  const [dictation] = useState(createDictation);
  const { start, stop, toggle, cancel } = dictation;
  const give = useEffectEvent(onText);
  useEffect(() => dictation.giveTo((text) => give(text)), [dictation]);
  const available = !!bridge.terminal?.dictate;
  return { ...useStore(dictation.state), available, start, stop, toggle, cancel };
}
