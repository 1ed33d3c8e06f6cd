import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { ensureDirectories, PRIVATE_FILE, writeFileWholeSync } from '@brenvik/state';
import { STATE_DIR } from '../stateDir';

/**
 * The shell reaches no keychain of the system, so a key file stands in for it. This keeps a token out of a copied or
 * shown secrets file; it does not keep it from someone who can read all files of this user.
 */
const keyFile = join(STATE_DIR, 'account.key');
const CIPHER = 'aes-256-gcm';
const KEY_BYTES = 32;
const IV_BYTES = 12;
const TAG_BYTES = 16;

function readKey(): Buffer {
  const key = readFileSync(keyFile);
  if (key.length !== KEY_BYTES) throw new Error('The key of the account is damaged.');
  return key;
}

function keyForSealing(): Buffer {
  try {
    return readKey();
  } catch {
    // Tokens that were sealed with a lost key cannot be opened. The next sign-in stores a new one.
    const key = randomBytes(KEY_BYTES);
    ensureDirectories(STATE_DIR);
    writeFileWholeSync(keyFile, key, PRIVATE_FILE);
    return key;
  }
}

/** Base64 text. Throws if the key cannot be stored. */
export function seal(text: string): string {
  const iv = randomBytes(IV_BYTES);
  const cipher = createCipheriv(CIPHER, keyForSealing(), iv);
  const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  return Buffer.concat([iv, cipher.getAuthTag(), sealed]).toString('base64');
}

export function openSealed(sealed: string): string {
  const bytes = Buffer.from(sealed, 'base64');
  const body = IV_BYTES + TAG_BYTES;
  const decipher = createDecipheriv(CIPHER, readKey(), bytes.subarray(0, IV_BYTES), {
    authTagLength: TAG_BYTES,
  });
  decipher.setAuthTag(bytes.subarray(IV_BYTES, body));
  return Buffer.concat([decipher.update(bytes.subarray(body)), decipher.final()]).toString('utf8');
}
