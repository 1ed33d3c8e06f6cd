/**
 * Seals the messages between a device and a computer, so that the gateway between them can neither read nor change nor
 * repeat any. Both sides make a new key for each connection. The computer also has a key that it keeps; a device that
 * knows it from the account service cannot be answered by anybody else.
 */

export type Bytes = Uint8Array<ArrayBuffer>;

const CURVE = { name: 'ECDH', namedCurve: 'P-256' } as const;
const { subtle } = globalThis.crypto;

export interface Sealing {
  /** The results come in the order of the calls, and have to be sent in this order. */
  readonly seal: (plain: Bytes) => Promise<Bytes>;
  /** Fails for everything but the next message of the other side. */
  readonly open: (sealed: Bytes) => Promise<Bytes>;
}

/** AES-GCM. A process can bring its own, when it has one that need not wait for another thread. */
export interface Cipher {
  readonly encrypt: (key: CryptoKey, iv: Bytes, plain: Bytes) => Promise<ArrayBuffer | Bytes>;
  readonly decrypt: (key: CryptoKey, iv: Bytes, sealed: Bytes) => Promise<ArrayBuffer | Bytes>;
}
const browserCipher: Cipher = {
  encrypt: (key, iv, plain) => subtle.encrypt({ name: 'AES-GCM', iv }, key, plain),
  decrypt: (key, iv, sealed) => subtle.decrypt({ name: 'AES-GCM', iv }, key, sealed),
};

export const newKeys = (mayBeKept = false) => subtle.generateKey(CURVE, mayBeKept, ['deriveBits']);

const textOfBytes = (bytes: Uint8Array) => {
  let binary = '';
  for (const byte of bytes) binary += String.fromCharCode(byte);
  return btoa(binary);
};
const bytesOfText = (text: string): Bytes =>
  Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0));

/** The key that the other side may know. */
export const publicText = async ({ publicKey }: CryptoKeyPair) =>
  textOfBytes(new Uint8Array(await subtle.exportKey('raw', publicKey)));

function joined(parts: readonly Uint8Array[]): Bytes {
  const whole = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}

async function sharedSecret({ privateKey }: CryptoKeyPair, other: string): Promise<Bytes> {
  const key = await subtle.importKey('raw', bytesOfText(other), CURVE, false, []);
  return new Uint8Array(await subtle.deriveBits({ name: 'ECDH', public: key }, privateKey, 256));
}

const encode = (text: string) => new TextEncoder().encode(text);

/** Counts the messages of one direction, so that none can be left out, repeated or brought into another order. */
function createCounter() {
  let count = 0;
  return () => {
    const number = new DataView(new ArrayBuffer(12));
    number.setUint32(4, Math.floor(count / 2 ** 32));
    number.setUint32(8, count);
    count += 1;
    return new Uint8Array(number.buffer);
  };
}

async function createSealing(
  secrets: readonly Bytes[],
  keys: { readonly device: string; readonly computer: string },
  side: 'device' | 'computer',
  { encrypt, decrypt } = browserCipher,
): Promise<Sealing> {
  const secret = await subtle.importKey('raw', joined(secrets), 'HKDF', false, ['deriveKey']);
  const salt = encode(`${keys.device} ${keys.computer}`);
  const keyFrom = (sender: string, use: KeyUsage) =>
    subtle.deriveKey(
      { name: 'HKDF', hash: 'SHA-256', salt, info: encode(`brenvik link 1 from ${sender}`) },
      secret,
      { name: 'AES-GCM', length: 256 },
      false,
      [use],
    );
  const [own, others] = await Promise.all([
    keyFrom(side, 'encrypt'),
    keyFrom(side === 'device' ? 'computer' : 'device', 'decrypt'),
  ]);
  const nextOwn = createCounter();
  const nextOther = createCounter();
  const sealed = inOrder();
  const opened = inOrder();
  return {
    seal: (plain) => sealed(encrypt(own, nextOwn(), plain)),
    open: (text) => opened(decrypt(others, nextOther(), text)),
  };
}

/** Several messages are worked on at once. */
function inOrder() {
  let last: Promise<unknown> = Promise.resolve();
  return (work: Promise<ArrayBuffer | Bytes>): Promise<Bytes> => {
    const turn = Promise.all([work, last]).then(([result]) => new Uint8Array(result));
    // After a failure nothing that follows is delivered.
    last = turn;
    turn.catch(() => undefined);
    return turn;
  };
}

/** The device's part. */
export async function greetComputer() {
  const keys = await newKeys();
  const device = await publicText(keys);
  return {
    key: device,
    /** `answer` is the new key of the computer. Without the one that it keeps, anybody may have answered. */
    async finish(answer: string, computerKey?: string): Promise<Sealing> {
      const secrets = [await sharedSecret(keys, answer)];
      if (computerKey) secrets.push(await sharedSecret(keys, computerKey));
      return createSealing(secrets, { device, computer: answer }, 'device');
    },
  };
}

/** The computer's part. `kept` is left out for a device that does not know the computer's own key. */
export async function answerDevice(device: string, kept?: CryptoKeyPair, cipher?: Cipher) {
  const keys = await newKeys();
  const computer = await publicText(keys);
  const secrets = [await sharedSecret(keys, device)];
  if (kept) secrets.push(await sharedSecret(kept, device));
  const sealing = await createSealing(secrets, { device, computer }, 'computer', cipher);
  return { key: computer, sealing };
}
