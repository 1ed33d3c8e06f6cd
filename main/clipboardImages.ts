import { chmod, mkdir, open } from 'node:fs/promises';
import { join } from 'node:path';
import { STATE_DIR } from './stateDir';

/** The host lets the chat attach files from this folder. */
export const clipboardImageDir = () => join(STATE_DIR, 'clipboard-images');

/** Stored messages contain the path of an image, so a number is never used twice. */
export async function saveImage(folder: string, png: Uint8Array): Promise<string> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  // `mkdir` does not change the mode of an existing folder.
  await chmod(folder, 0o700);
  for (let number = 1; ; number += 1) {
    const path = join(folder, `Image-${number}.png`);
    const file = await open(path, 'wx', 0o600).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'EEXIST') throw error;
      return undefined;
    });
    if (!file) continue;
    await file.writeFile(png).finally(() => file.close());
    return path;
  }
}
