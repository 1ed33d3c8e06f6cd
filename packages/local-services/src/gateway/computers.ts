/*
 * Keeps in memory which computers are connected to the gateway, and gets a connection from them
 * for a visitor. A computer registers over its socket and is listed under a code made from its
 * account and host id. A visit sends a random id down that socket and waits until the computer
 * opens a second connection that names the id; isAwaited checks it, then arrive hands it over. New
 * terms replace the listed entry and abort the signal of the old one, so holders of an entry must
 * watch `changed`.
 */
import { createHmac, randomBytes } from 'node:crypto';
import {
  type ComputerMessage,
  type GatewayMessage,
  TUNNEL_VERSION,
  type TunnelTerms,
} from '@brenvik/remote-protocol/tunnel';
import { fieldsOf } from '@brenvik/shared-types';
import type { WebSocket } from 'ws';
import type { AccountClient, Holder } from './accountClient';

const GREETING_MS = 10_000;
const VISIT_MS = 10_000;
/** An account can take a computer's credential back at any time. */
const CHECK_MS = 30_000;
/** Computers send a ping every few seconds. */
const SILENT_MS = 12_000;
const LOOK_MS = 3_000;
const LETTERS = 'abcdefghijklmnopqrstuvwxyz0123456789';

/** A computer that is online. */
export interface Computer {
  readonly code: string;
  readonly userId: string;
  readonly hostId: string;
  readonly name: string;
  readonly kind: string;
  readonly terms: TunnelTerms;
  /** A connection to it, for one visitor. Without a port, the visitor is a device. */
  readonly visit: (port?: number) => Promise<WebSocket>;
  /** Ends when the computer changes its terms, or goes. */
  readonly changed: AbortSignal;
}

interface Options {
  readonly whose: AccountClient;
  /** The same code for the same computer, also after a restart: devices keep it. */
  readonly secret: Buffer;
  readonly joinAddress: (code: string) => string;
}

/**
 * An empty text counts as missing, and a long one is cut to 200 characters.
 */
const textOr = (value: unknown, otherwise: string) =>
  typeof value === 'string' && value ? value.slice(0, 200) : otherwise;

/** What a computer wants to share. Anything unclear shares nothing. */
function termsOf(message: object): TunnelTerms {
  const { visibility, portAccess } = fieldsOf(message);
  const { mode, allowedPorts } = fieldsOf(portAccess);
  return {
    visibility: visibility === 'public' ? 'public' : 'private',
    portAccess: {
      mode: mode === 'full' ? 'full' : 'whitelist',
      allowedPorts: Array.isArray(allowedPorts) ? allowedPorts.filter(Number.isInteger) : [],
    },
  };
}

/** The computers that have a connection here. */
export function createComputers({ whose, secret, joinAddress }: Options) {
  // Keyed by join code, while `visits` is keyed by the random id of a visit.
  const online = new Map<string, Computer & { readonly leave: () => void }>();
  const visits = new Map<string, { userId: string; arrive: (socket: WebSocket) => void }>();

  // Takes ten bytes of the digest and turns each into one of 36 letters: byte 200 gives 200 % 36 =
  // 20, the letter "u". A change to LETTERS, the length or the signed text gives computers new
  // codes, and the ones that devices keep stop working.
  function codeOf(userId: string, hostId: string): string {
    const digest = createHmac('sha256', secret).update(`${userId} ${hostId}`).digest();
    return [...digest.subarray(0, 10)].map((byte) => LETTERS[byte % LETTERS.length]).join('');
  }

  /** A computer has connected, and `holder` is whose credential it has shown. */
  function receive(socket: WebSocket, bearer: string, holder: Holder): void {
    const send = (message: GatewayMessage) => socket.send(JSON.stringify(message));
    const refuse = (error: string) => {
      send({ type: 'refused', error });
      socket.close(1000);
    };
    const late = setTimeout(() => socket.close(1002, 'No registration came'), GREETING_MS);
    let leave: (() => void) | undefined;
    let check: NodeJS.Timeout | undefined;
    let heardAt = Date.now();
    // Only pings count as a sign of life, not messages. With a look every 3 seconds, a silent
    // socket is ended 12 to 15 seconds after its last ping, and its "close" event then cleans up.
    const look = setInterval(() => {
      if (Date.now() - heardAt > SILENT_MS) socket.terminate();
    }, LOOK_MS);
    socket.on('ping', () => {
      heardAt = Date.now();
    });
    socket.on('close', () => {
      clearTimeout(late);
      clearInterval(check);
      clearInterval(look);
      leave?.();
    });

    socket.on('message', (data) => {
      let message: ComputerMessage;
      try {
        message = JSON.parse(String(data));
      } catch {
        return socket.close(1007);
      }
      // Terms before the registration, and a second registration, fall through both branches and
      // are ignored.
      if (message.type === 'terms' && leave) {
        // Whoever looks at a port is asked anew whether he may.
        leave = enter(leave, message);
      } else if (message.type === 'register' && !leave) {
        clearTimeout(late);
        if (message.version !== TUNNEL_VERSION) {
          return refuse('This computer and its gateway have different versions of Brenvik.');
        }
        leave = enter(undefined, message);
      }
    });

    let identity = { hostId: holder.hostId ?? '', name: '', kind: 'desktop' };
    // Lists the computer with the terms of this message and returns the function that takes it off
    // again. `before` ends the entry this same socket had; a "terms" message keeps the identity
    // from the registration.
    function enter(before: (() => void) | undefined, message: ComputerMessage): () => void {
      before?.();
      if (message.type === 'register') {
        // The host id of the credential wins over the one in the message, so a computer with its
        // own credential cannot register as another.
        const hostId = holder.hostId ?? textOr(message.hostId, 'computer');
        const name = textOr(message.hostName, hostId);
        identity = { hostId, name, kind: textOr(message.hostKind, 'desktop') };
      }
      const code = codeOf(holder.userId, identity.hostId);
      const changed = new AbortController();
      const computer = {
        ...{ ...identity, code, userId: holder.userId, terms: termsOf(message) },
        changed: changed.signal,
        visit: (port?: number) => visit(port),
        leave() {
          changed.abort();
          // A newer connection may already hold the code. Without this comparison, the late
          // "close" of an old socket would take the new entry off the list.
          if (online.get(code) === computer) online.delete(code);
        },
      };
      // `older` belongs to another socket with the same code, such as one that was lost but has
      // not closed yet. The new entry is set first, so whoever hears the old signal already finds
      // it.
      const older = online.get(code);
      online.set(code, computer);
      older?.leave();
      if (message.type === 'register') {
        send({ type: 'registered', url: joinAddress(code) });
        // Started at the registration alone, which happens once for a socket; new terms must not
        // start a second timer, as "close" clears just one.
        check = setInterval(() => void stillHis(), CHECK_MS);
      }
      return computer.leave;
    }
    async function stillHis(): Promise<void> {
      // A service that does not answer has taken nothing back.
      const holds = await whose(bearer).catch(() => holder);
      if (!holds) refuse('The account has taken back the access of this computer.');
    }
    // Resolves with the connection that the computer opens for this id, or fails after 10 seconds.
    // Both ways remove the id, so it works once.
    function visit(port?: number): Promise<WebSocket> {
      const id = randomBytes(24).toString('base64url');
      return new Promise((resolve, reject) => {
        const end = (error: Error) => {
          clearTimeout(tooLate);
          visits.delete(id);
          reject(error);
        };
        const tooLate = setTimeout(() => end(new Error('The computer does not answer.')), VISIT_MS);
        visits.set(id, {
          userId: holder.userId,
          arrive(connection) {
            clearTimeout(tooLate);
            visits.delete(id);
            resolve(connection);
          },
        });
        // Sent after the visit is noted, so that the answer cannot come before its id is known.
        send({ type: 'visit', id, ...(port !== undefined && { port }) });
      });
    }
  }

  return {
    receive,
    // Codes are made of small letters and digits, but host names may arrive in capitals.
    byCode: (code: string): Computer | undefined => online.get(code.toLowerCase()),
    of: (userId: string): readonly Computer[] =>
      [...online.values()].filter((computer) => computer.userId === userId),
    /** Whether somebody waits for a connection of this account. */
    isAwaited: (id: string, { userId }: Holder) => visits.get(id)?.userId === userId,
    // The account is not compared here, so isAwaited has to be asked first.
    arrive: (id: string, socket: WebSocket) => visits.get(id)?.arrive(socket),
  };
}
export type Computers = ReturnType<typeof createComputers>;
