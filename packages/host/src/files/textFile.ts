import { stat, writeFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { failure, type Result } from '@brenvik/shared-types';
import { errorCodeOf, writeFileWhole } from '@brenvik/state';
import { readPlainFile } from './readPlainFile';

const LARGEST_TEXT = 50 * 1024 * 1024;

/** Only what comes back unchanged when it is saved again: other encodings would be destroyed by an edit. */
export async function readTextFile(path: string): Promise<Result<{ readonly content: string }>> {
  const bytes = await readPlainFile(path, LARGEST_TEXT);
  try {
    const content = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes);
    if (!content.includes('\0')) return { success: true, content };
  } catch {
    // not UTF-8; the answer below says so
  }
  return failure(`"${basename(path)}" is not a text file in UTF-8.`);
}

export async function writeTextFile(path: string, content: string): Promise<void> {
  const known = await stat(path).catch(() => undefined);
  // Writing into a pipe waits for a reader.
  if (known && !known.isFile()) throw new Error(`"${basename(path)}" is not an ordinary file.`);
  // A new file under the old name would part from the file's other names.
  if (known && known.nlink > 1) return writeFile(path, content);
  try {
    await writeFileWhole(path, content);
  } catch (error) {
    // The folder takes no new file, but the file itself may still be open to us.
    if (!known || !/^(EACCES|EPERM)$/.test(errorCodeOf(error))) throw error;
    await writeFile(path, content);
  }
}
