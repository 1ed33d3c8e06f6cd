import { execFile } from 'node:child_process';
import { createHash, createPublicKey, randomUUID, verify } from 'node:crypto';
import { createWriteStream, existsSync } from 'node:fs';
import { mkdir, readFile, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { fieldsOf } from '@brenvik/shared-types';
import { errorCodeOf, holdVersionFolder, storageError } from '@brenvik/state';
import { readFeed, readText } from './feed';
import { ENTRY, type InstalledApp, UNFINISHED, versionFolder } from './installedApp';
import { isNewer } from './isNewer';

/** A version that the feed offers. */
export interface Release {
  readonly version: string;
  readonly notes: unknown;
  readonly file: { readonly name: string; readonly sha256: string; readonly size: number };
}

const CHECK_MS = 20_000;
/** While a download stands still for this long, it counts as broken off. */
const SILENT_MS = 60_000;
const TRY_MS = 60_000;
const MOST_TEXT = 4 * 1024 * 1024;
const FILE = /^[\w.-]+\.tar\.gz$/;
const SYSTEM = `${process.platform}-${process.arch}`;
const execute = promisify(execFile);

/** The newest release, when it is signed and newer than what runs. */
export async function findRelease(
  { feed, key }: InstalledApp,
  running: string,
  token: string,
): Promise<Release | undefined> {
  const stopping = AbortSignal.timeout(CHECK_MS);
  const text = await readFeed(feed, 'latest.json', token, stopping)
    .then((answer) => readText(answer, MOST_TEXT))
    .catch((error) => {
      throw stopping.aborted ? new Error('The update feed does not answer.') : error;
    });
  const { release, signature } = fieldsOf(parsed(text));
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
  const { version, notes, files } = fieldsOf(parsed(release));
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

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Puts a release beside the running version. What is not exactly the signed file leaves nothing behind. */
export async function fetchRelease(
  app: InstalledApp,
  { version, file }: Release,
  token: string,
  onProgress: (share: number) => void,
): Promise<void> {
  const target = versionFolder(app, version);
  const room = join(app.folder, 'versions', UNFINISHED);
  const clear = () =>
    rm(room, { recursive: true, force: true, maxRetries: 5 }).catch(() => {
      // The next download tries again.
    });
  const endTurn = await takeTurn(app);
  try {
    if (existsSync(target)) return;
    await clear();
    // When an app is killed, its "tar" goes on writing. It must not reach the files of this try.
    const work = join(room, randomUUID());
    const unpacked = join(work, 'app');
    // Without "recursive", a read-only disk is reported as such and not as a missing folder.
    await mkdir(room).catch((error) => {
      if (errorCodeOf(error) !== 'EEXIST') throw error;
    });
    for (const folder of [work, unpacked]) await mkdir(folder);
    const packed = join(work, file.name);
    await download(app, file, token, packed, onProgress);
    await unpack(packed, unpacked);
    await tryVersion(unpacked, version);
    await rename(unpacked, target);
  } catch (error) {
    throw storageError(error, app.folder);
  } finally {
    await clear();
    endTurn();
  }
}

/** Another app of the same installation may be downloading. Then this one waits, and finds the version there. */
async function takeTurn(app: InstalledApp) {
  for (;;) {
    try {
      return holdVersionFolder(app.folder, UNFINISHED);
    } catch (error) {
      if (!/^SQLITE_(BUSY|LOCKED)/.test(errorCodeOf(error))) throw storageError(error, app.folder);
    }
    await wait(1000);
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
    const { body } = await readFeed(feed, name, token, stopping.signal);
    if (!body) throw new Error('The update feed sent nothing.');
    await pipeline(Readable.fromWeb(body as never), count, createWriteStream(path));
  } catch (error) {
    if (stopping.signal.aborted) throw new Error('The download stood still, and was given up.');
    // The connection was closed before the end.
    if (errorCodeOf(error).startsWith('UND_ERR')) throw new Error('The download was cut off.');
    throw error;
  } finally {
    clearTimeout(patience);
  }
  if (received !== size || digest.digest('hex') !== sha256) {
    throw new Error('The update arrived damaged. It was removed.');
  }
}

/** tar itself keeps every file inside the folder. */
async function unpack(packed: string, folder: string): Promise<void> {
  const options = ['--strip-components=1', '--no-same-owner'];
  try {
    await execute('tar', ['-xzf', packed, '-C', folder, ...options]);
  } catch (error) {
    const { stderr = '' } = error as { stderr?: string };
    const isFull = /No space left|quota exceeded/i.test(stderr);
    throw new Error(
      isFull ? 'The disk is too full for the update.' : 'The update cannot be unpacked.',
    );
  }
  // After a power failure, files could be empty whose folder has its final name already.
  await execute('sync', ['-f', folder]).catch(() => {});
}

/** A release can need another Node than the one on this computer. Its own installer tells. */
async function tryVersion(folder: string, version: string): Promise<void> {
  const record = fieldsOf(parsed(await readFile(join(folder, 'package.json'), 'utf8')));
  if (record.version !== version || !existsSync(join(folder, ENTRY))) {
    throw new Error('The package holds another version.');
  }
  const installer = join(folder, 'scripts', 'install.mjs');
  try {
    await execute(process.execPath, [installer, '--check'], { timeout: TRY_MS });
  } catch (error) {
    const { stderr = '' } = error as { stderr?: string };
    const reason = stderr.trim().split('\n').at(-1);
    throw new Error(reason || `Version ${version} does not run on this computer.`);
  }
}
