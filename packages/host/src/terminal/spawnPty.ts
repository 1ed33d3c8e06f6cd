import { readSync } from 'node:fs';
import type { Socket } from 'node:net';
import { type IPty, type IPtyForkOptions, spawn } from 'node-pty';

/** What a pty has and its public face does not tell; the version is pinned. */
interface Inside {
  readonly fd: number;
  readonly _socket: Socket;
}

const PIECE = 64 * 1024;
/** More than any system keeps for a reader. Whoever still writes then has been left behind by its shell. */
const MOST_PIECES = 16;

/** A program in a terminal of its own, heard to its last word. */
export function spawnPty(file: string, args: string[], options: IPtyForkOptions): IPty {
  const pty = spawn(file, args, options);
  if (process.platform !== 'win32') readToTheEnd(pty as unknown as Inside);
  return pty;
}

/**
 * The stream takes the hang-up of a terminal for the end of its output, though tens of thousands of characters may
 * still be there to read: the very words with which a server crashed.
 */
function readToTheEnd({ fd, _socket: socket }: Inside): void {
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
  // It is also closed by the clock, soon after its program has ended.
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
      return; // nothing is left, or nobody will write any more
    }
  }
}
