import { type FrameOptions, framePage } from './framePage';
import { holdDefault } from './holdDefault';
import { keepInside } from './keepInside';
import { keepKeys } from './keepKeys';
import { openInPlace } from './openInPlace';
import { refuseWindows } from './refuseWindows';
import { reportConsole } from './reportConsole';
import { callText, PageValue } from './scriptText';
import { pageServices } from './services';
import { siteFrames } from './siteFrames';
import { syncWorker } from './syncWorker';
import { tabPage } from './tabPage';
import { openTransport } from './transport';
import { reportKey, watchSite } from './watchSite';

export const workerScript = callText(syncWorker);

const frameTools = new PageValue(
  `{${Object.entries({
    holdDefault,
    keepInside,
    keepKeys,
    pageServices,
    refuseWindows,
    reportConsole,
    siteFrames,
  })
    .map(([name, tool]) => `${name}:${tool}`)
    .join(',')}}`,
);
const frameScript = (options: FrameOptions) => callText(framePage, options, frameTools);

/** Runs the preload script with the transport as `shell`, which nothing else in the page can reach. */
const bridgeScript = (preload: string) => `((shell) => {
if (!shell) return;
${preload}
})(${callText(openTransport)});`;

/** One script for all documents of a window: the frame page and the app's page in its frame. */
export const windowScript = (options: FrameOptions, preload: string) =>
  `if (window === top) ${frameScript(options)}; else ${bridgeScript(preload)}`;

export const tabScript = callText(tabPage, new PageValue(`${framePage}`), frameTools);

/** If the app's page was opened without the frame page, it loads that first. */
export const tabBridgeScript = (preload: string) =>
  `if (window === top) location.replace('/~shell/tab'); else ${bridgeScript(preload)}`;

/** For sites inside a page, among their own scripts. */
export const siteOpenScript = callText(
  openInPlace,
  new PageValue(`${refuseWindows}`),
  new PageValue(`${holdDefault}`),
);

/** For sites inside a page, in a world of its own. The browser provides `report`. */
export const siteScript = (platform: string) => `${callText(watchSite)};
${callText(
  keepKeys,
  new PageValue('window'),
  new PageValue(`${holdDefault}`),
  platform,
  new PageValue(`${reportKey}`),
)}`;
