import { createCipheriv, createDecipheriv, KeyObject } from 'node:crypto';
import type { Cipher } from '@brenvik/remote-protocol/sealing';

const NAME = 'aes-256-gcm';
const TAG_BYTES = 16;

/** The same as the browser's, without the way to another thread and back: that takes longer than to seal a key. */
export const quickCipher: Cipher = {
  async encrypt(key, iv, plain) {
    const cipher = createCipheriv(NAME, KeyObject.from(key), iv);
    return new Uint8Array(
      Buffer.concat([cipher.update(plain), cipher.final(), cipher.getAuthTag()]),
    );
  },
  async decrypt(key, iv, sealed) {
    if (sealed.length < TAG_BYTES) throw new Error('This is no sealed message.');
    const decipher = createDecipheriv(NAME, KeyObject.from(key), iv, { authTagLength: TAG_BYTES });
    decipher.setAuthTag(sealed.subarray(-TAG_BYTES));
    return new Uint8Array(
      Buffer.concat([decipher.update(sealed.subarray(0, -TAG_BYTES)), decipher.final()]),
    );
  },
};
