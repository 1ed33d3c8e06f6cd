/*
 * Shares a project's dev server through a local server and looks at it with a second browser that
 * is not signed in. That stranger is sent to the sign-in page while the share is private, sees the
 * page and its live changes once it is public, and is sent away again after the stop. The app is
 * reloaded in between, so the state of the share has to come back from outside the page.
 */
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright';
import { startServer } from '../../packages/local-services/src/server';
import { findChromium } from '../../packages/shell/src/chromium/findChromium';
import { startApp } from '../support/runningApp';
import { expect, test } from '../support/test';

const root = fileURLToPath(new URL('../..', import.meta.url));

test('a running dev server is shared by a link, changes for everyone who looks, and is taken back', async ({
  home,
  project,
}) => {
  const server = await startServer({ folder: join(home.folder, 'server') });
  Object.assign(home.env, {
    BRENVIK_API_URL: server.address,
    BRENVIK_GATEWAY_URL: server.address.replace('http', 'ws'),
  });
  // The quotes of JSON.stringify keep the path in one piece when the script is run by a shell,
  // even with spaces in it.
  const vite = `node ${JSON.stringify(join(root, 'node_modules/vite/bin/vite.js'))} --port 5391`;
  // main.js accepts new versions of beds.js itself and calls show with the next count. The heading
  // can therefore change without a reload of the stranger's page.
  await project.write({
    'package.json': JSON.stringify({ name: 'garden', scripts: { dev: vite } }),
    'index.html': '<!doctype html><h1></h1><script type="module" src="/main.js"></script>',
    'main.js':
      "import { beds } from './beds.js';\nconst show = (count) => { document.querySelector('h1').textContent = count + ' beds'; };\nshow(beds);\nimport.meta.hot.accept('./beds.js', (next) => show(next.beds));\n",
    'beds.js': 'export const beds = 3;\n',
  });
  const running = await startApp(home, project.path);
  const first = await running.window();
  await first.app.evaluate(
    "bridge.auth.loginWithEmail('ada@example.com', 'long enough', 'register', 'Ada')",
  );
  // The account was made through the bridge and not through the form, so the page is loaded again
  // and its window is fetched anew below.
  await first.app.evaluate(() => location.reload());

  const { app } = await running.window();
  await app.getByRole('button', { name: /^Run: / }).click();
  await app.getByRole('button', { name: /^Publish :/ }).click();
  const share = app.getByRole('region', { name: 'Share' });
  await expect(share).toContainText('live · private');
  const link = `http://${await share.getByRole('button', { name: /^preview-/ }).innerText()}/`;
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] });
  const stranger = await browser.newPage();
  const toSignIn = `${server.address}/#${new URLSearchParams({ preview: link })}`;
  await stranger.goto(link);
  await expect(stranger).toHaveURL(toSignIn);

  await share.getByRole('radio', { name: 'public' }).click();
  await expect(share).toContainText('live · public');
  await stranger.goto(link);
  await expect(stranger.getByRole('heading')).toHaveText('3 beds');
  // The stranger does not navigate again before the next check, so "4 beds" has to arrive as a hot
  // update through the share.
  await project.write({ 'beds.js': 'export const beds = 4;\n' });
  await expect(stranger.getByRole('heading')).toHaveText('4 beds');

  // The page learns anew what is shared.
  await app.evaluate(() => location.reload());
  const again = (await running.window()).app;
  await again.getByRole('button', { name: 'Run command and logs' }).click();
  await expect(again.getByRole('region', { name: 'Share' })).toContainText('live · public');
  await again.getByRole('dialog').getByRole('button', { name: 'Stop', exact: true }).click();
  await expect(again.getByRole('region', { name: 'Share' })).toBeHidden();
  // A new visit after the stop must end at sign-in, although the same link was public a moment
  // ago.
  await stranger.goto(link);
  await expect(stranger).toHaveURL(toSignIn);
  await browser.close();
  await running.quit();
  await server.stop();
});
