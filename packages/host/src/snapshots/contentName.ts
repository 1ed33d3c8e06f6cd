import { createHash } from 'node:crypto';
import { createReadStream, readFile, type Stats } from 'node:fs';
import { lstat, readlink } from 'node:fs/promises';
import { promisify } from 'node:util';
import { LARGE, modeOf, stampOf } from './foundFiles';

/** What a snapshot knows of a file. */
export interface FileContent {
  readonly mode: string;
  readonly hash: string;
}

/** "100644:" and the hash of the bytes. git calls a file that is not there "000000". */
export const contentName = (mode: string, hash: string) =>
  mode === '000000' ? null : `${mode}:${hash}`;

export function readContentName(name: string): FileContent | undefined {
  const [, mode, hash] = /^(100644|100755|120000|160000):([0-9a-f]{40})$/.exec(name) ?? [];
  return mode && hash ? { mode, hash } : undefined;
}

const blobHash = (length: number) => createHash('sha1').update(`blob ${length}\0`);

/** Whether the file at this path has exactly that content and mode; null: whether there is none. */
export async function holds(path: string, content: string | null): Promise<boolean> {
  const found = await lstat(path).catch(() => undefined);
  const isThere = found?.isFile() || found?.isSymbolicLink();
  if (!found || !isThere) return content === null;
  const wanted = content === null ? undefined : readContentName(content);
  if (!wanted) return false;
  if (wanted.mode === LARGE) return wanted.hash === stampOf(found);
  if (wanted.mode !== modeOf(found)) return false;
  return (await hashAt(path, found)) === wanted.hash;
}

/** The name of what the file holds now, or null when there is none. */
export async function contentAt(path: string): Promise<string | null> {
  const found = await lstat(path).catch(() => undefined);
  const isThere = found?.isFile() || found?.isSymbolicLink();
  return found && isThere ? contentName(modeOf(found), await hashAt(path, found)) : null;
}

/** A stream takes several times as long for a small file. */
const READ_WHOLE = 1024 * 1024;
const readWhole = promisify(readFile);

async function hashAt(path: string, found: Stats): Promise<string> {
  const hash = blobHash(found.size);
  if (found.isSymbolicLink()) hash.update(await readlink(path, { encoding: 'buffer' }));
  else if (found.size <= READ_WHOLE) hash.update(await readWhole(path));
  else for await (const part of createReadStream(path)) hash.update(part as Buffer);
  return hash.digest('hex');
}
