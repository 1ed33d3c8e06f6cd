import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { lstat, readlink } from 'node:fs/promises';

const LINK = '120000';
const PROGRAM = '100755';
const FILE = '100644';

/** "100644:" and the hash of the bytes. git calls a file that is not there "000000". */
export const contentName = (mode: string, hash: string) =>
  mode === '000000' ? null : `${mode}:${hash}`;

export function readContentName(name: string) {
  const [, mode, hash] = /^(100644|100755|120000):([0-9a-f]{40})$/.exec(name) ?? [];
  return hash ? { hash, isLink: mode === LINK, isProgram: mode === PROGRAM } : undefined;
}

/** What `changes` would call the content of this file; null: there is no file. */
export async function contentAt(path: string): Promise<string | null> {
  const found = await lstat(path).catch(() => undefined);
  if (found?.isSymbolicLink()) {
    const target = await readlink(path, { encoding: 'buffer' });
    return `${LINK}:${hashOf(target.length).update(target).digest('hex')}`;
  }
  if (!found?.isFile()) return null;
  const hash = hashOf(found.size);
  for await (const part of createReadStream(path)) hash.update(part as Buffer);
  return `${found.mode & 0o100 ? PROGRAM : FILE}:${hash.digest('hex')}`;
}

const hashOf = (length: number) => createHash('sha1').update(`blob ${length}\0`);
