import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';

interface LineTerms {
  /** One way. */
  readonly delayMs?: number;
  /** Added to the delay, up to this much. */
  readonly jitterMs?: number;
  /** For each direction, whatever the number of connections. */
  readonly bytesPerSecond?: number;
  /** A lost packet holds up everything behind it: this part of all pieces waits `stallMs` longer. */
  readonly stalls?: number;
  readonly stallMs?: number;
}

const PIECE = 8 * 1024;
/** What may be on its way in each direction of a connection until its sender has to wait. */
const MOST_UNDER_WAY = 64 * 1024;

/** Leads to a port of this computer as a bad line would. */
export async function startBadLine(port: number, given: LineTerms = {}) {
  let terms = given;
  let lastAddress = 1;
  let isOff = false;
  const connections = new Set<{ readonly cut: () => void; readonly lose: () => void }>();
  /** When the line has carried all that it was given, for each direction. */
  const freeAt = { up: 0, down: 0 };

  function carry(from: Socket, to: Socket, direction: 'up' | 'down', isLost: () => boolean): void {
    let underWay = 0;
    const waiting: { readonly at: number; readonly arrive: () => void }[] = [];
    /** Timers alone would not keep the order. */
    function deliver(): void {
      const now = performance.now();
      while (waiting[0] && waiting[0].at <= now) waiting.shift()?.arrive();
      if (waiting[0]) setTimeout(deliver, waiting[0].at - now);
    }
    const later = (size: number, arrive: () => void) => {
      const { delayMs = 0, jitterMs = 0, bytesPerSecond = 0, stalls = 0, stallMs = 0 } = terms;
      const now = performance.now();
      const takes = bytesPerSecond ? (size / bytesPerSecond) * 1000 : 0;
      freeAt[direction] = Math.max(now, freeAt[direction]) + takes;
      const stall = Math.random() < stalls ? stallMs : 0;
      const wait = delayMs + Math.random() * jitterMs + stall;
      const at = Math.max(waiting.at(-1)?.at ?? 0, freeAt[direction] + wait);
      waiting.push({ at, arrive });
      if (waiting.length === 1) deliver();
    };
    from.on('data', (data) => {
      for (let at = 0; at < data.length; at += PIECE) {
        const piece = data.subarray(at, at + PIECE);
        underWay += piece.length;
        later(piece.length, () => {
          underWay -= piece.length;
          if (isLost()) return;
          to.write(piece);
          if (underWay < MOST_UNDER_WAY) from.resume();
        });
      }
      if (underWay >= MOST_UNDER_WAY) from.pause();
    });
    from.on('end', () => later(0, () => !isLost() && to.end()));
  }

  const server = createServer((near) => {
    if (isOff) return near.destroy();
    const far = connect({ port, host: '127.0.0.1', localAddress: `127.0.0.${lastAddress}` });
    let isLost = false;
    const connection = {
      cut() {
        near.resetAndDestroy();
        far.resetAndDestroy();
      },
      lose() {
        isLost = true;
        near.resume();
        far.resume();
      },
    };
    connections.add(connection);
    for (const [socket, other] of [
      [near, far],
      [far, near],
    ] as const) {
      socket.setNoDelay();
      socket.on('error', () => {});
      socket.on('close', () => {
        connections.delete(connection);
        if (!isLost) other.destroy();
      });
    }
    carry(near, far, 'up', () => isLost);
    carry(far, near, 'down', () => isLost);
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const each = (what: 'cut' | 'lose') => () => {
    for (const connection of [...connections]) connection[what]();
  };

  return {
    port: (server.address() as AddressInfo).port,
    connections: () => connections.size,
    change(next: LineTerms): void {
      terms = next;
    },
    /** Both sides see that their connections end. */
    cut: each('cut'),
    /** Nothing arrives any more over the present connections, and nobody is told. */
    lose: each('lose'),
    /** As a phone that leaves its home network: the old connections are lost, new ones come from another address. */
    move(): void {
      each('lose')();
      lastAddress = (lastAddress % 200) + 1;
    },
    /** Without a network, no connection can be made. */
    turn(on: boolean): void {
      isOff = !on;
    },
    stop(): void {
      each('cut')();
      server.close();
    },
  };
}
