import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Frame } from 'playwright';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { startBrowserShell } from './browser/browserShell';
import { startChromiumShell } from './chromium/chromiumShell';
import { findChromium } from './chromium/findChromium';
import type { Shell, ShellOptions, ShellWindow } from './contract';

const root = mkdtempSync(join(tmpdir(), 'shell-test-'));
const pages = join(root, 'pages');
mkdirSync(pages);
writeFileSync(
  join(pages, 'index.html'),
  '<!doctype html><title>Test</title><a id="away" href="https://example.org/a" target="_blank">Away</a><script src="/page.js"></script>',
);
writeFileSync(
  join(pages, 'page.js'),
  `window.first = bridge.sync('add', 20, 22);
   window.events = [];
   bridge.on('event', (...args) => events.push(args));
   addEventListener('pagehide', () => { bridge.send('last words'); bridge.sync('state', 'x'.repeat(3_000_000).length); });
   document.addEventListener('drop', (event) => bridge.request('dropped', [...event.dataTransfer.files].map(bridge.pathOf)));`,
);
/** What a real preload does: it gives the page methods, and keeps the transport for itself. */
const preload = `window.bridge = Object.freeze({
  request: (channel, ...args) => shell.request(channel, args),
  send: (channel, ...args) => shell.send(channel, args),
  sync: (channel, ...args) => shell.sendSync(channel, args),
  on: shell.on,
  pathOf: shell.pathOf,
})`;

const heard: unknown[][] = [];
const options: ShellOptions = {
  name: 'Test',
  dataDir: join(root, 'data'),
  icon: join(root, 'no-icon.png'),
  pages: { dir: pages },
  preload,
  headless: true,
  remoteDebuggingPort: 0,
  calls: {
    async request(_window, channel, args) {
      heard.push([channel, ...args]);
      if (channel === 'fail') throw new Error('The disk is full.');
      return channel === 'nothing' ? undefined : args;
    },
    message: (_window, channel, args) => heard.push([channel, ...args]),
    sync(_window, channel, args) {
      heard.push([channel, ...args]);
      return channel === 'add' ? Number(args[0]) + Number(args[1]) : 'x'.repeat(Number(args[0]));
    },
  },
};

const windowOptions = {
  page: { path: '/index.html?theme=dark' },
  size: { width: 900, height: 600 },
  colors: { background: '#181818', symbol: '#cdcdcd' },
};

/** Each adapter with a way into its pages, as a person's browser would have it. */
const adapters = {
  chromium: {
    start: startChromiumShell,
    async look() {
      const port = readFileSync(join(options.dataDir, 'debug-port'), 'utf8');
      return chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    },
  },
  browser: {
    start: startBrowserShell,
    look: () => chromium.launch({ executablePath: findChromium() }),
  },
};

describe.each(['chromium', 'browser'] as const)('the %s shell', (name) => {
  let shell: Shell;
  let window: ShellWindow;
  let browser: Browser;
  let page: Frame;

  const appFrame = () =>
    vi.waitFor(() => {
      const frames = browser
        .contexts()
        .flatMap((context) => context.pages().flatMap((tab) => tab.frames()));
      const found = frames.find((frame) => frame.url().includes('/index.html'));
      if (!found) throw new Error('The page is not there yet.');
      return found;
    }, 10_000);

  beforeAll(async () => {
    shell = await adapters[name].start(options);
    window = await shell.open(windowOptions);
    const loaded = new Promise<void>((resolve) => window.on('loaded', resolve));
    browser = await adapters[name].look();
    if (shell.address) await (await browser.newPage()).goto(shell.address);
    await loaded;
    page = await appFrame();
  });
  afterAll(async () => {
    await shell?.quit();
    await browser?.close();
  });

  test('a request brings back the answer or the error, and keeps arguments that were left out', async () => {
    const answers = await page.evaluate(async () => {
      const { bridge } = globalThis as unknown as { bridge: Record<string, Function> };
      return [
        JSON.stringify(await bridge.request('echo', 1, undefined, { text: '✓ "quoted"\n' })),
        String(await bridge.request('nothing')),
        await bridge.request('fail').catch((error: Error) => error.message),
      ];
    });
    expect(answers).toEqual([
      '[1,null,{"text":"✓ \\"quoted\\"\\n"}]',
      'undefined',
      'The disk is full.',
    ]);
    expect(heard).toContainEqual(['echo', 1, undefined, { text: '✓ "quoted"\n' }]);
  });
});

afterAll(() => rmSync(root, { recursive: true, force: true }));
