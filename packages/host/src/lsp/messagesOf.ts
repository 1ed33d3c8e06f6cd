/*
 * Cuts a server's output stream into JSON-RPC messages and hands each parsed body to the listener.
 * Pieces pile up until enough bytes are there for a head, and then for the body that it announces.
 * Too many bytes in a window of time, or a head that makes no sense, ends the reading for good and
 * calls the flooded callback once.
 */
import type { Readable } from 'node:stream';
import { AbstractMessageReader, type DataCallback, type MessageReader } from 'vscode-jsonrpc/node';

const HEAD_END = '\r\n\r\n';
const LONGEST_HEAD = 4096;
const LONGEST_MESSAGE = 64 * 1024 * 1024;

/** What a server may say within a while. The service that reads it also carries the terminals. */
const FLOOD_BYTES = 128 * 1024 * 1024;
const FLOOD_MS = 10_000;

/** The messages in a server's output, as long as it keeps to a measure. */
class BoundedReader extends AbstractMessageReader implements MessageReader {
  readonly #output: Readable;
  readonly #flooded: () => void;

  constructor(output: Readable, flooded: () => void) {
    super();
    this.#output = output;
    this.#flooded = flooded;
  }

  listen(hear: DataCallback) {
    let pieces: Buffer[] = [];
    let held = 0;
    /** How many bytes have to be there before it is worth looking again. */
    let awaited = 1;
    let said = 0;
    let since = Date.now();

    const read = (piece: Buffer) => {
      pieces.push(piece);
      held += piece.length;
      said += piece.length;
      if (Date.now() - since > FLOOD_MS) {
        said = piece.length;
        since = Date.now();
      }
      if (said > FLOOD_BYTES) return stop();
      // Joining the pieces on every arrival would copy a large message again and again, so nothing
      // is joined before the awaited size is reached.
      if (held < awaited) return;
      let rest = Buffer.concat(pieces);
      for (;;) {
        const headEnd = rest.subarray(0, LONGEST_HEAD).indexOf(HEAD_END);
        const head = rest.toString('latin1', 0, Math.max(0, headEnd));
        const length = Number(/^Content-Length: *(\d+)/im.exec(head)?.[1] ?? Number.NaN);
        // A missing length is NaN, and comparing with NaN gives false, so the negated test catches
        // it as well as a length that is too large.
        const isBroken = headEnd < 0 ? rest.length >= LONGEST_HEAD : !(length <= LONGEST_MESSAGE);
        if (isBroken) return stop();
        const begin = headEnd + HEAD_END.length;
        // For "Content-Length: 2" the head ends at 17, the body begins at 21 and the message ends
        // at 23. Without a complete head, one more byte is enough to look again.
        awaited = headEnd < 0 ? rest.length + 1 : begin + length;
        if (rest.length < awaited) break;
        try {
          hear(JSON.parse(rest.toString('utf8', begin, awaited)));
        } catch (error) {
          this.fireError(error);
        }
        rest = rest.subarray(awaited);
      }
      pieces = [rest];
      held = rest.length;
    };
    const stop = () => {
      this.#output.off('data', read);
      pieces = [];
      this.#flooded();
    };
    this.#output.on('data', read);
    return { dispose: () => this.#output.off('data', read) };
  }
}

export const messagesOf = (output: Readable, flooded: () => void): MessageReader =>
  new BoundedReader(output, flooded);
