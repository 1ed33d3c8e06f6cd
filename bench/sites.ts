/*
 * Compares how long a page takes to load in the shell's built-in browser and in a plain tab of
 * Chromium. A small local server delivers a page of 60 modules, and the page itself tells that
 * server when it has loaded, so both ways are timed by the same signal. Each round loads the page
 * once in each, and the ratio is taken round by round. The site handles one timing at a time,
 * since a single callback waits for the signal.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { browserArguments } from '@brenvik/shell/chromium/browserArguments';
import { startBrowser } from '@brenvik/shell/chromium/browserProcess';
import { startChromiumShell } from '@brenvik/shell/chromium/chromiumShell';
import { findChromium } from '@brenvik/shell/chromium/findChromium';
import type { ShellOptions } from '@brenvik/shell/contract';
import type { Measurement } from './measure';
import { median } from './support/median';

const ROUNDS = 25;
const MODULES = 60;

/** A page as a development server sends it: many small modules, fetched anew each time. */
async function startSite() {
  let loaded: () => void = () => {};
  const page = `<!doctype html><title>Tides</title><div id="root"></div><script type="module">
    ${Array.from({ length: MODULES }, (_, part) => `import './part${part}.js';`).join('\n')}
    addEventListener('load', () => fetch('/loaded'));
  </script>`;
  const part = `const row = document.createElement('p'); row.textContent = 'High water'; document.body.append(row);`;
  const server = createServer(({ url = '' }, response) => {
    if (url === '/loaded') loaded();
    const isScript = url.endsWith('.js');
    // Nothing is kept in the cache, so later rounds request all 60 modules again.
    response.setHeader('cache-control', 'no-store');
    response.setHeader('content-type', isScript ? 'text/javascript' : 'text/html');
    response.end(isScript ? part : page);
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const address = `http://localhost:${(server.address() as AddressInfo).port}/`;
  return {
    /** From the request to the page's own word that it has loaded. */
    async time(open: (address: string) => Promise<unknown>): Promise<number> {
      const end = new Promise<void>((resolve) => {
        // Set before the page is opened, so that a fast load cannot be missed.
        loaded = resolve;
      });
      const start = performance.now();
      const opened = open(address);
      // The time ends with the page's signal. The answer of the open call is awaited afterwards
      // and is not counted, but it has to arrive before the next round begins.
      await end;
      const ms = performance.now() - start;
      await opened;
      return ms;
    },
    stop: () => server.close(),
  };
}

/** An ordinary tab of the same browser, with nobody listening to it. */
async function openTab(program: string, folder: string, options: ShellOptions) {
  // A profile apart from the shell's data folder, as both browsers run at the same time.
  const profile = join(folder, 'plain');
  // The arguments are built from the same options that the shell receives, so that the two
  // browsers differ as little as possible.
  const args = browserArguments(profile, 1, options);
  const { pipe, stop } = await startBrowser(program, args, profile, process.env);
  const { targetId } = await pipe.browser.send<{ targetId: string }>('Target.createTarget', {
    url: 'about:blank',
  });
  // A flat session shares the browser's one pipe, and its messages are told apart by the session
  // id.
  const { sessionId } = await pipe.browser.send<{ sessionId: string }>('Target.attachToTarget', {
    ...{ targetId, flatten: true },
  });
  const tab = pipe.session(sessionId);
  // No protocol domain is enabled, so the tab sends no page or network events that could slow it
  // down.
  return { load: (url: string) => tab.send('Page.navigate', { url }), stop };
}

export async function measure(): Promise<Measurement[]> {
  const program = findChromium();
  if (!program) throw new Error('No Chromium was found on this computer.');
  const folder = mkdtempSync(join(tmpdir(), 'brenvik-bench-'));
  mkdirSync(join(folder, 'pages'));
  writeFileSync(join(folder, 'pages/index.html'), '<!doctype html><title>Bench</title>');
  const options: ShellOptions = {
    name: 'Bench',
    dataDir: join(folder, 'data'),
    icon: join(folder, 'no-icon.png'),
    pages: { dir: join(folder, 'pages') },
    preload: '',
    headless: true,
    dialogs: { ask: async () => 0, choose: async () => null },
    calls: { request: async () => undefined, message: () => {}, sync: () => undefined },
  };
  const site = await startSite();
  const shell = await startChromiumShell(options);
  const tab = await openTab(program, folder, options);
  try {
    const window = await shell.open({
      page: { path: '/index.html' },
      size: { width: 1280, height: 800 },
      colors: { background: '#181818', symbol: '#cdcdcd' },
    });
    // The shell's own page finishes loading first and does not overlap with the timed ones.
    await new Promise<void>((resolve) => window.on('loaded', resolve));
    // Sites are an optional part of a shell. Where the method is absent the result is undefined,
    // and the run stops with an error.
    const view = await shell.openSite?.(window, {
      storage: 'bench',
      mayLoad: () => true,
      mayUse: () => false,
    });
    if (!view) throw new Error('This shell has no sites.');
    // The view fills the whole window.
    await view.place({ x: 0, y: 0, width: 1280, height: 800 });

    const inTab: number[] = [];
    const inApp: number[] = [];
    // Rounds -3 to -1 are run and dropped, then 25 are counted.
    for (let round = -3; round < ROUNDS; round += 1) {
      // The tab goes first and the app second, never both at once.
      const times = [await site.time(tab.load), await site.time((address) => view.load(address))];
      // The first ones warm up.
      if (round < 0) continue;
      inTab.push(times[0] ?? 0);
      inApp.push(times[1] ?? 0);
    }
    const [bare, ours] = [median(inTab), median(inApp)];
    // What else runs on the computer changes from round to round, and slows down both.
    const ratios = inApp.map((ms, round) => ms / (inTab[round] ?? 0));
    return [
      {
        name: 'a page in the built-in browser',
        ratio: median(ratios),
        limit: 1.1,
        detail: `${ours.toFixed(0)} ms, in a plain tab ${bare.toFixed(0)} ms`,
      },
    ];
  } finally {
    // Both browsers end before the site closes and the folder goes, since their profiles lie in
    // it. Removal is tried again when files are still busy.
    await Promise.all([shell.quit(), tab.stop()]);
    site.stop();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
