/*
 * Runs the start in a fixed order: environment, data folder, instance lock, shell, then the
 * modules behind startUp. A launch for which the lock answers with a text prints it and ends with
 * code 0; a failure of startUp ends with code 1. The shell starts while startUp is still being
 * imported, and startUp receives its promise.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { startShell, takeInstanceLock } from '@brenvik/shell';
import { pageDialogs } from './askPage';
import { extractCliPath, optionValue, pathToOpen } from './commandLine';
import './endSignals';
import { appName, readOverrides, repairSearchPath, rootDir, userDataDir } from './environment';
import { pageCalls } from './pageChannels';
import { isDev } from './version';

/** There is no window yet, so the user gets a sentence in the terminal. */
function cannotStart(error: Error): void {
  console.error(`Brenvik cannot start: ${error.message}`);
  process.exit(1);
}
process.on('uncaughtException', cannotStart);

// The browser takes longest to start, so it starts before the other modules are loaded.
readOverrides();
repairSearchPath();
const dataDir = userDataDir();
// The mode holds for folders made here; one that exists already keeps its own.
mkdirSync(dataDir, { recursive: true, mode: 0o700 });

const launch = { argv: process.argv, cwd: process.cwd() };
const typed = extractCliPath(launch.argv);
// Only a notice: the start goes on.
if (typed && !pathToOpen(launch)) console.error(`There is no “${typed}” to open.`);
const lock = await takeInstanceLock(dataDir, launch);
if (typeof lock === 'string') {
  console.log(lock);
  process.exit(0);
}

const port = optionValue(process.argv, '--remote-debugging-port');
const shell = startShell({
  name: appName(),
  dataDir,
  icon: join(rootDir, 'renderer/app/look/icon.png'),
  pages: isDev()
    ? {
        devServer:
          process.env.DEV_SERVER_URL ?? `http://127.0.0.1:${process.env.DEV_SERVER_PORT ?? 5193}`,
      }
    : { dir: join(rootDir, 'dist/renderer') },
  preload: readFileSync(join(rootDir, 'dist/main/preload.js'), 'utf8'),
  calls: pageCalls,
  dialogs: pageDialogs,
  headless: optionValue(process.argv, '--headless') !== undefined,
  ...(port !== undefined && { remoteDebuggingPort: Number(port) }),
  log: (line) => console.log(line),
});
const { startUp } = await import('./startUp');
// Left in place, this handler would end the running app at a later uncaught error and report that
// it cannot start.
process.off('uncaughtException', cannotStart);
await startUp(lock, shell).catch(async (error) => {
  // The shell is asked to quit before the process exits. If it never started, that error is
  // swallowed and the one from startUp is reported.
  await shell.then((started) => started.quit()).catch(() => {});
  cannotStart(error);
});
