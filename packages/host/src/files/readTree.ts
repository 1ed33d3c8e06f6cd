import type { Dirent } from 'node:fs';
import { opendir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { FileNode } from '@brenvik/shared-types';

const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

function inOrder(a: FileNode, b: FileNode): number {
  if (a.type !== b.type) return a.type === 'directory' ? -1 : 1;
  return byName.compare(a.name, b.name) || (a.name < b.name ? -1 : 1);
}

/** How many entries are compared before others have their turn: this thread also serves the terminals. */
const PART = 2000;

async function sorted(nodes: readonly FileNode[]): Promise<FileNode[]> {
  if (nodes.length <= PART) return nodes.toSorted(inOrder);
  const middle = nodes.length >> 1;
  const one = await sorted(nodes.slice(0, middle));
  const other = await sorted(nodes.slice(middle));
  const merged: FileNode[] = [];
  let [left, right] = [0, 0];
  for (const _ of nodes) {
    const [first, second] = [one[left], other[right]];
    const isLeft = first && (!second || inOrder(first, second) <= 0);
    merged.push((isLeft ? one[left++] : other[right++]) as FileNode);
    if (merged.length % PART === 0) await nextTurn();
  }
  return merged;
}

const typeOf = (entry: Pick<Dirent, 'isDirectory'>): FileNode['type'] =>
  entry.isDirectory() ? 'directory' : 'file';

/** A link shows as what it leads to; one that leads nowhere is a file that can be deleted. */
const targetType = (path: string): Promise<FileNode['type']> =>
  stat(path).then(typeOf, () => 'file');

/** Folders first. Links are shown but not followed, because they may lead in circles. */
export async function readTree(folder: string, depth: number): Promise<FileNode[]> {
  const nodes: FileNode[] = [];
  for await (const entry of await opendir(folder, { bufferSize: 500 })) {
    const path = join(folder, entry.name);
    const type = entry.isSymbolicLink() ? await targetType(path) : typeOf(entry);
    // A folder that may not be read, or went meanwhile, is an empty one in the tree.
    const children =
      depth > 0 && entry.isDirectory() && (await readTree(path, depth - 1).catch(() => []));
    nodes.push({ name: entry.name, path, type, ...(children && { children }) });
  }
  return sorted(nodes);
}
