import { readSync } from 'node:fs';
import type { Socket } from 'node:net';
import { type IPty, type IPtyForkOptions, spawn } from 'node-pty';

/** Parts of a pty that its types do not show. The version of the package is fixed. */
interface PtyInternals {
  readonly fd: number;
  readonly _socket: Socket;
}

const PIECE = 64 * 1024;
/** More than any system buffers. Output beyond that comes from a process that outlives its shell. */
const MOST_PIECES = 16;

/** Starts a program in a terminal of its own. Its last output arrives, too. */
export function spawnPty(file: string, args: string[], options: IPtyForkOptions): IPty {
  const pty = spawn(file, args, options);
  if (process.platform !== 'win32') readToTheEnd(pty as unknown as PtyInternals);
  return pty;
}

/**
 * The stream ends when the terminal hangs up. Tens of thousands of characters may still be unread then, and often they
 * say why a server crashed.
 */
function readToTheEnd({ fd, _socket: socket }: PtyInternals): void {
  const push = socket.push.bind(socket);
  const destroy = socket.destroy.bind(socket);
  let isOver = false;
  socket.push = (chunk) => {
    if (isOver) return false;
    if (chunk !== null) return push(chunk);
    isOver = true;
    for (const piece of restOf(fd)) push(piece);
    return push(null);
  };
  // The package also closes it some time after the program has ended.
  socket.destroy = () => {
    if (socket.readableEnded) return destroy();
    socket.push(null);
    return socket;
  };
}

function* restOf(fd: number): Generator<Buffer> {
  for (let count = 0; count < MOST_PIECES; count += 1) {
    const piece = Buffer.alloc(PIECE);
    try {
      const length = readSync(fd, piece);
      if (length === 0) return;
      yield piece.subarray(0, length);
    } catch {
      return; // nothing is left to read
    }
  }
}
