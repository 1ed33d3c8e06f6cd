import type { RawData, WebSocket } from 'ws';

/** While this much waits for one side, nothing more is read from the other. */
const MOST_WAITING = 512 * 1024;
/** These codes tell that a connection ended without one. */
const UNSENDABLE: ReadonlySet<number> = new Set([1005, 1006, 1015]);

/** Passes everything on, both ways, until one side closes. */
export function joinSockets(one: WebSocket, other: WebSocket): void {
  pass(one, other);
  pass(other, one);
}

function pass(from: WebSocket, to: WebSocket): void {
  let waiting = 0;
  from.on('message', (data: RawData, isBinary) => {
    const { length } = data as Buffer;
    waiting += length;
    if (waiting > MOST_WAITING) from.pause();
    to.send(data, { binary: isBinary }, () => {
      waiting -= length;
      if (waiting <= MOST_WAITING / 2) from.resume();
    });
  });
  from.on('close', (code, reason) => to.close(UNSENDABLE.has(code) ? 1001 : code, reason));
}
