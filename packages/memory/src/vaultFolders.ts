import { existsSync, mkdirSync, readdirSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { isPathInside } from '@brenvik/shared-types';
import { listProjects, loadSettings, PRIVATE_FOLDER, resolveProject } from '@brenvik/state';

export interface VaultFolders {
  /** The markdown files. */
  readonly notes: string;
  /** The index and the access log. */
  readonly data: string;
}

const notesInProject = (projectPath: string) => join(projectPath, '.brenvik', 'memory');
const notesInState = (data: string) => join(data, 'notes');
const vaults = (stateDir: string) => join(stateDir, 'memory');

/** The folder's name ends with the project's id, which stays the same when the project moves. */
function findData(stateDir: string, projectId: string): string | undefined {
  const top = vaults(stateDir);
  const names = existsSync(top) ? readdirSync(top) : [];
  const name = names.find((one) => one.endsWith(`-${projectId.slice(0, 8)}`));
  return name && join(top, name);
}
function dataFolder(stateDir: string, projectPath: string): string {
  const id = resolveProject(stateDir, projectPath);
  // People look for the project's name.
  const name = basename(resolve(projectPath)).replace(/[^\p{L}\p{N}.]+/gu, '-') || 'project';
  const folder =
    findData(stateDir, id) ?? join(vaults(stateDir), `${name.slice(0, 60)}-${id.slice(0, 8)}`);
  mkdirSync(notesInState(folder), { recursive: true, mode: PRIVATE_FOLDER });
  return folder;
}

/** All vaults that have notes, in the projects or in the state folder. */
export function knownVaults(stateDir: string, areInProjects: boolean) {
  return listProjects(stateDir).flatMap(({ id, path }) => {
    const known = findData(stateDir, id);
    const notes = areInProjects ? notesInProject(path) : known && notesInState(known);
    if (!notes || !existsSync(notes) || readdirSync(notes).length === 0) return [];
    checkInside(path, notesInProject(path));
    const data = known ?? dataFolder(stateDir, path);
    return [{ notes, data, other: areInProjects ? notesInState(data) : notesInProject(path) }];
  });
}

export function vaultFolders(stateDir: string, projectPath: string): VaultFolders {
  const data = dataFolder(stateDir, projectPath);
  if (loadSettings(stateDir).memory?.storeInProject !== true) {
    return { notes: notesInState(data), data };
  }
  const notes = notesInProject(projectPath);
  checkInside(projectPath, notes);
  return { notes, data };
}

/** A project from elsewhere could hold a link, and agents would read what lies behind it as notes. */
function checkInside(projectPath: string, notes: string): void {
  let folder = notes;
  while (!existsSync(folder)) folder = dirname(folder);
  if (!isPathInside(realpathSync(projectPath), realpathSync(folder))) {
    throw new Error(`"${notes}" leads out of the project.`);
  }
}

/** The nearest project around a folder that Brenvik knows. */
export function knownProjectAround(stateDir: string, folder: string): string | undefined {
  const repository = repositoryOf(folder);
  const place = repository?.isShared ? repository.path : folder;
  const around = listProjects(stateDir).flatMap(({ path }) =>
    isPathInside(path, place) ? [path] : [],
  );
  return around.sort((one, other) => other.length - one.length)[0];
}

/** The project in which a program runs: a known one, else the repository, else the folder itself. */
export const projectAround = (stateDir: string, folder: string): string =>
  knownProjectAround(stateDir, folder) ?? repositoryOf(folder)?.path ?? folder;

/** An additional working copy shares the notes of the repository that it was made from. */
function repositoryOf(folder: string) {
  for (let top = resolve(folder); ; top = dirname(top)) {
    const git = join(top, '.git');
    const found = statSync(git, { throwIfNoEntry: false });
    if (found?.isFile()) {
      const pointer = /^gitdir: (.+)[\\/]\.git[\\/]worktrees[\\/]/.exec(readFileSync(git, 'utf8'));
      if (pointer?.[1]) return { path: resolve(top, pointer[1]), isShared: true };
    }
    if (found) return { path: top, isShared: false };
    if (dirname(top) === top) return undefined;
  }
}
