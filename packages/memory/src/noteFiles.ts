import type { Dirent } from 'node:fs';
import { lstatSync, readFileSync } from 'node:fs';
import { lstat, readdir, readFile } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { errorCodeOf } from '@brenvik/state';

export const ARCHIVE = 'archive';
const ENDING = '.md';
/** A larger file is no note, and would fill the prompts of agents. */
const LARGEST = 1024 * 1024;
const AT_ONCE = 10;

export const noteFile = (notes: string, slug: string) => join(notes, `${slug}${ENDING}`);

/** Undefined for what is not text. The file is left alone. */
function textOf(bytes: Uint8Array): string | undefined {
  try {
    const text = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes);
    return text.includes('\0') ? undefined : text;
  } catch {
    return undefined;
  }
}

/** Undefined when there is no such file. Links are not followed, as they could lead to any file of the user's. */
export function readNoteFile(path: string): string | undefined {
  const found = lstatSync(path, { throwIfNoEntry: false });
  if (!found) return undefined;
  const text = found.isFile() && found.size <= LARGEST ? textOf(readFileSync(path)) : undefined;
  if (text === undefined) throw new Error(`"${path}" is not a note.`);
  return text;
}

/** The notes of a folder and the folders in it. Hidden ones and the archive do not count. */
export async function listSlugs(notes: string, below = ''): Promise<string[]> {
  let entries: Dirent[];
  try {
    entries = await readdir(join(notes, below), { withFileTypes: true });
  } catch (error) {
    if (/^(ENOENT|ENOTDIR|EACCES)$/.test(errorCodeOf(error))) return [];
    throw error;
  }
  const found = entries.map(async (entry) => {
    const path = below ? `${below}/${entry.name}` : entry.name;
    if (entry.name.startsWith('.') || path === ARCHIVE) return [];
    if (entry.isDirectory()) return listSlugs(notes, path);
    return entry.isFile() && entry.name.endsWith(ENDING) ? [path.slice(0, -ENDING.length)] : [];
  });
  return (await Promise.all(found)).flat();
}

/** The notes behind changed files. Undefined when there may be others, as after the move of a folder. */
export function slugsBehind(notes: string, paths: Iterable<string>): string[] | undefined {
  const slugs: string[] = [];
  for (const path of paths) {
    const inside = relative(notes, path).split(sep);
    const isHidden = inside.some((part) => part !== '..' && part.startsWith('.'));
    if (isHidden || inside[0] === ARCHIVE) continue;
    if (inside[0] === '..' || !path.endsWith(ENDING)) return undefined;
    slugs.push(inside.join('/').slice(0, -ENDING.length));
  }
  return slugs;
}

interface ChangedNote {
  readonly slug: string;
  readonly stamp: string;
  readonly changedAt: string;
  /** Undefined when the file cannot be read as a note. */
  readonly text: string | undefined;
}

/** Changes whenever the file does. */
export async function stampOf(path: string) {
  const found = await lstat(path, { bigint: true }).catch(() => undefined);
  if (!found?.isFile() || found.size > LARGEST) return undefined;
  const changedAt = new Date(Number(found.mtimeMs)).toISOString();
  return { stamp: `${found.mtimeNs} ${found.size} ${found.ino}`, changedAt };
}

/** Reads the files whose stamp is not the known one, some at a time, so that other requests are not held up. */
export async function* changedNotes(
  notes: string,
  slugs: readonly string[],
  known: ReadonlyMap<string, string>,
): AsyncGenerator<readonly ChangedNote[], void, void> {
  for (let start = 0; start < slugs.length; start += AT_ONCE) {
    const some = slugs.slice(start, start + AT_ONCE).map(async (slug) => {
      const path = noteFile(notes, slug);
      const state = await stampOf(path);
      if (state && state.stamp === known.get(slug)) return [];
      const bytes = state && (await readFile(path).catch(() => undefined));
      return [{ slug, stamp: '', changedAt: '', ...state, text: bytes && textOf(bytes) }];
    });
    const changed = (await Promise.all(some)).flat();
    if (changed.length > 0) yield changed;
  }
}
