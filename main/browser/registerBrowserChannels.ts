/*
 * Connects the channels of the browser tab to the browser view and the site data. Control, cookies
 * and clearing first ask `isElsewhere` and answer as if no page were open when it is true;
 * navigation, status and bounds hand the calling window on instead. Values from the page are
 * checked at run time, whatever their types say.
 */
import { fieldsOf, type Rectangle } from '@brenvik/shared-types';
import { hostHandle } from '../host';
import { listen } from '../pageChannels';
import {
  browserState,
  closePage,
  control,
  isElsewhere,
  openPage,
  setPreviewBounds,
  toggleDevTools,
} from './browserView';
import { clearSiteData, cookieRows } from './siteData';

/** The browser tab of a window knows and steers only the page that lies in that window. */
export function registerBrowserChannels(): void {
  hostHandle('browser:navigate', ({ window }, address = '') =>
    openPage(address, undefined, window),
  );
  hostHandle('browser:control', async ({ window }, action) => {
    if (isElsewhere(window)) return { ok: false, text: 'No page is open.' };
    // An action outside this list is answered with its name and does not reach `control`.
    switch (action) {
      case 'devtools':
        return await toggleDevTools();
      case 'close':
        return await closePage();
      case 'back':
      case 'forward':
      case 'reload':
      case 'stop':
        return await control(action);
      default:
        return { ok: false, text: `Unknown browser action: ${String(action)}` };
    }
  });
  hostHandle('browser:status', ({ window }) => browserState(window));
  hostHandle('browser:cookies', ({ window }) =>
    isElsewhere(window) ? { ok: false, host: '', cookies: [] } : cookieRows(),
  );
  hostHandle('browser:clearData', ({ window }) =>
    isElsewhere(window) ? { ok: false, text: 'No page is open.' } : clearSiteData(),
  );
  // Only a literal `true` counts as visible. Null for `tools` means that there is no such
  // rectangle; other values go through `rectangleOf`.
  listen('browser:bounds', (window, [page, isVisible, tools]) =>
    setPreviewBounds(window, {
      page: rectangleOf(page),
      isVisible: isVisible === true,
      tools: tools === null ? undefined : rectangleOf(tools),
    }),
  );
}

function rectangleOf(value: unknown): Rectangle {
  const { x, y, width, height } = fieldsOf(value);
  // NaN, infinity and numeric strings become 0: x 10, y "5" and width 300 without a height give
  // 10, 0, 300, 0. Negative numbers pass unchanged.
  const [left = 0, top = 0, wide = 0, high = 0] = [x, y, width, height].map((side) =>
    Number.isFinite(side) ? Number(side) : 0,
  );
  return { x: left, y: top, width: wide, height: high };
}
