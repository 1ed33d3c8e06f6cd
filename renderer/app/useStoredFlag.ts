import { useState } from 'react';
import { readStorage, writeStorage } from './storage';

/** What is open or closed, as this computer's pages remember it. */
export function useStoredFlag(key: string, initial = false) {
  const [isOn, setOn] = useState(() =>
    initial ? readStorage(key) !== '0' : readStorage(key) === '1',
  );
  const change = (next: boolean) => {
    setOn(next);
    writeStorage(key, next ? '1' : '0');
  };
  return [isOn, change] as const;
}
