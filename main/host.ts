/*
 * Joins the host's bus to the windows of this process. Requests and messages of a page enter the
 * bus with a context that carries their window; events leave it for one window or as a broadcast.
 * A client id is made from the window's number and parsed again when an event has a target, so no
 * table has to link the two. A tracked window becomes a client, whose focus and visibility follow
 * the window's events until it closes.
 */
import { createHostBus, type RequestContext, WINDOW_CAPABILITIES } from '@brenvik/host-core';
import type { Events, Requests } from '@brenvik/shared-types';
import type { ShellWindow } from '@brenvik/shell/contract';
import { daemonPreferred } from '@brenvik/state';
import { handle, listen } from './pageChannels';
import { STATE_DIR } from './stateDir';
import { broadcastToRenderers, getAllWindows, onWindowTracked } from './windowManager';

export const hostBus = createHostBus();
export const { router: hostRouter, events: hostEvents, clients: hostClients } = hostBus;

/** The caller of a request: a window of this process, or none for a paired phone. */
export interface RequestEvent {
  readonly window: ShellWindow | undefined;
  readonly remote: boolean;
}

export const windowClientId = (window: ShellWindow) => `window:${window.id}`;

/**
 * “window:12” gives the window with number 12. Another form of id, or a number that no listed
 * window has, gives undefined, so callers must expect none.
 */
export function windowForClient(clientId: string | undefined): ShellWindow | undefined {
  const id = /^window:(\d+)$/.exec(clientId ?? '')?.[1];
  return id ? getAllWindows().find((window) => window.id === Number(id)) : undefined;
}

export function windowContext(window: ShellWindow): RequestContext {
  return { clientId: windowClientId(window), kind: 'window', userId: null, native: { window } };
}

/**
 * A context without `native` gives no window; `remote` depends on the kind alone.
 */
function requestEvent({ kind, native }: RequestContext): RequestEvent {
  const window = (native as { window?: ShellWindow } | undefined)?.window;
  return { window, remote: kind === 'remote' };
}

type Answer<C extends keyof Requests> = ReturnType<Requests[C]>;

/** Registers a handler of this process for a channel. */
export function hostHandle<C extends keyof Requests>(
  channel: C,
  handler: (
    event: RequestEvent,
    ...args: Parameters<Requests[C]>
  ) => Answer<C> | Promise<Awaited<Answer<C>>>,
): void {
  hostRouter.register(channel, (context, ...args) => handler(requestEvent(context), ...args));
}

let installed = false;

/** Connects router, events and clients with the windows. Called before the first handler is registered. */
export function installHostBridge(): void {
  if (installed) return;
  installed = true;
  const { messages } = hostBus;
  messages.onListen((channel) => {
    listen(channel, (window, args) => messages.deliver(windowContext(window), channel, args));
  });
  hostRouter.onRegister((channel) => {
    handle(channel, (window, args) => hostRouter.invoke(windowContext(window), channel, args));
  });
  onWindowTracked(attachWindow);
  hostEvents.subscribe(
    ({ channel, args, target }) => {
      // Without a target the event is broadcast. If the target's window is not found, the event is
      // dropped and not broadcast instead.
      const event = channel as keyof Events;
      if (!target) broadcastToRenderers(event, ...(args as Events[typeof event]));
      else windowForClient(target)?.send(channel, ...args);
    },
    async (clientId, whenIdle) => {
      // A client without a window has nothing to wait for, so this ends at once.
      await windowForClient(clientId)?.hasHandled(whenIdle);
    },
  );
}

function attachWindow(window: ShellWindow): void {
  const clientId = windowClientId(window);
  // A function, because each event needs the state of that moment. A closed window counts as not
  // visible.
  const shown = () => ({ visible: window.isOpen && window.isVisible });
  hostClients.attach(clientId, 'window', WINDOW_CAPABILITIES);
  hostClients.setPresence(clientId, { focused: window.isFocused, ...shown() });
  window.on('focus', () => hostClients.focus(clientId));
  // Visibility is left out: a window can lose the focus and still be seen.
  window.on('blur', () => hostClients.setPresence(clientId, { focused: false }));
  window.on('minimized', () => hostClients.setPresence(clientId, shown()));
  window.on('restored', () => hostClients.setPresence(clientId, shown()));
  window.on('closed', () => hostClients.detach(clientId));
}

/** False if no open window has the capability. */
export function sendToClient<C extends keyof Events>(
  capability: string,
  channel: C,
  ...args: Events[C]
): boolean {
  const client = hostClients.pick(capability);
  if (!client) return false;
  // True means that the event was emitted for the picked client, not that its page has handled it.
  hostEvents.emitTo(client.clientId, channel, ...args);
  return true;
}

let inBackground: boolean | undefined;

/** Decided at the first call. Later the host can only move from the service into this process. */
export function hostRunsInBackground(): boolean {
  // `??=` also keeps a stored false, so a call of runHostInApp before the first question settles
  // the answer.
  inBackground ??= daemonPreferred(STATE_DIR) && process.env.BRENVIK_HOST_IN_APP !== '1';
  return inBackground;
}
export function runHostInApp(): void {
  inBackground = false;
}
