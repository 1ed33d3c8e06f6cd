/*
 * Extends the Playwright test with fixtures that build on each other: a temporary home, a project
 * folder in it, and apps that run there. What follows `use` is the cleanup. Playwright cleans up a
 * fixture before those it depends on, so an app is quit before its home is removed.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { test as base } from 'playwright/test';
import { type AppWindow, type Home, type RunningApp, startApp, temporaryHome } from './runningApp';

interface Project {
  readonly path: string;
  write(files: Readonly<Record<string, string>>): Promise<void>;
}

interface Fixtures {
  readonly home: Home;
  readonly running: RunningApp;
  /** A folder with a file in it, below the home folder. */
  readonly project: Project;
  /** Signed in, with the project open. */
  readonly workspace: AppWindow;
}

export async function signIn({ app }: AppWindow): Promise<void> {
  await app.getByRole('button', { name: 'Work on this computer' }).click();
}

export const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads the names of the fixtures from here
  home: async ({}, use) => {
    const home = await temporaryHome();
    await use(home);
    await home.remove();
  },
  running: async ({ home }, use) => {
    const running = await startApp(home);
    await use(running);
    await running.quit();
  },
  project: async ({ home }, use) => {
    const path = join(home.folder, 'code/garden');
    // Names may hold folders: 'docs/a.md' makes docs first. A file that exists is overwritten.
    const write = async (files: Readonly<Record<string, string>>) => {
      for (const [name, text] of Object.entries(files)) {
        await mkdir(dirname(join(path, name)), { recursive: true });
        await writeFile(join(path, name), text);
      }
    };
    await write({ 'notes.md': 'Water the beans.\n' });
    await use({ path, write });
  },
  // Starts an app of its own instead of taking `running`, because the project is an argument of
  // the start. A test that asks for both gets two starts in one home.
  workspace: async ({ home, project }, use) => {
    const running = await startApp(home, project.path);
    const window = await running.window();
    await signIn(window);
    await use(window);
    await running.quit();
  },
});
export { expect } from 'playwright/test';
