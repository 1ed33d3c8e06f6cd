import { randomBytes } from 'node:crypto';
import { lstat, mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, relative, resolve } from 'node:path';

const dataHome = () => process.env.XDG_DATA_HOME || join(homedir(), '.local/share');

/** The highest folder that is still on the same disk as the path. */
async function topOf(path: string): Promise<string> {
  const { dev } = await lstat(path);
  let top = dirname(path);
  while (top !== dirname(top) && (await lstat(dirname(top))).dev === dev) top = dirname(top);
  return top;
}

async function trashFor(path: string): Promise<{ folder: string; original: string }> {
  const home = join(dataHome(), 'Trash');
  await mkdir(join(home, 'files'), { recursive: true, mode: 0o700 });
  await mkdir(join(home, 'info'), { recursive: true, mode: 0o700 });
  const [{ dev }, { dev: homeDev }] = await Promise.all([lstat(path), lstat(home)]);
  if (dev === homeDev) return { folder: home, original: path };
  // Another disk has a trash folder of its own, so that nothing is copied. Paths in it are relative.
  const top = await topOf(path);
  const folder = join(top, `.Trash-${process.getuid?.() ?? 0}`);
  await mkdir(join(folder, 'files'), { recursive: true, mode: 0o700 });
  await mkdir(join(folder, 'info'), { recursive: true, mode: 0o700 });
  return { folder, original: relative(top, path) };
}

/** Moves a file or folder to the desktop's trash. */
export async function moveToTrash(target: string): Promise<void> {
  // `resolve` would turn an empty path into the working directory.
  if (!isAbsolute(target)) throw new Error(`"${target}" is not a full path.`);
  const path = resolve(target);
  const { folder, original } = await trashFor(path);
  const now = new Date();
  const local = new Date(now.getTime() - now.getTimezoneOffset() * 60_000);
  const info = `[Trash Info]\nPath=${original.split('/').map(encodeURIComponent).join('/')}\nDeletionDate=${local.toISOString().slice(0, 19)}\n`;
  const name = basename(path);
  for (let attempt = 0; ; attempt += 1) {
    const free = attempt === 0 ? name : `${name}.${randomBytes(3).toString('hex')}`;
    const note = join(folder, 'info', `${free}.trashinfo`);
    try {
      // The note reserves the name. A rename alone would replace an older file.
      await writeFile(note, info, { flag: 'wx', mode: 0o600 });
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EEXIST' && attempt < 10) continue;
      throw error;
    }
    try {
      await rename(path, join(folder, 'files', free));
      return;
    } catch (error) {
      await rm(note, { force: true });
      throw error;
    }
  }
}
