/*
 * Bundles one source with Vite as a production module, opens it in Chromium and hands the page to
 * the given measurement. No server is started: requests to the local address are caught and
 * answered from the temporary build folder. The browser and the folder last only as long as the
 * measurement, so its result must not depend on the page afterwards.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { chromium, type Page } from 'playwright';
import { build } from 'vite';

const ADDRESS = 'http://localhost/';

/** Builds a page for measurements out of a source below `renderer/`, and opens it in a browser of its own. */
export async function withPage<Result>(
  source: string,
  measure: (page: Page) => Promise<Result>,
  style = '',
): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), 'brenvik-measured-'));
  const executablePath = process.env.BRENVIK_CHROMIUM ?? '/usr/bin/chromium';
  const browser = await chromium.launch({ executablePath });
  try {
    await build({
      configFile: false,
      logLevel: 'error',
      plugins: [react()],
      define: { 'process.env.NODE_ENV': '"production"' },
      worker: { format: 'es' },
      build: {
        outDir: folder,
        lib: {
          entry: fileURLToPath(new URL(`../../renderer/${source}`, import.meta.url)),
          formats: ['es'],
          // The names are fixed because the tags below ask for `page.js` and `page.css`.
          fileName: () => 'page.js',
          cssFileName: 'page',
        },
      },
    });
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
    // Parts that are loaded on first use, and workers, need an address of their own.
    await page.route(`${ADDRESS}**`, (route) => {
      // The root gives an empty document, and other paths name files of the build: `/page.js` is
      // read from `page.js` in the folder.
      const { pathname } = new URL(route.request().url());
      return pathname === '/'
        ? route.fulfill({ contentType: 'text/html', body: '<!doctype html><body>' })
        : route.fulfill({ path: join(folder, pathname) });
    });
    await page.goto(ADDRESS);
    await page.addStyleTag({ url: 'page.css' });
    // Added after the built styles, so that it wins over rules of equal weight.
    if (style) await page.addStyleTag({ content: style });
    await page.addScriptTag({ url: 'page.js', type: 'module' });
    // Without `await` the browser would be closed while the measurement still runs.
    return await measure(page);
  } finally {
    await browser.close();
    await rm(folder, { recursive: true });
  }
}
