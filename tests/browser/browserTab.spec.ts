/*
 * Opens a project's running server in the browser tab, and moves through it by mouse, by keyboard
 * and by address. The server has two pages that link to each other, so the address field shows
 * whether each step reached the site. The test first asks for the server before it runs, then
 * starts it through the project runner and asks again.
 */
import { expect, test } from '../support/test';

/** The project's own app: two pages, with a link as the first thing on each. */
const SERVER = `
const server = require('node:http').createServer(({ url }, answer) => {
  answer.setHeader('content-type', 'text/html');
  answer.end('<style>a { position: fixed; inset: 0 }</style>' + (url === '/' ? '<a href="/beds">Beds</a>' : '<a href="/">Home</a>'));
});
server.listen(0, '127.0.0.1', () => console.log('http://localhost:' + server.address().port + '/ '));
`;

test('the app that runs is opened beside the code, and used with mouse and keys', async ({
  project,
  workspace: { page, app },
}) => {
  await project.write({ 'server.cjs': SERVER });
  await app.getByRole('button', { name: 'Show side panel' }).click();
  await app.getByRole('button', { name: 'New tab' }).click();
  await app.getByRole('menuitem', { name: 'Browser' }).click();
  const openServer = app.getByRole('button', { name: 'Open the dev server' });
  await openServer.click();
  await expect(app.getByText('No dev server is running')).toBeVisible();

  // JSON is also a valid script expression, so quotes or backslashes in the path cannot break the
  // code passed to evaluate.
  const run = JSON.stringify({ projectPath: project.path, command: 'node server.cjs' });
  await app.evaluate(`platform.projectRunner.run(${run})`);
  const status = `platform.projectRunner.status(${JSON.stringify(project.path)})`;
  // The server listens on port 0, which lets the system pick a free port, so the address is known
  // only once the status reports it.
  await expect.poll(() => app.evaluate(status)).toMatchObject({ url: /^http/ });
  await openServer.click();
  const address = app.getByRole('textbox', { name: 'Address' });
  await expect(address).toHaveValue(/^http:\/\/localhost:\d+\/$/);
  await expect(app.getByText('No dev server is running')).toBeHidden();
  const home = await address.inputValue();

  await expect(app.getByRole('button', { name: 'Reload' })).toBeVisible();
  // The link is fixed to all four edges of its page, so a click in the middle of the site hits it
  // wherever the text stands.
  const site = await app.locator('.browser-site').boundingBox();
  if (!site) throw new Error('The site has no place.');
  await page.mouse.click(site.x + site.width / 2, site.y + site.height / 2);
  await expect(address).toHaveValue(`${home}beds`);
  await app.getByRole('button', { name: 'Back', exact: true }).click();
  await expect(address).toHaveValue(home);

  // Inspect is the last stop before the site: one Tab goes on to the page's first link, and Enter
  // follows it.
  await app.getByRole('button', { name: 'Inspect' }).focus();
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect(address).toHaveValue(`${home}beds`);

  await page.keyboard.press('Control+L');
  await expect(address).toBeFocused();
  // The line break is typed as Enter. A file address must be refused, and the field then shows the
  // page that is still open.
  await page.keyboard.type('file:///etc/passwd\n');
  await expect(app.getByText('is not an address I can open.')).toBeVisible();
  await expect(address).toHaveValue(`${home}beds`);

  await app.getByRole('button', { name: 'Close Browser' }).click();
  await expect.poll(() => app.evaluate('platform.browser.status()')).toMatchObject({ url: '' });
});
