import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  done,
  failure,
  fieldsOf,
  messageOf,
  type ReleaseNotes,
  type Result,
  type UpdateStatus,
} from '@brenvik/shared-types';
import { loadSettings } from '@brenvik/state';
import { getAuthToken } from '../account/authToken';
import { currentShell } from '../currentShell';
import { hostHandle } from '../host';
import { atTheEnd, relaunch } from '../quit';
import { STATE_DIR } from '../stateDir';
import { appVersion } from '../version';
import { broadcastToRenderers, getTrackedWindows, onWindowTracked } from '../windowManager';
import { FeedError } from './feed';
import { installedApp, removeOldVersions, useVersion } from './installedApp';
import { fetchRelease, findRelease, type Release } from './releases';

const FIRST_CHECK_MS = 5000;
const CHECK_MS = 30 * 60 * 1000;
/** Waking up and coming back to the app look for updates, but not more often than this. */
const RETURN_GAP_MS = 10 * 60 * 1000;
const TICK_MS = 60_000;
const LONGEST_ERROR = 120;
const NO_CONNECTION =
  /net::ERR|ENOTFOUND|ECONNREFUSED|ECONNRESET|EAI_AGAIN|ENETUNREACH|ETIMEDOUT|fetch failed|other side closed|terminated/;
const NOTES_FILE = join(STATE_DIR, 'whats-new.json');

const app = installedApp();
/** What the running version has brought. Set when it was installed by an update. */
const whatsNew = readWhatsNew();
/** Every status has them. */
const lasting = { whatsNew, changelog: app && `${app.feed.replace(/\/+$/, '')}/` };
let status: UpdateStatus = { status: 'idle', ...lasting };
let offered: Release | undefined;
/** It waits for the end of the app. */
let ready: Release | undefined;
let fetching: Promise<Result> | undefined;
let checking: Promise<Result> | undefined;
let lastCheckAt = 0;
let notifiedVersion: string | undefined;

function publish(next: UpdateStatus): void {
  status = { ...next, ...lasting };
  broadcastToRenderers('update:status', status);
}

function readWhatsNew(): ReleaseNotes | undefined {
  try {
    const { version, notes } = fieldsOf(JSON.parse(readFileSync(NOTES_FILE, 'utf8')));
    const isNow = version === appVersion() && typeof notes === 'string' && notes.trim() !== '';
    return isNow ? { version, notes } : undefined;
  } catch {
    return undefined;
  }
}

/** Feeds write the notes as one text, or as a list with one for each version. */
export function notesText(notes: unknown): string | undefined {
  const texts = Array.isArray(notes) ? notes.map((entry) => fieldsOf(entry).note) : [notes];
  const written = texts.filter((text) => typeof text === 'string' && text !== '');
  return written.join('\n\n').trim() || undefined;
}

export function shortError(message: string): string {
  if (NO_CONNECTION.test(message)) {
    return 'Unable to connect. Check your internet connection and try again.';
  }
  if (/401|403|Unauthorized/.test(message)) return 'Access denied. Unable to check for updates.';
  const [line = ''] = message.trim().split(/[\r\n]/);
  return line.length > LONGEST_ERROR ? `${line.slice(0, LONGEST_ERROR)}…` : line.trim();
}

/** A failed request tells the reason in its cause. */
function reasonOf(error: unknown): string {
  const isRequest = error instanceof TypeError && error.cause instanceof Error;
  return (isRequest && messageOf(error.cause)) || messageOf(error) || 'Unknown error';
}

const offerOf = ({ version, notes }: Release) => {
  const text = notesText(notes);
  return { version, ...(text && { notes: text }) };
};

/** Checks at the same time share one request. */
function check(): Promise<Result> {
  checking ??= look().finally(() => {
    checking = undefined;
  });
  return checking;
}

async function look(): Promise<Result> {
  // A version that is ready, or on its way, stays offered whatever the check says.
  const isSettled = () => ready !== undefined || fetching !== undefined;
  const tell = (next: UpdateStatus) => {
    if (!isSettled()) publish(next);
  };
  tell({ status: 'checking' });
  // The user may have looked at the app when it became ready, and be away now.
  if (ready) announce(ready.version, true);
  try {
    const found = app && (await findRelease(app, ready?.version ?? appVersion(), getAuthToken()));
    if (!found) {
      tell({ status: 'not-available' });
      return done;
    }
    offered = found;
    tell({ status: 'available', ...offerOf(found) });
    if (loadSettings(STATE_DIR).autoUpdate === false) announce(found.version, false);
    else void download();
    return done;
  } catch (error) {
    // A feed without releases is no fault.
    if (error instanceof FeedError && error.httpStatus === 404) {
      tell({ status: 'not-available' });
      return done;
    }
    const reason = shortError(reasonOf(error));
    tell({ status: 'error', error: reason });
    return failure(reason);
  }
}

function download(): Promise<Result> {
  fetching ??= fetchOffered().finally(() => {
    fetching = undefined;
  });
  return fetching;
}

async function fetchOffered(): Promise<Result> {
  const release = offered;
  if (!app || !release) return failure('There is nothing to download.');
  const offer = offerOf(release);
  let progress = -1;
  const tell = (share: number) => {
    const now = Math.round(share * 100);
    if (now !== progress && !ready) publish({ status: 'downloading', progress: now, ...offer });
    progress = now;
  };
  try {
    tell(0);
    await fetchRelease(app, release, getAuthToken(), tell);
  } catch (error) {
    const message = reasonOf(error);
    if (!ready) publish({ status: 'error', error: shortError(message) });
    return failure(message);
  }
  ready = release;
  publish({ status: 'downloaded', ...offer });
  rememberNotes(offer);
  announce(release.version, true);
  return done;
}

/** The first start of that version shows them. */
function rememberNotes({ version, notes }: { version: string; notes?: string }): void {
  if (!notes) return;
  try {
    mkdirSync(STATE_DIR, { recursive: true });
    writeFileSync(NOTES_FILE, JSON.stringify({ version, notes }));
  } catch {
    // The update goes on without them.
  }
}

/** Once for each version, and only while the user does not look at the app, which shows it by itself. */
function announce(version: string, isReady: boolean): void {
  const isQuiet = loadSettings(STATE_DIR).updateNotifications === false;
  if (notifiedVersion === version || isQuiet) return;
  if (getTrackedWindows().some(({ isFocused }) => isFocused)) return;
  notifiedVersion = version;
  const body = isReady
    ? 'Ready to install — it lands the next time you quit, or restart now.'
    : 'A new version is available.';
  const clicked = () => {
    const [window] = getTrackedWindows();
    if (window?.state === 'minimized') void window.setState('normal');
    void window?.focus();
  };
  const shown = currentShell().system.notify({ title: `Brenvik ${version}`, body }, clicked);
  shown.catch(() => {
    // The system shows no notices.
  });
}

function installReady(): void {
  if (!app || !ready) return;
  try {
    useVersion(app, ready.version);
  } catch (error) {
    console.error(`[update] ${messageOf(error)}`);
  }
}

export function registerUpdater(): void {
  hostHandle('update:getStatus', () => status);
  hostHandle('update:check', () => check());
  hostHandle('update:download', () => download());
  hostHandle('update:install', () => {
    if (ready) relaunch();
  });
  if (!app) return;
  atTheEnd(installReady);
  const silently = (gapMs: number) => {
    // A clock that was set back must not hold the checks up.
    if (Math.abs(Date.now() - lastCheckAt) < gapMs) return;
    lastCheckAt = Date.now();
    void check();
    try {
      removeOldVersions(app);
    } catch (error) {
      console.error(`[update] ${messageOf(error)}`);
    }
  };
  setTimeout(() => silently(0), FIRST_CHECK_MS).unref();
  let tickAt = Date.now();
  setInterval(() => {
    // This timer stands still while the computer sleeps.
    const hasSlept = Date.now() - tickAt > 2 * TICK_MS;
    tickAt = Date.now();
    silently(hasSlept ? RETURN_GAP_MS : CHECK_MS);
  }, TICK_MS).unref();
  onWindowTracked((window) => window.on('focus', () => silently(RETURN_GAP_MS)));
}
