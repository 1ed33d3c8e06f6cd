import { lstat, mkdir, readdir, readlink, symlink } from 'node:fs/promises';
import { join } from 'node:path';

const FOLDER = 'node_modules';

const CACHE = /^\.(cache|vite|vite-temp|tmp|package-lock\.json|modules\.yaml)$/;

/**
 * Lets a new working tree use the packages that are installed in the project, without copying them. Each one is linked
 * by itself: the links between the packages of a workspace then lead to the working tree's own files, and what tools
 * write beside them stays in the tree. `folders` are those with a "package.json".
 */
export async function linkPackages(
  project: string,
  tree: string,
  folders: readonly string[],
): Promise<void> {
  for (const folder of folders) {
    const from = join(project, folder, FOLDER);
    const to = join(tree, folder, FOLDER);
    if ((await isFolder(from)) && !(await isFolder(to))) await linkAll(from, to);
  }
}

async function linkAll(from: string, to: string): Promise<void> {
  await mkdir(to);
  for (const entry of await readdir(from, { withFileTypes: true })) {
    const source = join(from, entry.name);
    const target = join(to, entry.name);
    if (entry.isSymbolicLink()) await symlink(await readlink(source), target);
    else if (entry.name.startsWith('@') || entry.name === '.bin') await linkAll(source, target);
    else if (!CACHE.test(entry.name)) await symlink(source, target);
  }
}

const isFolder = async (path: string) =>
  (await lstat(path).catch(() => undefined))?.isDirectory() === true;
