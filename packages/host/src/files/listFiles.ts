import { readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ProjectFile } from '@brenvik/shared-types';
import { runGit } from '../git/runGit';

/** In a folder without git nothing says what is only built or fetched; these always are. */
const FETCHED = new Set([
  '.git',
  '.hg',
  '.svn',
  'node_modules',
  '.venv',
  '__pycache__',
  '.DS_Store',
]);
const MOST_FILES = 200_000;

/** What a person would call the project's files: those that git keeps or would offer to keep. */
export async function listFiles(folder: string): Promise<ProjectFile[]> {
  const kept = await listKept(folder);
  // A project may lie in a repository that ignores it whole, as a home folder under git does.
  const paths = kept.length > 0 ? kept : await walk(folder);
  return paths.map((relativePath) => ({
    path: join(folder, relativePath),
    name: basename(relativePath),
    relativePath,
  }));
}

async function listKept(folder: string): Promise<string[]> {
  const list = async (...args: readonly string[]) => {
    const answer = await runGit(folder, ['ls-files', '-z', ...args]);
    return answer.success ? answer.stdout.split('\0').filter(Boolean) : [];
  };
  const [tracked, untracked, deleted] = await Promise.all([
    list('--cached', '--recurse-submodules'),
    list('--others', '--exclude-standard'),
    list('--deleted'),
  ]);
  const gone = new Set(deleted);
  const paths = [...new Set([...tracked, ...untracked])].filter((path) => !gone.has(path));
  // git names a repository inside this one by its folder alone.
  const inside = paths.filter((path) => path.endsWith('/'));
  const deeper = await Promise.all(
    inside.map(async (path) =>
      (await listFiles(join(folder, path))).map((file) => path + file.relativePath),
    ),
  );
  return [...paths.filter((path) => !path.endsWith('/')), ...deeper.flat()];
}

/** Links are listed, not followed, because they may lead in circles. */
async function walk(folder: string): Promise<string[]> {
  const found: string[] = [];
  const open = [''];
  for (let next = open.pop(); next !== undefined && found.length < MOST_FILES; next = open.pop()) {
    const entries = await readdir(join(folder, next), { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      if (FETCHED.has(entry.name)) continue;
      const path = next ? `${next}/${entry.name}` : entry.name;
      if (entry.isDirectory()) open.push(path);
      else found.push(path);
    }
  }
  return found.sort();
}
