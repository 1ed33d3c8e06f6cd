/*
 * Lets chats use the browser on two projects' servers, and checks where they are stopped. The
 * scripted prompts name the tools to use, and the results are read back as text. One chat works a
 * form, one follows a link out of the app, and two from different projects then compete for the
 * page. Browser access is switched on and both servers must report their address before the first
 * chat starts.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { startChatApp } from '../support/chatAgent';
import { expect, test } from '../support/test';

/** A project's own server. Its shop is on another one. */
const SERVER = `
const [name, elsewhere] = process.argv.slice(2);
const server = require('node:http').createServer(({ url }, answer) => {
  if (url === '/shop') answer.writeHead(302, { location: elsewhere });
  else answer.setHeader('content-type', 'text/html');
  answer.end(\`<!doctype html><title>\${name}</title><input name="bed"><a href="/shop">Shop</a><p></p>
    <button onclick="document.querySelector('p').textContent = document.querySelector('input').value + ' watered'">
      Water</button>\`);
});
server.listen(0, '127.0.0.1', () => console.log('http://127.0.0.1:' + server.address().port + '/ '));
`;

test('chats use the app of their own project in the browser, and nothing else', async ({
  home,
  project,
}) => {
  const other = createServer((_, answer) => answer.end('Elsewhere')).listen(0, '127.0.0.1');
  await project.write({ 'server.cjs': SERVER, 'shed/server.cjs': SERVER });
  const { app, chat, quit } = await startChatApp(home, project.path);
  await app.evaluate('platform.assistant.setBrowserAccess(true)');
  // The system picks the port, so it can be read only once the server listens.
  const elsewhere = `http://127.0.0.1:${(other.address() as AddressInfo).port}/`;
  const shed = `${project.path}/shed`;
  for (const [projectPath, name] of [
    [project.path, 'Garden'],
    [shed, 'Shed'],
  ]) {
    // The same script serves both projects. Its first argument becomes the page title, by which
    // the last checks tell Garden from Shed.
    const run = JSON.stringify({ projectPath, command: `node server.cjs ${name} ${elsewhere}` });
    await app.evaluate(`platform.projectRunner.run(${run})`);
    const status = `platform.projectRunner.status(${JSON.stringify(projectPath)})`;
    await expect.poll(() => app.evaluate(status)).toMatchObject({ url: /^http/ });
  }

  const used = await chat(
    'use open_page, use type_into_page {"text":"beans"}, use click_on_page {"label":"Water"}, use look_at_page, fast',
  );
  // The button writes the field's value plus " watered", so this text appears only if both the
  // typing and the click reached the page.
  expect(used.result.content).toContain('beans watered');
  // The link itself points to /shop on the same server. Only the redirect leads to another port,
  // so checking the link alone would not be enough.
  const left = await chat('use click_on_page {"label":"Shop"}, fast');
  expect(left.result.content).toContain('wanted to leave your app');
  expect(left.result.content).toContain(elsewhere);

  // Each chat has its own folder, project and session, and both start together to contend for the
  // page.
  const both = await Promise.all(
    [project.path, shed].map((cwd) =>
      chat('use open_page, use look_at_page, use look_at_page, fast', {
        ...{ cwd, projectPath: cwd, sessionId: cwd },
      }),
    ),
  );
  // Both want the one page. Each may be refused, and sees nothing of the other's app.
  const told = both.map(({ result }) => result.content);
  // At least one of the two must have seen its app, or the checks below would pass with nothing
  // shown.
  expect(told.join()).toMatch(/Title: (Garden|Shed)/);
  expect(told[0]).not.toContain('Title: Shed');
  expect(told[1]).not.toContain('Title: Garden');
  await quit();
  // An open server would keep the test process alive.
  other.close();
});
