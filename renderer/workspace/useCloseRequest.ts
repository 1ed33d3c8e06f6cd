import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useIsCovered } from '../app/coveredScreen';
import { onPageKey } from '../app/pageKeys';
import { matchesShortcut } from '../app/shortcuts';
import { raiseEvent, useWindowEvent } from '../app/windowEvents';

/** One press can arrive as a key and as a choice in the menu. */
const SAME_REQUEST_MS = 250;
const HINT_MS = 4000;

interface ClosableShell {
  readonly id: string;
  readonly title: string;
  readonly isBusy: boolean;
}
interface CloseRequestOptions {
  /** Files or changes lie over the whole workspace. */
  readonly hasOverlay: boolean;
  /** The side panel is open, and the person works in it. */
  readonly isInPanel: () => boolean;
  /** On the terminal surface: the shell that a close would end. */
  readonly focusedShell: () => ClosableShell | undefined;
  readonly closeShell: (id: string) => void;
}

/**
 * Closes the innermost thing that can be closed. A shell that runs something is ended only by a second request: the
 * answer is the title of the shell that waits for it.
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
      closeShell();
    if (isHandled) lastAt.current = performance.now();
    return isHandled;
  });
  useWindowEvent('brenvik:close-request', (_request, take) => {
    if (closeFocused()) take();
  });

  useEffect(() => {
    if (!asked || isCovered) return;
    const timer = setTimeout(() => setAsked(undefined), HINT_MS);
    // The hint names a key that a shell with the focus has another use for: not while it is asked for.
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
