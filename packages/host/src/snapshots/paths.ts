/**
 * Names of files are bytes, and not all of them are text. So git's lists are read one character for each byte, and a
 * path goes back to git and to the disk as the same bytes.
 */
export const pathsOf = (list: Buffer): string[] =>
  list.toString('latin1').split('\0').filter(Boolean);

export const bytesOf = (path: string): Buffer => Buffer.from(path, 'latin1');

/** For people and pages. */
export const textOf = (path: string): string => bytesOf(path).toString();

export const listOf = (paths: readonly string[]): Buffer =>
  bytesOf(paths.map((path) => `${path}\0`).join(''));

export const fileAt = (folder: string, path: string): Buffer =>
  Buffer.concat([Buffer.from(`${folder}/`), bytesOf(path)]);
