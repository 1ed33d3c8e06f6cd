import { useSyncExternalStore } from 'react';
import { isWebMode } from './webMode';

const SMALL = '(max-width: 760px), (pointer: coarse) and (max-height: 500px)';

function useMedia(query: string): boolean {
  return useSyncExternalStore(
    (changed) => {
      const media = matchMedia(query);
      media.addEventListener('change', changed);
      return () => media.removeEventListener('change', changed);
    },
    () => matchMedia(query).matches,
  );
}

/** The small-screen layout of the web client. */
export const isCompactLayout = () => isWebMode() && matchMedia(SMALL).matches;
export const useCompactLayout = () => useMedia(SMALL) && isWebMode();

const TOUCH = `${SMALL}, (pointer: coarse)`;
/** Also on a tablet, which has room for the whole layout. */
export const isTouchLayout = () => isWebMode() && matchMedia(TOUCH).matches;
export const useTouchLayout = () => useMedia(TOUCH) && isWebMode();
