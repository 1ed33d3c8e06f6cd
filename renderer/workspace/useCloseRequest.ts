import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useIsCovered } from '../app/coveredScreen';
import { onPageKey } from '../app/pageKeys';
import { matchesShortcut } from '../app/shortcuts';
import { raiseEvent, useWindowEvent } from '../app/windowEvents';

/** One key press can arrive twice, as a key and from the menu. */
const SAME_REQUEST_MS = 250;
const HINT_MS = 4000;

interface ClosableShell {
  readonly id: string;
  readonly title: string;
  readonly isBusy: boolean;
}
interface CloseRequestOptions {
  /** The files or the changes cover the whole workspace. */
  readonly hasOverlay: boolean;
  /** The side panel is open, and the user works in it. */
  readonly isInPanel: () => boolean;
  /** The shell that a close request would end, on the terminal surface. */
  readonly focusedShell: () => ClosableShell | undefined;
  readonly closeShell: (id: string) => void;
}

/**
 * Closes the innermost thing that can be closed. A shell in which a program runs needs a second request. Until then this
 * answers its title.
 */
export function useCloseRequest(options: CloseRequestOptions): string | undefined {
  const isCovered = useIsCovered();
  const lastAt = useRef(Number.NEGATIVE_INFINITY);
  const [asked, setAsked] = useState<ClosableShell>();

  function closeShell(): boolean {
    const shell = options.focusedShell();
    if (!shell) return false;
    if (shell.isBusy && asked?.id !== shell.id) {
      setAsked(shell);
      return true;
    }
    setAsked(undefined);
    options.closeShell(shell.id);
    return true;
  }
  const closeFocused = useEffectEvent((): boolean => {
    if (performance.now() - lastAt.current < SAME_REQUEST_MS) return true;
    const isHandled =
      (options.hasOverlay && (raiseEvent('brenvik:surface-close-tab') || true)) ||
      (options.isInPanel() && raiseEvent('brenvik:panel-close-tab')) ||
      closeShell() ||
      raiseEvent('brenvik:pane-close');
    if (isHandled) lastAt.current = performance.now();
    return isHandled;
  });
  useWindowEvent('brenvik:close-request', (_request, take) => {
    if (closeFocused()) take();
  });

  useEffect(() => {
    if (!asked || isCovered) return;
    const timer = setTimeout(() => setAsked(undefined), HINT_MS);
    // The hint says to press Control+W again. In a shell with the focus that key would delete a word.
    const stopHearing = onPageKey((event) => {
      if (!matchesShortcut(event, 'Mod+W') || !closeFocused()) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    });
    return () => {
      clearTimeout(timer);
      stopHearing();
    };
  }, [asked, isCovered]);
  return asked && (asked.title || 'this shell');
}
