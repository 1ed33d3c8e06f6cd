/*
 * Shows a context menu in the page of the calling window, or else of the focused or first one, and
 * answers null without a window or a choice.
 */
import { askPage } from '../askPage';
import { hostHandle } from '../host';
import { getFocusedOrFirstWindow } from '../windowManager';

export function registerContextMenu(): void {
  hostHandle('menu:showContext', async (event, items) => {
    const window = event.window ?? getFocusedOrFirstWindow();
    if (!window) return null;
    return (
      (await askPage(window, 'brenvik:context-menu', Array.isArray(items) ? items : [])) || null
    );
  });
}
