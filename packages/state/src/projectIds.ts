import { randomUUID } from 'node:crypto';
import { readdirSync, statSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import type { KnownProject } from '@brenvik/shared-types';
import type { Database } from 'better-sqlite3';
import { changeDatabase, readDatabase } from './database';
import { contextRecord } from './projectContext';

interface Row {
  readonly id: string;
  readonly path: string;
  readonly folder: string | null;
}

/** Identifies a folder on its disk. It stays the same when the folder is renamed or moved, and is never used again. */
function folderIdentity(path: string): string | undefined {
  try {
    const found = statSync(path, { bigint: true });
    return found.isDirectory() ? `${found.ino}:${found.birthtimeNs}` : undefined;
  } catch {
    return undefined; // the folder is gone, or we may not read it, which is the same here
  }
}

const rows = (database: Database): Row[] =>
  database.prepare<[], Row>('SELECT id, path, folder FROM project_ids ORDER BY path').all();

/** Moves the state and the chats of a project to the new path of its folder. */
function movePath(database: Database, { id, path }: Row, to: string): void {
  database.prepare('DELETE FROM project_ids WHERE path = ?').run(to);
  database.prepare('UPDATE project_ids SET path = ? WHERE id = ?').run(to, id);
  database.prepare('UPDATE OR IGNORE projects SET path = ? WHERE path = ?').run(to, path);
  database
    .prepare('UPDATE OR IGNORE records SET name = ? WHERE name = ?')
    .run(contextRecord(to), contextRecord(path));
  database
    .prepare(
      `UPDATE chats SET session = json_set(session, '$.worktreePath', ?)
       WHERE project = ? AND session ->> '$.worktreePath' = ?`,
    )
    .run(to, path, path);
  database.prepare('UPDATE OR IGNORE chats SET project = ? WHERE project = ?').run(to, path);
}

/** The id of the project in this folder. A new project gets one. */
export function resolveProject(stateDir: string, projectPath: string): string {
  const path = resolve(projectPath);
  const folder = folderIdentity(path);
  return changeDatabase(stateDir, (database) => {
    const known = rows(database);
    const moved = folder ? known.find((row) => row.folder === folder) : undefined;
    if (moved) {
      // When the old path still leads to the folder, the new one is a link to it.
      const isMoved = moved.path !== path && folderIdentity(moved.path) !== folder;
      if (isMoved) movePath(database, moved, path);
      return moved.id;
    }
    const same = known.find((row) => row.path === path);
    if (!folder && !same) throw new Error(`There is no folder "${path}".`);
    const id = same?.id ?? randomUUID();
    database
      .prepare('INSERT OR REPLACE INTO project_ids VALUES (?, ?, ?)')
      .run(id, path, folder ?? same?.folder);
    return id;
  });
}

/** The path of the project now. A renamed folder is looked for next to all known projects. */
export function projectPath(stateDir: string, projectId: string): string | null {
  const known = readDatabase(stateDir, rows);
  const project = known.find((row) => row.id === projectId);
  if (!project || folderIdentity(project.path)) return project?.path ?? null;
  const found = findFolder(project, new Set(known.map(({ path }) => dirname(path))));
  if (found) changeDatabase(stateDir, (database) => movePath(database, project, found));
  return found ?? null;
}

function findFolder({ folder }: Row, parents: ReadonlySet<string>): string | undefined {
  for (const parent of parents) {
    const found = namesIn(parent).find((name) => folderIdentity(join(parent, name)) === folder);
    if (found !== undefined) return join(parent, found);
  }
  return undefined;
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return []; // the parent folder is gone as well
  }
}

export function listProjects(stateDir: string): KnownProject[] {
  return readDatabase(stateDir, rows)
    .filter(({ path }) => folderIdentity(path))
    .map(({ id, path }) => ({ id, path, name: basename(path) || path }));
}
