import { readFile, readlink } from 'node:fs';
import { Readable } from 'node:stream';
import { promisify } from 'node:util';
import type { GitResult } from '@brenvik/shared-types';
import { EMPTY_TREE } from './base';
import { type FoundFile, LARGE, LINK } from './foundFiles';
import { bytesOf, fileAt } from './paths';
import type { Store } from './store';

export interface TreeChanges {
  readonly top: string;
  readonly gone: readonly string[];
  readonly files: readonly FoundFile[];
  /** Trees that are known already, by the path of their folder. */
  readonly folders: ReadonlyMap<string, string>;
}

/** Puts changed files into a tree. Their contents go into one pack: a file for each would take ten times as long. */
export async function writeTree(
  store: Store,
  { from, prefix }: { readonly from: string; readonly prefix: string },
  changes: TreeChanges,
): Promise<GitResult<{ readonly tree: string }>> {
  // Without "--done", git would take the first part of the commands for all of them.
  const args = ['fast-import', '--quiet', '--force', '--done', '--depth=0'];
  const input = Readable.from(commands(from, prefix, changes), { objectMode: false });
  const written = await store.git(args, { input });
  if (!written.success) return written;
  const [, tree = EMPTY_TREE] = /^040000 tree (\w+)\t/.exec(written.bytes.toString()) ?? [];
  return { success: true, tree };
}

const quoted = (path: string) =>
  `"${path.replace(/["\\\n]/g, (character) => (character === '\n' ? '\\n' : `\\${character}`))}"`;

async function* commands(from: string, prefix: string, changes: TreeChanges) {
  const { top, gone, files, folders } = changes;
  yield bytesOf('commit refs/new\ncommitter Brenvik <> 0 +0000\ndata 0\n');
  if (from !== EMPTY_TREE) yield bytesOf(`M 040000 ${from} ""\n`);
  // A folder may stand where a file was.
  yield bytesOf(gone.map((path) => `D ${quoted(path)}\n`).join(''));
  for (const part of inParts(files)) {
    yield Buffer.concat((await Promise.all(part.map((file) => put(top, file)))).flat());
  }
  for (const [path, tree] of folders) yield bytesOf(`M 040000 ${tree} ${quoted(path)}\n`);
  yield bytesOf(`ls ${quoted(prefix.replace(/\/$/, ''))}\n`);
  // The commit was only the way to a tree.
  yield bytesOf(`reset refs/new\nfrom ${'0'.repeat(40)}\n\ndone\n`);
}

const PART_BYTES = 4 * 1024 * 1024;
const PART_FILES = 100;

/** So many files are read at once, and stay in memory until git has taken them. */
function* inParts(files: readonly FoundFile[]): Generator<readonly FoundFile[]> {
  let part: FoundFile[] = [];
  let bytes = 0;
  for (const file of files) {
    part.push(file);
    if (file.mode !== LARGE) bytes += file.size;
    if (part.length < PART_FILES && bytes < PART_BYTES) continue;
    yield part;
    part = [];
    bytes = 0;
  }
  yield part;
}

// These take half the time of the same functions in "fs/promises".
const [read, readLink] = [promisify(readFile), promisify(readlink)];

async function put(top: string, { path, mode, stamp }: FoundFile): Promise<readonly Buffer[]> {
  if (mode === LARGE) return [bytesOf(`M ${mode} ${stamp()} ${quoted(path)}\n`)];
  const file = fileAt(top, path);
  const reading = mode === LINK ? readLink(file, { encoding: 'buffer' }) : read(file);
  const content = await reading.catch(() => undefined);
  // It may have gone since it was found, or be closed to the user.
  if (!content) return [];
  const start = bytesOf(`M ${mode} inline ${quoted(path)}\ndata ${content.length}\n`);
  return [start, content, bytesOf('\n')];
}
