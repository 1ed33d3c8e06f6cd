import type { Dirent } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { FileNode } from '@brenvik/shared-types';

const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

function inOrder(a: FileNode, b: FileNode): number {
  if (a.type !== b.type) return a.type === 'directory' ? -1 : 1;
  return byName.compare(a.name, b.name) || (a.name < b.name ? -1 : 1);
}

async function typeOf(entry: Dirent, path: string): Promise<FileNode['type']> {
  if (!entry.isSymbolicLink()) return entry.isDirectory() ? 'directory' : 'file';
  // A link shows as what it leads to; one that leads nowhere is a file that can be deleted.
  const target = await stat(path).catch(() => undefined);
  return target?.isDirectory() ? 'directory' : 'file';
}

/** Folders first. Links are shown but not followed, because they may lead in circles. */
export async function readTree(folder: string, depth: number): Promise<FileNode[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  const nodes = await Promise.all(
    entries.map(async (entry): Promise<FileNode> => {
      const path = join(folder, entry.name);
      const type = await typeOf(entry, path);
      const node = { name: entry.name, path, type };
      if (depth <= 0 || !entry.isDirectory()) return node;
      // A folder that may not be read, or went meanwhile, is an empty one in the tree.
      return { ...node, children: await readTree(path, depth - 1).catch(() => []) };
    }),
  );
  return nodes.sort(inOrder);
}
