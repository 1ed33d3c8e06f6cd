/*
 * Tests the rules that keep the browser's page within the addresses of the chats that use it, with
 * a plain object as the page and fake timers as the clock. `fence(id, addresses)` raises a fence,
 * and `fence(id, null)` lifts it and tells what it stopped. That state lives in the tested module,
 * so the hooks move the time on before a test and drop the fences after it.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import {
  dropFences,
  expectUserLoad,
  type FencedPage,
  fence,
  fencedAt,
  fencedOut,
  leftFence,
  loadStarted,
  loadStopped,
  outsideFence,
  redirectFencedOut,
  refusedByFence,
  refusedHistory,
  refusedOpening,
  scriptFence,
  userActed,
  userJustActed,
  watchPage,
} from './fences';

/**
 * GARDEN and SHOP differ in their port, which makes them two origins: a fence around one shuts out
 * the other.
 */
const GARDEN = 'http://localhost:5173/beds';
const SHOP = 'http://localhost:4000/cart';
const ELSEWHERE = 'https://example.com/';
const LAPSED =
  'This browser call ran past the minute it may hold the page, so nothing more is read or done there. Call again.';

let page: FencedPage | undefined;

beforeAll(() => void vi.useFakeTimers());
afterAll(() => void vi.useRealTimers());
beforeEach(() => {
  vi.advanceTimersByTime(60_000); // No earlier input counts.
  page = { address: GARDEN, isLoading: false };
  // The function reads the variable at each call, so a test can put another page in its place.
  watchPage(() => page);
});
afterEach(() => {
  dropFences();
  loadStopped();
});

test('a call is refused once the page has left its app, and after its minute', () => {
  // The entry that is no address is passed over and does not spoil the other.
  fence('a', [GARDEN, 'no address']);
  expect([outsideFence('a'), refusedByFence('a'), fencedAt({ text: 'beans' }, 'a')]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);

  page = { address: ELSEWHERE, isLoading: false };
  expect(outsideFence('a')).toBe(ELSEWHERE);
  expect(leftFence(ELSEWHERE, 'a')).toBe(
    `The page is on ${ELSEWHERE}, outside the app this chat may use — nothing was done there.`,
  );
  page = { address: GARDEN, isLoading: false };
  // What the script reported counts, even though the page is back in the garden by now.
  expect(fencedAt({ fencedAt: SHOP }, 'a')).toBe(SHOP);

  vi.advanceTimersByTime(61_000);
  expect(leftFence(outsideFence('a') ?? '', 'a')).toBe(LAPSED);
  expect(refusedByFence('never raised')).toBe(LAPSED);
});

test('a lapsed fence holds the page back, but not the user, and tells later what it stopped', () => {
  fence('a', [GARDEN]);
  userActed();
  // In its first minute a fence stops even what follows the user's input.
  expect(fencedOut(ELSEWHERE, userJustActed())).toBe(true);
  vi.advanceTimersByTime(70_000);
  // The fence has lapsed, but the input is 70 s old and no longer counts. Fresh input, as below,
  // lets the load pass.
  expect(fencedOut(SHOP, userJustActed())).toBe(true);
  userActed();
  expect(fencedOut(ELSEWHERE, userJustActed())).toBe(false);

  vi.advanceTimersByTime(51_000);
  // After 70 + 51 = 121 s the fence stops nothing more, yet its record stays until it is lifted.
  expect(fencedOut(SHOP)).toBe(false);
  expect(refusedByFence('a')).toBe(LAPSED);
  // The load that passed after fresh input is not listed. Lifting takes the record away, so a
  // second time finds nothing.
  expect(fence('a', null)).toEqual({ blocked: [ELSEWHERE, SHOP], lapsed: true });
  expect(fence('a', null)).toEqual({ blocked: [], lapsed: false });
});

test('what 200 later fences have stopped replaces what an old one had', () => {
  // One more than the 200 that are remembered. The 1 ms between them makes `fence 0` the oldest,
  // and so the one that is forgotten.
  const ids = Array.from({ length: 201 }, (_, index) => `fence ${index}`);
  for (const id of ids) {
    fence(id, [GARDEN]);
    vi.advanceTimersByTime(1);
  }
  vi.advanceTimersByTime(121_000);
  expect(fence('fence 0', null).lapsed).toBe(false);
  expect(fence('fence 1', null).lapsed).toBe(true);
});

test('with two chats at work the page stays where both may be', () => {
  fence('a', [GARDEN, SHOP]);
  fence('b', [GARDEN]);
  expect([fencedOut(GARDEN), fencedOut(SHOP), fencedOut(ELSEWHERE)]).toEqual([false, true, true]);

  page = { address: SHOP, isLoading: false };
  // With an id only that fence is asked; without one all are, so `b` puts SHOP outside.
  expect([outsideFence('a'), outsideFence('b'), outsideFence()]).toEqual([undefined, SHOP, SHOP]);
  expect(leftFence(SHOP)).toContain(SHOP);
  expect(fence('b', null).blocked).toEqual([SHOP, ELSEWHERE]);
  expect(outsideFence()).toBe(undefined);
});

test('a fence lists ten addresses and stops all', () => {
  fence('a', [GARDEN]);
  const stopped = Array.from({ length: 12 }, (_, index) => fencedOut(`${ELSEWHERE}${index}`));
  expect(stopped).not.toContain(false);
  expect(fence('a', null).blocked).toHaveLength(10);
});

test('no fence is raised while the page loads something else', () => {
  page = { address: GARDEN, isLoading: true };
  // The page is loading, but no `loadStarted` has told the address yet.
  expect(fence('a', [GARDEN])).toEqual({ blocked: [], lapsed: false, busy: '(unknown)' });
  loadStarted(SHOP);
  expect(fence('a', [GARDEN]).busy).toBe(SHOP);
  // The fence that was turned down left nothing behind, so its id is treated like a lapsed one.
  expect(refusedByFence('a')).toBe(LAPSED);
  // It is the target of the load that counts, not the garden, where the page still is.
  expect(fence('a', [SHOP])).toEqual({ blocked: [], lapsed: false });
});

test('a redirect of a load that the user asked for passes a lapsed fence only', () => {
  fence('a', [GARDEN]);
  // Has no slash at the end, unlike the address that then loads; the two must still be matched.
  expectUserLoad('http://localhost:5173');
  loadStarted('http://localhost:5173/');
  expect(redirectFencedOut(ELSEWHERE)).toBe(true);
  vi.advanceTimersByTime(61_000);
  expect(redirectFencedOut(ELSEWHERE)).toBe(false);

  // The expectation is good for one load, and a chat's call expects none.
  loadStarted('http://localhost:5173/');
  expect(redirectFencedOut(ELSEWHERE)).toBe(true);
  expectUserLoad(GARDEN, 'a');
  loadStarted(GARDEN);
  expect(redirectFencedOut(ELSEWHERE)).toBe(true);
});

test('a chat opens only its own app, also through the history', () => {
  fence('a', [GARDEN]);
  // Another path of the same origin is inside.
  expect(refusedOpening('http://localhost:5173/plan', 'a')).toBe(undefined);
  expect(refusedOpening(ELSEWHERE, 'a')).toBe(
    `${ELSEWHERE} is outside the app this chat may use — not opened.`,
  );
  expect(refusedOpening('data:text/html,beans', 'a')).toContain('not opened');
  // Without an id it is not a chat that opens, so the fence of `a` does not bind it.
  expect(refusedOpening(ELSEWHERE)).toBe(undefined);
  expect(refusedHistory('back', SHOP, 'a')).toBe(
    `Going back leads to ${SHOP}, outside the app this chat may use.`,
  );
});

test('a script ends before it does anything on a page outside', () => {
  const runAt = (address: string, fenceId?: string) => {
    const { origin, href } = new URL(address);
    // `scriptFence` gives source text to put before a script. It returns early when the page is
    // outside, so `'ran'` is never reached.
    const script = new Function('location', `${scriptFence(fenceId)} return 'ran';`);
    return script({ origin, href });
  };
  expect(runAt(ELSEWHERE)).toBe('ran');
  fence('a', [GARDEN, SHOP]);
  fence('b', [GARDEN]);
  expect(runAt(SHOP, 'a')).toBe('ran');
  expect(runAt(SHOP)).toEqual({ fencedAt: SHOP });
  // An unknown id ends the script even where both raised fences would allow it.
  expect(runAt(GARDEN, 'unknown')).toEqual({ fencedAt: GARDEN });
});
