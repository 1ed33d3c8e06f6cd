import { useState } from 'react';

const kept = new Map<string, string>();

/** A text that the user is writing. It is still there when its window or the whole screen comes back. */
export function useKeptText(key: string): readonly [string, (text: string) => void] {
  const [text, setText] = useState(() => kept.get(key) ?? '');
  function change(next: string) {
    setText(next);
    if (next) kept.set(key, next);
    else kept.delete(key);
  }
  return [text, change];
}
