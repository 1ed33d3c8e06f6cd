/*
 * Gives tests real pages: serveSite answers from a table of addresses, and openShownPage drives a
 * Chromium page behind the SitePage interface. Both register their own clean-up with afterAll. The
 * returned close and load only change flags that the page's state is read from, so a test can
 * pretend a page is closed or loading.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { findChromium } from '@brenvik/shell/chromium/findChromium';
import { chromium } from 'playwright';
import { afterAll } from 'vitest';
import { watchPage } from '../browser/fences';
import type { SitePage } from '../browser/sitePage';

type Answer = string | { readonly headers: Record<string, string>; readonly body?: string };

/** A site on this machine. Each one is an origin of its own. */
export async function serveSite(pages: Readonly<Record<string, Answer>>): Promise<string> {
  const server: Server = createServer(({ url = '' }, response) => {
    const page = pages[url] ?? 'Not found';
    const { headers, body = '' } = typeof page === 'string' ? { headers: {}, body: page } : page;
    // A location header makes the answer a redirect. The whole url is the key, query included, so
    // "/a?x=1" does not find "/a" and gets 404.
    const status = headers.location ? 302 : url in pages ? 200 : 404;
    response.writeHead(status, { 'content-type': 'text/html; charset=utf-8', ...headers });
    response.end(body);
  });
  // Port 0 lets the system choose a free port, which gives each site its own origin.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  afterAll(() => {
    // close() alone would wait for connections that the browser still holds open.
    server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/** A real page that stands for the one in the built-in browser. Scripts run in a world of their own, as they do there. */
export async function openShownPage() {
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] });
  afterAll(() => browser.close());
  const context = await browser.newContext({ viewport: { width: 1000, height: 600 } });
  const page = await context.newPage();
  const session = await context.newCDPSession(page);
  let isLoading = false;
  let isOpen = true;
  const site: SitePage = {
    get address() {
      return page.url();
    },
    title: '',
    get isOpen() {
      return isOpen;
    },
    async run<T>(expression: string) {
      // The frame and its world are looked up for each run, since a navigation discards the
      // earlier context.
      const { frameTree } = await session.send('Page.getFrameTree');
      const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', {
        ...{ frameId: frameTree.frame.id, worldName: 'reader' },
      });
      const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
        ...{ expression, contextId, awaitPromise: true, returnByValue: true, userGesture: true },
      });
      // A script that throws does not reject the call; the error arrives in the reply and is
      // thrown here.
      if (exceptionDetails)
        throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
      return result.value as T;
    },
    capture: ({ quality }) => page.screenshot({ type: 'jpeg', quality }),
    async cookies() {
      const cookies = await context.cookies(page.url());
      // Playwright gives -1 for a session cookie and seconds otherwise: -1 becomes undefined with
      // session true, and 1000 s becomes 1000000 ms.
      return cookies.map(({ expires, sameSite, ...cookie }) => ({
        ...{ ...cookie, session: expires < 0, sameSite: sameSite.toLowerCase() },
        expires: expires < 0 ? undefined : expires * 1000,
      }));
    },
    clearStorage: () => context.clearCookies(),
    reload: async () => void (await page.reload()),
  };
  // Passed as a function, so that the address and the loading flag are read at the time of asking.
  watchPage(() => ({ address: page.url(), isLoading }));
  return {
    page,
    site,
    close: () => {
      isOpen = false;
    },
    load: (loading: boolean) => {
      isLoading = loading;
    },
  };
}
