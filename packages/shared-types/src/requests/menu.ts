import type { WhenKey } from '../commands';
import type { ShortcutMap } from '../shortcuts';
import type { ArgumentKinds } from './argumentKinds';

export type ContextMenuItem =
  | {
      readonly id: string;
      readonly label: string;
      readonly accelerator?: string;
      readonly enabled?: boolean;
      readonly type?: 'normal';
    }
  | { readonly type: 'separator' };

/** The state of a window's controls. The menu shows the one of the focused window. */
export interface MenuState {
  readonly shortcuts: ShortcutMap;
  readonly context: Readonly<Partial<Record<WhenKey, boolean>>>;
  readonly recent: readonly string[];
  /** The state with the highest revision is used. */
  readonly revision: number;
}

export interface MenuRequests {
  /** The id of the item clicked, or null. */
  'menu:showContext': (items: readonly ContextMenuItem[]) => string | null;
}
export interface MenuMessages {
  'menu:setState': (state: MenuState) => void;
}
export interface MenuEvents {
  'menu:action': [actionId: string];
}

export const menuArguments: ArgumentKinds<MenuRequests & MenuMessages> = {
  'menu:showContext': ['list'],
  'menu:setState': ['record'],
};
