import { loadSettings, updateSettings } from '@brenvik/state';

/** The user's decision, which is asked for once. Every turn of a model reads it anew. */
export function browserAccess(stateDir: string) {
  const { browserTools } = loadSettings(stateDir);
  return { decided: browserTools !== undefined, enabled: browserTools === true };
}

export function setBrowserAccess(stateDir: string, allowed: boolean): void {
  updateSettings((settings) => ({ ...settings, browserTools: allowed }), stateDir);
}

let lastUse: { readonly at: number; readonly tool: string } | undefined;
/** Since the host has started. */
export const lastBrowserUse = () => lastUse;
export function noteBrowserUse(tool: string): void {
  lastUse = { at: Date.now(), tool };
}
