/*
 * Runs the shell with real browsers and checks it from both ends: Playwright looks into the page,
 * while `heard` records what reached the app's side. One group of tests runs for both adapters;
 * the rest covers separate windows, a hanging page, a browser that crashes at its start, and
 * windows without isolated apps. The pages are written to a temporary folder first, and `page.js`
 * talks to the app through the `bridge` that `preload` defines. `heard` is shared by all tests, so
 * a test that compares it exactly empties it first.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { type Browser, chromium, type Frame } from 'playwright';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { startBrowserShell } from './browser/browserShell';
import { startChromiumShell } from './chromium/chromiumShell';
import { findChromium } from './chromium/findChromium';
import type { Shell, ShellOptions, ShellWindow } from './contract';
import { startShell } from './startShell';

const root = mkdtempSync(join(tmpdir(), 'shell-test-'));
const pages = join(root, 'pages');
mkdirSync(pages);
// The tests of ways out click the link, and later read its text to see that the page is still
// there.
writeFileSync(
  join(pages, 'index.html'),
  '<!doctype html><title>Test</title><a id="away" href="https://example.org/a" target="_blank">Away</a><script src="/page.js"></script>',
);
// The first line runs on each load, so each load leaves ['add', 20, 22] in `heard`; several tests
// count on that. On 'pagehide' the page sends a plain message and then a synchronous one with
// 3,000,000 characters, to show that large data still gets through while it unloads.
writeFileSync(
  join(pages, 'page.js'),
  `window.first = bridge.sync('add', 20, 22);
   window.events = [];
   bridge.on('event', (...args) => events.push(args));
   bridge.on('hang', () => { for (;;); });
   addEventListener('pagehide', () => { bridge.send('last words'); bridge.sync('state', 3_000_000, 'x'.repeat(3_000_000)); });
   document.addEventListener('dragover', (event) => event.preventDefault());
   document.addEventListener('drop', (event) => bridge.request('dropped', [...event.dataTransfer.files].map(bridge.pathOf)));`,
);
// The warning has two arguments, which are expected to be heard as one text, 'careful 1'.
writeFileSync(join(pages, 'noisy.js'), `console.warn('careful', 1);\nthrow new Error('it broke');`);
/**
 * These names exist only inside the page; the declarations let the functions given to `evaluate`
 * compile here.
 */
declare const first: number;
declare const events: unknown[][];
declare const bridge: {
  request(channel: string, ...args: unknown[]): Promise<unknown>;
  sync(channel: string, ...args: unknown[]): string;
  pathOf(file: File): string;
};
/** What a real preload does: it gives the page methods, and keeps the transport for itself. */
const preload = `Object.defineProperty(window, 'bridge', { value: Object.freeze({
  request: (channel, ...args) => shell.request(channel, args),
  send: (channel, ...args) => shell.send(channel, args),
  sync: (channel, ...args) => shell.sendSync(channel, args),
  on: shell.on,
  pathOf: shell.pathOf,
}) });`;

/**
 * An entry is the channel followed by its arguments, whether it came as a request, a message or a
 * synchronous call.
 */
const heard: unknown[][] = [];
const options: ShellOptions = {
  name: 'Test',
  dataDir: join(root, 'data'),
  icon: join(root, 'no-icon.png'),
  pages: { dir: pages },
  preload,
  headless: true,
  remoteDebuggingPort: 0,
  dialogs: { ask: async () => 0, choose: async () => null },
  calls: {
    async request(_window, channel, args) {
      // Recorded before the failure is thrown, so a call that fails is heard as well.
      heard.push([channel, ...args]);
      if (channel === 'fail') throw new Error('The disk is full.');
      return channel === 'nothing' ? undefined : args;
    },
    message: (_window, channel, args) => heard.push([channel, ...args]),
    sync(_window, channel, args) {
      heard.push([channel, ...args]);
      // 'add' with 20 and 22 gives 42. Another channel gives as many letters as its first argument
      // says, so 'long' with 900,000 gives a string of that length.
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
      // The port is read from a file in the data folder, so `look` can be called only after the
      // shell has started.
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

  // The page sits in a frame inside a tab, so the frames of all tabs are searched. Throwing is
  // what makes `waitFor` try again, for up to ten seconds.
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
    // The listener is added before the browser is led to the page; added afterwards, it could miss
    // the event and `beforeAll` would never finish.
    const loaded = new Promise<void>((resolve) => window.on('loaded', resolve));
    browser = await adapters[name].look();
    if (shell.address) await (await browser.newPage()).goto(shell.address);
    await loaded;
    page = await appFrame();
  });
  // If `beforeAll` fails halfway, the optional calls skip what was not started and still end the
  // rest.
  afterAll(async () => {
    await shell?.quit();
    await browser?.close();
  });

  test('a request brings back the answer or the error, and keeps arguments that were left out', async () => {
    // The missing argument shows as null only because `JSON.stringify` writes undefined in an
    // array that way. The check of `heard` below proves that the app received undefined.
    const answers = await page.evaluate(async () => [
      JSON.stringify(await bridge.request('echo', 1, undefined, { text: '✓ "quoted"\n' })),
      String(await bridge.request('nothing')),
      await bridge.request('fail').catch((error: Error) => error.message),
    ]);
    expect(answers).toEqual([
      '[1,null,{"text":"✓ \\"quoted\\"\\n"}]',
      'undefined',
      'The disk is full.',
    ]);
    expect(heard).toContainEqual(['echo', 1, undefined, { text: '✓ "quoted"\n' }]);
  });

  test('events arrive whole and in order, whatever they carry', async () => {
    // `flat` removes one level, so 300 rounds of four argument lists make 1200 events. The third
    // kind holds half a surrogate pair, which has no valid form in UTF-8, and the last has no
    // arguments at all.
    const sent = Array.from({ length: 300 }, (_, index) => [
      [`text ${index}\n\0\u001b[31m✓`],
      [index, { nested: [null] }],
      ['half a pair: \ud83d'],
      [],
    ]).flat();
    for (const args of sent) window.send('event', ...args);
    await page.waitForFunction((count) => events.length === count, sent.length);
    expect(await page.evaluate(() => events)).toEqual(sent);
  });

  test('a synchronous message is answered from the first script on, and with long answers', async () => {
    // `first` was set while `page.js` ran, so 42 shows that synchronous calls worked by then.
    expect(await page.evaluate(() => [first, bridge.sync('long', 900_000).length])).toEqual([
      42, 900_000,
    ]);
  });

  test('a page that replaces what it finds never gets hold of the transport', async () => {
    heard.length = 0;
    // Wraps functions of the page that a transport might use, and notes when a socket or a message
    // event passes through one of them. The request further down then gives the wrappers something
    // to see.
    const caught = await page.evaluate(async () => {
      const found: string[] = [];
      const look = (value: unknown) => {
        // `push` is wrapped itself later on. That does not loop, as the array and the text that
        // pass through it are neither of the two kinds looked for.
        if (value instanceof WebSocket || value instanceof MessageEvent) found.push(String(value));
      };
      const spy = (holder: object, name: string) => {
        const real = Object.getOwnPropertyDescriptor(holder, name) ?? {};
        const wrap = (call: (...args: unknown[]) => unknown) =>
          function (this: unknown, ...args: unknown[]) {
            look(this);
            for (let index = 0; index < args.length; index += 1) look(args[index]);
            // `Function.prototype.call` is wrapped too, so using it here would call the wrapper
            // without end; `Reflect.apply` goes past it.
            return Reflect.apply(call, this, args);
          };
        // `readyState` and `data` are getters and the other names are methods, so the part that
        // exists is the one replaced.
        if (real.get) Object.defineProperty(holder, name, { ...real, get: wrap(real.get) });
        else Object.defineProperty(holder, name, { ...real, value: wrap(real.value) });
      };
      spy(WebSocket.prototype, 'send');
      spy(WebSocket.prototype, 'readyState');
      spy(MessageEvent.prototype, 'data');
      spy(EventTarget.prototype, 'dispatchEvent');
      spy(Function.prototype, 'call');
      spy(Array.prototype, 'push');
      spy(JSON, 'stringify');
      // While this is in place, `JSON.stringify` turns the page's objects into ['forged']. That
      // may change the page's own argument but not the message around it: the app must still hear
      // 'echo' with one argument.
      Object.defineProperty(Object.prototype, 'toJSON', {
        configurable: true,
        value: () => ['forged'],
      });
      await bridge.request('echo', { a: 1 });
      Reflect.deleteProperty(Object.prototype, 'toJSON');
      const host = parent as unknown as { connectShell(): unknown };
      // The page lives in a frame, and the parent holds `connectShell`. A second call from here
      // must come back with nothing.
      if (host.connectShell()) found.push('the frame page');
      try {
        // `preload` defines `bridge` without making it writable, so strict code throws here; the
        // empty `catch` lets the test go on.
        (window as unknown as { bridge: object }).bridge = {};
      } catch {}
      // The same page loaded into a frame of its own must not get a bridge.
      const inner = document.body.appendChild(document.createElement('iframe'));
      inner.src = location.href;
      await new Promise((resolve) => {
        inner.onload = resolve;
      });
      if ('bridge' in (inner.contentWindow ?? {})) found.push('a bridge in a frame');
      return found;
    });
    expect(caught).toEqual([]);
    expect(heard.filter(([channel]) => channel !== 'add')).toEqual([['echo', ['forged']]]);
  });

  test('the window zooms as a whole, and stays zoomed when its page loads again', async () => {
    // Both values are compared with those from before the zoom. At 1.5 the pixel ratio grows by
    // half while a width of 900 would shrink to 600, and 900 / 600 is 1.5 again. One decimal
    // leaves room for widths cut to whole pixels.
    const size = () => page.evaluate(() => [devicePixelRatio, innerWidth]);
    const [ratio = 1, width = 0] = await size();
    await window.zoom(1.5);
    await vi.waitFor(async () => {
      const [now = 0, narrow = 0] = await size();
      expect([now / ratio, Math.round((width / narrow) * 10) / 10]).toEqual([1.5, 1.5]);
    });
  });

  test('what a page still sends while it unloads arrives, in order', async () => {
    heard.length = 0;
    const loaded = new Promise<void>((resolve) => window.on('loaded', resolve));
    await window.reload();
    await loaded;
    // 'add' belongs to the new load, so its last place shows that both messages of the old page
    // arrived before the new one ran its first script. Only the first argument is compared, which
    // leaves out the long text of 'state'.
    expect(heard.map(([channel, value]) => [channel, value])).toEqual([
      ['last words', undefined],
      ['state', 3_000_000],
      ['add', 20],
    ]);
    // The zoom of 1.5 was set by the test before, so these two tests have to run in this order.
    await page.waitForFunction(() => devicePixelRatio === 1.5);
    await window.zoom(1);
  });

  test('console lines and errors of the page are heard with their place', async () => {
    const lines: unknown[] = [];
    const stop = window.on('console', (level, text, source) => lines.push([level, text, source]));
    await page.evaluate(() => {
      const script = document.createElement('script');
      script.src = '/noisy.js';
      document.head.append(script);
    });
    const source = expect.stringMatching(/\/noisy\.js$/);
    await vi.waitFor(() =>
      expect(lines).toEqual([
        ['warn', 'careful 1', source],
        ['error', expect.stringContaining('it broke'), source],
      ]),
    );
    stop();
  });
});

describe('windows of their own', () => {
  let shell: Shell;
  let browser: Browser;
  // Opens a window and finds its tab by the `window=` at the end of the address, as several
  // windows may be open in one browser.
  const open = async () => {
    const window = await shell.open(windowOptions);
    const loaded = new Promise<void>((resolve) => window.on('loaded', resolve));
    await loaded;
    const tab = browser
      .contexts()
      .flatMap((context) => context.pages())
      .find((page) => page.url().endsWith(`window=${window.id}`));
    if (!tab) throw new Error('The window cannot be seen from outside.');
    // Otherwise the test tool answers the question before it closes.
    tab.on('dialog', () => {});
    return { window, tab, page: tab.frameLocator('iframe') };
  };

  beforeAll(async () => {
    shell = await startChromiumShell(options);
    browser = await adapters.chromium.look();
  });
  afterAll(async () => {
    await browser?.close();
    await shell?.quit();
  });

  test('a window that is asked to close stays until the app closes it', async () => {
    const { window, tab } = await open();
    const asked = new Promise<void>((resolve) => window.on('closeRequested', resolve));
    // `runBeforeUnload` lets the page object, as it could when a person closes the tab; a plain
    // `close` would skip that.
    await tab.close({ runBeforeUnload: true });
    await asked;
    expect(window.isOpen).toBe(true);

    heard.length = 0;
    await window.close();
    expect(window.isOpen).toBe(false);
    // The messages from 'pagehide' must be there once `close` resolves, not some time later.
    expect(heard.map(([channel]) => channel)).toEqual(['last words', 'state']);
  });

  test('a page that crashed is reported and can be loaded again', async () => {
    const { window, tab } = await open();
    const gone = new Promise((resolve) => window.on('gone', resolve));
    // The navigation cannot succeed, so its failure is swallowed; the 'gone' event is what the
    // test waits for.
    void tab.goto('chrome://crash').catch(() => {});
    expect(await gone).toBe('crashed');
    const loaded = new Promise<void>((resolve) => window.on('loaded', resolve));
    await window.reload();
    await loaded;
    await window.close();
  });

  test('the page knows the real paths of dropped files in its own handler', async () => {
    const { window, tab } = await open();
    heard.length = 0;
    const session = await tab.context().newCDPSession(tab);
    const files = [join(pages, 'page.js'), pages];
    const data = { items: [], files, dragOperationsMask: 1 };
    // The order matters: a page accepts a drop only after it has cancelled a 'dragover'.
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      await session.send('Input.dispatchDragEvent', { type, x: 300, y: 300, data });
    }
    await vi.waitFor(() => expect(heard).toEqual([['dropped', files]]));
    await window.close();
  });

  test.each([
    ['a link into a new window', () => document.querySelector('a')?.click()],
    ['a new window', () => void window.open('https://example.org/a')],
    ['another address', () => location.assign('https://example.org/a')],
  ])('%s is refused and handed to the app', async (_way, leave) => {
    const { window, page } = await open();
    // Listens before the page tries to leave, so the event cannot be missed.
    const wanted = new Promise((resolve) => shell.on('external', resolve));
    await page.locator('body').evaluate(leave);
    expect(await wanted).toBe('https://example.org/a');
    // No window has been added, and the old page still has its text, so the address was refused
    // and not opened somewhere else.
    expect([...shell.windows].map(({ id }) => id)).toEqual([window.id]);
    expect(await page.locator('#away').textContent()).toBe('Away');
    await window.close();
  });

  test('a picture of the window is a JPEG no wider than asked', async () => {
    const { window } = await open();
    const picture = Buffer.from(await window.capture({ maxWidth: 300 }));
    expect(picture.toString('hex', 0, 3)).toBe('ffd8ff');
    // The size follows the frame header.
    const frame = picture.indexOf(Buffer.from([0xff, 0xc0]));
    // Behind the two bytes of the marker come two for the length, one for the precision and two
    // for the height, so the width starts at 7.
    expect(picture.readUInt16BE(frame + 7)).toBe(300);
    await window.close();
  });
});

test('the browser closes the window of a page that hangs', async () => {
  // A debugger may stop a page for as long as it likes.
  const { remoteDebuggingPort: _none, ...undebugged } = options;
  const shell = await startChromiumShell({ ...undebugged, dataDir: join(root, 'hanging') });
  const window = await shell.open(windowOptions);
  await new Promise<void>((resolve) => window.on('loaded', resolve));
  window.send('hang');
  // Gives the page time to enter its endless loop before the window is closed.
  await pause(2000);
  const before = performance.now();
  await window.close();
  // After five seconds the page would be crashed instead.
  expect(performance.now() - before).toBeLessThan(5000);
  await shell.quit();
});

test('a browser that crashes while it starts is started again', async () => {
  const browser = join(root, 'browser.sh');
  const crashed = join(root, 'crashed');
  // Crashes once only: the first start leaves a file behind and kills itself, and the next one
  // finds the file and becomes the real browser with the same arguments.
  writeFileSync(
    browser,
    `#!/bin/sh\nif [ ! -e ${crashed} ]; then touch ${crashed}; kill -9 $$; fi\nexec ${findChromium()} "$@"\n`,
    { mode: 0o755 },
  );
  // Set after the script was written, so the path inside the script is still that of the real
  // browser.
  vi.stubEnv('BRENVIK_CHROMIUM', browser);
  const shell = await startShell({ ...options, dataDir: join(root, 'crashing') });
  vi.unstubAllEnvs();
  expect(shell.adapter).toBe('chromium');
  await shell.quit();
});

test.each(['installed', 'plain'] as const)(
  'a browser without isolated apps shows the page in a window of the kind "%s"',
  async (way) => {
    const shell = await startChromiumShell({ ...options, dataDir: join(root, way) }, [way]);
    heard.length = 0;
    const window = await shell.open(windowOptions);
    await new Promise<void>((resolve) => window.on('loaded', resolve));
    // The page's first script sends this, so the bridge works in this kind of window as well.
    expect(heard).toContainEqual(['add', 20, 22]);
    await shell.quit();
  },
);

afterAll(() => rmSync(root, { recursive: true, force: true }));
