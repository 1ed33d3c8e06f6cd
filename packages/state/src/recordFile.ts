import { readFileSync } from 'node:fs';
import { basename } from 'node:path';
import { withFileLock } from './fileLock';
import { setAside } from './setAside';
import { ensureDirectories } from './stateDir';
import { addStateNotice } from './stateNotices';
import { errorCodeOf, storageError } from './storageError';
import { writeFileWholeSync } from './writeFileWhole';

type StoredRecord = Readonly<Record<string, unknown>>;
type Found = { readonly record: StoredRecord; readonly text: string } | 'missing' | 'unreadable';

export const isRecord = (value: unknown): value is StoredRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

function find(path: string): Found {
  try {
    const text = readFileSync(path, 'utf8');
    const record: unknown = JSON.parse(text);
    return isRecord(record) ? { record, text } : 'unreadable';
  } catch (error) {
    const code = errorCodeOf(error);
    if (code === 'ENOENT') return 'missing';
    if (error instanceof SyntaxError || code === 'EACCES' || code === 'EISDIR') return 'unreadable';
    throw storageError(error, path);
  }
}

/**
 * Reads a JSON file that users may edit by hand. While it is invalid, for example in the middle of an edit, the
 * previous version counts. The file itself stays unchanged until the next save.
 */
export function readRecordFile(path: string): StoredRecord | undefined {
  const found = find(path);
  if (typeof found === 'object') return found.record;
  if (found === 'missing') return undefined;
  addStateNotice(
    `The file "${basename(path)}" cannot be read. Brenvik uses the copy before it and keeps the file beside it.`,
  );
  const before = find(`${path}.bak`);
  return typeof before === 'object' ? before.record : undefined;
}

/** Reads, changes and writes the file while no other process can change it. */
export function updateRecordFile(
  stateDir: string,
  path: string,
  change: (stored: StoredRecord | undefined) => StoredRecord,
  mode?: number,
): void {
  ensureDirectories(stateDir);
  withFileLock(path, () => {
    const found = find(path);
    const text = `${JSON.stringify(change(readRecordFile(path)), null, 2)}\n`;
    try {
      if (found === 'unreadable') setAside(path);
      else if (found !== 'missing') {
        if (found.text === text) return;
        writeFileWholeSync(`${path}.bak`, found.text, mode);
      }
      writeFileWholeSync(path, text, mode);
    } catch (error) {
      throw storageError(error, path);
    }
  });
}
