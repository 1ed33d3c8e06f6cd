import { readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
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

/** A part of the files, by their relative paths. Lists are long, and this thread serves the terminals between two parts. */
type Paths = AsyncGenerator<readonly string[]>;
const PART_CHARACTERS = 200_000;

/** What a person would call the project's files: those that git keeps or would offer to keep. */
export async function* listPaths(folder: string): Paths {
  let isEmpty = true;
  for await (const paths of listKept(folder)) {
    isEmpty &&= paths.length === 0;
    yield paths;
  }
  // A project may lie in a repository that ignores it whole, as a home folder under git does.
  if (isEmpty) yield* walk(folder);
}

export const filesAt = (folder: string, paths: readonly string[]): ProjectFile[] =>
  paths.map((relativePath) => ({
    path: join(folder, relativePath),
    name: basename(relativePath),
    relativePath,
  }));

export async function listFiles(folder: string): Promise<ProjectFile[]> {
  const files: ProjectFile[][] = [];
  for await (const paths of listPaths(folder)) files.push(filesAt(folder, paths));
  return files.flat();
}

async function* listKept(folder: string): Paths {
  const list = async (...args: readonly string[]) => {
    const answer = await runGit(folder, ['ls-files', '-z', ...args]);
    return answer.success ? answer.stdout : '';
  };
  const [tracked, untracked, deleted] = await Promise.all([
    list('--cached', '--recurse-submodules'),
    list('--others', '--exclude-standard'),
    list('--deleted'),
  ]);
  const gone = new Set(deleted.split('\0'));
  let last = '';
  function isKept(path: string) {
    const isNew = path !== last; // a file in conflict is named once for each side
    last = path;
    return isNew && !gone.has(path) && !path.endsWith('/');
  }
  for (const text of [tracked, untracked]) {
    for await (const paths of partsOf(text)) {
      yield paths.filter(isKept);
      // git names a repository inside this one by its folder alone.
      for (const inside of paths.filter((path) => path.endsWith('/'))) {
        for await (const deeper of listPaths(join(folder, inside))) {
          yield deeper.map((path) => inside + path);
        }
      }
    }
  }
}

async function* partsOf(text: string): Paths {
  for (let start = 0; start < text.length; ) {
    const found = text.indexOf('\0', start + PART_CHARACTERS);
    const end = found < 0 ? text.length : found;
    yield text.slice(start, end).split('\0').filter(Boolean);
    start = end + 1;
    await nextTurn();
  }
}

/** Links are listed, not followed, because they may lead in circles. */
async function* walk(folder: string): Paths {
  const open = [''];
  let count = 0;
  for (const next of open) {
    const entries = await readdir(join(folder, next), { withFileTypes: true }).catch(() => []);
    const files: string[] = [];
    for (const entry of entries) {
      if (FETCHED.has(entry.name)) continue;
      const path = next ? `${next}/${entry.name}` : entry.name;
      if (entry.isDirectory()) open.push(path);
      else files.push(path);
    }
    yield files.sort();
    count += files.length;
    if (count >= MOST_FILES) return;
  }
}
