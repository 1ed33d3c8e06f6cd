import type { RefObject } from 'react';
import { isInLayer, useWindowKeys } from './pageKeys';

interface FullScreenKeys {
  isShown: boolean;
  onEscape: () => void;
  onOther?: (event: KeyboardEvent) => void;
}

/** The keys of a view that lies over a whole screen. A menu or a question above it goes first. */
export function useFullScreenKeys(
  view: RefObject<HTMLElement | null>,
  { isShown, onEscape, onOther }: FullScreenKeys,
): void {
  useWindowKeys(
    (event) => {
      const { key, target, defaultPrevented, isComposing } = event;
      if (defaultPrevented || isComposing) return;
      if (isInLayer(target) && !view.current?.contains(target as Node)) return;
      if (key !== 'Escape') return onOther?.(event);
      event.preventDefault();
      onEscape();
    },
    { enabled: isShown },
  );
}
