import { holdDefault } from './holdDefault';
import { type HostOptions, hostPage } from './hostPage';
import { keepInside } from './keepInside';
import { keepKeys } from './keepKeys';
import { reportConsole } from './reportConsole';
import { callText, PageValue } from './scriptText';
import { pageServices } from './services';
import { syncWorker } from './syncWorker';
import { tabPage } from './tabPage';
import { openTransport } from './transport';

export const workerScript = callText(syncWorker);

const hostTools = new PageValue(
  `{${Object.entries({
    holdDefault,
    keepInside,
    keepKeys,
    pageServices,
    reportConsole,
  })
    .map(([name, tool]) => `${name}:${tool}`)
    .join(',')}}`,
);
export const hostScript = (options: HostOptions) => callText(hostPage, options, hostTools);

/** The bridge finds the transport as `shell`; nothing else in the page can. */
export const bridgeScript = (preload: string) => `((shell) => {
if (!shell) return;
${preload}
})(${callText(openTransport)});`;

/** One text for all documents of a window: the host page at the top, the app's page in its frame. */
export const windowScript = (options: HostOptions, preload: string) =>
  `if (window === top) ${hostScript(options)}; else ${bridgeScript(preload)}`;

export const tabScript = callText(tabPage, new PageValue(`${hostPage}`), hostTools);

/** A page opened without its window around it goes where it gets one. */
export const tabBridgeScript = (preload: string) =>
  `if (window === top) location.replace('/~shell/tab'); else ${bridgeScript(preload)}`;

/** For sites inside a page: `reportKey` is the browser's own way out of them. */
export const siteScript = (platform: string) =>
  callText(
    keepKeys,
    new PageValue('window'),
    new PageValue(`${holdDefault}`),
    platform,
    new PageValue('(chord) => reportKey(chord)'),
  );
