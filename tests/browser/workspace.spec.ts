import type { Frame } from 'playwright';
import { expect, test } from '../support/test';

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
  await run(
    'for i in $(seq 1000 1300); do echo "line $i"; sleep 0.01; done; echo "all $((i + 1))"',
  );
  await expect(pane(app, 'Terminal 2')).toContainText('line 1');

  await app.evaluate(() => location.reload());

  const lines = pane(app, 'Terminal 2').locator('.xterm-rows > div');
  await expect(lines.filter({ hasText: 'all 1301' })).toBeVisible();
  const shown = (await lines.allInnerTexts()).flatMap(
    (line) => /^line (\d+)/.exec(line)?.[1] ?? [],
  );
  expect(shown.length).toBeGreaterThan(5);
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
  await expect(fetch(url)).rejects.toThrow();
});
