import type { Bytes, Sealing } from './sealing';

/** A record begins with its kind. A long text travels in several, so that short ones of others get through between. */
const END = 0;
const PART = 1;
const PING = 2;
const PONG = 3;
/** Added to the kind of a record whose rest is compressed. */
const DEFLATED = 0x80;

const RECORD_BYTES = 48 * 1024;
/** Shorter records gain nothing. */
const WORTH_DEFLATING = 1024;
/** The largest text that either side takes, after joining. */
const MOST_BYTES = 128 * 1024 * 1024;

interface SealedMessages {
  readonly sealing: Sealing;
  /** Sends one message of bytes. */
  readonly send: (sealed: Bytes) => void;
  readonly onText: (text: string) => void;
  /** The other side asks to be told when everything before has been read. */
  readonly onPing: (mark: string) => void;
  readonly onPong: (mark: string) => void;
  /** The other side, or somebody between, has sent what does not belong here. */
  readonly onBroken: () => void;
  readonly deflate?: (plain: Uint8Array) => Uint8Array;
  readonly inflate?: (deflated: Bytes) => Promise<Uint8Array>;
  /** The longest text that is taken. */
  readonly mostBytes?: number;
}

/** Texts, and marks for how far they have been read, over a sealed connection. */
export function createSealedMessages(options: SealedMessages) {
  const { sealing, send, onText, onPing, onPong, onBroken, deflate, inflate } = options;
  const { mostBytes = MOST_BYTES } = options;
  const encoder = new TextEncoder();
  let parts: Uint8Array[] = [];
  let size = 0;
  let isBroken = false;
  let read: Promise<void> = Promise.resolve();

  function fail(): void {
    if (isBroken) return;
    isBroken = true;
    onBroken();
  }

  function write(kind: number, plain: Uint8Array): void {
    const deflated =
      deflate && plain.length >= WORTH_DEFLATING && kind <= PART ? deflate(plain) : undefined;
    const isShorter = deflated !== undefined && deflated.length < plain.length;
    const rest = isShorter ? deflated : plain;
    const record = new Uint8Array(rest.length + 1);
    record[0] = isShorter ? kind + DEFLATED : kind;
    record.set(rest, 1);
    sealing.seal(record).then(send).catch(fail);
  }

  function sendText(text: string | Uint8Array): void {
    const bytes = typeof text === 'string' ? encoder.encode(text) : text;
    let at = 0;
    for (; bytes.length - at > RECORD_BYTES; at += RECORD_BYTES) {
      write(PART, bytes.subarray(at, at + RECORD_BYTES));
    }
    write(END, bytes.subarray(at));
  }

  async function take(record: Bytes): Promise<void> {
    const first = record[0] ?? END;
    const kind = first & ~DEFLATED;
    const rest = record.subarray(1);
    if (first & DEFLATED && !inflate) throw new Error('Nobody asked for compressed messages.');
    const plain = first & DEFLATED && inflate ? await inflate(rest) : rest;
    if (kind === PING || kind === PONG) {
      const mark = new TextDecoder().decode(plain);
      return kind === PING ? onPing(mark) : onPong(mark);
    }
    if (kind > PART) throw new Error('An unknown kind of record.');
    size += plain.length;
    if (size > mostBytes) throw new Error('The message is too long.');
    parts.push(plain);
    if (kind === PART) return;
    const decoder = new TextDecoder();
    const text = parts.map((part) => decoder.decode(part, { stream: true })).join('');
    parts = [];
    size = 0;
    onText(text + decoder.decode());
  }

  return {
    sendText,
    ping: (mark: string) => write(PING, encoder.encode(mark)),
    pong: (mark: string) => write(PONG, encoder.encode(mark)),
    /** One message of bytes has come. */
    hear(sealed: Bytes): void {
      const opened = sealing.open(sealed);
      read = read.then(async () => {
        if (!isBroken) await take(await opened);
      });
      read.catch(fail);
    },
  };
}
export type SealedMessagesLink = ReturnType<typeof createSealedMessages>;

/** For browsers, and for Node. */
export async function inflate(deflated: Bytes): Promise<Uint8Array> {
  const stream = new Blob([deflated]).stream().pipeThrough(new DecompressionStream('deflate-raw'));
  return new Uint8Array(await new Response(stream).arrayBuffer());
}
