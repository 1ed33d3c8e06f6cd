/*
 * Reloads the launcher in the running app several times and reads from each new document when it
 * first painted and when a text field first got the focus. The init script has to be added before
 * the reloads, since it notes the focus from inside the page. The median of the differences is the
 * first result. The scripts that the last load fetched are then found again in the built files and
 * compressed, which gives the second.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { gzipSync } from 'node:zlib';
import { startApp, temporaryHome } from '@brenvik/tests/support/runningApp';
import type { Page } from 'playwright';
import type { Measurement } from './measure';
import { median } from './support/median';

/** In the measured page: when the field of the launcher could take the first letter. */
declare const usableAt: number | undefined;
/**
 * Runs anew in each document, so a reload starts without a time. `??=` keeps the first focus and
 * ignores later ones.
 */
const NOTE_FIRST_FIELD = `addEventListener('focusin', ({ target }) => {
  if (target instanceof HTMLInputElement) globalThis.usableAt ??= performance.now();
});`;

const LOADS = 9;
const LONGEST_MS = 300;
const MOST_KB = 250;
const PAGES = fileURLToPath(new URL('../dist/renderer', import.meta.url));

interface Load {
  readonly ms: number;
  readonly scripts: readonly string[];
}

async function loadLauncher(page: Page): Promise<Load> {
  // Looked up again for each use, as the frame may be missing for a moment while the page loads.
  const frame = () => page.frames().find((one) => one.url().includes('/index.html'));
  // The document goes while it still answers.
  await frame()
    ?.evaluate(() => location.reload())
    .catch(() => undefined);
  for (;;) {
    const load = await frame()
      ?.evaluate(() => {
        const painted = performance.getEntriesByName('first-paint')[0]?.startTime;
        // `typeof` does not throw when the global has not been set yet. Until both times exist
        // nothing is returned, and the loop below asks again after 50 ms.
        if (typeof usableAt !== 'number' || painted === undefined) return;
        const files = performance.getEntriesByType('resource').map(({ name }) => name);
        const scripts = files.filter((name) => name.endsWith('.js'));
        // Both times count from the start of the same document: painted at 120 ms and usable at
        // 300 ms makes 180 ms.
        return { ms: usableAt - painted, scripts };
      })
      .catch(() => undefined); // The old document has just gone.
    if (load) return load;
    await page.waitForTimeout(50);
  }
}

/** What stands between a new window's first picture and the first letter typed into it. */
export async function measure(): Promise<Measurement[]> {
  const home = await temporaryHome();
  const running = await startApp(home);
  try {
    const { page, app } = await running.window();
    await app.getByRole('button', { name: 'Work on this computer' }).click();
    await app.getByPlaceholder(/Search \d+ projects/).waitFor();
    // Has no effect on the document that is already open; the first reload is the first to run it.
    await page.addInitScript({ content: NOTE_FIRST_FIELD });
    const loads: Load[] = [];
    for (let count = 0; count < LOADS; count++) loads.push(await loadLauncher(page));

    const ms = median(loads.map((load) => load.ms));
    const scripts = loads.at(-1)?.scripts ?? [];
    // The path of each address is taken below the folder of built pages, so this works only while
    // the app serves its scripts under the same paths.
    const bytes = scripts.map((address) => {
      const file = readFileSync(join(PAGES, new URL(address).pathname));
      return gzipSync(file).length;
    });
    // In units of 1000 bytes: two files of 150,000 and 50,000 compressed bytes make 200 kB, a
    // ratio of 0.8.
    const kB = bytes.reduce((sum, one) => sum + one, 0) / 1000;
    return [
      {
        name: 'launcher takes letters after the first paint',
        ratio: ms / LONGEST_MS,
        limit: 1,
        detail: `${ms.toFixed(0)} ms of at most ${LONGEST_MS}`,
      },
      {
        name: 'scripts of the first screen',
        ratio: kB / MOST_KB,
        limit: 1,
        detail: `${kB.toFixed(0)} kB compressed in ${scripts.length} files, of at most ${MOST_KB}`,
      },
    ];
  } finally {
    await running.quit();
    await home.remove();
  }
}
