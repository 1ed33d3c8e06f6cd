import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { errorCodeOf, PRIVATE_FILE } from '@brenvik/state';

const NAME_BYTES = 200; // file systems take 255, and a number may follow

/** A name from outside as one plain segment: no folders, no control characters, no more than a disk takes. */
export function plainFileName(name: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what has to go
  const segment = (name.split(/[/\\]/).at(-1) ?? '').replace(/[\u0000-\u001f\u007f]/g, '').trim();
  if (/^\.*$/.test(segment)) return 'file';
  const { stem, extension } = split(segment);
  let short = stem;
  while (Buffer.byteLength(short + extension) > NAME_BYTES)
    short = [...short].slice(0, -1).join('');
  return short + extension;
}

function split(name: string): { stem: string; extension: string } {
  const [, stem = name, extension = ''] = /^(.+?)(\.[^.]{1,16})?$/s.exec(name) ?? [];
  return { stem, extension };
}

/** For this user's eyes, and never over another file: a taken name gets a number. */
export async function writeNewFile(
  folder: string,
  name: string,
  data: string | Uint8Array,
): Promise<{ readonly path: string; readonly name: string }> {
  const { stem, extension } = split(name);
  for (let count = 1; ; count += 1) {
    const free = count === 1 ? name : `${stem}-${count}${extension}`;
    const path = join(folder, free);
    try {
      await writeFile(path, data, { flag: 'wx', mode: PRIVATE_FILE });
      return { path, name: free };
    } catch (error) {
      if (errorCodeOf(error) !== 'EEXIST') throw error;
    }
  }
}
