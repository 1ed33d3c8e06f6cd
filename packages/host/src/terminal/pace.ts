import type { IPty } from 'node-pty';
import { isAlive } from './processes';

const LOOK_AGAIN_MS = 5;
/** What may lie unsent with clients, in characters, until a program has to wait. */
export const MOST_WITH_CLIENTS = 1024 * 1024;

/** To be called with every output: while its readers are behind, the program waits, as before a real terminal. */
export function paceOf(pty: IPty, isBehind: () => boolean): () => void {
  let paused: NodeJS.Timeout | undefined;
  return () => {
    if (paused || !isBehind()) return;
    pty.pause();
    paused = setInterval(() => {
      // What a program printed last is read even then: its terminal is taken down soon after its end.
      if (isBehind() && isAlive(pty.pid)) return;
      clearInterval(paused);
      paused = undefined;
      pty.resume();
    }, LOOK_AGAIN_MS);
  };
}
