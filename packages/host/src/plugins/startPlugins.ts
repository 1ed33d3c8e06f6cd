/*
 * Tells clients about the one plugin there is, browser use, and lets them switch and test it. The
 * list is built anew on each call from the stored access, the connected clients and the last use,
 * so an answer given after a change already shows it. The assistant's channels read and write the
 * same stored access, which keeps both switches in step.
 */
import { IPC, messageOf, type PluginInfo, type Stop, stopAll } from '@brenvik/shared-types';
import { browserAccess, lastBrowserUse, setBrowserAccess } from '../browser/browserAccess';
import { ACTING_TOOLS, READING_TOOLS } from '../browser/pageTools';
import type { HostCore } from '../hostCore';

/**
 * Names the plugin in the list, and is the only id that the switch and the test accept.
 */
const BROWSER_USE = 'browser-use';

/** What models can be given beyond their own tools. Each turn of a model reads anew what is on. */
export function startPlugins({ router, clients, desktop, stateDir }: HostCore): Stop {
  const list = (): readonly PluginInfo[] => [
    {
      id: BROWSER_USE,
      name: 'Browser use',
      blurb: 'Opens sites, reads them, clicks and types in the browser beside your code.',
      enabled: browserAccess(stateDir).enabled,
      available: true,
      abilities: ['Open pages', 'Read pages', 'Click and type', 'Take pictures', 'Find errors'],
      tools: [...READING_TOOLS, ...ACTING_TOOLS].map(({ name }) => name),
      permissions: [
        {
          id: 'window',
          label: 'A window of Brenvik',
          detail: 'The browser is a part of the window, on the computer that runs your projects.',
          granted: clients.pick('browser') !== undefined,
          actionable: false,
        },
      ],
      examples: [
        'Open my app and tell me what is on it.',
        'Why does the login page stay empty?',
        'Fill in the form with test data and send it.',
      ],
      testable: true,
      lastUsed: lastBrowserUse(),
    },
  ];

  /** Asks where the browser is, and changes nothing there. */
  async function test(id: string) {
    if (id !== BROWSER_USE) return { ok: false, detail: 'There is no such plugin.' };
    try {
      // An answer without an address is still a success: the browser could be reached, it only has
      // no page open. A call that throws becomes an answer with its message and without the list.
      const address = await desktop.browser('previewStatus', []);
      const shown = address ? `It shows ${address}.` : 'No page is open.';
      return { ok: true, detail: `The browser answers. ${shown}`, plugins: list() };
    } catch (error) {
      return { ok: false, detail: messageOf(error) };
    }
  }

  return stopAll([
    router.register(IPC.plugins.list, list),
    router.register(IPC.plugins.status, list),
    router.register(IPC.plugins.setEnabled, (_, id, enabled) => {
      // An unknown id changes nothing, and the caller still gets the current list.
      if (id === BROWSER_USE) setBrowserAccess(stateDir, enabled);
      return list();
    }),
    router.register(IPC.plugins.grant, () => ({
      plugins: list(),
      detail: 'Open a window of Brenvik on that computer.',
    })),
    router.register(IPC.plugins.test, (_, id) => test(id)),
    // The question that a window asks once is the same switch.
    router.register(IPC.assistant.browserAccess, () => browserAccess(stateDir)),
    router.register(IPC.assistant.setBrowserAccess, (_, allowed) =>
      setBrowserAccess(stateDir, allowed),
    ),
  ]);
}
