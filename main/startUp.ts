/*
 * Brings the desktop process up and decides when it ends. startUp registers the channels while the
 * shell is still starting, then waits for the shell and lets whenReady open the first window.
 * Where the host runs, in this process or in the background service, decides which branches are
 * taken. After that, events drive the code: a lost page is reloaded, a closed window may end the
 * app, and a second launch is handed to the running one.
 */
import { messageOf } from '@brenvik/shared-types';
import type { InstanceLock, Launch, Shell, ShellWindow } from '@brenvik/shell/contract';
import {
  daemonPreferred,
  ensureDirectories,
  holdOwnVersion,
  loadGlobalState,
  loadSettings,
  onStateNotice,
} from '@brenvik/state';
import { getAuthToken } from './account/authToken';
import { registerAccountChannels } from './account/registerAccountChannels';
import { reportError, startTelemetry } from './account/telemetry';
import { listenToAnswers } from './askPage';
import { registerBrowserChannels } from './browser/registerBrowserChannels';
import { openPath, registerAppChannels } from './channels/app';
import { registerContextMenu } from './channels/contextMenu';
import { registerNativeFileHandlers } from './channels/nativeFiles';
import { registerRemoteRequests } from './channels/remoteRequests';
import { registerShellChannels } from './channels/shell';
import { registerStateChannels } from './channels/state';
import { registerWindowChannels } from './channels/windows';
import { pathToOpen } from './commandLine';
import { currentShell, setCurrentShell } from './currentShell';
import { registerDaemonAdminHandlers } from './daemon/daemonAdmin';
import { connectToBackgroundHost } from './daemon/hostLink';
import { startBackgroundService } from './daemon/startBackgroundService';
import { showNotification } from './desktopServices';
import { registerDictationHandlers } from './dictation';
import { onEndSignal } from './endSignals';
import { rootDir } from './environment';
import { describeThrown, errorLogFile, logError, logErrorSoon } from './errorLog';
import { applyAppearanceMode, repaintWindowChrome } from './frameColors';
import { hostRunsInBackground, installHostBridge } from './host';
import { inAppHost } from './inAppHost';
import { loadInAppHost } from './loadInAppHost';
import { installMenu } from './menu/menuState';
import { registerStandardActions } from './menu/standardActions';
import { openExternal } from './openExternal';
import { registerPuckWindowHandlers } from './orb/puckWindow';
import { registerVoiceRelay } from './orb/voiceRelay';
import { maybePromptPtyLimitRaise } from './ptyLimit';
import { isQuitting, quitReleases, requestQuit } from './quit';
import { registerRemoteChannels } from './remote/registerRemoteChannels';
import { startLogAnew } from './startLogAnew';
import { STATE_DIR } from './stateDir';
import { registerSystemMetricsHandlers } from './systemMetrics';
import { registerUpdater } from './update/updater';
import { getFocusedOrFirstWindow, getTrackedWindows, onWindowTracked } from './windowManager';
import { createWindow, isWindowOpening } from './windows';

const PTY_PROMPT_MS = 2500;
/**
 * A page that goes again within this time after its last reload waits for PAGE_PAUSE_MS before the
 * next one.
 */
const PAGE_SHORT_LIFE_MS = 30_000;
const PAGE_PAUSE_MS = 5_000;

/**
 * The order matters. The router must exist before the first handler is registered. The connection to the host in the
 * background service comes last, because it forwards all channels without a handler.
 */
export async function startUp(lock: InstanceLock, starting: Promise<Shell>): Promise<void> {
  holdOwnVersion(rootDir);
  installHostBridge();
  // Comes before the registrations, so that an error thrown by one of them is logged and reported.
  catchErrors();
  quitReleases(lock);
  const path = pathToOpen({ argv: process.argv, cwd: process.cwd() });
  if (path) openPath(path);

  registerAppChannels();
  registerWindowChannels();
  registerShellChannels();
  registerStateChannels();
  registerRemoteRequests();
  registerRemoteChannels(starting);
  registerAccountChannels();
  // loadInAppHost resolves to a function that starts the host. Here it is called at once; the
  // fallback for the background host below keeps the two steps apart.
  if (!hostRunsInBackground()) (await loadInAppHost())();
  registerNativeFileHandlers();
  registerBrowserChannels();
  registerDictationHandlers();
  registerPuckWindowHandlers();
  registerVoiceRelay();
  registerUpdater();
  registerDaemonAdminHandlers();
  startBackgroundService(daemonPreferred(STATE_DIR));
  registerSystemMetricsHandlers();
  registerContextMenu();
  listenToAnswers();
  if (hostRunsInBackground()) {
    // The callback loads the host and hands back a function, so nothing starts until that function
    // is called. inAppHost() is asked again after start(), and the optional calls do nothing if it
    // has no host to give.
    connectToBackgroundHost(async () => {
      const start = await loadInAppHost();
      return () => {
        start();
        void inAppHost()?.reopenTerminals();
        inAppHost()?.scheduleChatStorageSweep();
      };
    });
  }
  installMenu();
  registerStandardActions();
  // Must be in place before whenReady creates the first window, or that window would go unwatched.
  onWindowTracked(watchPage);

  // All registrations above ran without waiting for the shell. If it fails to start, there is no
  // window to show the reason in, so it goes to the console and the process ends with code 1.
  const shell = await starting.catch((error) => {
    console.error(messageOf(error));
    process.exit(1);
  });
  // openLaunch reads currentShell(), so the shell is set before launches are accepted.
  setCurrentShell(shell);
  onEndSignal(() => void requestQuit());
  // The user may have asked to quit while the shell was starting; then no window is opened any
  // more.
  if (isQuitting()) return;
  try {
    await whenReady(shell);
    // Launches are taken over only after the first window has been created. Earlier, openLaunch
    // could find no window and create a second one.
    if (!isQuitting()) lock.onLaunch(openLaunch);
  } catch (error) {
    // Quitting takes the first window away, even while it opens.
    if (isQuitting()) return;
    logError('uncaughtException', describeThrown(error));
    console.error(`Brenvik could not open its window: ${messageOf(error)}`);
    // The exit code is only noted here, so that requestQuit can still do its work; process.exit
    // would end the process on the spot.
    process.exitCode = 1;
    await requestQuit();
  }
}

async function whenReady(shell: Shell): Promise<void> {
  shell.on('external', (address) => void openExternal(address).catch(() => {}));
  // Without the shell an orderly quit is not attempted: the process ends at once with code 1.
  shell.on('died', (reason) => {
    console.error(reason);
    process.exit(1);
  });
  shell.system.onAppearance(repaintWindowChrome);
  startTelemetry(getAuthToken);
  // Applied before createWindow, so that the stored mode already holds when the first window
  // opens.
  applyAppearanceMode(loadSettings(STATE_DIR).appearanceMode);
  await createWindow();
  tellWhenNothingIsKept();
  if (hostRunsInBackground()) onStateNotice(showStateNotice); // a host in this process shows them itself
  startLogAnew(errorLogFile());

  // Does nothing when the host runs in the background service and this process has none.
  inAppHost()?.scheduleChatStorageSweep();
  setTimeout(() => void maybePromptPtyLimitRaise(), PTY_PROMPT_MS);
}

/** The app also runs if it cannot store anything, for example on a full disk. The user must know. */
function tellWhenNothingIsKept(): void {
  // Both calls are made for what they throw; the loaded state itself is not used.
  try {
    ensureDirectories(STATE_DIR);
    loadGlobalState(STATE_DIR);
  } catch (error) {
    const body = messageOf(error);
    console.error(body);
    showNotification({ title: 'Brenvik cannot store anything', body }).catch(() => {});
  }
}

function showStateNotice(body: string): void {
  showNotification({ title: 'Brenvik', body }).catch(() => {}); // it is in the log as well
}

/**
 * With a listener for each of these events, Node no longer ends the process on such an error, so
 * the app runs on after logging it.
 */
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

/**
 * Each window has its own reloadedAt. It starts at minus infinity, so the first crash reloads
 * without a pause. A crash 10 s after a reload waits 5 s; one 40 s after it does not wait.
 */
function watchPage(window: ShellWindow): void {
  let reloadedAt = Number.NEGATIVE_INFINITY;
  window.on('gone', (reason) => {
    reportError(new Error(`Renderer process gone: ${reason}`), 'renderer-crash');
    // Nothing is lost, because the host has the state. If a page crashes again soon, the next try waits.
    const delayMs = performance.now() - reloadedAt < PAGE_SHORT_LIFE_MS ? PAGE_PAUSE_MS : 0;
    setTimeout(() => {
      // The time is taken when the reload begins, not when the page went, so the pause itself does
      // not count towards the page's life. The window may have been closed during the pause, hence
      // the check of isOpen.
      reloadedAt = performance.now();
      if (window.isOpen) window.reload().catch((error) => logErrorSoon('did-fail-load', error));
    }, delayMs);
  });
  window.on('closed', () => {
    // On macOS the app stays in the dock without windows.
    if (process.platform !== 'darwin') quitWithoutWindows();
  });
}

/**
 * A window that is still opening may not be tracked yet, so both checks are needed before
 * quitting.
 */
function quitWithoutWindows(): void {
  // An orb that still closes keeps nothing open.
  if (getTrackedWindows().length === 0 && !isWindowOpening()) void requestQuit();
}

/** Opens the folder of another start of the app. Answers the sentence that its user reads. */
function openLaunch(launch: Launch): string {
  const path = pathToOpen(launch);
  const window = getFocusedOrFirstWindow();
  // Without a window the path is still passed on, as in startUp, where no window exists yet
  // either.
  if (path) openPath(path, window);
  const shown = window ? window.focus() : createWindow();
  // If focusing or creating fails, the app could be left running with nothing on screen, so it
  // quits when no window is left or opening.
  shown.catch((error) => {
    logErrorSoon('uncaughtException', error);
    quitWithoutWindows();
  });
  const { address } = currentShell();
  return address
    ? `Brenvik runs already. Open it in a browser: ${address}`
    : 'Brenvik runs already; it takes over from here.';
}
