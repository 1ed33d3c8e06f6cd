import { useState } from 'react';
import { useVisibleInterval } from '../../app/useVisibleInterval';

/** Draws the component again and again, so that ages and deadlines in it stay true. */
export function useRedraw(everyMs: number, isEnabled: boolean): void {
  const [, setCount] = useState(0);
  useVisibleInterval(() => setCount((count) => count + 1), everyMs, isEnabled);
}
