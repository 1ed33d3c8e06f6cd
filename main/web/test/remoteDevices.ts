/*
 * Builds the three ends of a remote connection for tests: a server process with a fresh account, a
 * computer whose service opens a tunnel to it, and a device that runs the web link inside Node.
 * They start in this order, since the computer registers with the account's token and the device
 * needs the computer's code. The computer and the device can each be given another address for the
 * server, so a test can put a line of its own in between. Importing this replaces WebSocket,
 * addEventListener and document on globalThis for the whole process.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import {
  endService,
  type RunningService,
  removeHome,
  runService,
  temporaryHome,
} from '@brenvik/agent-server/test/runningService';
import { WireClient } from '@brenvik/agent-server/test/wireClient';
import { WebSocket } from 'ws';
import { type LinkState, startWebLink } from '../webLink';

/** A browser reports no errors of its own. */
class BrowserSocket extends WebSocket {
  /**
   * In Node an "error" event without a listener is thrown, so a refused connection would end the
   * test process. The empty listener prevents that.
   */
  constructor(address: string) {
    super(address);
    this.on('error', () => {});
  }
}

/** What the web client uses of its browser. */
const page = new EventTarget();
// Window and document share one EventTarget, so an event dispatched on it reaches the listeners of
// both. This runs after the imports have been evaluated, and so serves code that looks the globals
// up when it is called.
Object.assign(globalThis, {
  WebSocket: BrowserSocket,
  addEventListener: page.addEventListener.bind(page),
  document: { hidden: true, addEventListener: page.addEventListener.bind(page) },
});
/** The browser tells its page that the device was away, or has another network. */
export function wakeDevices(): void {
  // dispatchEvent calls its listeners before it returns, so they see a visible page, and the page
  // is hidden again afterwards.
  Object.assign(globalThis.document, { hidden: false });
  page.dispatchEvent(new Event('online'));
  Object.assign(globalThis.document, { hidden: true });
}

const computer = { hostId: 'desk', name: 'Desk' };
const account = { email: 'ada@example.com', password: 'long enough', name: 'Ada' };

const script = fileURLToPath(new URL('serverProcess.ts', import.meta.url));
/**
 * Port 0 lets the system pick a free port. The child's first message is its address, so the server
 * is already listening when this returns.
 */
async function runServer(folder: string, port = 0) {
  const args = [folder, String(port)];
  const child = fork(script, args, { execArgv: ['--import', 'tsx', '--expose-gc'] });
  const [address] = (await once(child, 'message')) as [string];
  return { child, address };
}

/** A server with an account and its gateway, in a process of its own. */
export async function startOwnServer() {
  const folder = mkdtempSync(join(tmpdir(), 'brenvik-server-'));
  // A restart replaces both variables, and the functions below read them anew on each call.
  let { child, address } = await runServer(folder);
  const port = Number(new URL(address).port);
  const ask = async (path: string, body: object, bearer = '', at = address) => {
    const headers = { 'content-type': 'application/json', authorization: `Bearer ${bearer}` };
    const request = { method: 'POST', headers, body: JSON.stringify(body) };
    return (await (await fetch(at + path, request)).json()) as Record<string, string>;
  };
  const { token = '' } = await ask('/auth/email/register', account);
  async function kill(): Promise<void> {
    // SIGKILL leaves the process no chance to tidy up. Waiting for the exit matters to both
    // callers: a restart needs the port free, and a stop removes the folder that the process was
    // using.
    child.kill('SIGKILL');
    await once(child, 'exit');
  }
  return {
    ...{ address, port, ask, token },
    /** Bytes in use, and open files and connections. */
    async held() {
      // The answer is a bare number without an id, so only one such question may be open at a
      // time. The count of open files comes from /proc, which needs Linux.
      child.send('held');
      const [bytes] = (await once(child, 'message')) as [number];
      return { bytes, files: readdirSync(`/proc/${child.pid}/fd`).length };
    },
    /** As after a crash. */
    async restart(): Promise<void> {
      // The new process gets the same folder and port, so clients that kept the old address can
      // find it again.
      await kill();
      ({ child, address } = await runServer(folder, port));
    },
    async stop(): Promise<void> {
      await kill();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
export type OwnServer = Awaited<ReturnType<typeof startOwnServer>>;

/** A computer with its background service, which can be reached through the server. */
export async function startComputer(
  server: OwnServer,
  { hostId, name } = computer,
  gateway = server.address,
) {
  const home = temporaryHome();
  const service = await runService(home);
  // The token in this answer is for the host. The tunnel starts with it, not with the owner's
  // token.
  const { token: authToken } = await server.ask(
    '/hosts',
    { hostId, name, kind: 'desktop' },
    server.token,
  );
  const control = await WireClient.control(service);
  await control.ask('desktopHost.start', {});
  const order = { authToken, hostId, hostName: name, visibility: 'private', portAccess: {} };
  const addresses = { gatewayUrl: gateway.replace('http', 'ws'), accountUrl: server.address };
  const { result, error } = await control.ask('tunnel.start', { ...order, ...addresses });
  if (error) throw new Error(String(error));
  // The code is the last ten characters of the tunnel's url, and a device names it as its target.
  return {
    ...{ home, service, control, hostId, name },
    code: (result as { url: string }).url.slice(-10),
    async stop(): Promise<void> {
      control.close();
      await endService(service);
      removeHome(home);
    },
  };
}
export type Computer = Awaited<ReturnType<typeof startComputer>> & {
  readonly service: RunningService;
};

/** A browser that works on this computer, with the address at which it finds the server. */
export async function startDevice(
  server: OwnServer,
  { code, hostId, name }: Computer,
  { session = 'phone', address = server.address } = {},
) {
  const output = new Map<string, string>();
  const events: { channel: string; args: readonly unknown[] }[] = [];
  const states: LinkState[] = [];
  // The open questions of `until`. They are asked again whenever a state or an event arrives, so
  // nothing has to poll.
  const watchers = new Set<() => void>();
  const tell = () => {
    for (const look of watchers) look();
  };
  const link = startWebLink({
    gateway: address.replace('http', 'ws'),
    target: { code, hostId, name },
    ...{ session, deviceName: 'A phone', version: '1' },
    // Passes are fetched through the device's own address, so a disturbed line also disturbs this
    // step of connecting.
    async passFor(key) {
      const { pass = '', hostKey = null } = await server.ask(
        '/auth/passes',
        { hostId, key },
        server.token,
        address,
      );
      return { pass, hostKey };
    },
    onState(state) {
      states.push(state);
      tell();
    },
    onEvent(channel, args) {
      // "terminal:data:counts" splits into "" and "counts", so its text is added to the output of
      // shell "counts". On other channels `shell` is undefined and the event is kept whole.
      const [, shell] = channel.split('terminal:data:');
      if (shell) output.set(shell, (output.get(shell) ?? '') + args[0]);
      else events.push({ channel, args });
      tell();
    },
  });
  const device = {
    ...{ link, events, states },
    ask: (channel: string, ...args: unknown[]) => link.request(channel, args),
    printed: (shell: string) => output.get(shell) ?? '',
    forget: (shell: string) => output.delete(shell),
    until(question: () => boolean, withinMs = 30_000): Promise<void> {
      return new Promise((resolve, reject) => {
        const late = setTimeout(
          () => reject(new Error(`Not within ${withinMs} ms: ${question}`)),
          withinMs,
        );
        // Runs once at the start, so a question that is already true resolves at once. If time
        // runs out, the error shows the source text of the question.
        const look = () => {
          if (!question()) return;
          clearTimeout(late);
          watchers.delete(look);
          resolve();
        };
        watchers.add(look);
        look();
      });
    },
    stop: link.stop,
  };
  // The caller gets a device that is connected, so `states` already holds the first connection.
  // Tests that look at later states empty the list first.
  await device.until(() => states.at(-1)?.kind === 'connected');
  return device;
}
export type Device = Awaited<ReturnType<typeof startDevice>>;
