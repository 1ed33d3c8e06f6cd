import {
  type AccountComputer,
  isRemoteSafe,
  messageOf,
  type WebConnection,
  type WebConnectionControl,
} from '@brenvik/shared-types';
import { createBridge } from '../bridge/createBridge';
import { createCatchUp } from './catchUp';
import { deviceName } from './deviceName';
import { askPage, createFolderDialogs } from './folderDialogs';
import { previewEntrance } from './previewVisit';
import { createWebAccount } from './webAccount';
import { startWebLink, type WebLink } from './webLink';
import { createWebShell } from './webShell';

/*
 * Runs before the app's own scripts, in a browser that has loaded the page from the gateway. The page then works as in a
 * window of the desktop, over the gateway, on one of the user's computers.
 */

declare const __VERSION__: string;
/** The id of this browser. */
const DEVICE = 'brenvik-device';
/** The computer of last time. */
const LAST = 'brenvik-computer';
/** In the tab: the user wants to choose, also when there is only one computer. */
const CHOOSES = 'brenvik-chooses';
/** In the tab: why the owner's computer has sent this browser away. */
const ENDED = 'brenvik-ended';
const LOOK_MS = 4000;

const fragment = new URLSearchParams(location.hash.slice(1));
// The code in it works once, and nobody should find it in the history.
if (location.hash) history.replaceState(null, '', location.pathname);

function deviceId(): string {
  const id = localStorage.getItem(DEVICE) ?? crypto.randomUUID();
  localStorage.setItem(DEVICE, id);
  return id;
}

let link: WebLink | undefined;
const ended = sessionStorage.getItem(ENDED);
sessionStorage.removeItem(ENDED);
let connection: WebConnection = {
  state: ended ? { kind: 'ended', problem: ended } : { kind: 'choosing' },
};
/** Requests that came before a computer was chosen. */
let chosen: (link: WebLink) => void;
const waiting = new Promise<WebLink>((resolve) => {
  chosen = resolve;
});
const request = async (channel: string, args: readonly unknown[]) => {
  catchUp.note(channel, args);
  return (link ?? (await waiting)).request(channel, args);
};

const account = createWebAccount(
  (state) => {
    emit('auth:stateChanged', state);
    if (state.isAuthenticated) void choose();
    // Nothing of one user stays in the page for the next one.
    else if (link) startAnew();
  },
  () => link && noteEnd('This sign-in has ended.'),
);
const dialogs = createFolderDialogs(request);

const own = {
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
  'auth:logout': account.logout,
  'app:getVersion': () => __VERSION__,
  'auth:exportData': account.exportData,
  'auth:deleteAccount': account.deleteAccount,
  'shell:openExternal': openAddress,
  'clipboard:writeText': (text: string) => navigator.clipboard.writeText(text),
  'clipboard:readText': () => navigator.clipboard.readText(),
  'dialog:openFolder': dialogs.openFolder,
  'dialog:createProjectFolder': dialogs.createProjectFolder,
  'menu:showContext': (items: Parameters<typeof askPage<'brenvik:context-menu'>>[1]) =>
    askPage('brenvik:context-menu', items),
};
const { shell, emit } = createWebShell(own, {
  request,
  send: (channel, args) => link?.send(channel, args),
  offers: (channel) => Object.hasOwn(own, channel) || isRemoteSafe(channel),
});
const catchUp = createCatchUp({ request, emit });

async function openAddress(address: string): Promise<void> {
  if (!isOnItself(address)) {
    window.open(address, '_blank', 'noopener,noreferrer');
    return;
  }
  const name = connection.computer?.name ?? 'your computer';
  await askPage('brenvik:question', {
    title: `This page is on ${name}`,
    message:
      'A program there shows it. Share it in Brenvik on that computer, in the menu beside “Run”, and open the link here.',
    buttons: ['OK'],
    cancel: 0,
  });
}
/** "localhost" in a text of the computer is the computer, not this device. */
const isOnItself = (address: string) =>
  URL.canParse(address) &&
  /^(localhost|127\.\d+\.\d+\.\d+|0\.0\.0\.0|\[::1?\])$/.test(new URL(address).hostname);

function show(next: WebConnection): void {
  connection = next;
  dispatchEvent(new CustomEvent('brenvik:connection', { detail: next }));
}

let look: ReturnType<typeof setTimeout> | undefined;
/**
 * Goes to the private preview that has sent the user here, or to the computer that was asked for, the one of last time or
 * the only one. Else the user chooses.
 */
async function choose(): Promise<void> {
  clearTimeout(look);
  if (link) return;
  try {
    const preview = fragment.get('preview');
    fragment.delete('preview');
    const entrance = preview && (await previewEntrance(preview, location.origin, account));
    if (entrance) return location.replace(entrance);
    const computers = await account.computers();
    const code = fragment.get('join');
    const wanted = fragment.get('hostId') ?? localStorage.getItem(LAST);
    const isKnown = computers.some(({ hostId }) => hostId === wanted);
    const computer = code
      ? computers.find((one) => one.code === code)
      : isKnown
        ? computers.find(({ hostId }) => hostId === wanted)
        : computers.length === 1
          ? computers[0]
          : undefined;
    if (computer?.code && !sessionStorage.getItem(CHOOSES)) return goTo(computer);
    show({ state: { kind: 'choosing', computers } });
  } catch (error) {
    show({ state: { kind: 'choosing', problem: messageOf(error) } });
  }
  if (account.isSignedIn()) look = setTimeout(() => void choose(), LOOK_MS);
}

function goTo(computer: AccountComputer): void {
  const { hostId, code } = computer;
  if (link || !code) return;
  clearTimeout(look);
  localStorage.setItem(LAST, hostId);
  sessionStorage.removeItem(CHOOSES);
  let wasConnected = false;
  link = startWebLink({
    gateway: location.origin.replace(/^http/, 'ws'),
    target: { ...computer, code },
    ...{ session: deviceId(), deviceName: deviceName(), version: __VERSION__ },
    passFor: (key) => account.passFor(hostId, key),
    onEvent: (channel, args) => emit(channel, ...args),
    onState(state) {
      if (state.kind === 'refused') return sendAway(state.problem);
      // After a loss, each new attempt is one more moment of waiting.
      if (state.kind === 'connecting' && connection.state.kind === 'waiting') return;
      const isOffline = state.kind === 'waiting' && /not online/.test(state.problem);
      show({ state: state.kind === 'waiting' ? { ...state, isOffline } : state, computer });
      if (state.kind !== 'connected') return;
      // After a short loss everything arrives late, and nothing is missed.
      if (wasConnected && state.isNew) {
        void catchUp.run();
        dispatchEvent(new CustomEvent('brenvik:host-back'));
      }
      wasConnected = true;
    },
  });
  chosen(link);
}

/** The owner has disconnected this browser. It comes back as a new device, after a sign-in. */
function noteEnd(problem: string): void {
  localStorage.removeItem(DEVICE);
  sessionStorage.setItem(ENDED, problem);
}
function sendAway(problem: string): void {
  noteEnd(problem);
  void account.logout();
}

function startAnew(): void {
  link?.stop();
  // Also the list of projects that a reload would bring back.
  const kept = [ENDED, CHOOSES].map((key) => [key, sessionStorage.getItem(key)] as const);
  sessionStorage.clear();
  for (const [key, value] of kept) if (value) sessionStorage.setItem(key, value);
  location.reload();
}

const control: WebConnectionControl = {
  current: () => connection,
  goTo,
  choose() {
    sessionStorage.setItem(CHOOSES, '1');
    startAnew();
  },
  tryNow() {
    if (link) dispatchEvent(new Event('online'));
    else void choose();
  },
};
Object.defineProperty(globalThis, 'bridge', { value: createBridge(shell), enumerable: true });
Object.defineProperty(globalThis, '__brenvikWeb', { value: true });
Object.defineProperty(globalThis, '__brenvikConnection', { value: Object.freeze(control) });
