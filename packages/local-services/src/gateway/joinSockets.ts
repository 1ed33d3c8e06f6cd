import type { RawData, WebSocket } from 'ws';

/** While this much waits for one side, nothing more is read from the other. */
const MOST_WAITING = 512 * 1024;
/** These codes tell that a connection was closed without one, or was lost. */
const NO_CODE = 1005;
const LOST: ReadonlySet<number> = new Set([1006, 1015]);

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
  from.on('close', (code, reason) => {
    // The other side can tell a lost line from a goodbye.
    if (LOST.has(code)) to.terminate();
    else to.close(code === NO_CODE ? 1000 : code, reason);
  });
}
