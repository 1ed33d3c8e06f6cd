import type { ContextMenuItem } from '@brenvik/shared-types';
import { bridge } from '../bridge';

/** The id of the chosen entry. Null when the user chose none, or the page has no such menu. */
export async function showContextMenu(items: readonly ContextMenuItem[]): Promise<string | null> {
  const menu: Partial<typeof bridge.menu> | undefined = bridge.menu;
  try {
    return (await menu?.showContext?.(items)) ?? null;
  } catch {
    // To the user, a menu that does not open is a click without an effect.
    return null;
  }
}
