import { chmod, mkdir, open } from 'node:fs/promises';
import { join } from 'node:path';
import { STATE_DIR } from './stateDir';

/** The chat may attach files from here, wherever the host runs. */
export const clipboardImageDir = () => join(STATE_DIR, 'clipboard-images');

/** Stored messages keep the path of an image, so a number that is taken is never used again. */
export async function saveImage(folder: string, png: Uint8Array): Promise<string> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  // A mode given at creation does not reach a folder that was there.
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
