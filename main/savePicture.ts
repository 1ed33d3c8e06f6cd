import { join } from 'node:path';
import type { Picture } from '@brenvik/host';
import { PRIVATE_FILE, writeFileWhole } from '@brenvik/state';
import { STATE_DIR } from './stateDir';

/** Wide enough to read small print, and no wider than models look at. */
export const PICTURE = { maxWidth: 1400, quality: 72 };

export interface SavedPicture extends Picture {
  /** The copy on disk. */
  readonly file: string;
}

/** Keeps one copy under this name, which only the user can read. */
export async function savePicture(jpeg: Uint8Array, name: string): Promise<SavedPicture> {
  const file = join(STATE_DIR, name);
  await writeFileWhole(file, jpeg, PRIVATE_FILE);
  const base64 = Buffer.from(jpeg).toString('base64');
  return { base64, mimeType: 'image/jpeg', ...sizeOfJpeg(jpeg), file };
}

/** The size stands in the segment that starts the picture's own data. Segments with tables come before it. */
function sizeOfJpeg(jpeg: Uint8Array): { readonly width: number; readonly height: number } {
  const data = new DataView(jpeg.buffer, jpeg.byteOffset, jpeg.byteLength);
  const isFrame = (marker: number) =>
    marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
  for (let at = 2; at + 9 < jpeg.length; at += 2 + data.getUint16(at + 2)) {
    if (isFrame(data.getUint8(at + 1)))
      return { width: data.getUint16(at + 7), height: data.getUint16(at + 5) };
  }
  throw new Error('The browser answered no JPEG picture.');
}
