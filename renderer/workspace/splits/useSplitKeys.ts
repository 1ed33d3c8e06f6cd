/*
 * Maps key presses to the actions of a split surface while it is visible. Moving and filling go
 * straight to the view, while splitting, closing and creating go to the owner's callbacks. The
 * handler returns true for a key that it acted on and false for one that it leaves alone.
 */
import { isMac } from '../../app/shortcuts';
import { useAppKeys } from '../useAppKeys';
import type { PaneDirection } from './paneLayout';
import type { SplitView } from './useSplitView';

const ARROW_DIRECTIONS: Readonly<Record<string, PaneDirection>> = {
  ArrowLeft: 'left',
  ArrowRight: 'right',
  ArrowUp: 'up',
  ArrowDown: 'down',
};

interface SplitKeysOptions {
  readonly view: SplitView;
  readonly visible: boolean;
  readonly activeId: string | undefined;
  readonly onSplit: (id: string, direction: 'right' | 'down') => void;
  readonly onClosePane: (id: string) => void;
  /** Runs on the split key when no pane is selected. */
  readonly onCreate?: () => void;
}

export function useSplitKeys(options: SplitKeysOptions): void {
  const { view, visible, activeId, onSplit, onClosePane, onCreate } = options;
  useAppKeys(({ key, altKey, shiftKey }) => {
    // Shift turns "d" into "D", so letters are compared in lower case.
    const letter = key.toLowerCase();
    if (activeId === undefined) {
      if (altKey || letter !== 'd' || !onCreate) return false;
      onCreate();
      return true;
    }
    // Alt is settled first, so Alt with Shift and Enter never reaches the fill toggle below.
    if (altKey) {
      const direction = ARROW_DIRECTIONS[key];
      if (direction) view.move(direction);
      else if (letter === 'd' && !isMac()) onSplit(activeId, 'right');
      else return false;
      return true;
    }
    if (shiftKey && key === 'Enter') view.toggleFill();
    else if (letter === 'd') onSplit(activeId, shiftKey ? 'down' : 'right');
    else if (shiftKey && letter === 'w') onClosePane(activeId);
    else return false;
    return true;
  }, visible);
}
