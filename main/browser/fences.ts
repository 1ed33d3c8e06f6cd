import { fieldsOf } from '@brenvik/shared-types';

/**
 * A project chat may only look at and use its own app in the built-in browser. Each of its calls raises a fence around the
 * app's origins and names it. While the fence stands, the view leads nowhere else, and the call is refused when the page is
 * not on these origins. A call without a fence is the user's or the assistant's, and must respect all standing fences.
 */

/** How long a call may hold the page. */
const LAPSE_MS = 60_000;
/** How long a lapsed fence still keeps the page from leaving by itself. */
const LAPSED_HOLD_MS = 60_000;
/** A navigation that follows the user's input this closely is the user's. */
const USER_INPUT_WINDOW_MS = 1000;
/** How long the view may take to load a page, and an expected load to start. */
export const LOAD_TIMEOUT_MS = 20_000;
const MAX_BLOCKED = 10;
const MAX_RECLAIMED = 200;

interface FenceEntry {
  readonly origins: ReadonlySet<string>;
  /** The first addresses that it stopped. */
  readonly blocked: string[];
  lapsed: boolean;
  timer: NodeJS.Timeout;
}

interface FenceAnswer {
  /** What the fence that stood before under this id has stopped. */
  readonly blocked: readonly string[];
  readonly lapsed: boolean;
  /** The fence was not raised, because the page is loading this address. */
  readonly busy?: string;
}

/** The page in the view, as the browser knows it. */
export interface FencedPage {
  readonly address: string;
  readonly isLoading: boolean;
}

const fences = new Map<string, FenceEntry>();
/** What fences had stopped that lapsed and were never taken down. */
const reclaimed = new Map<string, readonly string[]>();

let pageInView: () => FencedPage | undefined = () => undefined;
let pendingUrl: string | undefined;
let pendingByUser = false;
let lastUserInput = Number.NEGATIVE_INFINITY;
let userLoad: { readonly url: string; readonly at: number } | undefined;

/** The view says once where its page is found. */
export function watchPage(find: () => FencedPage | undefined): void {
  pageInView = find;
}

/** Undefined for an address without an origin of its own, such as "about:blank" and "data:". */
export function originOf(address: string): string | undefined {
  const origin = URL.parse(address)?.origin;
  return origin === 'null' ? undefined : origin;
}

const holds = (origins: ReadonlySet<string>, origin: string | undefined) =>
  origin !== undefined && origins.has(origin);

const standingFences = () => [...fences.values()].filter((entry) => !entry.lapsed);

function startTimer(delayMs: number, then: () => void): NodeJS.Timeout {
  const timer = setTimeout(then, delayMs);
  timer.unref();
  return timer;
}

function reclaim(id: string, blocked: readonly string[]): void {
  fences.delete(id);
  reclaimed.set(id, blocked);
  const [oldest] = reclaimed.keys();
  if (reclaimed.size > MAX_RECLAIMED && oldest !== undefined) reclaimed.delete(oldest);
}

/** Raises a fence around the origins of these addresses. Null takes it down. */
export function fence(
  id: string,
  addresses: readonly string[] | null,
  lapseMs = LAPSE_MS,
): FenceAnswer {
  const before = fences.get(id);
  clearTimeout(before?.timer);
  fences.delete(id);
  const stopped = reclaimed.get(id);
  reclaimed.delete(id);

  if (addresses) {
    const origins = new Set(addresses.flatMap((address) => originOf(address) ?? []));
    const isElsewhere = !pendingUrl || !holds(origins, originOf(pendingUrl));
    if (pageInView()?.isLoading && isElsewhere) {
      return { blocked: [], lapsed: false, busy: pendingUrl || '(unknown)' };
    }
    const entry: FenceEntry = {
      origins,
      blocked: [],
      lapsed: false,
      timer: startTimer(lapseMs, () => {
        entry.lapsed = true;
        entry.timer = startTimer(LAPSED_HOLD_MS, () => reclaim(id, entry.blocked));
      }),
    };
    fences.set(id, entry);
  }
  if (stopped) return { blocked: stopped, lapsed: true };
  return { blocked: before?.blocked ?? [], lapsed: before?.lapsed ?? false };
}

/** The view was closed. Calls that name a fence from before are refused from now on. */
export function dropFences(): void {
  for (const { timer } of fences.values()) clearTimeout(timer);
  fences.clear();
}

/** A lapsed fence counts until its time to hold the page is over. */
export const hasFences = () => fences.size > 0;

/** Whether the fences stop a navigation. Those that do remember the address. */
export function fencedOut(url: string, byUser = false): boolean {
  const origin = originOf(url);
  const standing = standingFences();
  const allAllow = standing.length > 0 && standing.every((entry) => holds(entry.origins, origin));
  const stopping = [...fences.values()].filter((entry) => {
    const passesLapsed = entry.lapsed && (byUser || allAllow);
    return !passesLapsed && !holds(entry.origins, origin);
  });
  for (const { blocked } of stopping) if (blocked.length < MAX_BLOCKED) blocked.push(url);
  return stopping.length > 0;
}

// Whose load it is. The view reports what happens to its page.

/** The user pressed a mouse button or a key on the page, or tapped on it. */
export function userActed(): void {
  lastUserInput = performance.now();
}

export const userJustActed = (): boolean =>
  performance.now() - lastUserInput < USER_INPUT_WINDOW_MS;

/** Called before a load for the user or the assistant. With an empty address or a fence, nothing is expected any longer. */
export function expectUserLoad(url: string, fenceId?: string): void {
  userLoad = url && fenceId === undefined ? { url, at: performance.now() } : undefined;
}

function sameAddress(a: string, b: string): boolean {
  const first = URL.parse(a)?.href;
  return first !== undefined && first === URL.parse(b)?.href;
}

/** The main frame starts to load another document. */
export function loadStarted(url: string): void {
  const expected = userLoad;
  userLoad = undefined;
  pendingUrl = url;
  pendingByUser =
    userJustActed() ||
    (expected !== undefined &&
      performance.now() - expected.at < LOAD_TIMEOUT_MS &&
      sameAddress(expected.url, url));
}

/** Whether the fences stop a server's redirect of the main frame's load. */
export function redirectFencedOut(url: string): boolean {
  if (fencedOut(url, pendingByUser)) return true;
  pendingUrl = url;
  return false;
}

export function loadStopped(): void {
  pendingUrl = undefined;
  pendingByUser = false;
}

// What a call may do. Each of these asks the browser where the page is, never the page itself.

/** The page has to be in each of these sets. Undefined: it may be anywhere. */
function callOrigins(fenceId?: string): readonly ReadonlySet<string>[] | undefined {
  if (fenceId !== undefined) {
    const entry = fences.get(fenceId);
    return [entry && !entry.lapsed ? entry.origins : new Set()];
  }
  const standing = standingFences();
  return standing.length > 0 ? standing.map((entry) => entry.origins) : undefined;
}

/** The page's address when the call may not be there. */
export function outsideFence(fenceId?: string): string | undefined {
  const allowed = callOrigins(fenceId);
  const page = pageInView();
  if (!allowed || !page) return undefined;
  const origin = originOf(page.address);
  if (allowed.every((origins) => holds(origins, origin))) return undefined;
  return page.address || '(nothing)';
}

/**
 * The first statement of a script that reads or acts. It ends the script when the page has meanwhile moved on. It calls
 * nothing that the page could have replaced.
 */
export function scriptFence(fenceId?: string): string {
  const allowed = callOrigins(fenceId);
  if (!allowed) return '';
  const inside = allowed.map((origins) => {
    const same = [...origins].map((origin) => `location.origin === ${JSON.stringify(origin)}`);
    return `(${same.join(' || ') || 'false'})`;
  });
  return `if (!(${inside.join(' && ')})) return { fencedAt: location.href };`;
}

/** Where a script found itself outside its fence, or where the page is now when that is outside. */
export function fencedAt(result: unknown, fenceId?: string): string | undefined {
  const { fencedAt: at } = fieldsOf(result);
  return typeof at === 'string' ? at : outsideFence(fenceId);
}

/** Why a call was refused at this address. */
export function leftFence(at: string, fenceId?: string): string {
  const entry = fenceId === undefined ? undefined : fences.get(fenceId);
  if (fenceId !== undefined && (!entry || entry.lapsed)) {
    return 'This browser call ran past the minute it may hold the page, so nothing more is read or done there. Call again.';
  }
  return `The page is on ${at}, outside the app this chat may use — nothing was done there.`;
}

/** Why a call may not open or move the page at all: its fence allows nothing. */
export function refusedByFence(fenceId?: string): string | undefined {
  if (fenceId === undefined || callOrigins(fenceId)?.[0]?.size) return undefined;
  return leftFence(pageInView()?.address || '(nothing)', fenceId);
}

/** Why a call may not open this address. */
export function refusedOpening(address: string, fenceId?: string): string | undefined {
  if (fenceId === undefined) return undefined;
  const [origins] = callOrigins(fenceId) ?? [];
  if (origins && holds(origins, originOf(address))) return undefined;
  return `${address} is outside the app this chat may use — not opened.`;
}

/** Why the page may not go back or forward to this address. */
export function refusedHistory(
  action: 'back' | 'forward',
  address: string,
  fenceId?: string,
): string | undefined {
  if (!fencedOut(address, fenceId === undefined)) return undefined;
  return `Going ${action} leads to ${address}, outside the app this chat may use.`;
}
