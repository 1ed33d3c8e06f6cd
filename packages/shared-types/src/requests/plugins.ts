/*
 * Declares how a page lists plugins, switches them on or off, grants their permissions and tests
 * them. The answers that change something can carry the plugin list again, so a page can redraw
 * from the answer without another request.
 */
import type { ArgumentKinds } from './argumentKinds';

export interface PluginPermission {
  readonly id: string;
  readonly label: string;
  readonly detail?: string;
  readonly granted: boolean;
  /** True when the app can do something about it. */
  readonly actionable: boolean;
}
export interface PluginInfo {
  readonly id: string;
  readonly name: string;
  readonly blurb: string;
  readonly uses?: string;
  readonly enabled: boolean;
  /**
   * Separate from enabled: the type allows a plugin that is switched on but cannot be used at
   * present, so a page has to look at both.
   */
  readonly available: boolean;
  /** The reason why it is not available. */
  readonly unavailable?: string;
  readonly abilities: readonly string[];
  readonly tools: readonly string[];
  readonly permissions: readonly PluginPermission[];
  readonly examples: readonly string[];
  readonly testable: boolean;
  readonly lastUsed?: { readonly at: number; readonly tool: string };
}

/**
 * Switching a plugin answers with the list in full. For granting and testing the list is optional,
 * and a page keeps what it has when it is absent. The permission given to "plugins:grant" is a
 * string, like PluginPermission.id.
 */
export interface PluginsRequests {
  'plugins:list': () => readonly PluginInfo[];
  'plugins:setEnabled': (id: string, enabled: boolean) => readonly PluginInfo[];
  'plugins:status': () => readonly PluginInfo[];
  'plugins:grant': (
    id: string,
    permission: string,
  ) => { readonly plugins?: readonly PluginInfo[]; readonly detail?: string };
  'plugins:test': (id: string) => {
    readonly ok: boolean;
    readonly detail: string;
    readonly plugins?: readonly PluginInfo[];
  };
}

export const pluginsArguments: ArgumentKinds<PluginsRequests> = {
  'plugins:list': [],
  'plugins:setEnabled': ['text', 'flag'],
  'plugins:status': [],
  'plugins:grant': ['text', 'text'],
  'plugins:test': ['text'],
};
