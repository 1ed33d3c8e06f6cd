/*
 * Compares the shell with the bare browser that it is built on: time to the first painted window,
 * time of a request from the page and back, and 100 MB sent to the page in pieces. startBare and
 * ours offer the same start and flood, so compare can run them in pairs. Both pages run the same
 * counting script and report by name; a report resolves the promise that waits under that name. A
 * start has to come before ask or flood, which use the page it opened.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  type Shell,
  type ShellOptions,
  type ShellWindow,
  startChromiumShell,
} from '@brenvik/shell';
import { findChromium } from '@brenvik/shell/chromium/findChromium';
import { WebSocketServer } from 'ws';
import type { Measurement } from './measure';
import { median } from './support/median';

const STARTS = 7;
const FLOODS = 5;
const REQUESTS = 3000;
const PIECES = 6400;
/** What a terminal sends: text, colours, line ends. */
const PIECE = '\u001b[32mok\u001b[0m the quick brown fox jumps over the lazy dog\r\n'
  .repeat(300)
  .slice(0, 16 * 1024);

const HTML = '<!doctype html><title>Bench</title><body>Hello<script src="/page.js"></script>';
/**
 * Each page supplies its own tell. The clock starts with the first piece that arrives and stops
 * when the full length is reached, so one lost piece would leave the flood without an end. Both
 * values return to zero for the next run.
 */
const COUNT = `let count = 0, began = 0;
const piece = (text) => {
  count += text.length;
  began ||= performance.now();
  if (count < ${PIECES * PIECE.length}) return;
  tell('flood', performance.now() - began);
  count = began = 0;
};`;

/** The same page in the same browser, without us: it reports over plain HTTP and listens on a bare socket. */
async function startBare(root: string) {
  const reports = new Map<string, (value: number) => void>();
  // There is one waiter for each name, and a new one replaces the old. It has to be registered
  // before the action that causes the report.
  const report = (name: string) => new Promise<number>((resolve) => reports.set(name, resolve));
  // The buffered option also delivers a paint that happened before the observer was set up.
  const script = `const tell = (name, value) => fetch('/tell/' + name + '/' + value);
    new PerformanceObserver(() => tell('painted', 1)).observe({ type: 'paint', buffered: true });
    ${COUNT}
    const socket = new WebSocket('ws://' + location.host);
    socket.onmessage = ({ data }) => piece(data);`;
  const server = createServer(({ url = '/' }, response) => {
    // A report such as /tell/flood/812.5 splits into an empty part, tell, the name and the value.
    const [, tell, name = '', value] = url.split('/');
    if (tell === 'tell') reports.get(name)?.(Number(value));
    response.setHeader('content-type', url === '/page.js' ? 'text/javascript' : 'text/html');
    response.end(url === '/page.js' ? script : HTML);
  });
  // Compression is off, so the pieces cross the socket at their full size.
  const sockets = new WebSocketServer({ server, perMessageDeflate: false });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  let browser: ChildProcess | undefined;

  const stopBrowser = async () => {
    if (!browser) return;
    browser.kill();
    // The next browser uses the same profile folder, which a browser still running would hold.
    await once(browser, 'exit');
    browser = undefined;
  };
  return {
    async start(): Promise<number> {
      // The old browser ends before the clock starts.
      await stopBrowser();
      const began = performance.now();
      const painted = report('painted');
      // Chromium refuses to start as root with its sandbox on.
      const isRoot = process.getuid?.() === 0;
      browser = spawn(
        findChromium() ?? 'chromium',
        [
          `--app=http://127.0.0.1:${port}/`,
          `--user-data-dir=${join(root, 'bare')}`,
          '--headless=new',
          '--no-first-run',
          '--disable-background-networking',
          '--disable-component-update',
          '--disable-sync',
          '--enable-unsafe-swiftshader',
          ...(isRoot ? ['--no-sandbox'] : []),
        ],
        { stdio: 'ignore' },
      );
      await painted;
      return performance.now() - began;
    },
    async flood(): Promise<number> {
      const done = report('flood');
      // The page of the last start is the one client. Without it nothing would be sent and the
      // promise would stay open.
      const [client] = sockets.clients;
      for (let index = 0; index < PIECES; index += 1) client?.send(PIECE);
      return done;
    },
    async stop() {
      await stopBrowser();
      // Closing the server waits for open connections, and closeAllConnections leaves upgraded
      // sockets alone, so these are ended by hand.
      for (const client of sockets.clients) client.terminate();
      server.close();
      server.closeAllConnections();
    },
  };
}

function ours(root: string) {
  const pages = join(root, 'pages');
  mkdirSync(pages);
  writeFileSync(join(pages, 'index.html'), HTML);
  // The page times each request by itself, one after the other, and reports the middle one: of
  // 3,000 sorted times, index 1,500.
  writeFileSync(
    join(pages, 'page.js'),
    `const tell = (name, value) => shell.send(name, [value]);
    ${COUNT}
    shell.on('piece', piece);
    shell.on('ask', async (times) => {
      const took = [];
      for (let index = 0; index < times; index += 1) {
        const began = performance.now();
        await shell.request('echo', [index]);
        took.push(performance.now() - began);
      }
      tell('asked', took.sort((one, other) => one - other)[times >> 1]);
    });`,
  );
  const reports = new Map<string, (value: number) => void>();
  const options: ShellOptions = {
    name: 'Bench',
    dataDir: join(root, 'data'),
    icon: '',
    pages: { dir: pages },
    preload: 'window.shell = shell;',
    headless: true,
    dialogs: { ask: async () => 0, choose: async () => null },
    calls: {
      // The echo: the first argument goes straight back to the page.
      request: async (_window, _channel, args) => args[0],
      message: (_window, name, [value]) => reports.get(name)?.(Number(value)),
      sync: () => undefined,
    },
  };
  let shell: Shell | undefined;
  let window: ShellWindow | undefined;
  const report = (name: string) => new Promise<number>((resolve) => reports.set(name, resolve));
  return {
    async start(): Promise<number> {
      // Ends the previous run outside the measured time, as the bare browser does.
      await shell?.quit();
      const began = performance.now();
      shell = await startChromiumShell(options);
      const opened = await shell.open({
        page: { path: '/index.html' },
        size: { width: 1000, height: 700 },
        colors: { background: '#181818', symbol: '#cdcdcd' },
      });
      window = opened;
      await new Promise<void>((resolve) => opened.on('painted', resolve));
      return performance.now() - began;
    },
    async ask(): Promise<number> {
      const asked = report('asked');
      window?.send('ask', REQUESTS);
      return asked;
    },
    async flood(): Promise<number> {
      const done = report('flood');
      for (let index = 0; index < PIECES; index += 1) window?.send('piece', PIECE);
      return done;
    },
    stop: async () => shell?.quit(),
  };
}

/** Pairs of runs, one right after the other, so that other work on the machine weighs on both alike. */
async function compare(times: number, mine: () => Promise<number>, bare: () => Promise<number>) {
  const runs: { mine: number; bare: number }[] = [];
  for (let run = 0; run < times; run += 1) runs.push({ bare: await bare(), mine: await mine() });
  // The ratio is the median of the pairs' ratios, not the quotient of the two medians. A pair of
  // 300 and 200 ms counts 1.5, just as 150 and 100 ms do, so a slow moment that hits both changes
  // little.
  return {
    ratio: median(runs.map((run) => run.mine / run.bare)),
    mine: median(runs.map((run) => run.mine)),
    bare: median(runs.map((run) => run.bare)),
  };
}

export async function measure(): Promise<Measurement[]> {
  const root = mkdtempSync(join(tmpdir(), 'shell-bench-'));
  const bare = await startBare(root);
  const app = ours(root);
  try {
    // The first start of each makes its profile.
    await bare.start();
    await app.start();
    const start = await compare(STARTS, app.start, bare.start);
    // Uses the window that the last measured start left open.
    const asked = await app.ask();
    const flood = await compare(FLOODS, app.flood, bare.flood);
    const ms = (time: number) => `${time.toFixed(time < 10 ? 2 : 0)} ms`;
    return [
      {
        name: 'warm start to the first painted window',
        ratio: start.ratio,
        limit: 1.5,
        detail: `${ms(start.mine)}, the bare browser ${ms(start.bare)}`,
      },
      {
        name: 'median request from a page and back, against 1 ms',
        ratio: asked,
        limit: 1,
        detail: `${REQUESTS} requests, ${ms(asked)} each`,
      },
      {
        name: '100 MB of events in 16 KB pieces',
        ratio: flood.ratio,
        limit: 2,
        detail: `${ms(flood.mine)}, a bare socket ${ms(flood.bare)}`,
      },
    ];
  } finally {
    // Both browsers keep their profiles below this folder, so they end before it is removed.
    await app.stop();
    await bare.stop();
    rmSync(root, { recursive: true, force: true });
  }
}
