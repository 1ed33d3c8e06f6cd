import { createHash, randomUUID } from 'node:crypto';
import { mkdir, readdir, readFile, realpath, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { createTurns, failure, type GitResult, messageOf } from '@brenvik/shared-types';
import { PRIVATE_FOLDER, storageError, writeFileWhole } from '@brenvik/state';
import type { Setting } from '../git/gitProcess';
import { type GitBytes, type GitLimits, runUnattended } from '../git/runGit';
import { worktreeAt } from './worktreeRegister';

/** The app's own repository for the snapshots of one folder. */
export interface Store {
  readonly gitDir: string;
  /** Runs git in the store. */
  readonly git: (args: readonly string[], limits?: GitLimits) => Promise<GitBytes>;
  readonly inTurn: ReturnType<typeof createTurns>;
  /** By the index of a base: the rules on what is ignored by which it was made. */
  readonly rules: Map<string, string>;
  /** Stops what nobody waits for. */
  readonly cleaning: Set<AbortController>;
}

/** Tools fetch or build these, also where no ".gitignore" says so. */
export const FETCHED = 'node_modules/\n.venv/\n__pycache__/\n.hg/\n.svn/\n.DS_Store\n';
export const excludesOf = ({ gitDir }: Store) => join(gitDir, 'info/exclude');

/** Without these, git would change line ends, expand "$Id$" or run the filters that the folder's attributes name. */
export const BYTES_STAY_BYTES =
  '* -text -eol -crlf -ident -filter !working-tree-encoding !diff -merge -export-subst\n';

const SETTINGS: readonly Setting[] = [
  ['core.autocrlf', 'false'],
  ['core.safecrlf', 'false'],
  ['core.quotePath', 'false'],
  ['core.fsmonitor', 'false'],
  ['core.hooksPath', '/dev/null'],
  ['core.splitIndex', 'false'],
  // Files are written back by the app itself, so names that other systems cannot hold do no harm here.
  ['core.protectNTFS', 'false'],
  ['core.protectHFS', 'false'],
  // Snapshots are written while somebody waits, and cleaned up later.
  ['core.looseCompression', '1'],
  ['pack.compression', '1'],
  ['fastimport.unpackLimit', '1'],
  ['gc.auto', '0'],
];

export const hashOfPath = (path: string) =>
  createHash('sha256').update(path).digest('hex').slice(0, 32);

/** git gives back its memory after each file and asks for it again, which takes longer than all the rest. */
const KEEP_MEMORY = { MALLOC_TRIM_THRESHOLD_: String(2 ** 30) };

type Opened = GitResult<{ readonly store: Store }>;
const stores = new Map<string, Promise<Opened>>();

export const storesIn = (stateDir: string) => join(stateDir, 'snapshots');

/** The folder may be gone: what it held can be read all the same. */
export async function openStore(stateDir: string, folder: string): Promise<Opened> {
  const given = await realpath(folder).catch(() => folder);
  // The working copies of a project hold mostly the same files, so they share its store.
  const project = worktreeAt(stateDir, given)?.projectPath;
  const owner = project ? await realpath(project).catch(() => project) : given;
  const gitDir = join(storesIn(stateDir), hashOfPath(owner));
  const known = stores.get(gitDir) ?? prepare(gitDir, owner);
  stores.set(gitDir, known);
  const answer = await known.catch((error) => failure(messageOf(storageError(error, gitDir))));
  if (!answer.success) stores.delete(gitDir);
  return answer;
}

/** One that is on the disk. All who use it share its turns. */
export function knownStore(gitDir: string): Promise<Opened> {
  const known = stores.get(gitDir) ?? Promise.resolve({ success: true, store: storeAt(gitDir) });
  stores.set(gitDir, known);
  return known;
}

function storeAt(gitDir: string): Store {
  const git: Store['git'] = (args, { env, config = [], ...limits } = {}) =>
    runUnattended(gitDir, args, {
      seconds: 15 * 60,
      ...limits,
      env: { GIT_DIR: gitDir, GIT_LITERAL_PATHSPECS: '1', ...KEEP_MEMORY, ...env },
      config: [...SETTINGS, ...config],
    });
  return { gitDir, git, inTurn: createTurns(), rules: new Map(), cleaning: new Set() };
}

async function prepare(gitDir: string, folder: string): Promise<Opened> {
  const store = storeAt(gitDir);
  const ready = { success: true as const, store };
  if ((await isFolder(gitDir)) || (await takeAlong(gitDir, folder))) return ready;

  // Made under another name and then renamed: a store that is there is a whole one.
  const parent = dirname(gitDir);
  await mkdir(parent, { recursive: true, mode: PRIVATE_FOLDER });
  const copy = `${gitDir}-${randomUUID()}`;
  const made = await runUnattended(
    parent,
    ['init', '--quiet', '--bare', '--template=', '--', copy],
    { env: { GIT_DEFAULT_HASH: 'sha1' } },
  );
  if (!made.success) return made;
  await mkdir(join(copy, 'info'), { recursive: true });
  await mkdir(join(copy, 'refs/taken'));
  await writeFile(join(copy, 'info/attributes'), BYTES_STAY_BYTES);
  await writeFile(join(copy, 'info/exclude'), FETCHED);
  await writeFile(join(copy, OWNER), JSON.stringify({ folder, id: await folderId(folder) }));
  await rename(copy, gitDir).catch(async (error) => {
    await rm(copy, { recursive: true, force: true });
    if (!(await isFolder(gitDir))) throw error; // else another process was quicker
  });
  return ready;
}

const isFolder = async (path: string) =>
  (await stat(path).catch(() => undefined))?.isDirectory() === true;

/** Names the folder for which the store was made. */
const OWNER = 'owner.json';

/** Stays the same when a folder is renamed or moved. */
async function folderId(folder: string): Promise<string | null> {
  const found = await stat(folder, { bigint: true }).catch(() => undefined);
  return found ? `${found.ino}:${found.birthtimeNs}` : null;
}

/** Chats of a project that was moved still name the snapshots that were taken at the old path. */
async function takeAlong(gitDir: string, folder: string): Promise<boolean> {
  const id = await folderId(folder);
  const parent = dirname(gitDir);
  for (const name of id ? await readdir(parent).catch(() => []) : []) {
    const old = join(parent, name);
    const text = await readFile(join(old, OWNER), 'utf8').catch(() => '{}');
    const owner: { readonly folder?: string; readonly id?: string } = JSON.parse(text || '{}');
    if (owner.id !== id || !owner.folder || (await folderId(owner.folder)) === id) continue;
    await rename(old, gitDir);
    stores.delete(old);
    await writeFileWhole(join(gitDir, OWNER), JSON.stringify({ folder, id }));
    return true;
  }
  return false;
}
