/*
 * Opens one site inside a window of the Chromium shell and checks where it may go, what it reports
 * and how it copes with pages that hang, crash or flood. A local server plays the web and records
 * paths in `requested`, while `asked` records the questions put to `mayLoad`; together they tell a
 * refused address from one that was fetched. The shell, the window and the site live through all
 * tests. Only the two lists and `mayLoad` are reset before each one, so the site's history and
 * page carry over.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { startChromiumShell } from './chromium/chromiumShell';
import type { Shell, ShellWindow, Site, SiteOptions } from './contract';

const root = mkdtempSync(join(tmpdir(), 'site-test-'));
mkdirSync(join(root, 'pages'));
// The page reserves a box of 400 by 300 under the anchor name `--site`, and the first test expects
// the site to have that size.
writeFileSync(
  join(root, 'pages/index.html'),
  '<!doctype html><title>Test</title><div style="position:fixed; left:50px; top:60px; width:400px; height:300px; anchor-name:--site"></div>',
);

/** What the pages of the server do, by path. */
const scripts: Readonly<Record<string, string>> = {
  '/leaves': `setTimeout(() => { location.href = other + '/secret' })`,
  '/windows': `for (let n = 0; n < 100; n += 1) open(other + '/' + n); document.title = 'through'`,
  '/alerts': `for (let n = 0; n < 20; n += 1) { alert(n); confirm(n); prompt(n) } document.title = 'through'`,
  '/floods': `for (let n = 0; n < 20_000; n += 1) console.error('noise'); document.title = 'through'`,
  '/holds': `onbeforeunload = (event) => { event.preventDefault(); return 'Stay!' }; document.title = 'through'`,
  '/hangs': `onload = () => setTimeout(() => { for (;;); }, 100)`,
};
let requested: string[] = [];
const server = createServer(({ url = '', headers: { host = '' } }, response) => {
  // Browsers ask for the icon by themselves, which would upset the exact comparisons of
  // `requested`.
  if (url === '/favicon.ico') return void response.writeHead(404).end();
  requested.push(url);
  const other = host.startsWith('localhost') ? host.replace('localhost', '127.0.0.1') : host;
  if (url === '/moved') return void response.writeHead(302, { location: `http://${other}/` }).end();
  response.setHeader('content-type', 'text/html');
  response.setHeader('set-cookie', 'visit=1; HttpOnly');
  response.end(
    `<title>Page ${url}</title><p>${url}</p><script>const other = 'http://${other}'; ${scripts[url] ?? ''}</script>`,
  );
});

let shell: Shell;
let window: ShellWindow;
let site: Site;
let here: string;
const asked: string[] = [];
let mayLoad: SiteOptions['mayLoad'];

beforeAll(async () => {
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  here = `http://localhost:${(server.address() as AddressInfo).port}`;
  shell = await startChromiumShell({
    name: 'Test',
    dataDir: join(root, 'data'),
    icon: join(root, 'no-icon.png'),
    pages: { dir: join(root, 'pages') },
    preload: '',
    headless: true,
    dialogs: { ask: async () => 0, choose: async () => null },
    calls: { request: async () => undefined, message: () => {}, sync: () => undefined },
  });
  window = await shell.open({
    page: { path: '/index.html' },
    size: { width: 900, height: 600 },
    colors: { background: '#181818', symbol: '#cdcdcd' },
  });
  await new Promise<void>((resolve) => window.on('loaded', resolve));
  const opened = await shell.openSite?.(window, {
    storage: 'test',
    mayLoad: (address, cause) => {
      // Notes the cause and the path, for example 'redirect /', before the rule of the current
      // test decides.
      asked.push(`${cause} ${new URL(address).pathname}`);
      return mayLoad(address, cause);
    },
    mayUse: () => false,
  });
  if (!opened) throw new Error('This shell has no sites.');
  site = opened;
  await site.guard(true);
});
beforeEach(() => {
  requested = [];
  asked.length = 0;
  mayLoad = () => true;
});
afterAll(async () => {
  await shell?.quit();
  server.close();
  rmSync(root, { recursive: true, force: true });
});

test('a site lies where its page wants it, and a picture of it can be taken while it is hidden', async () => {
  await site.load(`${here}/`);
  const size = () => site.run('[innerWidth, innerHeight, document.visibilityState]');
  // The 10 by 10 given here must not show in the result: the page's own box decides the size.
  await site.place({ x: 0, y: 0, width: 10, height: 10 });
  await vi.waitFor(async () => expect(await size()).toEqual([400, 300, 'visible']));
  await site.place(undefined);
  await vi.waitFor(async () => expect(await size()).toEqual([400, 300, 'hidden']));
  expect(Buffer.from(await site.capture()).toString('hex', 0, 3)).toBe('ffd8ff');
  // Taking the picture must not leave the site visible.
  await vi.waitFor(async () => expect(await size()).toEqual([400, 300, 'hidden']));
  // Shown again for the tests that follow, since they share the site.
  await site.place({ x: 0, y: 0, width: 10, height: 10 });
});

test('it tells its history, title, cookies and what went wrong, and forgets what it stored', async () => {
  const heard: unknown[] = [];
  const offs = [
    site.on('console', (level, text) => heard.push([level, text])),
    site.on('requestFailed', (...failure) => heard.push(failure)),
  ];
  await site.load(`${here}/first`);
  await site.load(`${here}/second`);
  await site.go(-1);
  await vi.waitFor(() => {
    expect(site.title).toBe('Page /first');
    // Earlier tests are still in the history, so only its end is compared. After one step back the
    // position is the last but one: with three addresses it is 1.
    expect(site.history.addresses.slice(-2)).toEqual([`${here}/first`, `${here}/second`]);
    expect(site.history.position).toBe(site.history.addresses.length - 2);
  });
  // The `catch` keeps the failed request from becoming an error of the page; it has to be heard
  // through 'requestFailed'.
  await site.run(
    `console.warn('careful'), fetch('http://localhost:45', { method: 'PUT' }).catch(() => 0)`,
  );
  await vi.waitFor(() => {
    expect(heard).toContainEqual(['warn', 'careful']);
    expect(heard).toContainEqual(['http://localhost:45/', 'ERR_CONNECTION_REFUSED', 'PUT']);
  });
  expect(await site.cookies()).toMatchObject([{ name: 'visit', httpOnly: true, session: true }]);
  await site.clearStorage();
  expect(await site.cookies()).toEqual([]);
  await expect(site.load('http://localhost:45')).rejects.toThrow('ERR_CONNECTION_REFUSED');
  for (const off of offs) off();
});

test.each([
  ['a script', '/leaves', 'page /secret'],
  ['a server', '/moved', 'redirect /'],
])('%s cannot lead the site elsewhere: the request never leaves', async (_who, path, question) => {
  mayLoad = () => false;
  // A refused load may reject, which does not matter here; the questions and the requests are what
  // is compared.
  await site.load(`${here}${path}`).catch(() => {});
  await vi.waitFor(() => expect(asked).toEqual([question]));
  await vi.waitFor(() => expect(site.isLoading).toBe(false));
  // Only the first path reached the server, so the refused address was stopped before a request
  // went out.
  expect(requested).toEqual([path]);
});

test('nobody is asked where the site may go while it is not guarded', async () => {
  mayLoad = () => false;
  // `mayLoad` would refuse everything, so '/secret' can arrive only if it is not consulted. The
  // guard is turned on again below for the other tests.
  await site.guard(false);
  await site.load(`${here}/leaves`);
  await vi.waitFor(() => expect(requested).toEqual(['/leaves', '/secret']));
  await site.guard(true);
  expect(asked).toEqual([]);
});

test.each(['/windows', '/alerts', '/floods', '/holds'])(
  'a page that does "%s" runs on alone, and can be left',
  async (path) => {
    const windows = [...shell.windows].length;
    const wanted: string[] = [];
    let lines = 0;
    const offs = [
      site.on('newWindow', (address) => wanted.push(new URL(address).pathname)),
      site.on('console', () => {
        lines += 1;
      }),
    ];
    await site.load(`${here}${path}`);
    // The title is set after the loop, so 'through' means that the page got past all of its
    // windows, dialogs or lines without anyone answering.
    await vi.waitFor(async () => expect(await site.run('document.title')).toBe('through'), 10_000);
    await site.load(`${here}/after`);
    expect(site.address).toBe(`${here}/after`);
    expect([...shell.windows]).toHaveLength(windows);
    expect(requested).toEqual([path, '/after']);
    // The page writes 20,000 lines; fewer than 1000 of them may reach the app.
    expect(lines).toBeLessThan(1000);
    // The page asks for '/0' to '/99', and only the last of these is to be reported.
    if (path === '/windows') await vi.waitFor(() => expect(wanted).toEqual(['/99']));
    for (const off of offs) off();
  },
);

test('of many addresses that are wanted at once, only the last one is loaded', async () => {
  // The loads start without waiting for each other. Those that are overtaken may reject, hence
  // `allSettled` below.
  const wanted = Array.from({ length: 50 }, (_, n) => site.load(`${here}/${n}`));
  await Promise.allSettled(wanted);
  expect(requested).toEqual(['/49']);
});

test('a page that hangs is ended when another one is wanted', async () => {
  await site.load(`${here}/hangs`);
  // The page begins its endless loop 100 ms after it has loaded, so it hangs by the time the next
  // address is wanted.
  await new Promise((resolve) => setTimeout(resolve, 300));
  await site.load(`${here}/after`);
  expect(await site.run('document.title')).toBe('Page /after');
});

test('a page that has crashed is loaded again', async () => {
  const gone = new Promise<void>((resolve) => site.on('gone', resolve));
  site.load('chrome://crash').catch(() => {});
  await gone;
  await site.reload();
  // '/after' was loaded by the test before, so this one depends on it: the reload must bring back
  // that page and not the address that crashed.
  await vi.waitFor(async () => expect(await site.run('document.title')).toBe('Page /after'));
});

test("the browser's tools for developers open in the page and know the site", async () => {
  await site.load(`${here}/inspected`);
  const tools = await site.inspect();
  await tools.place({ x: 0, y: 0, width: 700, height: 500 });
  // `querySelectorAll` does not look into shadow roots, so the function calls itself for each one
  // and joins the tag names into one flat list.
  const names = `(function read(node) {
    return [...node.querySelectorAll('*')].flatMap((element) => [
      element.matches('.webkit-html-tag-name') ? element.textContent : [],
      element.shadowRoot ? read(element.shadowRoot) : [],
    ].flat());
  })(document)`;
  const isThere = async () => expect(await tools.run(names)).toContain('body');
  // The tools take a while to show the page, so they are asked every 500 ms for up to 30 seconds;
  // the 60 seconds of the whole test leave room for that.
  await vi.waitFor(isThere, { timeout: 30_000, interval: 500 });
  await tools.close();
}, 60_000);
