import { randomUUID } from 'node:crypto';
import { readdirSync, statSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import type { KnownProject } from '@brenvik/shared-types';
import { changeDatabase, contextRecord, readDatabase } from '@brenvik/state';
import type { Database } from 'better-sqlite3';

interface Row {
  readonly id: string;
  readonly path: string;
  readonly folder: string | null;
}

/** What stays the same when a folder is renamed or moved on its disk; a later folder never gets it again. */
function markOf(path: string): string | undefined {
  try {
    const found = statSync(path, { bigint: true });
    return found.isDirectory() ? `${found.ino}:${found.birthtimeNs}` : undefined;
  } catch {
    return undefined; // gone, or out of our reach, which is the same here
  }
}

const rows = (database: Database): Row[] =>
  database.prepare<[], Row>('SELECT id, path, folder FROM project_ids ORDER BY path').all();

/** The state and the chats of a project go where its folder went. */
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

/** The id of the project in a folder, which is recorded when it is new. */
export function resolveProject(stateDir: string, projectPath: string): string {
  const path = resolve(projectPath);
  const folder = markOf(path);
  return changeDatabase(stateDir, (database) => {
    const known = rows(database);
    const moved = folder ? known.find((row) => row.folder === folder) : undefined;
    if (moved) {
      // Still there under its old path: this is a second way to the same folder.
      if (moved.path !== path && markOf(moved.path) !== folder) movePath(database, moved, path);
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

/** Where the project is now; a folder that was renamed is looked for beside all known projects. */
export function projectPath(stateDir: string, projectId: string): string | null {
  const known = readDatabase(stateDir, rows);
  const project = known.find((row) => row.id === projectId);
  if (!project || markOf(project.path)) return project?.path ?? null;
  const found = findFolder(project, new Set(known.map(({ path }) => dirname(path))));
  if (found) changeDatabase(stateDir, (database) => movePath(database, project, found));
  return found ?? null;
}

function findFolder({ folder }: Row, parents: ReadonlySet<string>): string | undefined {
  for (const parent of parents) {
    const found = namesIn(parent).find((name) => markOf(join(parent, name)) === folder);
    if (found !== undefined) return join(parent, found);
  }
  return undefined;
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return []; // the whole place went, and the project with it
  }
}

export function listProjects(stateDir: string): KnownProject[] {
  return readDatabase(stateDir, rows)
    .filter(({ path }) => markOf(path))
    .map(({ id, path }) => ({ id, path, name: basename(path) || path }));
}
