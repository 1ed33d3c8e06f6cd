import { type DesktopHostConfig, IPC, knownChannels, messageOf } from '@brenvik/shared-types';
import type { ShellWindow } from '@brenvik/shell/contract';
import { clipboardImageDir } from '../clipboardImages';
import { desktopServices } from '../desktopServices';
import { hostRouter, runHostInApp, windowContext } from '../host';
import { focusedCapabilities } from '../menu/menuState';
import { handle, isHandled, isListenedOn, listen, removeHandler } from '../pageChannels';
import { relayIfRemoteOn } from '../remote/remoteAccess';
import { appVersion } from '../version';
import { getTrackedWindows, onCompanionTracked, onWindowTracked } from '../windowManager';
import { daemonManager } from './daemonManager';
import { runService } from './desktopRequests';
import { hostClient } from './hostClient';
import { type LinkOptions, MovedToApp, WindowLink } from './windowLink';

const SERVICE_WAIT_MS = 30_000;
const PORT_WAIT_MS = 5_000;
const FOCUS_REPORT_MS = 3_000;

/** By the window's id; a page inside a window has no link of its own. */
const links = new Map<number, WindowLink>();
/** The channels that go to the host because this process has no handler for them. */
const forwarded = new Set<string>();
const portWaiters = new Set<() => void>();
let hostPort: number | undefined;
let hasFallenBack = false;
let loadHostHere: (() => Promise<() => void>) | undefined;
let focusTimer: NodeJS.Timeout | undefined;

const linkOptions: LinkOptions = {
  service: daemonManager,
  hostPort: () => hostPort,
  hasFallenBack: () => hasFallenBack,
  runService,
  version: appVersion(),
};

/**
 * Connects every window with the host in the background service. Called once, after this process has registered its
 * own handlers: all other channels are forwarded. If the service never answers, the host is loaded and started here.
 */
export function connectToBackgroundHost(loadInAppHost: () => Promise<() => void>): void {
  loadHostHere = loadInAppHost;
  installForwarding();
  onWindowTracked(linkEditor);
  onCompanionTracked((window) => linkWindow(window, false));
  focusTimer = setInterval(reportFocused, FOCUS_REPORT_MS).unref();
  hostClient.on('connect', () => void startHostInDaemon());
  void decide();
}

async function decide(): Promise<void> {
  if ((await hostClient.waitForConnect(SERVICE_WAIT_MS)) && (await startHostInDaemon())) return;
  if (await whenPort(PORT_WAIT_MS)) return;
  await fallBack();
}

function installForwarding(): void {
  const own = new Set(hostRouter.channels());
  for (const channel of knownChannels) {
    if (own.has(channel)) continue;
    if (!isHandled(channel)) {
      handle(channel, (window, args) => forward(window, channel, args));
      forwarded.add(channel);
    }
    if (!isListenedOn(channel)) {
      listen(channel, (window, args) => links.get(window.id)?.send(channel, args));
    }
  }
  hostRouter.onRegister((channel) => forwarded.delete(channel));
}

async function forward(window: ShellWindow, channel: string, args: unknown[]): Promise<unknown> {
  const answerHere = () => hostRouter.invoke(windowContext(window), channel, args);
  if (hasFallenBack) return await answerHere();
  if (channel === IPC.terminal.create && daemonManager.isStopWanted()) void startForNewShell();
  const link = links.get(window.id);
  if (!link) throw new Error("Brenvik's background service is not connected yet");
  try {
    return await link.invoke(channel, args);
  } catch (error) {
    if (error instanceof MovedToApp) return await answerHere();
    throw error;
  }
}

/** After a stop by the user, only a new shell starts the service again, not the requests that pages repeat by themselves. */
async function startForNewShell(): Promise<void> {
  if (await daemonManager.start().catch(() => false)) hostClient.connectNow();
  else await fallBack();
}

function linkWindow(window: ShellWindow, isEditor: boolean): WindowLink {
  const known = links.get(window.id);
  if (known) return known;
  const link = new WindowLink(window, isEditor, linkOptions);
  links.set(window.id, link);
  window.on('closed', () => {
    links.delete(window.id);
    link.close();
  });
  return link;
}

function linkEditor(window: ShellWindow): void {
  const link = linkWindow(window, true);
  for (const change of ['focus', 'blur', 'minimized', 'restored'] as const) {
    window.on(change, () => link.reportPresence());
  }
  window.on('focus', () => void reportFocused());
}

/** Tells the host which commands can run now, and what the built-in browser shows. */
async function reportFocused(): Promise<void> {
  const editor = getTrackedWindows().find(({ id }) => links.has(id));
  const link = editor ? links.get(editor.id) : links.values().next().value;
  if (!link) return;
  const preview = await desktopServices.browser('previewStatus', []).catch(() => null);
  link.send(IPC.desktopHost.focusedCapabilities, [
    { capabilities: focusedCapabilities(), preview },
  ]);
}

async function startHostInDaemon(): Promise<boolean> {
  if (hasFallenBack) return false;
  const config: DesktopHostConfig = {
    clipboardImageDir: clipboardImageDir(),
    locale: desktopServices.locale(),
    version: appVersion(),
  };
  try {
    const answer = (await hostClient.invoke('desktopHost.start', config)) as { port?: unknown };
    if (hasFallenBack) {
      stopHostInDaemon();
      return false;
    }
    if (typeof answer?.port !== 'number') return false;
    const isNew = answer.port !== hostPort;
    hostPort = answer.port;
    for (const woken of portWaiters) woken();
    for (const link of links.values()) isNew ? link.retarget() : link.connectNow();
    return true;
  } catch (error) {
    console.warn(`[host] the background service did not start the host: ${messageOf(error)}`);
    return false;
  }
}

function whenPort(deadlineMs: number): Promise<boolean> {
  if (hostPort !== undefined) return Promise.resolve(true);
  return new Promise((answer) => {
    const end = (isKnown: boolean) => {
      clearTimeout(late);
      portWaiters.delete(woken);
      answer(isKnown);
    };
    const woken = () => end(true);
    const late = setTimeout(() => end(false), deadlineMs);
    portWaiters.add(woken);
  });
}

/** Two hosts must not write the same state, so the service's host stops if one runs here. */
export function stopHostInDaemon(): void {
  hostClient.invoke('desktopHost.stop').catch(() => {
    // It is sent again after the next connection.
  });
}

/** Moves the host into this process for the rest of the run. */
export async function fallBack(): Promise<void> {
  const load = loadHostHere;
  if (!load) return;
  loadHostHere = undefined;
  console.warn(
    "[host] Brenvik's background service is not answering: running the host in the app for this session",
  );
  const startHostHere = await load();
  hasFallenBack = true;
  clearInterval(focusTimer);
  if (hostClient.isConnected()) stopHostInDaemon();
  runHostInApp();
  // The host registers its channels before the links release the requests that wait for an answer.
  startHostHere();
  for (const link of links.values()) link.close();
  links.clear();
  // Windows that open from now on must not connect to the service.
  hostPort = undefined;
  for (const channel of forwarded) removeHandler(channel);
  forwarded.clear();
  relayIfRemoteOn();
}
