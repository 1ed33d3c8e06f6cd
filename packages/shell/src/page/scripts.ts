import { type HostOptions, hostPage } from './hostPage';
import { keepKeys } from './keepKeys';
import { callText, PageValue } from './scriptText';
import { pageServices } from './services';
import { syncWorker } from './syncWorker';
import { openTransport } from './transport';

export const workerScript = callText(syncWorker);

export const hostScript = (options: HostOptions) =>
  callText(hostPage, options, keepKeys, new PageValue(callText(pageServices)));

/** The bridge finds the transport as `shell`; nothing else in the page can. */
export const bridgeScript = (preload: string) => `((shell) => {
if (!shell) return;
${preload}
})(${callText(openTransport)});`;

/** One text for all documents of a window: the host page at the top, the app's page in its frame. */
export const windowScript = (options: HostOptions, preload: string) =>
  `if (window === top) ${hostScript(options)}; else ${bridgeScript(preload)}`;
