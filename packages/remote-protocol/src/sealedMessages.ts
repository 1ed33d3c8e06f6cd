import type { Bytes, Sealing } from './sealing';

/** A record begins with its kind. A long text travels in several, so that a connection that ends loses little of it. */
const END = 0;
const PART = 1;
const PING = 2;
const PONG = 3;
/** The kinds up to here are counted: each record arrives once and in order, over any number of connections. */
const LAST_COUNTED = PONG;
/** How many counted records have come. With "?" at its end, the other side answers with the same and "!". */
const HEARD = 4;
/** The first record on each connection, from both sides. */
const BEGIN = 5;
/** Added to the kind of a record whose rest is compressed. */
const DEFLATED = 0x80;

const RECORD_BYTES = 48 * 1024;
/** Shorter records gain nothing. */
const WORTH_DEFLATING = 1024;
/** The largest text that either side takes, after joining. */
const MOST_BYTES = 128 * 1024 * 1024;
/** The sender forgets what has come, so it is told after this time, and at the latest after this much. */
const TELL_MS = 500;
const TELL_BYTES = 256 * 1024;

/** One connection that carries the messages for a while. */
interface SealedLine {
  readonly sealing: Sealing;
  /** Sends one message of bytes. */
  readonly send: (sealed: Bytes) => void;
  /** The other side, or somebody between, has sent what does not belong here. */
  readonly onBroken: () => void;
}

interface SealedMessages {
  /** Given by the computer, which names the conversation. A device learns the name. */
  readonly conversation?: string;
  /** Messages can be sent. `isNew`: nothing that was sent before is known to the other side. */
  readonly onBegin?: (isNew: boolean) => void;
  readonly onText: (text: string) => void;
  /** The other side asks to be told when everything before has been read. */
  readonly onPing: (mark: string) => void;
  readonly onPong: (mark: string) => void;
  /** The other side has got more of what was sent. */
  readonly onHeard?: () => void;
  readonly deflate?: (plain: Uint8Array) => Uint8Array;
  readonly inflate?: (deflated: Bytes) => Promise<Uint8Array>;
  /** The longest text that is taken. */
  readonly mostBytes?: number;
}

/**
 * Texts, and marks for how far they have been read, over a sealed connection. When the connection is lost, the next one
 * goes on where it ended: both sides keep what they have sent until the other one has it.
 */
export function createSealedMessages(options: SealedMessages) {
  const { onBegin, onText, onPing, onPong, onHeard, deflate, inflate } = options;
  const { mostBytes = MOST_BYTES } = options;
  const encoder = new TextEncoder();
  let { conversation } = options;
  /** Counted records that the other side may not have, and the number of the first of them. */
  let kept: Bytes[] = [];
  let firstKept = 0;
  let keptBytes = 0;
  /** Counted records that have come. */
  let count = 0;
  let parts: Uint8Array[] = [];
  let size = 0;
  let line: SealedLine | undefined;
  let hasBegun = false;
  let heardAt = Date.now();
  let answeredAt = 0;
  let untold = 0;
  let telling: ReturnType<typeof setTimeout> | undefined;

  function put(record: Bytes): void {
    const current = line;
    if (!current) return;
    const send = (sealed: Bytes) => current === line && current.send(sealed);
    current.sealing.seal(record).then(send).catch(current.onBroken);
  }

  function recordOf(kind: number, rest: Uint8Array): Bytes {
    const record = new Uint8Array(rest.length + 1);
    record[0] = kind;
    record.set(rest, 1);
    return record;
  }
  const control = (kind: number, text: string) => put(recordOf(kind, encoder.encode(text)));

  function write(kind: number, plain: Uint8Array): void {
    const deflated =
      deflate && plain.length >= WORTH_DEFLATING && kind <= PART ? deflate(plain) : undefined;
    const record =
      deflated && deflated.length < plain.length
        ? recordOf(kind + DEFLATED, deflated)
        : recordOf(kind, plain);
    kept.push(record);
    keptBytes += record.length;
    if (hasBegun) put(record);
  }

  function sendText(text: string | Uint8Array): void {
    const bytes = typeof text === 'string' ? encoder.encode(text) : text;
    let at = 0;
    for (; bytes.length - at > RECORD_BYTES; at += RECORD_BYTES) {
      write(PART, bytes.subarray(at, at + RECORD_BYTES));
    }
    write(END, bytes.subarray(at));
  }

  function forget(heard: number): void {
    const gone = heard - firstKept;
    if (!Number.isInteger(heard) || gone < 0 || gone > kept.length) {
      throw new Error('The other side has heard what nobody has said.');
    }
    for (const { length } of kept.slice(0, gone)) keptBytes -= length;
    kept = gone ? kept.slice(gone) : kept;
    firstKept = heard;
    if (gone) onHeard?.();
  }

  function begin(text: string): void {
    const [name, heard] = JSON.parse(text);
    if (hasBegun || typeof name !== 'string') throw new Error('That was no beginning.');
    const isNew = name !== conversation;
    if (isNew) {
      if (options.conversation) throw new Error('This is another conversation.');
      conversation = name;
      [kept, firstKept, keptBytes, count, parts, size] = [[], 0, 0, 0, [], 0];
    }
    forget(heard);
    if (!options.conversation) control(BEGIN, JSON.stringify([name, count]));
    hasBegun = true;
    for (const record of kept) put(record);
    onBegin?.(isNew);
  }

  /** Tells the other side how much has come. */
  function tell(mark = ''): void {
    clearTimeout(telling);
    telling = undefined;
    untold = 0;
    if (hasBegun) control(HEARD, count + mark);
  }

  async function take(record: Bytes, from: SealedLine): Promise<void> {
    const first = record[0] ?? END;
    const kind = first & ~DEFLATED;
    const rest = record.subarray(1);
    if (first & DEFLATED && !inflate) throw new Error('Nobody asked for compressed messages.');
    const plain = first & DEFLATED && inflate ? await inflate(rest) : rest;
    // What comes late over an earlier connection comes once more over the present one.
    if (from !== line) return;
    heardAt = Date.now();
    const text = () => new TextDecoder().decode(plain);
    if (kind === BEGIN) return begin(text());
    if (!hasBegun) throw new Error('The beginning comes first.');
    if (kind === HEARD) {
      forget(Number.parseInt(text(), 10));
      if (text().endsWith('?')) tell('!');
      if (text().endsWith('!')) answeredAt = heardAt;
      return;
    }
    if (kind > LAST_COUNTED) throw new Error('An unknown kind of record.');
    count += 1;
    untold += record.length;
    if (untold > TELL_BYTES) tell();
    else telling ??= setTimeout(tell, TELL_MS);
    if (kind === PING) return onPing(text());
    if (kind === PONG) return onPong(text());
    size += plain.length;
    if (size > mostBytes) throw new Error('The message is too long.');
    parts.push(plain);
    if (kind === PART) return;
    const decoder = new TextDecoder();
    const whole = parts.map((part) => decoder.decode(part, { stream: true })).join('');
    parts = [];
    size = 0;
    onText(whole + decoder.decode());
  }

  return {
    sendText,
    ping: (mark: string) => write(PING, encoder.encode(mark)),
    pong: (mark: string) => write(PONG, encoder.encode(mark)),
    /** Asks for a sign of life. */
    probe: () => tell('?'),
    /** When the last one came. Other messages may have waited in this device since before it slept. */
    answeredAt: () => answeredAt,
    /** When the other side was last heard. */
    heardAt: () => heardAt,
    /** What the other side may not have yet, in bytes. */
    waiting: () => keptBytes,
    /** Goes on over this connection. Answers the function that takes each message of bytes from it. */
    attach(next: SealedLine): (sealed: Bytes) => void {
      line = next;
      hasBegun = false;
      heardAt = Date.now();
      if (options.conversation) control(BEGIN, JSON.stringify([conversation, count]));
      let read: Promise<void> = Promise.resolve();
      let isBroken = false;
      return (sealed) => {
        const opened = next.sealing.open(sealed);
        read = read.then(async () => {
          if (!isBroken) await take(await opened, next);
        });
        read.catch(() => {
          if (!isBroken) next.onBroken();
          isBroken = true;
        });
      };
    },
    /** The connection has ended, and another one may come. */
    detach(): void {
      clearTimeout(telling);
      telling = undefined;
      line = undefined;
      hasBegun = false;
    },
  };
}

/** For browsers, and for Node. */
export async function inflate(deflated: Bytes): Promise<Uint8Array> {
  const stream = new Blob([deflated]).stream().pipeThrough(new DecompressionStream('deflate-raw'));
  return new Uint8Array(await new Response(stream).arrayBuffer());
}
