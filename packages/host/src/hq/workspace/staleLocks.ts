import { execFile } from 'node:child_process';
import { readdir, readFile, readlink, rm, stat, writeFile } from 'node:fs/promises';
import { join, sep } from 'node:path';
import { promisify } from 'node:util';
import { UNFINISHED_COPY } from '@brenvik/state';

/** The company's branches lie in the first of these folders that no branch of the user has for its name. */
export const BRANCH_FOLDERS = ['hq', 'hq-work'] as const;

/** There while the company changes a repository, so that the next service knows what was cut off. */
const markOf = (gitDir: string) => join(gitDir, 'brenvik-working');
const LOCK = /\.lock$|^packed-refs\.new$/;

export async function whileMarked<T>(gitDir: string, work: () => Promise<T>): Promise<T> {
  await writeFile(markOf(gitDir), '');
  try {
    return await work();
  } finally {
    await rm(markOf(gitDir), { force: true });
  }
}

const timeOf = async (path: string) => (await stat(path).catch(() => undefined))?.mtimeMs;

/**
 * Clears away what a killed service has left. A git that died with the whole machine leaves lock files, on which every later git fails, also the user's. Only those
 * are removed that a git of the company can have left: on its own branches, and those that are younger than its mark.
 */
export async function removeStaleLocks(root: string, gitDir: string): Promise<void> {
  const markedAt = await timeOf(markOf(gitDir));
  const locks: string[] = [];
  for (const folder of ['', ...BRANCH_FOLDERS.map((name) => `refs/heads/${name}`)]) {
    for (const name of await readdir(join(gitDir, folder)).catch(() => [])) {
      const path = join(gitDir, folder, name);
      const madeAt = LOCK.test(name) ? await timeOf(path) : undefined;
      if (madeAt === undefined || madeAt > performance.timeOrigin) continue;
      if (folder || (markedAt !== undefined && madeAt >= markedAt)) locks.push(path);
    }
  }
  if (locks.length > 0) {
    // The user may have an editor open for the message of a commit.
    if (await isGitRunning(root, gitDir)) throw new Error('Another git is at work here.');
    await Promise.all(locks.map((path) => rm(path, { force: true })));
  }
  await removeCopies(gitDir, /^brenvik-(apply|merge)-/);
  await removeCopies(root, UNFINISHED_COPY);
  await rm(markOf(gitDir), { force: true });
}

/** Files that were on their way into the project. */
async function removeCopies(folder: string, names: RegExp): Promise<void> {
  for (const name of await readdir(folder)) {
    const path = join(folder, name);
    if (
      names.test(name) &&
      ((await timeOf(path)) ?? Number.POSITIVE_INFINITY) < performance.timeOrigin
    )
      await rm(path, { recursive: true, force: true });
  }
}

async function isGitRunning(root: string, gitDir: string): Promise<boolean> {
  if (process.platform !== 'linux') {
    const { stdout } = await promisify(execFile)('ps', ['-axo', 'comm=']);
    return /(^|\/)git$/m.test(stdout); // nobody tells where they run
  }
  for (const pid of await readdir('/proc')) {
    if (!/^\d+$/.test(pid)) continue;
    const name = await readFile(`/proc/${pid}/comm`, 'utf8').catch(() => '');
    if (!name.startsWith('git')) continue;
    const folder = await readlink(`/proc/${pid}/cwd`).catch(() => '');
    if ([root, gitDir].some((own) => (folder + sep).startsWith(own + sep))) return true;
  }
  return false;
}
