import type { ContextMenuItem } from '@brenvik/shared-types';
import type { ShellWindow } from '@brenvik/shell/contract';
import { hostHandle } from '../host';
import { listen } from '../pageChannels';
import { getFocusedOrFirstWindow } from '../windowManager';

/** Menus are drawn by the page, in the app's look; only page and desktop process use these two names. */
const SHOW = 'menu:popup';
const CHOSEN = 'menu:popupChosen';

const open = new Map<number, (choice: string | null) => void>();
let last = 0;

function popup(window: ShellWindow, items: readonly ContextMenuItem[]): Promise<string | null> {
  last += 1;
  const id = last;
  return new Promise((resolve) => {
    const stopWatching = window.on('closed', () => settle(null));
    const settle = (choice: string | null) => {
      stopWatching();
      open.delete(id);
      resolve(choice);
    };
    open.set(id, settle);
    window.send(SHOW, id, items);
  });
}

export function registerContextMenu(): void {
  listen(CHOSEN, (_window, [id, choice]) => {
    open.get(Number(id))?.(typeof choice === 'string' && choice !== '' ? choice : null);
  });
  hostHandle('menu:showContext', async (event, items) => {
    const window = event.window ?? getFocusedOrFirstWindow();
    return window ? popup(window, Array.isArray(items) ? items : []) : null;
  });
}
