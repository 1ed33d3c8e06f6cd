import type { FileNode } from '@brenvik/shared-types';
import type { TreeNode } from '../../app/controls/Tree';

export type EntryType = FileNode['type'];
/** By folder, what lies in it; a folder that was never read has none. */
export type Listings = ReadonlyMap<string, readonly FileNode[]>;

/** A name that is being typed. */
export type Naming =
  | { readonly act: 'create'; readonly folder: string; readonly type: EntryType }
  | { readonly act: 'rename'; readonly path: string };

/** One row of the file tree. The id of a file or a folder is its path. */
export interface FileTreeNode extends TreeNode {
  /** "new" holds the field for a new name, "empty" says that a folder holds nothing. */
  readonly kind: EntryType | 'new' | 'empty';
  /** In which it lies. */
  readonly folder: string;
}

export const entryName = (path: string) => path.slice(path.lastIndexOf('/') + 1);
export const parentPath = (path: string) => path.slice(0, path.lastIndexOf('/')) || '/';

/** A typed name may lead into other folders: "old/notes.md", "../notes.md". */
export function pathIn(folder: string, name: string): string {
  const path: string[] = [];
  for (const part of `${folder}/${name}`.split('/')) {
    if (part === '..') path.pop();
    else if (part && part !== '.') path.push(part);
  }
  return `/${path.join('/')}`;
}

// No file has this character in its name.
export const newEntryId = (folder: string) => `${folder}/\0new`;
const emptyId = (folder: string) => `${folder}/\0empty`;

/** The rows that can be seen, from top to bottom. */
export function treeNodes(
  root: string,
  { listings, expanded }: { listings: Listings; expanded: ReadonlySet<string> },
  naming: Naming | undefined,
): FileTreeNode[] {
  const nodes: FileTreeNode[] = [];
  const isNewIn = (folder: string) => naming?.act === 'create' && naming.folder === folder;
  const addNew = (folder: string, depth: number) =>
    nodes.push({ id: newEntryId(folder), name: '', depth, kind: 'new', folder });

  function addEntries(folder: string, depth: number) {
    for (const { path, name, type } of listings.get(folder) ?? []) {
      const node = { id: path, name, depth, kind: type, folder };
      if (type === 'file') {
        nodes.push(node);
        continue;
      }
      const isOpen = expanded.has(path);
      nodes.push({ ...node, expanded: isOpen });
      if (!isOpen) continue;
      if (isNewIn(path)) addNew(path, depth + 1);
      if (listings.get(path)?.length === 0 && naming?.act !== 'create')
        nodes.push({ id: emptyId(path), name: '', depth: depth + 1, kind: 'empty', folder: path });
      addEntries(path, depth + 1);
    }
  }
  addEntries(root, 0);
  if (isNewIn(root)) addNew(root, 0);
  return nodes;
}
