import { execFile } from 'node:child_process';
import { createHash, createPublicKey, verify } from 'node:crypto';
import { createWriteStream, existsSync } from 'node:fs';
import { mkdir, readFile, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';
import { fieldsOf } from '@brenvik/shared-types';
import { type InstalledApp, versionFolder } from './installedApp';

/** A version that the feed offers. */
export interface Release {
  readonly version: string;
  readonly notes: unknown;
  readonly file: { readonly name: string; readonly sha256: string; readonly size: number };
}

const CHECK_MS = 20_000;
/** While a download stands still for this long, it counts as broken off. */
const SILENT_MS = 60_000;
const VERSION = /^(\d+)\.(\d+)\.(\d+)$/;
const FILE = /^[\w.-]+\.tar\.gz$/;
const SYSTEM = `${process.platform}-${process.arch}`;

/** Whether one version is newer than another. Anything that is no version is not. */
export function isNewer(version: string, than: string): boolean {
  const numbers = (text: string) => VERSION.exec(text)?.slice(1).map(Number);
  const [one, other] = [numbers(version), numbers(than)];
  if (!one || !other) return false;
  const at = one.findIndex((number, index) => number !== other[index]);
  return at >= 0 && Number(one[at]) > Number(other[at]);
}

function feedAddress(feed: string, name: string): URL {
  const address = new URL(name, feed.endsWith('/') ? feed : `${feed}/`);
  const isHere = ['localhost', '127.0.0.1'].includes(address.hostname);
  if (address.protocol !== 'https:' && !isHere) {
    throw new Error('Updates are read over https only.');
  }
  return address;
}

/** The account's token goes to the feed alone: a redirect fails. */
async function read(feed: string, name: string, token: string, signal: AbortSignal) {
  const answer = await fetch(feedAddress(feed, name), {
    headers: { ...(token && { authorization: `Bearer ${token}` }), 'cache-control': 'no-cache' },
    redirect: 'error',
    signal,
  });
  if (!answer.ok) throw new Error(`The update feed answered ${answer.status}.`);
  return answer;
}

/** The newest release, when it is signed and newer than what runs. */
export async function findRelease(
  { feed, key }: InstalledApp,
  running: string,
  token: string,
): Promise<Release | undefined> {
  const answer = await read(feed, 'latest.json', token, AbortSignal.timeout(CHECK_MS));
  const { release, signature } = fieldsOf(await answer.json());
  if (typeof release !== 'string' || typeof signature !== 'string') {
    throw new Error('The update feed has no signed release.');
  }
  const publicKey = createPublicKey({
    key: Buffer.from(key, 'base64'),
    ...{ format: 'der', type: 'spki' },
  });
  if (!verify(null, Buffer.from(release), publicKey, Buffer.from(signature, 'base64'))) {
    throw new Error('The release is not signed by the makers of Brenvik. It was not touched.');
  }
  const { version, notes, files } = fieldsOf(JSON.parse(release));
  const { name, sha256, size } = fieldsOf(fieldsOf(files)[SYSTEM]);
  const isWhole =
    typeof version === 'string' &&
    typeof name === 'string' &&
    FILE.test(name) &&
    typeof sha256 === 'string' &&
    typeof size === 'number';
  // A signed release of earlier days is no update.
  if (!isWhole || !isNewer(version, running)) return undefined;
  return { version, notes, file: { name, sha256, size } };
}

/** Puts a release beside the running version. What is not exactly the signed file leaves nothing behind. */
export async function fetchRelease(
  app: InstalledApp,
  { version, file }: Release,
  token: string,
  onProgress: (share: number) => void,
): Promise<void> {
  const target = versionFolder(app, version);
  if (existsSync(target)) return;
  const work = join(dirname(target), `.new-${version}`);
  await rm(work, { recursive: true, force: true });
  await mkdir(work, { recursive: true });
  try {
    const packed = join(work, file.name);
    await download(app, file, token, packed, onProgress);
    const unpacked = join(work, 'app');
    await mkdir(unpacked);
    await promisify(execFile)('tar', ['-xzf', packed, '-C', unpacked, '--strip-components=1']);
    const record = fieldsOf(JSON.parse(await readFile(join(unpacked, 'package.json'), 'utf8')));
    if (record.version !== version) throw new Error('The package holds another version.');
    await rename(unpacked, target);
  } finally {
    await rm(work, { recursive: true, force: true });
  }
}

async function download(
  { feed }: InstalledApp,
  { name, sha256, size }: Release['file'],
  token: string,
  path: string,
  onProgress: (share: number) => void,
): Promise<void> {
  const stopping = new AbortController();
  const silence = () => setTimeout(() => stopping.abort(), SILENT_MS);
  let patience = silence();
  const digest = createHash('sha256');
  let received = 0;
  const count = new Transform({
    transform(chunk: Buffer, _encoding, done) {
      clearTimeout(patience);
      patience = silence();
      received += chunk.length;
      digest.update(chunk);
      if (received > size) return done(new Error('The update is larger than announced.'));
      onProgress(received / size);
      done(null, chunk);
    },
  });
  try {
    const { body } = await read(feed, name, token, stopping.signal);
    if (!body) throw new Error('The update feed sent nothing.');
    await pipeline(Readable.fromWeb(body as never), count, createWriteStream(path));
  } catch (error) {
    if (stopping.signal.aborted) throw new Error('The download stood still, and was given up.');
    throw error;
  } finally {
    clearTimeout(patience);
  }
  if (received !== size || digest.digest('hex') !== sha256) {
    throw new Error('The update arrived damaged. It was removed.');
  }
}
