import { mkdir, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { failure, type Result } from '@brenvik/shared-types';
import { readTextFile, writeTextFile } from '../../files/textFile';

const BOM = '\uFEFF';

/** Programs read files with plain line breaks and without a mark at their start, and write them back like that. */
function inFormOf(before: string, text: string): string {
  const isWindows = /\r\n/.test(before) && !/[^\r]\n/.test(before);
  const lines = isWindows ? text.replace(/\r?\n/g, '\r\n') : text;
  return before.startsWith(BOM) && !lines.startsWith(BOM) ? BOM + lines : lines;
}

export async function writeForProgram(path: string, text: string): Promise<Result> {
  const info = await stat(path).catch(() => undefined);
  if (info?.isDirectory()) return failure(`"${path}" is a folder.`);
  if (!info) await mkdir(dirname(path), { recursive: true });
  // What is not UTF-8 would be destroyed.
  const before = info ? await readTextFile(path) : { success: true as const, content: '' };
  if (!before.success) return before;
  await writeTextFile(path, inFormOf(before.content, text));
  return { success: true };
}
