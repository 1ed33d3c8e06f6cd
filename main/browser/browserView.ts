import { isLocalUrl } from '@brenvik/host/browser/isLocalUrl';
import type { BrowserReply, BrowserState, Rectangle } from '@brenvik/shared-types';
import { messageOf } from '@brenvik/shared-types';
import type { ShellWindow, Site } from '@brenvik/shell/contract';
import { currentShell } from '../currentShell';
import { hostClients, windowForClient } from '../host';
import { getTrackedWindows, sendToPage } from '../windowManager';
import { defaultPreviewUrl } from './defaultPreviewUrl';
import {
  dropFences,
  expectUserLoad,
  fencedOut,
  hasFences,
  LOAD_TIMEOUT_MS,
  loadStarted,
  loadStopped,
  redirectFencedOut,
  refusedByFence,
  refusedHistory,
  refusedOpening,
  userActed,
  userJustActed,
  watchPage,
} from './fences';
import { clearLogs, logConsole, logFailure } from './siteLogs';
import { isWebAddress, toUrl } from './toUrl';

/**
 * The app has one built-in browser. It lies in the window in which it was opened, and the user, the assistant and project
 * chats all drive the same page: the last one decides what it shows.
 */

const STORAGE = 'brenvik-browser';
const MAX_SETTLE_MS = 5000;
const FIRST_SETTLE_MS = 150;
const SETTLE_STEP_MS = 100;
/** A chat's next call often follows soon. */
const GUARD_MS = 5000;

interface View {
  readonly window: ShellWindow;
  readonly site: Site;
  /** The tools for developers, docked below the page. */
  tools?: Site | 'opening';
  /** What the user or the assistant has asked for and what has not come yet. */
  pending?: string;
}
/** Where a window's browser tab is, and its tools. */
interface Report {
  readonly page: Rectangle;
  readonly isVisible: boolean;
  readonly tools: Rectangle | undefined;
}

let view: View | undefined;
let opening: Promise<View | undefined> | undefined;
/** The browser asks before the page leaves. */
let isGuarded = false;
let guardTimer: NodeJS.Timeout | undefined;
const reports = new WeakMap<ShellWindow, Report>();

const done = (text: string): BrowserReply => ({ ok: true, text });
const refused = (text: string): BrowserReply => ({ ok: false, text });

export const currentSite = (): Site | undefined => (view?.site.isOpen ? view.site : undefined);
watchPage(currentSite);

// ---- What the pages are told

const CLOSED: BrowserState = {
  url: '',
  title: '',
  canGoBack: false,
  canGoForward: false,
  loading: false,
  devtoolsOpen: false,
};

/** A window knows only of the page that lies in it. */
export function browserState(window = view?.window): BrowserState {
  if (!view || window !== view.window) return CLOSED;
  const { site, pending } = view;
  const { addresses, position } = site.history;
  return {
    url: pending ?? site.address,
    title: site.title,
    canGoBack: position > 0,
    canGoForward: position < addresses.length - 1,
    loading: site.isLoading || pending !== undefined,
    devtoolsOpen: view.tools !== undefined,
  };
}

const told = new WeakMap<ShellWindow, string>();
function pushState(): void {
  for (const window of getTrackedWindows()) {
    const state = browserState(window);
    const text = JSON.stringify(state);
    if (told.get(window) === text) continue;
    told.set(window, text);
    sendToPage(window, 'browser:state', state);
  }
}

// ---- The view

/** The site wants to leave by itself, or its server sends it elsewhere. */
function mayLoad(address: string, cause: 'page' | 'redirect'): boolean {
  if (cause === 'redirect') return !redirectFencedOut(address);
  return isWebAddress(address) && !fencedOut(address, userJustActed());
}

const mayUse = (permission: string, address: string) =>
  permission === 'fullscreen' || (permission === 'clipboard-read' && isLocalUrl(address));

async function createView(window: ShellWindow): Promise<View | undefined> {
  const site = await currentShell().openSite?.(window, { storage: STORAGE, mayLoad, mayUse });
  if (!site) return undefined;
  if (isGuarded) await site.guard(true);
  const created: View = { window, site };
  view = created;
  clearLogs();
  place();
  site.on('changed', pushState);
  site.on('loading', (address, isSameDocument) => {
    clearLogs();
    if (!isSameDocument) loadStarted(address);
  });
  site.on('stopped', loadStopped);
  site.on('input', userActed);
  site.on('console', logConsole);
  site.on('requestFailed', logFailure);
  site.on('newWindow', (address) => {
    const byUser = userJustActed();
    if (!isWebAddress(address) || fencedOut(address, byUser)) return;
    setImmediate(() => {
      if (byUser) expectUserLoad(address);
      // A page that cannot load says so itself.
      site.load(address).catch(() => {});
    });
  });
  site.on('closed', () => view === created && lost(created));
  return created;
}

/** The page that held the view was loaded again, or its window closed. */
function lost({ window, site, pending }: View): void {
  const address = pending ?? site.address;
  forget();
  const offs = [
    window.on('closed', () => {
      stop();
      tellClosed(window);
    }),
    window.on('loaded', () => {
      stop();
      if (view || opening || !address) return;
      void ensureView(window).then((again) => again && show(again, address));
    }),
  ];
  const stop = () => {
    for (const off of offs) off();
  };
}

function forget(): void {
  dropFences();
  view = undefined;
  clearLogs();
  pushState();
}

function tellClosed(window: ShellWindow): void {
  sendToPage(window, 'browser:closed');
}

/** The user sees the page in the window in which they asked for it; other callers take it where it is. */
async function ensureView(asker?: ShellWindow): Promise<View | undefined> {
  await opening;
  if (view && (!asker || asker === view.window)) return view;
  await releaseView();
  const window = asker ?? windowForClient(hostClients.pick('browser')?.clientId);
  if (!window) return undefined;
  opening = createView(window).finally(() => {
    opening = undefined;
  });
  return await opening;
}

async function releaseView(): Promise<void> {
  const site = view?.site;
  forget();
  await site?.close();
}

/**
 * Called before a fence is raised, which only then can stop the page where its requests leave. Guarded pages load slower, so
 * this ends soon after the last fence.
 */
export async function guardView(): Promise<void> {
  clearInterval(guardTimer);
  isGuarded = true;
  await currentSite()?.guard(true);
  clearInterval(guardTimer);
  guardTimer = setInterval(() => {
    if (hasFences()) return;
    clearInterval(guardTimer);
    isGuarded = false;
    // The page may be closing.
    currentSite()
      ?.guard(false)
      .catch(() => {});
  }, GUARD_MS).unref();
}

export function setPreviewBounds(window: ShellWindow, report: Report): void {
  reports.set(window, report);
  if (window === view?.window) place();
}

function place(): void {
  if (!view) return;
  const { page, tools, isVisible } = reports.get(view.window) ?? {};
  // The window may be closing.
  view.site.place(isVisible ? page : undefined).catch(() => {});
  if (typeof view.tools === 'object')
    view.tools.place(isVisible ? tools : undefined).catch(() => {});
}

// ---- What the user, the assistant and the chats do with it

export async function openPage(
  typed: string,
  fenceId?: string,
  asker?: ShellWindow,
): Promise<BrowserReply> {
  const lapsed = refusedByFence(fenceId);
  if (lapsed) return refused(lapsed);
  const text = typed.trim() || (await defaultPreviewUrl());
  if (!text) {
    return refused('No dev server is running and no address was given — start one first.');
  }
  const address = toUrl(text);
  if (!address) return refused(`"${text}" is not an address I can open.`);
  const outside = refusedOpening(address, fenceId);
  if (outside) return refused(outside);
  const opened = await ensureView(asker).catch(() => undefined);
  if (!opened) return refused('There is no window to show the browser in.');

  sendToPage(opened.window, 'browser:opened', address);
  expectUserLoad(address, fenceId);
  const problem = await show(opened, address);
  expectUserLoad('');
  return problem
    ? refused(`Could not open ${address}: ${problem}.`)
    : done(`Opened ${address} in the browser tab.`);
}

/** Loads the address, and answers why that failed. The user sees the address at once. */
async function show(shown: View, address: string): Promise<string | undefined> {
  clearLogs();
  shown.pending = address;
  pushState();
  const problem = await loadWithin(shown.site, address);
  if (shown.pending === address) delete shown.pending;
  pushState();
  return problem;
}

async function loadWithin(site: Site, address: string): Promise<string | undefined> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<string>((resolve) => {
    timer = setTimeout(() => {
      resolve(`it did not finish loading within ${LOAD_TIMEOUT_MS / 1000}s`);
      site.stop().catch(() => {});
    }, LOAD_TIMEOUT_MS);
  });
  // It becomes a part of a sentence.
  const loaded = site.load(address).then(
    () => undefined,
    (error) => messageOf(error).replace(/\.$/, ''),
  );
  const problem = await Promise.race([loaded, late]);
  clearTimeout(timer);
  return problem;
}

export async function control(action: string, fenceId?: string): Promise<BrowserReply> {
  const site = currentSite();
  if (!site) return refused('No page is open.');
  const lapsed = refusedByFence(fenceId);
  if (lapsed) return refused(lapsed);
  if (action === 'back' || action === 'forward') {
    const steps = action === 'back' ? -1 : 1;
    const { addresses, position } = site.history;
    const target = addresses[position + steps];
    if (target === undefined) return refused(`Nothing to go ${action} to.`);
    const outside = refusedHistory(action, target, fenceId);
    if (outside) return refused(outside);
    expectUserLoad(target, fenceId);
    await site.go(steps).catch(() => {});
  } else if (action === 'reload') {
    expectUserLoad(site.address, fenceId);
    await site.reload().catch(() => {});
  } else {
    await site.stop().catch(() => {});
  }
  pushState();
  return done(`Browser: ${action}.`);
}

/** Opens the tools for developers below the page, or closes them. */
export async function toggleDevTools(): Promise<BrowserReply> {
  const inspected = view;
  if (!inspected?.site.isOpen) return refused('No page is open.');
  const { tools, site } = inspected;
  if (tools) {
    delete inspected.tools;
    pushState();
    if (tools !== 'opening') await tools.close();
    return done('Closed devtools.');
  }
  inspected.tools = 'opening';
  pushState();
  try {
    const opened = await site.inspect();
    // The user has closed them again meanwhile.
    if (inspected.tools !== 'opening') await opened.close();
    else inspected.tools = opened;
    place();
    return done('Opened devtools.');
  } catch {
    delete inspected.tools;
    pushState();
    return refused('The devtools could not be opened.');
  }
}

export async function closePage(): Promise<BrowserReply> {
  const window = view?.window;
  await releaseView();
  if (!window) return refused('Nothing was open.');
  tellClosed(window);
  return done('Closed the browser.');
}

/** The address of the page; null while none is open. */
export const previewStatus = (): string | null => currentSite()?.address || null;

/** Waits for the page to stop loading, and answers its address. */
export async function settle(ms: number): Promise<string | null> {
  const end = performance.now() + Math.min(Math.max(ms || 0, 0), MAX_SETTLE_MS);
  await pause(FIRST_SETTLE_MS);
  while (currentSite()?.isLoading && performance.now() < end) await pause(SETTLE_STEP_MS);
  return previewStatus();
}
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** The page does not lie in this window. Requests without a window come from other devices. */
export const isElsewhere = (window: ShellWindow | undefined) =>
  window !== undefined && window !== view?.window;
