/*
 * Ends the app or its background service in hard ways and checks what is still there afterwards.
 * The helpers find files in the state folder, the first terminal and the project's tab, and type
 * commands into whichever pane has the keyboard. The tests cover a killed app, a killed service,
 * several starts at once, and a state file that cannot be opened.
 */
import { once } from 'node:events';
import { mkdirSync, readdirSync, readFileSync, renameSync, rmdirSync } from 'node:fs';
import { join } from 'node:path';
import {
  type AppWindow,
  connectApp,
  type Home,
  launchApp,
  servicePid,
  startApp,
} from '../support/runningApp';
import { expect, signIn, test } from '../support/test';

const stateFile = (home: Home, name: string) => join(home.env.BRENVIK_STATE_DIR ?? '', name);
const terminal = ({ app }: AppWindow) => app.getByRole('group', { name: 'Terminal 1 pane' });
const garden = ({ app }: AppWindow) => app.getByRole('tab', { name: 'garden' });

async function run({ page }: AppWindow, command: string): Promise<void> {
  await page.keyboard.type(command);
  await page.keyboard.press('Enter');
}
/**
 * Waits for the folder's name in the pane, so the shell has shown its prompt before a caller
 * types. It looks at Terminal 1, and therefore fits the first shell of a window.
 */
async function openShell(window: AppWindow): Promise<void> {
  await window.app.getByRole('button', { name: 'New shell' }).last().click();
  await expect(terminal(window)).toContainText('garden');
}

test('a killed app comes back to its project, and to the shell that went on', async ({
  home,
  project,
}) => {
  const first = await startApp(home, project.path);
  const before = await first.window();
  await signIn(before);
  await openShell(before);
  // BEANS lives in the memory of this shell alone. When "BEANS + 1" gives 43 later, the same
  // process has gone on, while "planted: 42" alone could also be text that was stored and shown
  // again.
  await run(before, 'BEANS=$((6 * 7)); echo "planted: $BEANS"');
  await expect(terminal(before)).toContainText('planted: 42');
  await first.kill();

  // No project is passed this time, so the garden tab has to come from what was remembered.
  const second = await startApp(home);
  const after = await second.window();
  await expect(garden(after)).toBeVisible();
  await expect(terminal(after)).toContainText('planted: 42');
  await run(after, 'echo "grown: $((BEANS + 1))"');
  await expect(terminal(after)).toContainText('grown: 43');
  await second.quit();
});

test('when the service is killed, the pane says so and has a new shell in the same folder', async ({
  home,
  workspace,
}) => {
  await openShell(workspace);
  await run(workspace, 'mkdir beds; cd beds; echo "planted: $((6 * 7))"');
  // Joins the stored text of the terminals. The service is killed after the output has reached
  // these files, because a kill before that could lose the text that is expected below.
  const kept = () =>
    readdirSync(stateFile(home, 'terminals'))
      .map((name) => readFileSync(stateFile(home, `terminals/${name}`), 'utf8'))
      .join();
  await expect.poll(kept).toContain('planted: 42');
  process.kill(servicePid(home), 'SIGKILL');

  await expect(terminal(workspace)).toContainText('this is a new shell, in the same folder');
  await expect(terminal(workspace)).toContainText('planted: 42');
  // The folder's name is worked out by the shell, so "now in beds" shows where the new shell
  // really stands.
  await run(workspace, 'echo "now in $(basename "$PWD")"');
  await expect(terminal(workspace)).toContainText('now in beds');
});

test('starts at the same moment open one app, and a later one opens its folder there', async ({
  home,
  project,
}) => {
  const launches = Array.from({ length: 3 }, () => launchApp(home, [project.path]));
  // Node leaves exitCode at null while a process runs and sets it when the process exits by
  // itself.
  const isRunning = ({ exitCode }: (typeof launches)[number]) => exitCode === null;
  // The others end when the first one has its window.
  await expect.poll(() => launches.filter(isRunning).length, { timeout: 30_000 }).toBe(1);
  const [left] = launches.filter(isRunning);
  if (!left) throw new Error('No app runs.');
  const running = await connectApp(home, left);
  const window = await running.window();
  await signIn(window);
  await expect(garden(window)).toBeVisible();

  mkdirSync(join(home.folder, 'code/orchard'));
  // The path is relative and the third argument is the folder of this launch, so "./orchard" must
  // be resolved there and not in the folder of the app that is already running. The "exit" event
  // gives the code first.
  const [exitCode] = await once(launchApp(home, ['./orchard'], join(home.folder, 'code')), 'exit');
  expect(exitCode).toBe(0);
  await expect(window.app.getByRole('tab', { name: 'orchard' })).toBeVisible();
  expect(await running.windows()).toHaveLength(1);
  await running.quit();
});

test('a state that cannot be read is told, and nothing of it is lost', async ({
  home,
  project,
}) => {
  const first = await startApp(home, project.path);
  const before = await first.window();
  await signIn(before);
  await expect(garden(before)).toBeVisible();
  await first.quit();
  // The service outlives the app's quit, and process.kill throws if it is gone. It has to end
  // here, so that the next start opens the state anew.
  process.kill(servicePid(home), 'SIGKILL');
  const file = stateFile(home, 'state.db');
  renameSync(file, `${file}.away`);
  // A folder under the file's name makes opening it as a database fail, while the real file lies
  // untouched beside it.
  mkdirSync(file);

  const second = await startApp(home);
  const { app } = await second.window();
  const alert = app.getByRole('alert').filter({ hasText: 'which projects were open' });
  await expect(alert).toBeVisible();
  rmdirSync(file);
  renameSync(`${file}.away`, file);
  await alert.getByRole('button', { name: 'Try again' }).click();
  await expect(garden(await second.window())).toBeVisible();
  await second.quit();
});
