import { holdDefault } from './holdDefault';
import { type HostOptions, hostPage } from './hostPage';
import { keepInside } from './keepInside';
import { keepKeys } from './keepKeys';
import { callText, PageValue } from './scriptText';
import { pageServices } from './services';
import { syncWorker } from './syncWorker';
import { openTransport } from './transport';

export const workerScript = callText(syncWorker);

const hostTools = new PageValue(
  `{holdDefault:${holdDefault},keepInside:${keepInside},keepKeys:${keepKeys}}`,
);
export const hostScript = (options: HostOptions) =>
  callText(hostPage, options, hostTools, new PageValue(callText(pageServices)));

/** The bridge finds the transport as `shell`; nothing else in the page can. */
export const bridgeScript = (preload: string) => `((shell) => {
if (!shell) return;
${preload}
})(${callText(openTransport)});`;

/** One text for all documents of a window: the host page at the top, the app's page in its frame. */
export const windowScript = (options: HostOptions, preload: string) =>
  `if (window === top) ${hostScript(options)}; else ${bridgeScript(preload)}`;
