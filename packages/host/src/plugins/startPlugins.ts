import { IPC, type PluginInfo, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';

const BROWSER_USE: PluginInfo = {
  id: 'browser-use',
  name: 'Browser use',
  blurb: 'Opens sites, reads them, clicks and types in the browser beside your code.',
  enabled: false,
  available: false,
  unavailable: 'It needs the built-in browser, which is not part of this version yet.',
  ...{ abilities: [], tools: [], permissions: [], examples: [] },
  testable: false,
};

/** What agents can be given beyond their own tools. Nothing that is unavailable can be turned on. */
export function startPlugins({ router }: HostCore): Stop {
  const list = () => [BROWSER_USE];
  const refusal = { detail: BROWSER_USE.unavailable ?? '' };
  return stopAll([
    router.register(IPC.plugins.list, list),
    router.register(IPC.plugins.status, list),
    router.register(IPC.plugins.setEnabled, list),
    router.register(IPC.plugins.grant, () => refusal),
    router.register(IPC.plugins.test, () => ({ ok: false, ...refusal })),
  ]);
}
