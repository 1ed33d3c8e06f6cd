/*
 * Drives the run button in a browser against a fake bridge, by keyboard, by mouse and by menu
 * command. The fake host answers each request at once, but a run prints and ends only when the
 * test emits those events. So the tests can look at the states between, such as a stop that was
 * asked for and has not happened yet. Each test has its own project path, because what is known
 * about a run is kept by path and outlives the rendered button.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { dispatchAppCommand } from '../../app/commandBus';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { RunProjectButton } from './RunProjectButton';

const scripts = { dev: 'vite', test: 'vitest run' };

/** A host that runs every command until it is stopped. */
function hostOf(projectPath: string) {
  // Null means that nothing was saved, so the button falls back to the command that comes with the
  // scripts, here "pnpm run dev".
  let command: string | null = null;
  const fake = installFakeBridge({
    'projectRunner.getScripts': { command: 'pnpm run dev', packageManager: 'pnpm', scripts },
    'projectRunner.getConfig': () => ({ command }),
    'projectRunner.setConfig': (config: { command: string | null }) => {
      // An empty text counts as no command and is kept as null.
      command = config.command || null;
      return { command };
    },
    'projectRunner.status': { running: false },
    'projectRunner.run': { success: true },
    'projectRunner.kill': { success: true },
  });
  return {
    ...fake,
    print: (data: string) => fake.emit('projectRunner.onOutput', { projectPath, data }),
    exit: (exitCode: number) => fake.emit('projectRunner.onExit', { projectPath, exitCode }),
  };
}

test('a command is typed, run, read and stopped with the keyboard alone', async () => {
  const host = hostOf('/code/tides');
  const page = await render(<RunProjectButton projectPath="/code/tides" />);
  await expect.element(page.getByRole('button', { name: 'Run: pnpm run dev' })).toBeVisible();

  // The first Tab reaches the run button and the second the caret, where Enter opens the popover
  // for use and so puts the focus into its field.
  await userEvent.keyboard('{Tab}{Tab}{Enter}');
  const field = page.getByRole('textbox', { name: 'Run command' });
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('python3 -m http.server{Enter}');
  expect(host.callsOf('projectRunner.run')).toEqual([
    [{ projectPath: '/code/tides', command: 'python3 -m http.server' }],
  ]);
  // Starting a run drops the unsaved text, so the value seen here is the saved command.
  await expect.element(field).toHaveValue('python3 -m http.server');

  host.print('Serving on http://0.0.0.0:8000/\r\n');
  await expect.element(page.getByRole('region', { name: 'Output' })).toHaveTextContent('Serving');
  await expect.element(page.getByRole('button', { name: 'localhost:8000' }).first()).toBeVisible();

  // The kill request succeeds, yet the project counts as running until the exit event comes. In
  // between the button says "Stopping…".
  await userEvent.keyboard('{Tab}{Enter}');
  const dialog = page.getByRole('dialog', { name: 'Project runner' });
  await expect.element(dialog.getByRole('button', { name: 'Stopping…' })).toBeVisible();
  await expect.element(dialog).toHaveTextContent('running');
  host.exit(129);
  await expect.element(dialog).toHaveTextContent('exited (129)');

  await userEvent.keyboard('{Escape}');
  await expect.element(dialog).not.toBeInTheDocument();
  await expect.element(page.getByRole('button', { name: 'Run command and logs' })).toHaveFocus();
});

test('a click chooses a script, and the menu command starts it', async () => {
  const host = hostOf('/code/harbour');
  const page = await render(<RunProjectButton projectPath="/code/harbour" />);
  await page.getByRole('button', { name: 'Run command and logs' }).click();
  await page.getByRole('button', { name: 'test vitest run' }).click();
  await expect.element(page.getByRole('button', { name: 'Run: pnpm run test' })).toBeVisible();
  // Choosing a script changes the command and starts nothing.
  expect(host.callsOf('projectRunner.run')).toEqual([]);

  // While nothing runs, the stop command has no handler, and the dispatch answers false.
  expect(dispatchAppCommand('run.stopDevServer')).toBe(false);
  host.answer('projectRunner.run', { success: false, error: 'The folder does not exist.' });
  expect(dispatchAppCommand('run.startDevServer')).toBe(true);
  await expect
    .element(page.getByRole('region', { name: 'Output' }))
    .toHaveTextContent('[failed to start: The folder does not exist.]');
});

test('a page that is opened later shows the running command and its address', async () => {
  const host = hostOf('/code/lantern');
  host.answer('projectRunner.status', {
    running: true,
    startedAt: 1,
    url: 'http://localhost:4321/',
  });
  const page = await render(<RunProjectButton projectPath="/code/lantern" />);
  await page.getByRole('button', { name: 'localhost:4321' }).click();
  // The chip is labelled with the short address but opens the full one.
  expect(host.callsOf('shell.openExternal')).toEqual([['http://localhost:4321/']]);

  // A refused stop must leave the run as it was: the label returns to "Stop" and the address
  // stays.
  host.answer('projectRunner.kill', { success: false, error: 'The host is busy.' });
  await page.getByRole('button', { name: 'Stop project' }).click();
  await expect
    .element(page.getByRole('button', { name: 'Stop project' }))
    .toHaveTextContent('Stop');
  await expect.element(page.getByRole('button', { name: 'localhost:4321' })).toBeVisible();
});
