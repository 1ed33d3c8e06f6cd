import { useSyncExternalStore } from 'react';
import { isWebMode } from './webMode';

const isSmall = () => matchMedia('(max-width: 760px), (pointer: coarse) and (max-height: 500px)');

/** The small-screen layout of the web client. */
export const isCompactLayout = () => isWebMode() && isSmall().matches;

function watch(changed: () => void) {
  if (!isWebMode()) return () => {};
  const media = isSmall();
  media.addEventListener('change', changed);
  return () => media.removeEventListener('change', changed);
}
export const useCompactLayout = () => useSyncExternalStore(watch, isCompactLayout);
