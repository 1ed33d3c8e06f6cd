import { randomUUID } from 'node:crypto';
import { remoteContext } from '@brenvik/host-core';
import { loadRecord, updateRecord } from '@brenvik/state';
import type { WebSocket } from 'ws';
import type { createBackgroundHost } from './backgroundHost';
import type { Answer, Door } from './doors';
import { createProvider } from './provider';

/** A phone or a browser that is connected now. */
interface Session {
  readonly id: string;
  readonly name: string;
  readonly isGuest: boolean;
  readonly connectedAt: number;
  readonly socket: WebSocket;
  /** The sign-in of the device, as the account service names it. */
  readonly signIn: string;
}

/** The stored record with the devices that the owner has disconnected, and their sign-ins, and when. */
const ENDED = 'endedDevices';
type Ended = Readonly<Record<string, number>>;
const MOST_ENDED = 500;
const GONE = 410;
/** Tells a device that it has to sign in again. */
const IS_OVER = 4410;

/** Phones and browsers that reach this computer through a tunnel. The path by which they come decides their rights. */
export function createPairedClients(
  stateDir: string,
  host: Pick<ReturnType<typeof createBackgroundHost>, 'serve' | 'isRunning'>,
  /** A device chooses its id itself, so its sign-in has to end, too. */
  endSignIn: (signIn: string) => void,
) {
  const sessions = new Set<Session>();
  const provider = createProvider();

  function serve(socket: WebSocket, query: URLSearchParams, isGuest: boolean): void {
    // A guest who takes the id of the owner's phone must not take its connection.
    const id = isGuest ? `guest-${randomUUID()}` : query.get('session');
    const page = query.get('page');
    // Each page of a browser is a client of its own.
    const caller = remoteContext(page ? `${id}-${page}` : id, isGuest);
    const session: Session = {
      id: id ?? caller.clientId,
      name: query.get('name') ?? 'A device',
      signIn: query.get('signIn') ?? '',
      ...{ isGuest, socket, connectedAt: Date.now() },
    };
    sessions.add(session);
    provider.setClients(sessions.size);
    socket.on('close', () => {
      sessions.delete(session);
      provider.setClients(sessions.size);
    });
    // The app answers while it runs the host itself.
    if (host.isRunning()) host.serve(socket, caller);
    else provider.serve(socket, caller);
  }

  const door = (isGuest: boolean): Door => ({
    serve: (socket, query) => serve(socket, query, isGuest),
    isOpen: () => host.isRunning() || provider.isConnected(),
    refusal(query) {
      const ended = loadRecord<Ended>(stateDir, ENDED) ?? {};
      const names = [query.get('session'), query.get('signIn')];
      return names.some((name) => name && Object.hasOwn(ended, name)) ? GONE : undefined;
    },
  });

  return {
    device: door(false),
    guest: door(true),
    provider: { serve: provider.connect } satisfies Door,
    status: (): Answer => ({
      body: {
        connectedClients: sessions.size,
        sessions: [...sessions].map(({ socket: _socket, signIn: _signIn, ...session }) => session),
      },
    }),
    /** The device cannot come back before it has signed in anew. */
    endSession(path: string): Answer {
      const id = decodeURIComponent(path.slice(path.lastIndexOf('/') + 1));
      const ended = [...sessions].filter((session) => session.id === id);
      if (ended.length === 0) return { status: 404, body: { error: 'No such client is paired.' } };
      const signIns = [...new Set(ended.map(({ signIn }) => signIn))].filter(Boolean);
      const now = [id, ...signIns].map((name) => [name, Date.now()]);
      updateRecord<Ended>(stateDir, ENDED, (stored) =>
        Object.fromEntries([...Object.entries(stored ?? {}), ...now].slice(-MOST_ENDED)),
      );
      signIns.forEach(endSignIn);
      for (const { socket } of ended) socket.close(IS_OVER, 'This device was disconnected');
      return { body: { ok: true } };
    },
  };
}
