/*
 * Tests an orb with a real browser on a virtual X11 screen. The setup starts the screen and a
 * window manager, writes a page that reports presses, and opens a normal window. The test lays an
 * orb over it and clicks with `xdotool`; the id that arrives in `pressed` tells which window got
 * the click. If one of the needed programs is missing, setup and test are skipped.
 */
import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Shell, ShellWindow } from '../contract';
import { startChromiumShell } from './chromiumShell';

const has = (program: string) => spawnSync('which', [program]).status === 0;
const hasScreen = ['Xvfb', 'openbox', 'xdotool'].every(has);

const root = mkdtempSync(join(tmpdir(), 'orb-test-'));
const programs: ChildProcess[] = [];
const pressed: number[] = [];
let shell: Shell;
let window: ShellWindow;

const use = (...args: (string | number)[]) =>
  execFileSync('xdotool', args.map(String), { encoding: 'utf8' }).trim();

/** A screen without people, with a window manager. */
async function startScreen(): Promise<void> {
  // With `-displayfd 3` Xvfb picks a free display and writes its number to descriptor 3, the
  // fourth entry of `stdio`.
  const screen = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1200x800x24'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  programs.push(screen);
  // The number comes when the screen accepts connections, so this is also the wait for its start.
  const [display] = await once(screen.stdio[3] as NodeJS.ReadableStream, 'data');
  // Must be set before the window manager and the browser start, because they inherit it.
  vi.stubEnv('DISPLAY', `:${String(display).trim()}`);
  programs.push(spawn('openbox', { stdio: 'ignore' }));
}

beforeAll(async () => {
  if (!hasScreen) return;
  await startScreen();
  mkdirSync(join(root, 'pages'));
  writeFileSync(
    join(root, 'pages/index.html'),
    '<!doctype html><body style="background:teal"><script src="/page.js"></script>',
  );
  // The page gives its circle a radius of 40, on which the distances pressed in the test rest.
  writeFileSync(
    join(root, 'pages/page.js'),
    `addEventListener('DOMContentLoaded', () => { document.body.dataset.outline = 40; });
     addEventListener('pointerdown', () => bridge.send('pressed'));`,
  );
  shell = await startChromiumShell({
    name: 'Test',
    dataDir: join(root, 'data'),
    icon: join(root, 'no-icon.png'),
    pages: { dir: join(root, 'pages') },
    preload: `window.bridge = { send: (channel) => shell.send(channel, []) };`,
    dialogs: { ask: async () => 0, choose: async () => null },
    calls: {
      request: async () => undefined,
      message: ({ id }) => pressed.push(id),
      sync: () => undefined,
    },
  });
  window = await shell.open({ ...page, size: { width: 1000, height: 700 }, position: corner });
});
/**
 * With this corner the window reaches from 50 to 1050 across and from 50 to 750 down, so it lies
 * under every point that is pressed.
 */
const corner = { x: 50, y: 50 };
const page = {
  page: { path: '/index.html' },
  colors: { background: '#181818', symbol: '#cdcdcd' },
};

// The browser quits before its screen is taken away. `shell` is undefined if the setup was skipped
// or failed.
afterAll(async () => {
  await shell?.quit();
  for (const program of programs) program.kill();
  rmSync(root, { recursive: true, force: true, maxRetries: 5 });
});

test.skipIf(!hasScreen)(
  'an orb lies above the windows without the focus, gets what is pressed in its circle, and nothing beside it',
  async () => {
    await vi.waitFor(() => expect(window.isFocused).toBe(true));
    const focused = use('getwindowfocus');
    const size = { width: 150, height: 150 };
    const orb = await shell.open({
      ...{ ...page, size, maximum: { width: 300, height: 300 }, kind: 'orb' },
      position: { x: 400, y: 300 },
    });
    // Empties the list first, so that an earlier click cannot answer for this one, then waits for
    // an id to arrive.
    const press = async (x: number, y: number) => {
      pressed.length = 0;
      use('mousemove', x, y, 'click', 1);
      return vi.waitUntil(() => pressed[0]);
    };
    // It is seen once its page has drawn.
    await vi.waitFor(async () => expect(await press(475, 375)).toBe(orb.id));
    // The orb's middle is 400 + 150 / 2 = 475 across and 300 + 75 = 375 down. 36 beside it is
    // inside the circle of 40; 44 is outside, though still within the orb's 150 pixels, so the
    // window below gets that click.
    expect(await press(475 + 36, 375)).toBe(orb.id);
    expect(await press(475 + 44, 375)).toBe(window.id);

    // The size stays, so the middle moves to 675 and 175, and the old place belongs to the window
    // again.
    await orb.setBounds({ x: 600, y: 100 });
    expect(await press(675, 175)).toBe(orb.id);
    expect(await press(475, 375)).toBe(window.id);
    // Neither opening, clicking nor moving the orb may have taken the focus.
    expect(use('getwindowfocus')).toBe(focused);
  },
);
