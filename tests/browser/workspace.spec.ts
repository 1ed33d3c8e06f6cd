/*
 * Tests the workspace in three ways: shells through a reload, a project that is run from its
 * button, and the app opened in a mobile browser through a printed link. Commands are typed with
 * the keyboard, so they go to the pane that has the focus. Expected output contains results worked
 * out by the shell, which the typed command does not contain.
 */
import { findChromium } from '@brenvik/shell/chromium/findChromium';
import { chromium, type Frame } from 'playwright';
import { launchApp } from '../support/runningApp';
import { expect, signIn, test } from '../support/test';

const pane = (app: Frame, title: string) => app.getByRole('group', { name: `${title} pane` });

test('shells open side by side, and a reload in the middle of their output loses none of it', async ({
  workspace: { page, app },
}) => {
  const run = async (command: string) => {
    await page.keyboard.type(command);
    await page.keyboard.press('Enter');
  };
  await app.getByRole('button', { name: 'New shell' }).last().click();
  await expect(pane(app, 'Terminal 1')).toContainText('garden');
  await run('echo "first: $((6 * 7))"');
  await page.keyboard.press('Control+Shift+D');
  await expect(pane(app, 'Terminal 2')).toContainText('garden');
  // Prints 301 lines with a pause after each, so the output lasts three seconds or more and the
  // reload falls into the middle of it. The last i is 1300, hence "all 1301".
  await run(
    'for i in $(seq 1000 1300); do echo "line $i"; sleep 0.01; done; echo "all $((i + 1))"',
  );
  await expect(pane(app, 'Terminal 2')).toContainText('line 1');

  await app.evaluate(() => location.reload());

  const lines = pane(app, 'Terminal 2').locator('.xterm-rows > div');
  await expect(lines.filter({ hasText: 'all 1301' })).toBeVisible({ timeout: 30_000 });
  // Takes the numbers of the rows on screen. Rows without "line" and a number, such as the prompt,
  // give an empty list and drop out.
  const shown = (await lines.allInnerTexts()).flatMap(
    (line) => /^line (\d+)/.exec(line)?.[1] ?? [],
  );
  // Without this check an empty screen would pass, since two empty lists are equal.
  expect(shown.length).toBeGreaterThan(5);
  // The rows must count up without a gap to 1300. With 20 of them shown, the first has to be 1301
  // - 20 = 1281 and the last 1281 + 19 = 1300.
  expect(shown.map(Number)).toEqual(shown.map((_, place) => 1301 - shown.length + place));
  await expect(pane(app, 'Terminal 1')).toContainText('first: 42');
  // The keyboard is where it was.
  await run('echo "second: $((6 * 8))"');
  await expect(pane(app, 'Terminal 2')).toContainText('second: 48');
});

test('the project runs from its button, answers at the address that it shows, and stops', async ({
  workspace: { app },
  project,
}) => {
  // Port 0 lets the system choose a free port, so the printed line is the one place from which the
  // app can learn the address.
  await project.write({
    'package.json': JSON.stringify({ scripts: { dev: 'node server.js' } }),
    'server.js': `const server = require('http').createServer((_, answer) => answer.end('beans'));
      server.listen(0, '127.0.0.1', () => console.log('http://localhost:' + server.address().port));`,
  });
  const runner = app.getByRole('group', { name: 'Run project' });
  await runner.getByRole('button', { name: 'Run command and logs' }).click();
  await app.getByRole('dialog').getByRole('button', { name: 'Run', exact: true }).click();
  const address = runner.getByRole('button', { name: /^localhost:\d+$/ });
  await expect(address).toBeVisible();
  const url = `http://${await address.innerText()}`;
  expect(await (await fetch(url)).text()).toBe('beans');

  await app.getByRole('dialog').getByRole('button', { name: 'Stop' }).click();
  await expect(app.getByRole('dialog')).toContainText('exited');
  // "exited" is awaited first; after that nothing listens on the port and fetch rejects.
  await expect(fetch(url)).rejects.toThrow();
});

test('without windows of its own the app prints a link, and a phone that opens it gets keys for the shell', async ({
  home,
  project,
}) => {
  // A copy of the environment, so the home that the test was given stays as it is.
  const env = { ...home.env, BRENVIK_CHROMIUM: '/nowhere' };
  const { stdout, stderr } = launchApp({ ...home, env }, [project.path]);
  // Listens on both streams and resolves with the first address, up to the next white space. Later
  // matches change nothing, because a promise settles once.
  const link = await new Promise<string>((resolve) => {
    const read = (text: Buffer) => {
      const found = /http:\S+/.exec(String(text));
      if (found) resolve(found[0]);
    };
    stdout.on('data', read);
    stderr.on('data', read);
  });
  const browser = await chromium.launch({ executablePath: findChromium() });
  const screen = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true };
  const page = await browser.newPage(screen);
  await page.goto(link);
  // The app lives in a frame inside the page. The main frame comes first in the list, so the app
  // is at index 1 once there are two.
  await expect.poll(() => page.frames().length).toBe(2);
  const app = page.frames()[1] as Frame;
  await signIn({ page, app });

  const places = app.getByRole('navigation', { name: 'Places' });
  await expect(places.getByRole('button', { name: 'Terminal' })).toHaveAttribute('aria-current');
  await app.getByRole('button', { name: 'New shell' }).tap();
  await expect(pane(app, 'Terminal 1')).toContainText('garden');
  // The sleep keeps a command in the foreground, so Control C has something to interrupt.
  await page.keyboard.type('echo "mobile: $((6 * 7))"; sleep 60');
  await page.keyboard.press('Enter');
  await expect(pane(app, 'Terminal 1')).toContainText('mobile: 42');
  await app.getByRole('button', { name: 'ctrl' }).tap();
  await app.getByRole('button', { name: 'Control C' }).tap();
  await expect(pane(app, 'Terminal 1')).toContainText('^C');
  await browser.close();
});
