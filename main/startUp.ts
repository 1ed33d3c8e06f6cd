import { resolve } from 'node:path';
import {
  daemonPreferred,
  ensureDirectories,
  getLoginShellEnv,
  loadSettings,
  scheduleChatStorageSweep,
  startHost,
} from '@brenvik/host';
import { messageOf } from '@brenvik/shared-types';
import type { InstanceLock, Launch, Shell, ShellWindow } from '@brenvik/shell/contract';
import { getAuthToken } from './account/authToken';
import { registerAccountChannels } from './account/registerAccountChannels';
import { reportError, startTelemetry } from './account/telemetry';
import { holdCliPath, registerAppChannels } from './channels/app';
import { registerContextMenu } from './channels/contextMenu';
import { registerNativeFileHandlers } from './channels/nativeFiles';
import { registerRemoteRequests } from './channels/remoteRequests';
import { registerShellChannels } from './channels/shell';
import { registerStateChannels } from './channels/state';
import { registerWindowChannels } from './channels/windows';
import { extractCliPath } from './commandLine';
import { setCurrentShell } from './currentShell';
import { registerDaemonAdminHandlers } from './daemon/daemonAdmin';
import { connectToBackgroundHost } from './daemon/hostLink';
import { startBackgroundService } from './daemon/startBackgroundService';
import { desktopServices } from './desktopServices';
import { logErrorSoon } from './errorLog';
import { applyAppearanceMode, repaintWindowChrome } from './frameColors';
import { hostRunsInBackground, installHostBridge } from './host';
import { installMenu } from './menu/menuState';
import { registerStandardActions } from './menu/standardActions';
import { openExternal } from './openExternal';
import { maybePromptPtyLimitRaise } from './ptyLimit';
import { quitReleases, requestQuit } from './quit';
import { registerStandIns } from './standIns';
import { registerSystemMetricsHandlers } from './systemMetrics';
import { isPackaged } from './version';
import {
  getAllWindows,
  getFocusedOrFirstWindow,
  onWindowTracked,
  sendToPage,
} from './windowManager';
import { createWindow } from './windows';

const LOGIN_SHELL_PROBE_MS = 3000;
const PTY_PROMPT_MS = 2500;

/**
 * The order matters: the router is there before anything registers on it, and the road to the host in the background
 * service comes last, because it forwards exactly what nobody here answers.
 */
export async function startUp(lock: InstanceLock, starting: Promise<Shell>): Promise<void> {
  installHostBridge(desktopServices);
  catchErrors();
  quitReleases(lock);
  lock.onLaunch((launch) => void openLaunch(launch));
  holdCliPath(pathOf({ argv: process.argv, cwd: process.cwd() }));

  registerAppChannels();
  registerWindowChannels();
  registerShellChannels();
  registerStateChannels();
  registerRemoteRequests();
  registerAccountChannels();
  if (!hostRunsInBackground()) startHost();
  registerNativeFileHandlers();
  registerStandIns();
  registerDaemonAdminHandlers();
  startBackgroundService(daemonPreferred(), starting);
  registerSystemMetricsHandlers();
  registerContextMenu();
  if (hostRunsInBackground()) {
    connectToBackgroundHost(() => {
      startHost();
      scheduleChatStorageSweep();
    });
  }
  installMenu();
  registerStandardActions();
  onWindowTracked(watchPage);

  const shell = await starting.catch((error) => {
    console.error(messageOf(error));
    process.exit(1);
  });
  setCurrentShell(shell);
  await whenReady(shell);
}

async function whenReady(shell: Shell): Promise<void> {
  shell.on('external', (address) => void openExternal(address).catch(() => {}));
  shell.on('died', (reason) => {
    console.error(reason);
    process.exit(1);
  });
  shell.system.onAppearance(repaintWindowChrome);
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => void requestQuit());
  }
  ensureDirectories();
  startTelemetry(getAuthToken);
  applyAppearanceMode(loadSettings().appearanceMode);
  await createWindow();

  scheduleChatStorageSweep();
  // The first project command need not wait for the probe; while the window is built it would be in the way.
  setTimeout(() => void getLoginShellEnv(), LOGIN_SHELL_PROBE_MS);
  setTimeout(() => void maybePromptPtyLimitRaise(), PTY_PROMPT_MS);
}

function catchErrors(): void {
  process.on('uncaughtException', (error) => {
    logErrorSoon('uncaughtException', error);
    reportError(error, 'main');
  });
  process.on('unhandledRejection', (reason) => {
    logErrorSoon('unhandledRejection', reason);
    reportError(reason, 'main-rejection');
  });
}

function watchPage(window: ShellWindow): void {
  window.on('gone', (reason) => {
    reportError(new Error(`Renderer process gone: ${reason}`), 'renderer-crash');
  });
  window.on('closed', () => {
    // On macOS the app stays in the dock without windows.
    if (process.platform !== 'darwin' && getAllWindows().length === 0) void requestQuit();
  });
}

/** A relative path means the folder in which the user typed it. */
function pathOf({ argv, cwd }: Launch): string | null {
  const path = extractCliPath(argv, isPackaged());
  return path && resolve(cwd, path);
}

async function openLaunch(launch: Launch): Promise<void> {
  const path = pathOf(launch);
  const window = getFocusedOrFirstWindow();
  if (window) {
    if (window.state === 'minimized') await window.setState('normal');
    await window.focus();
    if (path) sendToPage(window, 'app:openPath', path);
    return;
  }
  // The new page asks for it once it has restored its tabs.
  holdCliPath(path);
  await createWindow();
}
