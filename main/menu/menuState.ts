import { DEFAULT_SNAPSHOT, type MenuState } from '@brenvik/shared-types';
import type { ShellWindow } from '@brenvik/shell/contract';
import { listen } from '../pageChannels';
import { getAllWindows, getFocusedOrFirstWindow } from '../windowManager';

/** The commands that each page can run now. Pages draw the menu themselves; the assistant needs this list. */
const snapshots = new Map<number, MenuState>();

function keep(window: ShellWindow, published: MenuState): void {
  const known = snapshots.get(window.id);
  // Messages can arrive out of order. A new document starts again with revision 1.
  if (known && published.revision > 1 && published.revision <= known.revision) return;
  if (!known) window.on('closed', () => snapshots.delete(window.id));
  snapshots.set(window.id, published);
}

export function installMenu(): void {
  listen('menu:setState', (window, [state]) => {
    const published = state as Partial<MenuState> | null;
    if (typeof published?.revision !== 'number') return;
    keep(window, { ...DEFAULT_SNAPSHOT, ...published });
  });
}

/** The commands that can run in the focused window now. */
export function focusedCapabilities(): MenuState['context'] {
  const window = getAllWindows().find((open) => open.isFocused) ?? getFocusedOrFirstWindow();
  return { ...snapshots.get(window?.id ?? 0)?.context };
}
