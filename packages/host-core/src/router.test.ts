/*
 * Checks who may use which channel, how the router treats registrations and bad requests, and
 * which client the host turns to. The tests work on the real classes in memory, without a
 * connection; small handlers stand in for the services.
 */
import { expect, test } from 'vitest';
import { type RequestContext, remoteContext } from './callers';
import { HostClients } from './clients';
import { type HostEvent, HostEvents } from './events';
import { HostRefusal, HostRouter } from './router';

const window: RequestContext = { clientId: 'window:1', kind: 'window', userId: null };
/**
 * Both have the same session and differ only in being a guest, so a different outcome comes from
 * that alone.
 */
const owner = remoteContext('phone', false);
const guest = remoteContext('phone', true);

// A session name may have up to 64 word characters or hyphens, so 65 are one too many. Only the
// boolean `true` makes a guest; the text "true" does not.
test.each([
  ['phone-1_a', true, { clientId: 'remote:phone-1_a', guest: true }],
  ['a'.repeat(65), 'true', { clientId: 'remote' }],
  ['two words', undefined, { clientId: 'remote' }],
  [undefined, false, { clientId: 'remote' }],
])('a session "%s" (guest: %s) is a client of its own', (session, isGuest, context) => {
  expect(remoteContext(session, isGuest)).toEqual({ kind: 'remote', userId: null, ...context });
});

test('a caller can use only the channels for its kind', async () => {
  const router = new HostRouter();
  router.register('secrets:load', () => ({}));
  router.register('terminal:write', () => true);
  router.register('place:get', () => null);

  await expect(router.invoke(window, 'secrets:load', [])).resolves.toEqual({});
  await expect(router.invoke(owner, 'secrets:load', [])).rejects.toThrow(HostRefusal);
  await expect(router.invoke(owner, 'terminal:write', ['t', 'ls'])).resolves.toBe(true);
  await expect(router.invoke(guest, 'terminal:write', ['t', 'ls'])).rejects.toThrow(HostRefusal);
  await expect(router.invoke(owner, 'place:get', [])).resolves.toBeNull();
  // The owner may use this channel remotely, but a guest is refused before the channel's own rule
  // is looked at.
  await expect(router.invoke(guest, 'place:get', [])).rejects.toThrow(HostRefusal);
});

test('wrong types and unknown channels are refused before the handler runs', async () => {
  const router = new HostRouter();
  let calls = 0;
  router.register('terminal:write', () => {
    calls += 1;
    return true;
  });

  await expect(router.invoke(window, 'terminal:write', [{}, 7])).rejects.toThrow(/terminal:write/);
  // A window passes the check of the caller, so this error comes from the missing handler.
  await expect(router.invoke(window, 'terminal:explode', [])).rejects.toThrow(/terminal:explode/);
  expect(calls).toBe(0);
});

test('a later registration takes over, and the earlier stop no longer ends it', async () => {
  const router = new HostRouter();
  const registered: string[] = [];
  router.onRegister((channel) => registered.push(channel));
  const stopFirst = router.register('terminal:write', () => false);
  router.register('terminal:write', () => true);
  // The map now holds the second handler, which is not the one this function was made for, so
  // nothing is deleted.
  stopFirst();

  await expect(router.invoke(window, 'terminal:write', ['t', ''])).resolves.toBe(true);
  // Replacing a handler is announced like a first registration.
  expect(registered).toEqual(['terminal:write', 'terminal:write']);
});

test('the host asks the client that the user focused last', () => {
  const events = new HostEvents();
  const seen: HostEvent[] = [];
  events.subscribe((event) => seen.push(event));
  const clients = new HostClients(events);
  clients.attach('window:1', 'window', ['ui']);
  clients.attach('window:2', 'window', ['ui']);
  clients.attach('window:3', 'window', []);
  // Nobody has been focused, so the newest client with "ui" is chosen. The third has no
  // capabilities and is passed over.
  expect(clients.pick('ui')?.clientId).toBe('window:2');

  clients.focus('window:1');
  // Focusing moved the first window to the end of the order. Losing focus or becoming visible
  // changes a client's presence but not its place, so it stays the choice.
  clients.setPresence('window:1', { focused: false });
  clients.setPresence('window:2', { visible: true });
  expect(clients.pick('ui')?.clientId).toBe('window:1');
  expect(clients.pick('screen')).toBeUndefined();

  // Attaching the clients has already emitted events, which must not count below.
  seen.length = 0;
  clients.emitToOthers('window:1', 'memory:changed', '/garden');
  // Clients without capabilities get events too. Sorting keeps the check independent of the focus
  // order.
  expect(seen.map((event) => event.target).sort()).toEqual(['window:2', 'window:3']);
});
