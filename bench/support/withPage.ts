import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { chromium, type Page } from 'playwright';
import { build } from 'vite';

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
      build: {
        outDir: folder,
        lib: {
          entry: fileURLToPath(new URL(`../../renderer/${source}`, import.meta.url)),
          formats: ['iife'],
          name: 'measuredPage',
          fileName: () => 'page.js',
          cssFileName: 'page',
        },
      },
    });
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
    await page.addStyleTag({ path: join(folder, 'page.css') });
    if (style) await page.addStyleTag({ content: style });
    await page.addScriptTag({ path: join(folder, 'page.js') });
    return await measure(page);
  } finally {
    await browser.close();
    await rm(folder, { recursive: true });
  }
}
