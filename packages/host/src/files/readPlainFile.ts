import { constants } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { basename } from 'node:path';

const CHUNK = 64 * 1024;

/**
 * The user's folders hold pipes, sockets and links to devices, too. Opening a pipe waits for a writer, reading
 * /dev/zero never ends, and four such reads use up all threads that Node has for files.
 */
export async function openPlainFile(path: string): Promise<FileHandle> {
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  const found = await file.stat();
  if (found.isFile()) return file;
  await file.close();
  if (found.isDirectory()) throw Object.assign(new Error(), { code: 'EISDIR' });
  throw new Error(`"${basename(path)}" is not an ordinary file.`);
}

/** The one way to read files that are not our own: ordinary ones, up to a size. */
export async function readPlainFile(path: string, mostBytes: number): Promise<Buffer> {
  const file = await openPlainFile(path);
  try {
    const { size } = await file.stat();
    const parts: Buffer[] = [];
    let length = 0;
    // The size is only a hint: files of the system say 0, and a log grows while it is read.
    while (length <= mostBytes && size <= mostBytes) {
      const part = Buffer.allocUnsafe(Math.max(size - length, 0) + CHUNK);
      const { bytesRead } = await file.read(part, 0, part.length, null);
      if (bytesRead === 0) return parts.length === 1 && parts[0] ? parts[0] : Buffer.concat(parts);
      parts.push(part.subarray(0, bytesRead));
      length += bytesRead;
    }
    throw new Error(`"${basename(path)}" is larger than ${Math.floor(mostBytes / 1024 ** 2)} MB.`);
  } finally {
    await file.close();
  }
}
