import { messageOf } from '@brenvik/shared-types';
import { createBridge } from '../bridge/createBridge';
import { previewEntrance } from './previewVisit';
import { createWebAccount } from './webAccount';
import { type LinkState, startWebLink, type Target, type WebLink } from './webLink';
import { createWebShell } from './webShell';

/*
 * Runs before the app's own scripts, in a browser that has loaded the page from the gateway. The page then works as in a
 * window of the desktop, over the gateway, on one of the user's computers.
 */

declare const __VERSION__: string;
const SESSION = 'brenvik-device';
const LAST = 'brenvik-computer';

/** What the page shows about the connection. */
export interface WebConnection {
  readonly state: LinkState | { readonly kind: 'choosing' };
  readonly computer?: Target;
}

const fragment = new URLSearchParams(location.hash.slice(1));
// The code in it works once, and nobody should find it in the history.
if (location.hash) history.replaceState(null, '', location.pathname);

function deviceName(): string {
  const { userAgent } = navigator;
  const browser = /(Firefox|Edg|OPR|Chrome|Safari)/.exec(userAgent)?.[1] ?? 'A browser';
  const system = /(Android|iPhone|iPad|Windows|Mac OS X|Linux)/.exec(userAgent)?.[1];
  const names: Record<string, string> = { Edg: 'Edge', OPR: 'Opera', 'Mac OS X': 'Mac' };
  const named = (name: string) => names[name] ?? name;
  return system ? `${named(browser)} on ${named(system)}` : named(browser);
}
function deviceId(): string {
  const id = localStorage.getItem(SESSION) ?? crypto.randomUUID();
  localStorage.setItem(SESSION, id);
  return id;
}

let link: WebLink | undefined;
let connection: WebConnection = { state: { kind: 'choosing' } };
/** Requests that came before a computer was chosen. */
let chosen: (link: WebLink) => void;
let waiting = new Promise<WebLink>((resolve) => {
  chosen = resolve;
});

const account = createWebAccount((state) => {
  emit('auth:stateChanged', state);
  if (state.isAuthenticated) void choose();
  else leave();
});

const { shell, emit } = createWebShell(
  {
    'auth:getUser': async () => {
      const code = fragment.get('handoff');
      fragment.delete('handoff');
      if (code) await account.redeem(code);
      const state = await account.getUser();
      if (state.isAuthenticated) void choose();
      return state;
    },
    'auth:refresh': account.refresh,
    'auth:loginWithEmail': account.loginWithEmail,
    'auth:login': () => {
      throw new Error('Sign in with your e-mail and password.');
    },
    'auth:cancelLogin': () => ({ success: true }),
    'auth:logout': account.logout,
    'app:getVersion': () => __VERSION__,
    'shell:openExternal': (url: string) => {
      window.open(url, '_blank', 'noopener,noreferrer');
    },
    'menu:showContext': (items: unknown) =>
      new Promise((answer) => {
        const detail = { request: items, answer };
        const event = new CustomEvent('brenvik:context-menu', { detail, cancelable: true });
        if (dispatchEvent(event)) answer(null);
      }),
  },
  {
    request: async (channel, args) => (link ?? (await waiting)).request(channel, args),
    send: (channel, args) => link?.send(channel, args),
  },
);

function show(next: WebConnection): void {
  connection = next;
  dispatchEvent(new CustomEvent('brenvik:connection', { detail: next }));
}

/** Goes to the computer that was asked for, or to the one of last time, or to the only one. */
async function choose(): Promise<void> {
  if (link) return;
  try {
    const preview = fragment.get('preview');
    fragment.delete('preview');
    const entrance = preview && (await previewEntrance(preview, location.origin, account));
    if (entrance) return location.replace(entrance);
    const computers = await account.computers();
    const wanted = fragment.get('hostId') ?? localStorage.getItem(LAST);
    const code = fragment.get('join');
    const computer =
      computers.find((one) => (code ? one.code === code : one.hostId === wanted)) ??
      (computers.length === 1 ? computers[0] : undefined);
    if (computer && !link) goTo(computer);
  } catch (error) {
    show({ state: { kind: 'waiting', problem: messageOf(error) } });
  }
}

function goTo(computer: Target): void {
  link?.stop();
  localStorage.setItem(LAST, computer.hostId);
  link = startWebLink({
    gateway: location.origin.replace(/^http/, 'ws'),
    target: computer,
    ...{ session: deviceId(), deviceName: deviceName(), version: __VERSION__ },
    passFor: (key) => account.passFor(computer.hostId, key),
    onEvent: (channel, args) => emit(channel, ...args),
    onState(state) {
      show({ state, computer });
      // The owner has disconnected this browser. It comes back as a new device, after a sign-in.
      if (state.kind === 'refused' && state.isOver) {
        localStorage.removeItem(SESSION);
        void account.logout();
      }
    },
  });
  chosen(link);
}

function leave(): void {
  link?.stop();
  link = undefined;
  waiting = new Promise((resolve) => {
    chosen = resolve;
  });
  show({ state: { kind: 'choosing' } });
}

Object.defineProperty(globalThis, 'bridge', { value: createBridge(shell), enumerable: true });
Object.defineProperty(globalThis, '__brenvikWeb', { value: true });
/** For the screen that shows the connection and the user's computers. */
Object.defineProperty(globalThis, '__brenvikConnection', {
  value: Object.freeze({ current: () => connection, computers: account.computers, goTo }),
});
